import { QZ_AtelionManager, QZ_ProjectManager } from '#common/managers.ts';
import { problemText } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { mustArrive } from '#common/unfinished.ts';
import { notice } from '#common/widgets/notice.ts';
import { confirm } from '#common/widgets/questions.ts';
import type { ProjectRecord, Role } from '#contract/records/ProjectRecord.ts';
import type { LinkContents } from '#contract/records/SharingRecord.ts';
import { recordActivity } from '../notices/activity.ts';
import type { Audience, NamedSpace } from '../notices/LogController.ts';
import { attempt, logs } from './attempt.ts';

/** An item at one place, with all who have it there. */
interface Standing {
  readonly audience: Audience;
  /** Null when it cannot be looked up. */
  readonly record: ProjectRecord | null;
  /** The links that end with its own. */
  readonly pins: LinkContents['pins'];
}

interface Move {
  readonly project: QZ_Project;
  readonly before: Standing;
  readonly after: Standing;
  /** Why a link that a former move had ended has not come back. */
  readonly lostLink?: string;
}

const mostNames = 3;

/** The members of both places are told. Undefined when it fails, which the user has read. `former` is how it stood there before. */
export async function moveItem(
  project: QZ_Project,
  to: NamedSpace,
  failure = 'The project could not be moved.',
  former?: Standing,
): Promise<Move | undefined> {
  const { id, company, projectType } = project;
  const fromSpaceId = project.spaceId || 'default';
  // A window that closes meanwhile would never send the move.
  const before = await mustArrive(standingOf(project));
  const spaceId = to.id === 'default' ? null : to.id;
  const user = QZ_UserSession.getUser();
  const call = QZ_AtelionManager.updateProjectSpaceID(user, id, spaceId, fromSpaceId, to.clientid, company, projectType, company);
  if (!(await attempt(failure, call, (answer) => answer === 'success'))) return undefined;
  // It is where it belongs, if only on top of the others.
  if (former?.record && spaceId)
    await QZ_AtelionManager.updateProjectSort(user, [{ id, sort: former.record.sort }], spaceId, to.clientid).catch(reportError);
  const lostLink = former?.record?.share && !before.record?.share ? await restoreLinks(former.record, former.pins) : '';
  const moved = Object.assign(new QZ_Project().cast(project), { spaceId: to.id, company: to.clientid });
  const after = await standingOf(moved);
  const { sort = 0, share = false, publicURL = '' } = after.record ?? {};
  Object.assign(moved, { sort, share, publicURL });
  const audience = { ...after.audience, ids: [...new Set([...before.audience.ids, ...after.audience.ids])] };
  logs().announceItem('atelionproject_move', moved, audience, { fromSpaceId, activity: recordActivity(['move', id], to, moved) });
  return { project: moved, before, after, lostLink };
}

/** Turns on links under their former addresses, each of which may belong to something else by now. Answers what the user has to know. */
async function restoreLinks(project: Linked, pins: readonly Linked[]): Promise<string> {
  const restore = async ({ id, publicURL }: Linked) => {
    const call = QZ_ProjectManager.updateProjectPublic(QZ_UserSession.getUser(), { id, share: true }, publicURL);
    const answer = await call.catch(problemText);
    if (answer === 'success') return '';
    return `The public link “${publicURL}” is not back: ${answer === 'exist' ? 'something else has its address now' : answer}`;
  };
  // What was pinned from it is public only by way of that.
  let lost = await restore(project);
  if (!lost) for (const pin of pins) lost = (await restore(pin)) || lost;
  return lost;
}

type Linked = Pick<ProjectRecord, 'id' | 'publicURL'>;

/**
 * The user reads from whom a move has taken the item, and whether its link has ended with it, and can undo it. `follow` hears where it is,
 * then too.
 */
export async function moveAndTell(
  project: QZ_Project,
  to: NamedSpace,
  { failure, follow, undone }: { failure?: string; follow?: (to: NamedSpace) => unknown; undone?: Move } = {},
): Promise<boolean> {
  if (!undone && !(await mayGiveAway(project, to))) return false;
  const move = await moveItem(project, to, failure, undone?.before);
  if (!move) return false;
  follow?.(to);
  const losing = namesOfLosing(move);
  const more = Math.max(losing.length - mostNames, 0);
  const names = [...losing.slice(0, mostNames), ...(more ? [`${more} more`] : [])];
  const loss = losing.length > 0 ? `. ${new Intl.ListFormat('en').format(names)} no longer ${losing.length > 1 ? 'have' : 'has'} it` : '';
  const back = () => void moveAndTell(move.project, move.before.audience.space, { ...(follow && { follow }), undone: move });
  const hadLink = (undone ?? move).before.record?.share === true;
  const ended = hadLink && move.after.record?.share === false && 'Its public link has ended';
  const end = move.lostLink || ended ? `. ${move.lostLink || ended}` : '';
  notice(`Moved to ${to.title}${loss}${end}`, {
    icon: 'check',
    ...(!undone && mayMoveBack(move) && { action: 'Undo', run: back }),
    ...(move.lostLink && { time: 10_000 }),
  });
  return true;
}

/** Only the company that owns an item gives it away, so from a space of another one its user cannot take it back. */
function mayGiveAway({ title, company }: QZ_Project, to: NamedSpace): boolean | Promise<boolean> {
  if (to.id === 'default' || to.clientid === company) return true;
  const detail = `It then belongs to the owner of “${to.title}”, and only they can move it back.`;
  return confirm(`Move “${title}” to a space of somebody else?`, { detail, action: 'Move' });
}

async function standingOf(project: QZ_Project): Promise<Standing> {
  const [audience, record] = await Promise.all([
    logs().getAudience(project, project.spaceId),
    QZ_ProjectManager.getProjectInfoData(project.company, project.id).catch(() => null),
  ]);
  const contents = record?.share ? await QZ_ProjectManager.getLinkContents(project.id).catch(() => null) : null;
  return { audience, record, pins: contents?.pins ?? [] };
}

const holdersOf = ({ audience, record }: Standing) => [...audience.members, ...(record?.collaborators ?? [])];

function namesOfLosing({ before, after }: Move): string[] {
  const kept = new Set(holdersOf(after).map(({ userid }) => userid.toLowerCase()));
  const lost = holdersOf(before).filter(({ userid }) => !kept.has(userid.toLowerCase()) && !QZ_UserSession.isUser(userid));
  return [...new Map(lost.map(({ userid, name }) => [userid.toLowerCase(), name || userid])).values()];
}

/** The service lets nobody gain an item by moving it, and a share of the item itself that has ended does not come back. */
function mayMoveBack({ before, after }: Move): boolean {
  const { company } = QZ_UserSession.getUser();
  const kept = new Set(after.record?.collaborators.map(({ userid }) => userid));
  const isWhole = before.record?.collaborators.every(({ userid, type }) => type === 'Owner' || kept.has(userid));
  const { id, clientid } = before.audience.space;
  const staysInCompany = (id === 'default' ? company : clientid) === after.record?.company;
  const isOwned = before.audience.members.some(({ userid, type }) => type === 'Owner' && QZ_UserSession.isUser(userid));
  const may: Partial<Record<Role, boolean>> = {
    Owner: staysInCompany || company === after.record?.company,
    Admin: staysInCompany && id !== 'default' && !isOwned,
  };
  return isWhole === true && may[after.record?.permissionType ?? 'Reviewer'] === true;
}
