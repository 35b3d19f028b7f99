import { type Calls, call, unread } from '../shapes.ts';

/** The alerts of the user who calls. */
export const QZ_LogSharedManager = {
  readAll: call({ username: unread<string>() }).answers(),
};
export type QZ_LogSharedManager = Calls<typeof QZ_LogSharedManager>;
