import { z } from 'zod';
import type { OpenAtelionRecord } from '../records/AtelionRecord.ts';
import type { MembersRecord } from '../records/SharingRecord.ts';
import { type Calls, call, company, email, spaceId, unread, user } from '../shapes.ts';
import { memberCalls } from '../sharing.ts';

/** The members of workspaces. */
export const QZ_AtelionShareManager = {
  getSpaceShareData: call({ user }, { spaceId }, { company }).answers<Omit<OpenAtelionRecord, 'projects'> & MembersRecord>(),
  ...memberCalls({ spaceId }),
  /** Mails a member, or somebody invited, once more. */
  sendSpaceInvite: call(
    { user },
    { spaceId },
    { company },
    { title: unread<string>() },
    { cover: unread<string>() },
    { member: z.object({ userid: email }) },
  ).answers(),
  /** A link to hand over to somebody invited. */
  getSpaceInviteLink: call({ user }, { spaceId }, { userid: email }).answers<string>(),
  /** The user leaves. */
  removeAccessCollaborator: call({ user }, { spaceId }, { company }).answers<unknown>(),
};
export type QZ_AtelionShareManager = Calls<typeof QZ_AtelionShareManager>;
