import type { UserRecord } from '../../../contract/records/UserRecord.ts';
import { QZ_Authentication } from '../common/managers.ts';
import { shell } from '../common/shell.ts';
import { leaveNotice } from '../common/widgets/notice.ts';

/** What an answer of the service leads to: after `done` the window goes on to the dashboard by itself. */
export type SignInStep = 'refused' | 'code' | 'done';

/** One sign-in, from the typed password to the dashboard. It rejects when the service does not answer. */
export class QZ_Login {
  /** The sign-in that waits for its mailed code. */
  private otpUsername = '';
  private otpPublicid = '';
  private otpGoogleuser = false;

  async checkLogin(username: string, password: string): Promise<SignInStep> {
    return this.redirect(await QZ_Authentication.checkUserDesktop(username, password, true), false);
  }

  async verifyOTP(code: string): Promise<SignInStep> {
    return this.redirect(await QZ_Authentication.verifyOTP(this.otpUsername, this.otpPublicid, code), this.otpGoogleuser);
  }

  /** Judges the service's answer; `glogin` says that an identity provider vouched for the user. */
  async redirect(user: UserRecord | null, glogin: boolean): Promise<SignInStep> {
    if (!user?.password) return 'refused';
    if (user.auth2fa) return this.askForCode(user, glogin);
    const [isKept] = await Promise.all([shell.keepLogin(user, glogin), shell.setOffline(false)]);
    if (!isKept) leaveNotice('This computer has no keyring, so your login lasts until Quazel ends.');
    location.replace('dashboard.html');
    return 'done';
  }

  private async askForCode(user: UserRecord, glogin: boolean): Promise<SignInStep> {
    this.otpUsername = user.username;
    this.otpPublicid = crypto.randomUUID();
    this.otpGoogleuser = glogin;
    await QZ_Authentication.send2faOTP(user);
    await QZ_Authentication.addSecureKeyHash(user, this.otpPublicid, crypto.randomUUID());
    return 'code';
  }
}
