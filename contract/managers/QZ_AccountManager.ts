import type { DashboardListing } from '../records/AtelionRecord.ts';
import type { Credentials } from '../records/UserRecord.ts';

export interface QZ_AccountManager {
  getDashboardListing(user: Credentials, isIntegration?: boolean): Promise<DashboardListing>;
  /** Whether a sign-in asks the members of the user's team for a mailed code. */
  get2FA(user: Credentials): Promise<boolean>;
  contactCustomerSupport(user: Credentials, subject: string, message: string, clientVersion: string): Promise<void>;
  /** For the owner of the team only. */
  update2FA(user: Credentials, isOn: boolean): Promise<boolean>;
}
