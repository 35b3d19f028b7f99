import { z } from 'zod';
import { newUsername } from '../account-shapes.ts';
import type { TeamMemberRecord } from '../records/SharingRecord.ts';
import { type Calls, call, company, email, flag, id, user } from '../shapes.ts';

/** The contacts of the user's own company, whichever one a call names. */
export const QZ_TeamManager = {
  /** The newest first. */
  list: call({ company }).answers<TeamMemberRecord[] | null>(),
  addMember: call({ company }, { member: z.object({ id, userid: newUsername }) }, { user }).answers<string>(),
  deleteMember: call({ user }, { userid: email }).answers(),
  /** The user joins the team that has offered a seat, or does not. */
  answerSeat: call({ user }, { team: id }, { isAccepted: flag }).answers(),
};
export type QZ_TeamManager = Calls<typeof QZ_TeamManager>;
