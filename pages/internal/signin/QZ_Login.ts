import { QZ_Authentication } from '#common/managers.ts';
import { shell } from '#common/shell.ts';
import type { MailFate } from '#contract/mails.ts';
import type { SignedInUser } from '#contract/main/login.ts';
import type { ProviderName } from '#contract/records/ProviderRecord.ts';
import { noteThatLoginEnds } from '#subjects/account/staying-signed-in.ts';

/** The next step of a sign-in: after `done` the window goes on to the dashboard by itself. */
export type SignInStep = 'refused' | 'cancelled' | 'code' | 'done';

/** A sign-in, from the typed password or an identity provider to the dashboard. Rejects when the service does not answer. */
export class QZ_Login {
  /** The sign-in that waits for its mailed code. */
  otpUsername = '';
  /** Why it needs one. */
  otpReason = '';
  /** What becomes of the mail with it, where the service tells. */
  otpMail: MailFate | undefined;
  private otpPublicid = '';
  private otpGoogleuser = false;

  /** `only` is whose work the window holds that frames this page. */
  constructor(private readonly only?: string | null) {}

  async checkLogin(username: string, password: string): Promise<SignInStep> {
    return this.redirect(await QZ_Authentication.checkUserDesktop(username, password, true), false);
  }

  /** `username` tells single sign-on whose team it is. The end of `lifetime` cancels. */
  async signInWith(provider: ProviderName, username: string, lifetime: AbortSignal): Promise<SignInStep> {
    const attempt = await QZ_Authentication.beginProviderSignIn(provider, username);
    if (lifetime.aborted) return 'cancelled';
    lifetime.addEventListener('abort', () => void shell.cancelProvider());
    const tokens = await shell.askProvider(attempt, username).catch((error: Error) => {
      console.error(`${provider === 'microsoft' ? 'MS' : provider} sign-in error: `, error.message);
      throw new Error('The identity provider could not be asked. Try again.');
    });
    if (!tokens) return 'cancelled';
    return this.redirect(await QZ_Authentication.checkProviderToken(attempt.ticket, tokens.token, tokens.access), true);
  }

  /** Goes on with a stored login for which the service wants a code. */
  async resume(): Promise<SignInStep> {
    const waiting = await shell.takeWaitingLogin();
    return waiting ? this.redirect(waiting.user, waiting.isFromProvider) : 'cancelled';
  }

  async verifyOTP(code: string): Promise<SignInStep> {
    return this.redirect(await QZ_Authentication.verifyOTP(this.otpUsername, this.otpPublicid, code), this.otpGoogleuser);
  }

  /** Judges the service's answer; `glogin` says that an identity provider vouched for the user. */
  async redirect(user: SignedInUser | null, glogin: boolean): Promise<SignInStep> {
    if (!user?.password) return 'refused';
    if (this.only && user.username.toLowerCase() !== this.only.toLowerCase()) throw new Error(`Sign in as ${this.only}.`);
    if (user.auth2fa) return this.askForCode(user, glogin);
    const [isKept] = await Promise.all([shell.keepLogin(user, glogin), shell.setOffline(false)]);
    if (!isKept) noteThatLoginEnds();
    if (parent !== window) parent.postMessage({ cmd: 'signedin' }, location.origin);
    else location.replace('dashboard.html');
    return 'done';
  }

  private async askForCode(user: SignedInUser, glogin: boolean): Promise<SignInStep> {
    this.otpUsername = user.username;
    this.otpReason = user.isGuessed
      ? 'This is asked since somebody has tried to guess your password.'
      : 'This is asked since 2FA is enabled for your account.';
    this.otpPublicid = crypto.randomUUID();
    this.otpGoogleuser = glogin;
    this.otpMail = await QZ_Authentication.send2faOTP(user);
    await QZ_Authentication.addSecureKeyHash(user, this.otpPublicid, crypto.randomUUID());
    return 'code';
  }
}
