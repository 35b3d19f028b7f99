/*
 * Shows a dashboard page in a modal dialog and waits for what that page posts back. One message
 * only marks the dialog as loaded; a close or logout message ends the wait, as does closing the
 * dialog. The dialog is then removed, and either the bar logs out or the session takes the
 * signed-in user anew.
 */
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { shell } from '#common/shell.ts';
import { alert } from '#common/widgets/questions.ts';
import type { DerezBarController } from './DerezBarController.ts';

/** Lays the dashboard's account settings over the window. Resolves when they have closed, with the user as changed there. */
export async function openAccountFrame(bar: DerezBarController): Promise<void> {
  const box = Object.assign(document.createElement('dialog'), { id: 'qzWSAccountFrame', ariaLabel: 'Account settings' });
  const frame = Object.assign(document.createElement('iframe'), { title: 'Account settings' });
  frame.src = 'dashboard.html?accountframe=account&noLogWidget=true';
  box.append(Object.assign(document.createElement('i'), { className: 'qz-spinner' }), frame);
  document.body.append(box);
  box.showModal();

  const end = new AbortController();
  const { cmd, error } = await new Promise<{ cmd?: string; error?: unknown }>((resolve) => {
    // Closing the dialog itself, as with Escape, posts no message, so this ends the wait with
    // neither a command nor an error.
    box.addEventListener('close', () => resolve({}), { signal: end.signal });
    const hear = ({ source, origin, data }: MessageEvent) => {
      // Other windows and frames can post messages here too.
      if (source !== frame.contentWindow || origin !== location.origin) return;
      if (data?.cmd === 'accountframeloaded') box.classList.add('qzWSAFDone');
      if (data?.cmd === 'accountframeclose' || data?.cmd === 'accountframelogout') resolve(data);
    };
    addEventListener('message', hear, { signal: end.signal });
  });
  end.abort();
  box.close();
  box.remove();

  if (cmd === 'accountframelogout') return bar.logout();
  const user = await shell.signedInUser();
  if (user) QZ_UserSession.setUser(user as never);
  if (error) await alert(String(error));
}
