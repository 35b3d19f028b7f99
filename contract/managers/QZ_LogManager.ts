import { z } from 'zod';
import { type Calls, call, company, email, longText, projectId, spaceId, text, user } from '../shapes.ts';

/** An action as windows report it. The service adds who did it, and the text. */
const log = z.object({ logtype: text, logdata: longText.nullish(), projectid: projectId.optional(), spaceid: spaceId.optional() });

const emails = z.array(email).max(10_000);

/** Actions that alert other people. */
export const QZ_LogManager = {
  logSpaceNotification: call({ user }, { log: log.extend({ collaborators: emails, except: emails.optional() }) }).answers(),
  /** Alerts one member of an item. */
  add: call({ company }, { log }, { alert: z.object({ receiver: email }) }).answers(),
};
export type QZ_LogManager = Calls<typeof QZ_LogManager>;
