import type { FoundPage } from '#contract/managers/QZ_AtelionManager.ts';
import type { Service } from '../../Service.ts';
import type { UserRow } from '../../store/Accounts.ts';
import { presentSiteMap } from '../sharing/site-map.ts';

/** Finds pages by their names, as far as the user would find them in the project itself: a Reviewer is not shown its hidden pages. */
export function findPages(service: Service, user: UserRow, search: string, length: number): FoundPage[] {
  const found = service.projects.listPagesNamed(user, length, search);
  const ids = JSON.stringify(found.map(({ projectid }) => projectid));
  const listed = service.projects.list(user, 'SELECT value FROM json_each($ids)', { ids });
  const projects = new Map(listed.map((project) => [project.id, { project, siteMap: presentSiteMap(service, project) }]));
  return found.flatMap(({ projectid, eid }) => {
    const { project, siteMap } = projects.get(projectid) ?? {};
    const page = siteMap?.get(eid);
    if (!project || !page || (page.isHidden && project.permissionType === 'Reviewer')) return [];
    return { eid, name: page.name, project };
  });
}
