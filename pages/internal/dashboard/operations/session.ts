import { QZ_UserSession } from '../../common/QZ_UserSession.ts';
import { shell } from '../../common/shell.ts';
import { alert, confirm } from '../../common/widgets/questions.ts';
import type { QZ_Main } from '../QZ_Main.ts';

/** The end of the user's session on this machine. */
export const sessionOperations = {
  async logoutHandler(): Promise<void> {
    if (!QZ_UserSession.isSignedIn()) return alert('No User Logged In');
    const { username } = QZ_UserSession.getUser();
    if (await confirm(`Do you want to logout - '${username}' ?`, { action: 'Log out' })) await this.logoutSession();
  },

  /** Closes the user's projects, removes the stored sign-in and starts anew. */
  async logoutSession(): Promise<void> {
    await this.closeAllProjectWindows();
    await shell.forgetLogin();
    location.replace('launch.html');
  },
} satisfies ThisType<QZ_Main>;
