import { z } from 'zod';
import { aiStart } from '../ai/start.ts';
import type { MailFate } from '../mails.ts';
import type { ProviderAttempt, ProviderName } from '../records/ProviderRecord.ts';
import type { UserRecord } from '../records/UserRecord.ts';
import { type Calls, call, email, flag, longText, text, unread, user } from '../shapes.ts';

/** A user whose sign-in may still wait for its code, so that the transport cannot speak for it yet. */
const signingIn = z.object({ username: email, password: text });

/** Signs users in. A refused sign-in answers null. */
export const QZ_Authentication = {
  /** The first sign-in with a typed password. */
  checkUserDesktop: call({ username: email }, { password: text }, { decrypt: flag }).answers<UserRecord | null>(),
  /** Checks a stored session credential when `decrypt` is false, otherwise a typed password. */
  checkUser: call(
    { username: email },
    { secret: text },
    { decrypt: flag.optional() },
    { firstLogin: flag.optional() },
  ).answers<UserRecord | null>(),
  /** Mails the one-time code of a sign-in that waits for it, and answers what becomes of that mail. An older service answers nothing. */
  send2faOTP: call({ user: signingIn }).answers<MailFate | undefined>(),
  /**
   * Registers the two ids by which another window or the code check proves that it belongs to this sign-in. What the window of the key
   * `before` begins with, that of this one does too.
   */
  addSecureKeyHash: call({ user: signingIn }, { publicId: text }, { privateId: text }, { before: text.optional() }).answers(),
  /** Registers the ids of one of the older web applications, which the local service does not have. */
  addSecureKeyHashSwitchApp: call({ user }, { publicId: text }, { privateId: text }).answers(),
  /** Registers the ids of the window of a new project, with what its assistant is asked first. Refuses where no model could answer. */
  addSecureKeyHashAIStart: call({ user }, { publicId: text }, { privateId: text }, { start: aiStart }).answers(),
  /** `about` is the id of a project, or empty. */
  addUserLog: call(
    { email: unread<string>() },
    { ip: unread<string>() },
    { logtype: text },
    { log: z.string().max(20_000) },
    { about: text.nullish() },
    { internal: flag },
  ).answers(),
  /** Spends the key that a window was opened with; refuses one that is spent or another user's. Answers the prompt that the window starts from, if any. */
  checkSecureKeyHash: call({ user }, { publicId: text }).answers<string>(),
  /** The providers with which anybody can sign in on this service. */
  listProviders: call().answers<ProviderName[]>(),
  /** Begins a sign-in at a provider. For single sign-on the address tells whose team's provider is meant. */
  beginProviderSignIn: call({ provider: z.enum(['google', 'microsoft', 'apple', 'sso']) }, { username: email }).answers<ProviderAttempt>(),
  /** Ends that sign-in, once, with the provider's ID token. With the access token the provider tells what that leaves out. */
  checkProviderToken: call({ ticket: text }, { token: longText }, { access: longText.optional() }).answers<UserRecord | null>(),
  verifyOTP: call({ username: email }, { publicId: text }, { code: text }).answers<UserRecord | null>(),
};
export type QZ_Authentication = Calls<typeof QZ_Authentication>;
