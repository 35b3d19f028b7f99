/*
 * Lists what is in the trash of the user's company, brings it back, or deletes it for good. The
 * `delete…Forever` functions ask first and then hand over to `eraseSpace` or `eraseItem`, which
 * ask nothing. Apart from `fetchTrash`, which rejects, the exported functions answer whether the
 * deed was done, and announce it just in that case. An item's final deletion depends on its
 * `projectType`, which picks the manager in `deleteAtService`.
 */
import { QZ_AtelionManager, QZ_DesignEmbedManager, QZ_DesignFileManager, QZ_ProjectManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { confirm } from '#common/widgets/questions.ts';
import { recordActivity } from '../notices/activity.ts';
import { attempt, logs } from './attempt.ts';

/** Fetches what the user's company has deleted. A workspace in the trash stands for its items. Rejects with the reason. */
export async function fetchTrash(): Promise<{ spaces: QZ_Atelion[]; items: QZ_Project[] }> {
  const user = QZ_UserSession.getUser();
  const [spaces, items] = await Promise.all([
    QZ_AtelionManager.getAtelionTrashList(user),
    QZ_AtelionManager.getDesignProjectTrashList(user, false, ''),
  ]);
  // An item whose workspace is in the trash as well is left out: with space `a` trashed, an item
  // of `a` is hidden, while one of `b` is listed by itself.
  const trashed = new Set(spaces.map(({ id }) => id));
  return {
    spaces: spaces.map((space) => new QZ_Atelion().cast(space)),
    items: items.filter(({ spaceId }) => !trashed.has(spaceId)).map((item) => new QZ_Project().cast(item)),
  };
}

export async function restoreSpace(space: QZ_Atelion): Promise<boolean> {
  const call = QZ_AtelionManager.restoreSpaceFromTrash(QZ_UserSession.getUser(), space.id, space.clientid);
  if (!(await attempt('The space could not be restored.', call))) return false;
  const { ids } = await logs().getSpaceAudience(space);
  // The notice carries the space as no longer deleted, since the object passed in may still have
  // its marks from the trash.
  const restored = Object.assign(new QZ_Atelion().cast(space), { isdeleted: false, deletedon: null });
  const activity = recordActivity(['restore', space.id], space, null, { action: true });
  logs().announceSpace('atelion_restore', restored, ids, { logcmd: 'SPACE-RESTORED', activity });
  return true;
}

/**
 * Also serves as the Undo of the trash notice, which relies on the result: the project is opened
 * again just after true.
 */
export async function restoreItem(project: QZ_Project): Promise<boolean> {
  const { id, company, projectType, spaceId, drawingType } = project;
  const call = QZ_ProjectManager.restoreFromTrashCan(QZ_UserSession.getUser(), company, id, projectType, spaceId, drawingType);
  // Any answer other than `restored` counts as a failure, even a truthy one.
  if (!(await attempt('The project could not be restored.', call, (answer) => answer === 'restored'))) return false;
  const audience = await logs().getAudience(project, spaceId);
  const restored = Object.assign(new QZ_Project().cast(project), { isdeleted: false, deletedon: null });
  const activity = recordActivity(['restore', id], audience.space, restored);
  logs().announceItem('atelionproject_restore', restored, audience, { logcmd: 'ITEM-RESTORED', activity });
  return true;
}

export async function deleteSpaceForever(space: QZ_Atelion): Promise<boolean> {
  return (await askForever('Are you sure you want to permanently delete this space and projects?', space.title)) && eraseSpace(space);
}

/** Deletes a workspace for good, for a caller that has asked the user itself, as is `eraseItem`. */
export async function eraseSpace(space: QZ_Atelion): Promise<boolean> {
  const user = QZ_UserSession.getUser();
  if (!(await attempt('The space could not be deleted.', QZ_AtelionManager.deleteSpacefromTrash(user, space.id, space.clientid))))
    return false;
  // Addressed to the user alone; no audience is looked up for a space that is erased.
  logs().announceSpace('atelion_trashdelete', space, [user.username]);
  return true;
}

export async function deleteItemForever(project: QZ_Project): Promise<boolean> {
  // Changes the wording of the question, not the deletion: a `thirdpartyapp` takes the general
  // path in `deleteAtService`.
  const deed = project.projectType === 'thirdpartyapp' ? 'unlink' : 'permanently delete';
  return (await askForever(`Are you sure you want to ${deed} this project?`, project.title)) && eraseItem(project);
}

/**
 * `notices` lists the commands to announce, in order, all to the same audience. An empty list
 * deletes without telling anybody.
 */
export async function eraseItem(project: QZ_Project, notices = ['atelionproject_trashdelete']): Promise<boolean> {
  // Looked up before the deletion, while the project is still there to be asked about.
  const audience = await logs().getAudience(project, project.spaceId);
  if (!(await attempt('The project could not be deleted.', deleteAtService(project)))) return false;
  for (const cmd of notices) logs().announceItem(cmd, project, audience);
  return true;
}

const askForever = (question: string, title: string) =>
  confirm(question, { action: 'Delete forever', detail: `“${title}” cannot be brought back.`, danger: true });

/** First the project leaves the lists, then its pages and files go. */
async function deleteAtService({ id, company, spaceId, projectType }: QZ_Project): Promise<boolean> {
  const user = QZ_UserSession.getUser();
  if (projectType === 'designfile') return QZ_DesignFileManager.deleteProject(user, company, id, spaceId);
  if (projectType === 'designembed') return QZ_DesignEmbedManager.deleteProject(user, company, id, spaceId);
  // A strict comparison: false stops here and leaves pages and files untouched, while an answer of
  // undefined or null counts as done. The last step reads its answer the same way.
  if ((await QZ_ProjectManager.deleteProjectOnly(user, company, id, spaceId)) === false) return false;
  return (await QZ_ProjectManager.deleteProject(user, company, id, spaceId)) !== false;
}
