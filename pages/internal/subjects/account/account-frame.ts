import './account-frame.css';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { shell } from '#common/shell.ts';
import { alert } from '#common/widgets/questions.ts';

/**
 * Lays the dashboard's account settings over the window, from the page that is wanted. Resolves when they have closed, with the user as changed
 * there. True when the user logs out.
 */
export async function openAccountFrame(page: 'account' | 'ai' = 'account'): Promise<boolean> {
  const box = Object.assign(document.createElement('dialog'), { id: 'qzWSAccountFrame', ariaLabel: 'Account settings' });
  const frame = Object.assign(document.createElement('iframe'), { title: 'Account settings' });
  frame.src = `dashboard.html?accountframe=${page}&noLogWidget=true`;
  box.append(Object.assign(document.createElement('i'), { className: 'qz-spinner' }), frame);
  document.body.append(box);
  box.showModal();

  const end = new AbortController();
  const { cmd, error } = await new Promise<{ cmd?: string; error?: unknown }>((resolve) => {
    box.addEventListener('close', () => resolve({}), { signal: end.signal });
    const hear = ({ source, origin, data }: MessageEvent) => {
      if (source !== frame.contentWindow || origin !== location.origin) return;
      if (data?.cmd === 'accountframeloaded') box.classList.add('qzWSAFDone');
      if (data?.cmd === 'accountframeclose' || data?.cmd === 'accountframelogout') resolve(data);
    };
    addEventListener('message', hear, { signal: end.signal });
  });
  end.abort();
  box.close();
  box.remove();

  if (cmd === 'accountframelogout') return true;
  const user = await shell.signedInUser();
  if (user) QZ_UserSession.setUser(user as never);
  if (error) await alert(String(error));
  return false;
}
