/** The signed-in user as the service answers it; most calls carry it as their first argument. */
export interface UserRecord {
  /** The e-mail address, which is the user id everywhere. */
  username: string;
  /** An addition: it stays when the account gets another address, and no other account ever has it. */
  accountId?: string;
  /** The session credential that the service issued, never the typed password. */
  password: string;
  firstName: string;
  lastName: string;
  /** The id of the company that owns the user's projects and workspaces. */
  company: string;
  /** The user name of the owner of the user's team. */
  teamLicenseOwner: string;
  isTeamLicenseOwner: boolean;
  type: string;
  accountType: string;
  createDate: Date;
  /** `flag` says for each application whether its e-mail alerts are on. */
  emailAlert: { flag: Record<string, boolean> };
  /** A one-time code is still needed: until then the credential opens nothing but the code check. */
  auth2fa: boolean;
  /** It is needed only since strangers are guessing the password. */
  isGuessed?: boolean;
}

/** The editors whose comments can be mailed: for wireframes and for whiteboards. */
export const alertApplications = ['lattico', 'mindcove'] as const;

/** What the service reads of a user argument. */
export type Credentials = Pick<UserRecord, 'username' | 'password'>;

/** What the link to a new address says of who wants it. */
export interface AddressChangeRecord {
  /** The present address of the account. */
  username: string;
  newUsername: string;
  /** The name of its user. */
  name: string;
}
