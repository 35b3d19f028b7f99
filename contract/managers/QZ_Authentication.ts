import type { Credentials, UserRecord } from '../records/UserRecord.ts';

/** Signs users in. A refused sign-in answers null. */
export interface QZ_Authentication {
  /** The first sign-in with a typed password. */
  checkUserDesktop(username: string, password: string, decrypt: true): Promise<UserRecord | null>;
  /** Checks a stored session credential when `decrypt` is false, otherwise a typed password. */
  checkUser(username: string, secret: string, decrypt?: boolean, firstLogin?: boolean): Promise<UserRecord | null>;
  /** Mails the one-time code of a sign-in that waits for it. */
  send2faOTP(user: Credentials): Promise<void>;
  /** Registers the two ids by which another window or the code check proves that it belongs to this sign-in. */
  addSecureKeyHash(user: Credentials, publicId: string, privateId: string): Promise<void>;
  /** Spends the key that a window was opened with; refuses one that is spent or another user's. Answers the prompt that the window starts from, if any. */
  checkSecureKeyHash(user: Credentials, publicId: string): Promise<string>;
  verifyOTP(username: string, publicId: string, code: string): Promise<UserRecord | null>;
}
