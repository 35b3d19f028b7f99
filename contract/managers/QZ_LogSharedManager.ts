import type { AlertRecord } from '../records/LogRecord.ts';
import { type Calls, call, unread, user } from '../shapes.ts';

/** The alerts of the user who calls. */
export const QZ_LogSharedManager = {
  /** The newest first. */
  list: call({ user }).answers<AlertRecord[] | null>(),
  readAll: call({ username: unread<string>() }).answers(),
};
export type QZ_LogSharedManager = Calls<typeof QZ_LogSharedManager>;
