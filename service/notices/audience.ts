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
  const [project, space] = [service.projects.find(user, subject.projectId), service.spaces.find(user, subject.spaceId)];
  // Whoever shares only the item is not told who is in its workspace.
  if (subject.space && !space) return false;
  return [project, space].every((record) => !record || seesMembers(record));
}
