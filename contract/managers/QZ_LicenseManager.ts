import { type Calls, call, flag, unread, user } from '../shapes.ts';

export const QZ_LicenseManager = {
  /** The people of the user's team; "accepted" are those who have taken their seat. */
  getLicenseData: call({ user }, { owner: unread<string>() }, { flag }).answers<{
    userLicenses: { email: string; name: string; status: string }[];
  } | null>(),
};
export type QZ_LicenseManager = Calls<typeof QZ_LicenseManager>;
