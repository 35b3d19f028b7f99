import type { DashboardListing } from '../records/AtelionRecord.ts';
import { type Calls, call, flag, longText, text, user } from '../shapes.ts';

export const QZ_AccountManager = {
  getDashboardListing: call({ user }, { isIntegration: flag.optional() }).answers<DashboardListing>(),
  emptyAlerts: call({ user }).answers(),
  /** Whether a sign-in asks the members of the user's team for a mailed code. */
  get2FA: call({ user }).answers<boolean>(),
  contactCustomerSupport: call({ user }, { subject: text }, { message: longText }, { clientVersion: text }).answers(),
  /** For the owner of the team only. */
  update2FA: call({ user }, { isOn: flag }).answers<boolean>(),
};
export type QZ_AccountManager = Calls<typeof QZ_AccountManager>;
