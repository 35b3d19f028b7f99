import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { shell } from '#common/shell.ts';
import { alert } from '#common/widgets/questions.ts';
import { framePage } from './framed-page.ts';

/**
 * Lays the dashboard's account settings over the window, from the page that is wanted. Resolves when they have closed, with the user as changed
 * there. True when the user logs out.
 */
export async function openAccountFrame(page: 'account' | 'ai' = 'account'): Promise<boolean> {
  const address = `dashboard.html?accountframe=${page}&noLogWidget=true`;
  const ends = ['accountframeclose', 'accountframelogout'];
  const { cmd, error } = await framePage('qzWSAccountFrame', 'Account settings', address, ends);
  if (cmd === 'accountframelogout') return true;
  const user = await shell.signedInUser();
  if (user) QZ_UserSession.setUser(user as never);
  if (error) await alert(String(error));
  return false;
}
