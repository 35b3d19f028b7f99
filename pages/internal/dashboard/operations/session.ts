import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { shell } from '#common/shell.ts';
import { alert, confirm } from '#common/widgets/questions.ts';
import { signInAgain } from '#subjects/account/sign-in-again.ts';
import { mayLoseDrafts } from '#subjects/account/signing-out.ts';
import type { AccountTabId } from '../account/AccountController.ts';
import type { QZ_Main } from '../QZ_Main.ts';

/** The user's account, and the end of their session on this machine. */
export const sessionOperations = {
  /** The first window opens before the service has confirmed the stored sign-in. False when that no longer holds and the page leaves. */
  confirmSignIn(): Promise<boolean> {
    this.signInHolds ??= shell.findStartPage().then(async (page) => {
      const user = await shell.signedInUser();
      if (user) QZ_UserSession.setUser(user as never);
      else location.replace(page);
      this.redraw();
      return user !== undefined;
    });
    return this.signInHolds;
  },

  async openAccountSettings(tab?: AccountTabId): Promise<void> {
    const [{ AccountController }, isProviderLogin] = await Promise.all([
      import('../account/AccountController.ts'),
      shell.isProviderLogin(),
    ]);
    this.thirdPartyAuthAccess = isProviderLogin;
    this.accountController ??= new AccountController(this);
    await this.accountController.openAccountSettingsModalHandler(tab);
  },

  async openAISettings(): Promise<void> {
    await this.openAccountSettings('qzAccountAIBtn');
  },

  /** Only the account frame has one. In a window of its own it tells itself, and its host listens there. */
  tellFramingWindow(cmd: 'accountframeloaded' | 'accountframeclose' | 'accountframelogout'): void {
    if (this.accountFrame) parent.postMessage({ cmd }, location.origin);
  },

  /** Open projects stay open, and go on too. */
  async signInAgain(): Promise<void> {
    if (await signInAgain()) location.reload();
  },

  async logoutHandler(): Promise<void> {
    if (!QZ_UserSession.isSignedIn()) return alert('No User Logged In');
    const { username } = QZ_UserSession.getUser();
    if (await confirm(`Do you want to logout - '${username}' ?`, { action: 'Log out' })) await this.logoutSession();
  },

  /** Closes the user's projects, removes the stored sign-in and starts anew; nothing of it while the user keeps unsaved work. */
  async logoutSession(): Promise<void> {
    if (this.accountFrame) return this.tellFramingWindow('accountframelogout');
    if (!(await this.closeAllProjectWindows()) || !(await mayLoseDrafts())) return;
    await shell.forgetLogin();
    location.replace('launch.html');
  },
} satisfies ThisType<QZ_Main>;
