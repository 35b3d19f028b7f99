import { nullText, record } from './record.ts';

/** The answers a user gave at the first sign-in. */
export class UserOnboard extends record({ clientid: nullText, industry: nullText, role: nullText, teamsize: nullText }) {}

/** The user's account options; `onboard` says that the first questions are answered. */
export class UserOptions extends record({
  clientid: nullText,
  onboard: null as boolean | null,
  updates: null as boolean | null,
  inviteid: nullText,
  useronboard: null as UserOnboard | null,
}) {}
