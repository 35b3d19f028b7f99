import { projectFolder } from '../store/Files.ts';
import type { Caller } from './Caller.ts';

/** The rows of projects that the caller may read, each with the folder of its project. */
export function withFolders<Row extends { projectid: string }>({ service, user }: Caller, rows: readonly Row[]) {
  const ids = JSON.stringify([...new Set(rows.map(({ projectid }) => projectid))]);
  const projects = service.projects.list(user, 'SELECT value FROM json_each($ids)', { ids }).filter(({ permissionType }) => permissionType);
  const folders = new Map(projects.map((project) => [project.id, projectFolder(project)]));
  return rows.flatMap(({ projectid, ...row }) => {
    const folder = folders.get(projectid);
    return folder ? [{ ...row, folder }] : [];
  });
}
