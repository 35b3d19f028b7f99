import source from './hide-browser.page.js?raw';
import type { ProtocolSession } from './protocol.ts';

/** Keeps the browser's own keys, menus and windows out of a window, and out of every frame that comes into it. Developers keep its tools. */
export async function hideBrowser(session: ProtocolSession, keepsTools = false): Promise<void> {
  // A frame of another site is a target of its own, and may be gone before it has answered.
  session.on('Target.attachedToTarget', ({ sessionId }) => hideBrowser(session.session(sessionId), keepsTools).catch(() => {}));
  await Promise.all([
    session.send('Page.enable'),
    session.send('Page.addScriptToEvaluateOnNewDocument', { source: keepsTools ? leaveTools + source : source, runImmediately: true }),
    session.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: false, flatten: true, filter: [{ type: 'iframe' }] }),
  ]);
}

/** F12, F5 and the keys of the inspector, which the page then does not hear. */
const leaveTools = `addEventListener('keydown', (event) => {
  const { key, code, ctrlKey, shiftKey, metaKey, altKey } = event;
  const isInspector = /^Key[CIJ]$/.test(code) && ((ctrlKey && shiftKey) || (metaKey && altKey));
  if (isInspector || /^F(5|12)$/.test(key)) event.stopImmediatePropagation();
}, true);
`;
