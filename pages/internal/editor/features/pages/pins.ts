/*
 * Looks among the sibling projects for pins of one page and, if there are any, sends a single
 * notice that names them all; offline, without notices or outside a workspace it does nothing.
 */
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { loadSiblings } from '#subjects/sharing/links.ts';

/** Tells the dashboards that a page which is pinned to the project's workspace was deleted or restored. */
export async function tellPins(project: QZ_Project, eid: string, type: 'delete' | 'restore'): Promise<void> {
  const { editorNotices: notices } = qz_main;
  const { id: projectid, spaceId } = project;
  if (!notices || qz_main.OFFLINE || !spaceId || spaceId === 'default') return;
  const isPin = ({ projectType, category, id }: QZ_Project) =>
    projectType === 'pinpage' && category === projectid && id.split('_')[0] === eid;
  // The id of a pin starts with the page's: `p1_7` belongs to `p1`.
  const projects = (await loadSiblings(project)).filter(isPin).map(({ id }) => id);
  if (projects.length === 0) return;
  const collaborators = await notices.getCollaborators();
  notices.pagePowerupSync('atelionprojectpowerup_pagesync', { collaborators, projects, spaceId, type });
}
