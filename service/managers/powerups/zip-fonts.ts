import { buffer } from 'node:stream/consumers';
import { zipSync } from 'fflate';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import type { Service } from '../../Service.ts';
import { projectFolder } from '../../store/Files.ts';

/** The fonts that users have uploaded to the project, each under its file's name. */
export async function zipFonts({ files, projects }: Service, project: ProjectRecord): Promise<Uint8Array> {
  const { data } = projects.open(project);
  const entries: Record<string, Uint8Array> = {};
  for (const path of files.list(`${projectFolder(project)}/fonts`)) {
    const [, id = ''] = /\/fonts\/([\w-]+)\/font$/.exec(path) ?? [];
    const [tag = ''] = data.match(new RegExp(`<[^<>]*customfontid="${id}"[^<>]*>`)) ?? [];
    const [, name = `${id}.font`] = /fontFamily="([^"]+)"/.exec(tag) ?? [];
    const file = id ? files.find(path) : undefined;
    if (file) entries[name.replace(/[\\/:*?"<>|]/g, '_')] = await buffer(file.read());
  }
  return zipSync(entries, { level: 0 });
}
