import { QZ_AtelionManager, QZ_ProjectManager } from '#common/managers.ts';
import { QZ_Permission } from '#common/QZ_Permission.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { mustArrive } from '#common/unfinished.ts';
import { smallGuidGenerator } from '#common/utils/ids.ts';
import { notice } from '#common/widgets/notice.ts';
import { confirm } from '#common/widgets/questions.ts';
import { recordActivity } from '../notices/activity.ts';
import type { NamedSpace } from '../notices/LogController.ts';
import { isOwnProject } from '../sharing/open.ts';
import { attempt, logs } from './attempt.ts';
import { tellTrashed } from './trash-notice.ts';

// What is done to an item of a workspace. Lists learn of it from the notice, like those of the other members.

export async function renameItem(project: QZ_Project, title: string): Promise<boolean> {
  const renamed = changed(project, { title });
  const call = QZ_ProjectManager.rename(QZ_UserSession.getUser(), project.company, renamed);
  if (!(await attempt('The project could not be renamed.', call, (answer) => answer === 'updated'))) return false;
  await logs().announceRename(renamed, project.title);
  return true;
}

/** A locked project opens read-only for everyone. */
export async function setProjectLocked(project: QZ_Project, readonly: boolean): Promise<boolean> {
  const verb = readonly ? 'lock' : 'unlock';
  const asked = audienceOf(project);
  const call = QZ_ProjectManager[readonly ? 'updateReadonlyProject' : 'restoreReadonlyProject'](QZ_UserSession.getUser(), project);
  if (!(await attempt(`The project could not be ${verb}ed.`, call, Boolean))) return false;
  const audience = await asked;
  const activity = recordActivity([verb, project.id], audience.space, project);
  logs().announceItem(`atelionproject_${verb}`, changed(project, { readonly }), audience, { activity });
  return true;
}

/** Whether the user copies what belongs to somebody else: its owner has to allow it, and the user is asked. */
export async function mayCopyShared(project: QZ_Project): Promise<boolean> {
  // The owner of a copy could export it, so that right is needed, too.
  if (QZ_Permission.deny(project, 'canDuplicateProject') || QZ_Permission.deny(project, 'canExportData')) {
    notice('Permission denied by project owner: To clone project');
    return false;
  }
  return confirm(`This will create a new version of this project "${project.title}"  Continue?`, { action: 'Duplicate' });
}

/** A copy beside the original. */
export async function duplicateItem(project: QZ_Project): Promise<boolean> {
  if (!isOwnProject(project) && !(await mayCopyShared(project))) return false;
  const user = QZ_UserSession.getUser();
  const id = smallGuidGenerator();
  if (!(await attempt('The project could not be duplicated.', QZ_ProjectManager.duplicate(user, user.company, project, id)))) return false;
  const made = await QZ_ProjectManager.getProjectInfoData(user.company, id).catch(() => null);
  const copy = made ? new QZ_Project().cast(made) : changed(project, { id });
  const audience = await audienceOf(copy);
  logs().announceItem('atelionproject_add', copy, audience, { activity: recordActivity(['duplicate', id], audience.space, copy) });
  return true;
}

/** The other account gets a copy of its own, and the service tells it so. Rejects with the reason. */
export async function sendCopy(project: QZ_Project, given: string): Promise<void> {
  const email = given.trim();
  if (!email) throw new Error("Enter the receiver's email.");
  const answer = await QZ_ProjectManager.copyProject(QZ_UserSession.getUser(), project.company, project, email);
  if (answer === 'notexist') throw new Error(`No Quazel account uses ${email}.`);
  if (!answer || answer === 'fail') throw new Error('The copy could not be sent.');
}

/** Moves an item to the trash of the company that owns its workspace; the user is asked when that is another one. */
export async function trashItem(project: QZ_Project): Promise<boolean> {
  const user = QZ_UserSession.getUser();
  const audience = await audienceOf(project);
  const company = audience.space.id === 'default' ? user.company : audience.space.clientid;
  const question = "Note: This item will be moved to Trash bin of this space's owner, Continue?";
  if (company !== user.company && !(await confirm(question, { action: 'Continue', danger: true }))) return false;
  if (!(await attempt('The project could not be deleted.', QZ_ProjectManager.moveToTrashCan(user, company, project.id)))) return false;
  const activity = recordActivity(['trash', project.id], audience.space, project, { action: false });
  logs().announceItem('atelionproject_delete', project, audience, { logcmd: 'ITEM-TRASHED', activity });
  tellTrashed(project, company);
  return true;
}

/** Ends the user's own share in a project of somebody else. */
export async function leaveItem(project: QZ_Project): Promise<boolean> {
  const detail = `Remove "${project.title}" from your list? You lose access until it is shared again.`;
  if (!(await confirm('Remove from my list', { detail, action: 'Remove', danger: true }))) return false;
  const user = QZ_UserSession.getUser();
  const audience = await audienceOf(project);
  if (!(await attempt('The project could not be removed.', QZ_ProjectManager.deleteSharedProject(user, project.id), () => true)))
    return false;
  const userObj = audience.members.find(({ userid }) => QZ_UserSession.isUser(userid)) ?? { userid: user.username };
  logs().announceItem('ateliondefault_removecollaborator', project, audience, { logcmd: 'PROJECT-LEFT', userObj });
  return true;
}

/** The order of all items of a workspace. */
export async function saveOrder(space: NamedSpace, ids: string[]): Promise<boolean> {
  const order = ids.map((id, index) => ({ id, sort: index + 1 }));
  const call = QZ_AtelionManager.updateProjectSort(QZ_UserSession.getUser(), order, space.id, space.clientid);
  if (!(await attempt('The order could not be saved.', call, Boolean))) return false;
  const audience = await logs().getSpaceAudience(space);
  const projects = ids.map((id) => Object.assign(new QZ_Project(), { id }));
  logs().announceSpace('atelionproject_sort', { ...space, projects }, audience.ids);
  return true;
}

/** An empty icon gives the project that of its kind again. */
export function setItemIcon({ id, company }: Pick<QZ_Project, 'id' | 'company'>, icon: string): Promise<boolean> {
  const call = QZ_ProjectManager.setProjectIcon(QZ_UserSession.getUser(), company, id, icon);
  return attempt('The icon could not be changed.', call, (answer) => answer === 'updated');
}

/** What is done to an item waits for this: a window that closes meanwhile would never send it. */
const audienceOf = (project: QZ_Project) => mustArrive(logs().getAudience(project, project.spaceId));

const changed = (project: QZ_Project, change: Partial<QZ_Project>) => Object.assign(new QZ_Project().cast(project), change);
