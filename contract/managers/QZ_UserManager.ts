import { z } from 'zod';
import { type Calls, call, company, email, projectId, text, unread, user } from '../shapes.ts';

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
  /** How much is shared with the user's address and waits until that is confirmed. */
  countInvitations: call({ user }).answers<number>(),
  /** The key of a mailed link brings the user into all that the address was invited to; that of a link handed over, into its one item. */
  acceptInvitation: call({ user }, { key: text }).answers(),
};
export type QZ_UserManager = Calls<typeof QZ_UserManager>;
