import source from './hide-browser.page.js?raw';
import type { ProtocolSession } from './protocol.ts';

/** Keeps the browser's own keys, menus and windows out of a window, and out of every frame that comes into it. */
export async function hideBrowser(session: ProtocolSession): Promise<void> {
  // A frame of another site is a target of its own, and may be gone before it has answered.
  session.on('Target.attachedToTarget', ({ sessionId }) => hideBrowser(session.session(sessionId)).catch(() => {}));
  await Promise.all([
    session.send('Page.enable'),
    session.send('Page.addScriptToEvaluateOnNewDocument', { source, runImmediately: true }),
    session.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: false, flatten: true, filter: [{ type: 'iframe' }] }),
  ]);
}
