import { z } from 'zod';
import { firstName, lastName, newPassword, newUsername } from '../account-shapes.ts';
import type { MailFate } from '../mails.ts';
import type { DashboardListing } from '../records/AtelionRecord.ts';
import type { SSOSettings } from '../records/ProviderRecord.ts';
import type { SharedWorkRecord } from '../records/SharingRecord.ts';
import { alertApplications } from '../records/UserRecord.ts';
import { type Calls, call, count, email, flag, longText, text, unread, user } from '../shapes.ts';

const keyKinds = ['agent', 'notifications'] as const;

export interface AccountKey {
  /** An agent that writes for automations, or a browser that shows notifications while no window is open. */
  readonly kind: (typeof keyKinds)[number];
  readonly id: number;
  /** When it was connected, or last heard of. */
  readonly date: Date | null;
}

export const QZ_AccountManager = {
  getDashboardListing: call({ user }, { isIntegration: flag.optional() }).answers<DashboardListing>(),
  /** What the user answered at the first sign-in on the web. */
  getUserOptions: call({ user }).answers<object>(),
  emptyAlerts: call({ user }).answers(),
  /** Whether a sign-in asks the members of the user's team for a mailed code. */
  get2FA: call({ user }).answers<boolean>(),
  contactCustomerSupport: call({ user }, { subject: text }, { message: longText }, { clientVersion: text }).answers(),
  /** What has become of the last mails that went to these addresses for the user, in their order. Answers within seconds. */
  listMailFates: call({ user }, { addresses: z.array(email).max(400) }).answers<MailFate[]>(),
  /** Only the owner of the team may. */
  update2FA: call({ user }, { isOn: flag }).answers<boolean>(),

  changeProfileName: call({ firstName }, { lastName }, { username: unread<string>() }, { credential: unread<string>() }).answers(),
  /** False for a wrong password. The user's other sign-ins end. */
  changePassword: call({ user }, { password: text }, { newPassword }).answers<boolean>(),
  /** "verify" when a mailed link is to finish it; "fail", "wrongpass", "exists" and "limit" refuse; any other text says that it is done. */
  changeID: call({ user }, { newUsername }, { password: text }).answers<string>(),
  /** What the user owns and others have too. Where one of the team works there, it goes on under them once the account is deleted. */
  listSharedWork: call({ user }).answers<SharedWorkRecord[]>(),
  /** The key is the password, or the credential of a sign-in through an identity provider. Answers "success" when the account is gone. */
  deleteAccount: call({ user }, { key: text }).answers<string>(),
  /** The picture is a data address. */
  uploadProfilePhoto: call({ user }, { usernameMD5: unread<string>() }, { picture: longText }).answers(),
  removeProfileImage: call({ user }, { usernameMD5: unread<string>() }).answers(),
  updateCommentAlert: call({ user }, { isOn: flag }, { application: z.enum(alertApplications) }).answers(),

  /** What has a key of its own to the account, besides the browsers that `QZ_ClipManager` lists. */
  listKeys: call({ user }).answers<AccountKey[]>(),
  endKey: call({ user }, { kind: z.enum(keyKinds) }, { key: count }).answers(),

  /** These three are for the owner of the team only. */
  getSSOSettings: call({ user }).answers<SSOSettings>(),
  /** Empty texts switch single sign-on off. */
  saveSSOSettings: call({ user }, { issuer: text }, { clientId: text }).answers(),
  /** The token before it stops working. */
  generateSCIMToken: call({ user }).answers<string>(),
};
export type QZ_AccountManager = Calls<typeof QZ_AccountManager>;
