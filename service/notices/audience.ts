import type { Notice } from '#contract/notices/channel.ts';
import type { AtelionRecord } from '#contract/records/AtelionRecord.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import type { Caller } from '../base/Caller.ts';
import { seesMembers } from '../store/members.ts';
import type { Subject } from './Subject.ts';

/** What concerns only the people whom its sender names; all else is for everybody. */
const personal = ['ADD-MENTION', 'ADD-MEMBER', 'DEL-MEMBER', 'ADD-SPACE-MEMBER', 'ADD-SPACE-OWNER', 'SPACE-LEFT'];

export const isPersonal = (logtype?: string | null): boolean => personal.includes(logtype ?? '');

/** Whom a sender tells of what is for everybody. Windows name them, and one that was not told who the members are cannot: then it is all but `except`. */
export function meantBy(caller: Caller, subject: Subject, named: readonly string[], except: readonly string[] = []): string[] {
  const left = new Set(except.map((userid) => userid.toLowerCase()));
  const all = knowsAll(caller, subject) ? named : [...named, ...subject.everybody];
  return [...new Set(all.map((userid) => userid.toLowerCase()))].filter((userid) => !left.has(userid));
}

function knowsAll({ service, user }: Caller, subject: Subject): boolean {
  // The window of somebody who has left asked before.
  if (!subject.roleOf(user.username)) return subject.formerRoleOf(user.username) !== 'Reviewer';
  return isToldOfAll(subject, service.projects.find(user, subject.projectId), service.spaces.find(user, subject.spaceId));
}

/** Whether these records of an item and its workspace tell their user who belongs there. With the item alone one learns of none in its workspace. */
export function isToldOfAll(subject: Subject, project?: ProjectRecord, space?: AtelionRecord): boolean {
  const records = [project, space].filter((record) => record !== undefined);
  return records.length > 0 && (!subject.space || space !== undefined) && records.every(seesMembers);
}

/** For a receiver who is not told of all members. Windows only look for their own user here, and an empty list to alert means everybody. */
export function namingOnly(
  username: string,
  { sender = '', notifyCollaborators: alerted = [], userObj }: Pick<Notice, 'sender' | 'notifyCollaborators' | 'userObj'>,
): Partial<Notice> {
  const isUser = (userid?: string) => userid?.toLowerCase() === username.toLowerCase();
  return {
    collaborators: [username],
    notifyCollaborators: alerted.length === 0 || alerted.some(isUser) ? [] : [sender],
    ...(userObj && { userObj: isUser(userObj.userid) ? userObj : { userid: '' } }),
  };
}
