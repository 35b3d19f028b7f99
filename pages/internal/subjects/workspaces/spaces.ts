/*
 * Creates, renames, trashes, leaves and hands over workspaces, each time by a call to the service
 * followed by a notice through `logs()`. The notice goes out after the call has succeeded, so a
 * refused change is never announced. Renaming, trashing and leaving run through `attempt` and
 * answer false on failure or refusal, whereas creating and transferring reject with an error for
 * the caller to show. Where others are told, the audience is requested before the change is made.
 */
import { QZ_AtelionManager, QZ_AtelionShareManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import { smallGuidGenerator } from '#common/utils/ids.ts';
import { confirm } from '#common/widgets/questions.ts';
import { longestTitle } from '#contract/records/ProjectRecord.ts';
import { recordActivity } from '../notices/activity.ts';
import { attempt, logs } from './attempt.ts';

// What is done to a workspace as a whole. Lists learn of it from the notice, like those of the other members.

/** Creates a workspace, with the next of the built-in covers if none is given. Rejects with the reason. */
export async function createSpace(given: string, chosenCover?: string): Promise<QZ_Atelion> {
  const user = QZ_UserSession.getUser();
  const title = given.trim();
  if (!title) throw new Error('Atelion title cannot be empty');
  if (title.length > longestTitle) throw new Error(tooLong);
  // `??` passes over null and undefined alone, so an empty `chosenCover` would be kept. The covers
  // module is loaded just when no cover was given, and the fixed name serves when it has none to
  // offer.
  const coverArt = chosenCover ?? (await (await import('./decoration/covers.ts')).offerCover()) ?? 'qzcoverart_gr1';
  const own = { creator: user.username, clientid: user.company, permissionType: 'Owner' as const, membersCount: 1 };
  const space = Object.assign(new QZ_Atelion(), { id: smallGuidGenerator(), title, coverArt }, own);
  // Not wrapped in `attempt`: a rejection goes straight to the caller, and the notice below is
  // skipped.
  await QZ_AtelionManager.create(user.company, space, user);
  logs().announceSpace('atelion_add', space, [user.username], { activity: recordActivity(['new', space.id], space) });
  return space;
}

export async function renameSpace(space: QZ_Atelion, given: string): Promise<boolean> {
  const { id, clientid, title: oldtitle } = space;
  const title = given.trim();
  // Holds a message or something falsy: blank input gives the empty-title text, a title over
  // `longestTitle` gives `tooLong`, and a fitting one gives false. The length is that of the
  // trimmed title, so surrounding spaces don't count.
  const refusal = title ? title.length > longestTitle && tooLong : 'Space title cannot be empty';
  // Requested alongside the rename and awaited after it has succeeded, so the two don't wait for
  // each other.
  const audience = logs().getSpaceAudience(space);
  // A refused title becomes a rejected promise, so it takes the same way through `attempt` as a
  // failed call, without reaching the service.
  const call = refusal
    ? Promise.reject(new Error(refusal))
    : QZ_AtelionManager.renameAtelion(QZ_UserSession.getUser(), id, clientid, title);
  if (!(await attempt('The space could not be renamed.', call))) return false;
  const renamed = Object.assign(new QZ_Atelion().cast(space), { title });
  const activity = recordActivity(['renamed', id], renamed);
  const { ids } = await audience;
  logs().announceSpace('atelion_rename', renamed, ids, { logcmd: 'SPACE-RENAMED', logdata: { oldtitle, newtitle: title }, activity });
  return true;
}

export async function trashSpace(space: QZ_Atelion): Promise<boolean> {
  const detail = 'Its members lose it with all its projects. You can restore it from the trash for 30 days.';
  if (!(await confirm(`Move “${space.title}” to the trash?`, { action: 'Move to trash', detail, danger: true }))) return false;
  // Has to come before the deletion, as the notice is meant for those who had the space until
  // then.
  const { ids } = await logs().getSpaceAudience(space);
  const call = QZ_AtelionManager.deleteAtelion(QZ_UserSession.getUser(), space.id, space.clientid);
  if (!(await attempt('The space could not be deleted.', call))) return false;
  logs().announceSpace('atelion_delete', space, ids, { logcmd: 'SPACE-TRASHED' });
  return true;
}

/** Ends the user's own membership; only the workspace's creator is alerted. */
export async function leaveSpace(space: QZ_Atelion): Promise<boolean> {
  if (!(await confirm('Are you sure you want to remove the access for this space ?', { action: 'Leave', danger: true }))) return false;
  const user = QZ_UserSession.getUser();
  // Read while the user still belongs to the space, because their own entry is looked up in
  // `members` below.
  const { ids, members } = await logs().getSpaceAudience(space);
  const call = QZ_AtelionShareManager.removeAccessCollaborator(user, space.id, space.clientid);
  if (!(await attempt('Your access could not be removed.', call))) return false;
  // If the list lacks the user, the notice still names who has left, by `userid` alone.
  const userObj = members.find(({ userid }) => QZ_UserSession.isUser(userid)) ?? { userid: user.username };
  logs().announceSpace('atelion_removecollaborator', space, ids, { logcmd: 'SPACE-LEFT', notifyCollaborators: [space.creator], userObj });
  return true;
}

/** The new owner's company gets the workspace with its items, and the user loses it. Rejects with the reason. */
export async function transferSpace(space: QZ_Atelion, email: string): Promise<void> {
  const { id, clientid, title, creator } = space;
  const { ids } = await logs().getSpaceAudience(space);
  const answer = await QZ_AtelionManager.changeOwner(QZ_UserSession.getUser(), { id, clientid, title, creator }, email);
  if (answer === 'notexists') throw new Error(`No account exists under ${email}.`);
  if (answer === 'notaccepted') throw new Error(`${email} has not accepted the license yet. They need to log in and accept it first.`);
  // Success is recognised by the prefix, not by a fixed word; a missing answer fails here too.
  if (!answer?.startsWith(newCompany)) throw new Error('Ownership could not be transferred.');
  // The rest of the answer is the new company: `newclientid_acme` gives the `clientid` `acme`.
  // Both notices below carry the space with its new owner.
  const handed = Object.assign(new QZ_Atelion().cast(space), { clientid: answer.slice(newCompany.length), creator: email });
  const activity = recordActivity(['owner', ''], handed, null, { label: email });
  // The new owner may already be a member, hence the set. With `ids` of ada and bob, ada handing
  // over to grace leaves bob and grace: ada must not get the notice that adds the space.
  const others = [...new Set([...ids, email])].filter((userid) => !QZ_UserSession.isUser(userid));
  logs().announceSpace('atelion_restore', handed, others, { logcmd: 'ADD-SPACE-OWNER', activity });
  // Goes to the former audience, naming the user as the one who has left.
  logs().announceSpace('atelion_removecollaborator', handed, ids, { userObj: { userid: QZ_UserSession.getUser().username } });
}

/**
 * These constants may stand below their uses because they are read when a function runs, not while
 * the module loads.
 */
const tooLong = `Space title cannot exceed ${longestTitle} characters`;
const newCompany = 'newclientid_';
