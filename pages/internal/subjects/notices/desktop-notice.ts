import { shell } from '#common/shell.ts';

/** Shows for four seconds on the desktop. A click brings this window to the front first. */
export function desktopNotice(title: string, body: string, click?: () => unknown): void {
  if (Notification.permission !== 'granted') return;
  const shown = new Notification(title, { body, icon: 'favicon.ico' });
  setTimeout(() => shown.close(), 4000);
  shown.onclick = async () => {
    await shell.focusWindow().catch(() => {});
    await click?.();
  };
}
