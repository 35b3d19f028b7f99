import type { AlertRecord } from '../records/LogRecord.ts';
import { type Calls, call, longText, text, unread, user } from '../shapes.ts';

/** The alerts of the user who calls. */
export const QZ_LogSharedManager = {
  /** The newest first. */
  list: call({ user }).answers<AlertRecord[] | null>(),
  readAll: call({ username: unread<string>() }).answers(),
  /** One that came with a notice is known by who caused it and by its words. */
  read: call({ creator: text }, { logMessage: longText }).answers(),
};
export type QZ_LogSharedManager = Calls<typeof QZ_LogSharedManager>;
