import { z } from 'zod';
import { type Calls, call, company, email, projectId, unread, user } from '../shapes.ts';

export const QZ_UserManager = {
  /** Mails a member of a project, or somebody invited to it, once more. */
  sendInvite: call(
    { company },
    { user },
    { project: z.object({ id: projectId }) },
    { userid: email },
    { role: unread<string>() },
    { gappAccess: unread<boolean>() },
  ).answers(),
  /** A link to hand over to somebody invited. */
  getInviteLink: call({ user }, { projectId }, { userid: email }).answers<string>(),
};
export type QZ_UserManager = Calls<typeof QZ_UserManager>;
