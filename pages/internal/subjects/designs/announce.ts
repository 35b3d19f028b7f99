import { QZ_ProjectManager } from '#common/managers.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { recordActivity } from '../notices/activity.ts';
import type { Audience } from '../notices/LogController.ts';
import { logs } from '../workspaces/attempt.ts';

/** An item with its present picture, for the cards that show it. */
export const fetchItem = async (id: string): Promise<QZ_Project> =>
  new QZ_Project().cast((await QZ_ProjectManager.getProjectInfoData(null, id)) ?? { id });

/** The members of its workspace, and those with whom only the item is shared. */
export async function audienceOf(project: QZ_Project): Promise<Audience> {
  const audience = await logs().getAudience(project, project.spaceId);
  return { ...audience, ids: [...new Set([...audience.ids, ...project.collaborators.map(({ userid }) => userid)])] };
}

/** Tells the members of a change that the service has, with the item as it is now. */
export async function announceChange(cmd: string, id: string, fields: object = {}): Promise<void> {
  const project = await fetchItem(id);
  logs().announceItem(cmd, project, await audienceOf(project), { ...fields });
}

/** Announces a new item: its card appears for every member. */
export async function announceNew(project: QZ_Project): Promise<void> {
  const audience = await audienceOf(project);
  logs().announceItem('atelionproject_add', project, audience, { activity: recordActivity(['new', project.id], audience.space, project) });
}
