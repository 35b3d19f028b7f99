import { record, text } from './record.ts';

/** The answers a user gave at the first sign-in. */
export class UserOnboard extends record({ clientid: text, industry: text, role: text, teamsize: text }) {}

/** The user's account options; `onboard` says that the first questions are answered. */
export class UserOptions extends record({
  clientid: text,
  onboard: null as boolean | null,
  updates: null as boolean | null,
  inviteid: text,
  useronboard: null as UserOnboard | null,
}) {}
