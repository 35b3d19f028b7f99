import type { UserRecord } from '../records/UserRecord.ts';

/** The service's user record with its session credential; the way between the processes turns the date into a text. */
export type SignedInUser = Omit<UserRecord, 'createDate'> & { createDate: Date | string };

export interface LoginOperations {
  /** The page that a window without a task opens: the dashboard once somebody is signed in. */
  findStartPage(): Promise<string>;
  /** Signs a user in to all windows. False when this machine has no keyring: the login then lasts until the application ends. */
  keepLogin(user: SignedInUser, isFromProvider: boolean): Promise<boolean>;
  signedInUser(): Promise<SignedInUser | undefined>;
  /** Signs out: removes the login and all that the pages have stored in the browser. */
  forgetLogin(): Promise<void>;
}
