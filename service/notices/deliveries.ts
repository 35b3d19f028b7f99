import { z } from 'zod';
import { newActivity } from '#contract/managers/QZ_ProjectManager.ts';
import type { Notice } from '#contract/notices/channel.ts';
import { email, id, text } from '#contract/shapes.ts';
import type { Caller } from '../base/Caller.ts';
import { checkShape } from '../base/rights.ts';
import { Refusal } from '../Refusal.ts';
import { reachesRole } from '../store/members.ts';
import { PublicLinks } from '../store/PublicLinks.ts';
import { Activities, checkActivity } from './Activities.ts';
import { isPersonal, isToldOfAll, meantBy, namingOnly } from './audience.ts';
import { checkLog, readLogData } from './check-log.ts';
import { noticeCommands } from './commands.ts';
import { Imports } from './Imports.ts';
import { Subject } from './Subject.ts';

const names = z.array(email).max(10_000);
const imported = z
  .array(z.object({ id }).transform((item) => item.id))
  .max(1000)
  .catch([]);
const idsIn = 'SELECT value FROM json_each($ids)';
const inOrderOfImport = 'projects.rowid';

const shape = z.looseObject({
  cmd: text,
  sessionID: text,
  collaborators: names.nullish(),
  notifyCollaborators: names.nullish().transform((given) => given ?? []),
  except: names.default([]),
  logcmd: text.nullish(),
  space: z.object({ id, projects: z.array(z.union([id, z.object({ id })])).optional() }).nullish(),
  project: z.object({ id }).nullish(),
  designFile: z.looseObject({ id }).nullish(),
  spaceId: id.nullish(),
  userObj: z.object({ userid: email }).nullish(),
  activity: newActivity.nullish(),
});

export interface Delivery {
  username: string;
  write(receiver: Caller): Notice;
}

/**
 * The people who get a notice, each with its words. Named people get one only if they are members; the sender, the text and the records are
 * the service's own. Refuses a notice that the sender may not send, or that tells what has not happened.
 */
export function deliveriesOf(caller: Caller, message: unknown): Delivery[] {
  // In some messages `userobj` carries the sender's credential.
  const { userobj, collaborators, except, message: _, logcmd, logdata, space, project, activity, ...given } = checkShape(shape, message);
  const command = Object.hasOwn(noticeCommands, given.cmd) ? noticeCommands[given.cmd] : undefined;
  if (!command) throw new Refusal('The service does not know this message.');
  const { username: sender, firstName: senderName } = caller.user;
  const data = readLogData(logdata);
  const projectId = command.isOfItem ? String(project?.id ?? given.designFile?.id ?? data.projectid ?? '') : '';
  const subject = new Subject(caller.service.database, space?.id ?? given.spaceId ?? '', projectId);
  // Windows act on these, so they name the workspace in which the sender's right is checked, and no other.
  const place = {
    ...('spaceId' in given && { spaceId: subject.space?.id ?? 'default' }),
    ...('clientId' in given && { clientId: subject.space?.clientid }),
  };
  const author = given.cmd === 'addComment' && { username: sender, creatorName: `${senderName} ${caller.user.lastName}`.trim() };
  const about = { ...given, ...place, profileImage: undefined, sender, senderName, ...author } as Notice;
  // The order of workspaces is each user's own.
  if (given.cmd === 'atelion_sort') return [{ username: sender, write: () => ({ ...about, space }) }];

  const roleOf = (userid: string) => subject.roleOf(userid) ?? (command.isParting ? subject.formerRoleOf(userid) : undefined);
  if (!reachesRole(roleOf(sender), command.role)) throw new Refusal('You may not send this.');
  if (command.holds?.(subject, about) === false) throw new Refusal('This has not happened.');

  const { notifyCollaborators: alerted } = given;
  const told = collaborators ?? names.catch([]).parse(userobj);
  // Where all are alerted, that holds for those whom the sender does not know, too.
  if (told.every((userid) => alerted.includes(userid))) about.notifyCollaborators = [];
  const isForNamed = isPersonal(logcmd) && alerted.length === 0;
  const named = new Set(isForNamed ? told.map((userid) => userid.toLowerCase()) : meantBy(caller, subject, told, except));
  const audience = [...named].filter(roleOf);
  // People who share only the item are unknown to the workspace. Their lists follow, without an alert.
  const quiet = subject.projectMembers.filter((userid) => given.cmd.startsWith('atelionproject_') && !named.has(userid.toLowerCase()));
  const log = logcmd ? checkLog(subject, sender, logcmd, data) : undefined;
  const entry = activity ? checkActivity(caller, activity) : undefined;

  const isImport = given.cmd === 'atelion_addthirdpartyapp';
  const added = isImport && caller.service.use(Imports).announce(subject.spaceId, imported.parse(given.projects));
  if (added && added.length === 0) throw new Refusal('This has not happened.');

  const write = ({ service, user }: Caller, isNamed: boolean): Notice => {
    const theirs = { project: service.projects.find(user, projectId), space: service.spaces.find(user, subject.spaceId) };
    const hasAccess = Boolean(theirs.project || theirs.space);
    const link = given.cmd === 'atelionproject_share' && theirs.project && service.use(PublicLinks).permissionsOf(projectId, false);
    // People who have lost the item learn no more than that.
    const lost = given.cmd === 'atelionproject_move' && !hasAccess ? { cmd: 'atelionproject_delete' } : {};
    return {
      ...about,
      ...lost,
      ...(added && { projects: theirs.space ? service.projects.list(user, idsIn, { ids: JSON.stringify(added) }, inOrderOfImport) : [] }),
      collaborators: audience,
      ...(!isToldOfAll(subject, theirs.project, theirs.space) && namingOnly(user.username, about)),
      space: space && (theirs.space ? { ...theirs.space, projects: space.projects } : { id: space.id }),
      project: theirs.project ? { ...theirs.project, ...link } : project,
      ...(isNamed && hasAccess && { ...log, activity: entry && service.use(Activities).isListedFor(user, entry) ? entry : undefined }),
    };
  };
  return [
    ...audience.map((username) => ({ username, write: (receiver: Caller) => write(receiver, true) })),
    ...quiet.map((username) => ({ username, write: (receiver: Caller) => write(receiver, false) })),
  ];
}
