import type { Service } from '../Service.ts';
import { Subject } from './Subject.ts';

/**
 * Has open windows show whom `join` makes a member of what they were invited to: in lists of members, and to themselves. No window has done it
 * that would tell the others.
 */
export function letJoin({ database, notices, rooms, spaces, projects }: Service, username: string, join: () => void): void {
  const sql = "SELECT coalesce(spaceid, '') AS spaceId, coalesce(projectid, '') AS projectId FROM invitations WHERE userid = ?";
  const places = database.all<{ spaceId: string; projectId: string }>(sql, username);
  join();
  for (const { spaceId, projectId } of places) {
    const subject = new Subject(database, spaceId, projectId);
    if (!subject.roleOf(username) || subject.isInTrash) continue;
    for (const userid of subject.everybody)
      notices.tell(userid, ({ user }) => ({
        ...(spaceId
          ? { cmd: 'atelion_addcollaborator', space: spaces.find(user, spaceId) }
          : { cmd: 'ateliondefault_addcollaborator', project: projects.find(user, projectId) }),
        sessionID: '',
        // Windows only look for their own user here, and not everybody may know the others.
        userObj: { userid: user.username === username ? username : '' },
      }));
    if (projectId) rooms.tellPresence(projectId);
  }
}
