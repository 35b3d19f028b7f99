import type { ProviderAttempt, ProviderTokens } from '../records/ProviderRecord.ts';
import type { UserRecord } from '../records/UserRecord.ts';

/** The service's user record with its session credential; the way between the processes turns the date into a text. */
export type SignedInUser = Omit<UserRecord, 'createDate'> & { createDate: Date | string };

export interface OwnMail {
  path: string;
  text: string;
}

export interface LoginOperations {
  /** The page that a window without a task opens: the dashboard once somebody is signed in. */
  findStartPage(): Promise<string>;
  /** Signs a user in to all windows. False when this machine has no keyring: the login then lasts until the application ends. */
  keepLogin(user: SignedInUser, isFromProvider: boolean): Promise<boolean>;
  /** Keeps the login in a file that only the user can read, on a machine without a keyring. False when the disk does not take it. */
  keepLoginInFile(): Promise<boolean>;
  signedInUser(): Promise<SignedInUser | undefined>;
  /** Whether an identity provider vouched for the signed-in user. */
  isProviderLogin(): Promise<boolean>;
  /** The stored login, once, when the service has asked for a mailed code before it holds again. */
  takeWaitingLogin(): Promise<{ user: SignedInUser; isFromProvider: boolean } | undefined>;
  /** Lets the user sign in with a provider in their own browser. Answers its tokens about them; undefined when they gave up. */
  askProvider(attempt: ProviderAttempt, username?: string): Promise<ProviderTokens | undefined>;
  cancelProvider(): Promise<void>;
  /** Waits on this machine for the user's own browser to come back with `state`. Answers where it is to go. */
  awaitBrowser(state: string): Promise<string>;
  /** The address that it came back with; undefined when that was given up. */
  browserCameBack(state: string): Promise<string | undefined>;
  forgetBrowser(state: string): Promise<void>;
  /**
   * The newest mail whose subject ends so, or the next older than the one at the path `before`: a service on this machine sends none, but
   * writes them down. Undefined with any other service.
   */
  findOwnMail(to: string, subject: string, before?: string): Promise<OwnMail | undefined>;
  /** Signs out: removes the login and all that the pages have stored in the browser. */
  forgetLogin(): Promise<void>;
}
