import type { Service } from '../Service.ts';
import { namingOnly } from './audience.ts';
import { Subject } from './Subject.ts';

/**
 * Has open windows show whom `join` makes a member of what they were invited to: in lists of members, and to themselves. No window has done it
 * that would tell the others.
 */
export function letJoin({ database, notices, rooms, spaces, projects }: Service, username: string, join: () => void): void {
  const sql = "SELECT coalesce(spaceid, '') AS spaceId, coalesce(projectid, '') AS projectId FROM invitations WHERE userid = ?";
  const places = database.all<{ spaceId: string; projectId: string }>(sql, username);
  join();
  const tell = () => {
    tellInvited({ notices }, [username]);
    for (const { spaceId, projectId } of places) {
      const subject = new Subject(database, spaceId, projectId);
      if (!subject.roleOf(username) || subject.isInTrash) continue;
      for (const userid of subject.everybody)
        notices.tell(userid, ({ user }) => ({
          ...(spaceId
            ? { cmd: 'atelion_addcollaborator', space: spaces.find(user, spaceId) }
            : { cmd: 'ateliondefault_addcollaborator', project: projects.find(user, projectId) }),
          sessionID: '',
          ...namingOnly(user.username, { userObj: { userid: username } }),
        }));
      if (projectId) rooms.tellPresence(projectId);
    }
  };
  // It may be part of a larger change, which can still fail, or is only tried at first.
  if (places.length > 0) queueMicrotask(tell);
}

/** Has the windows of these users look again at what invites them. */
export function tellInvited({ notices }: Pick<Service, 'notices'>, usernames: readonly string[]): void {
  for (const username of usernames) notices.tell(username, () => ({ cmd: 'invited', sessionID: '' }));
}

/** Who has an account and is invited somewhere all the same. */
export const whoIsInvited = ({ database }: Service): string[] =>
  database
    .all<{ username: string }>('SELECT DISTINCT username FROM invitations JOIN users ON username = userid')
    .map(({ username }) => username);
