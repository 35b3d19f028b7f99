import type { AppWindow } from './app-window.ts';

/** Dims a window, and keeps mouse and keyboard from its page, while a question of its own is open. */
export async function whileCovered<Result>(window: AppWindow | undefined, ask: () => Promise<Result>): Promise<Result> {
  // The page may still be loading, as when the application starts.
  await window?.whenTrue(cover);
  try {
    return await ask();
  } finally {
    // The window may be closing.
    await window?.evaluate(`document.querySelector('[data-cover][open]')?.close()`).catch(() => {});
  }
}

/** Keeps a dialog in front of the window that it covers, until either closes. The desktop does not know that the two belong together. */
export async function keepInFront(dialog: AppWindow, covered: AppWindow): Promise<void> {
  while (!dialog.isClosed) {
    await dialog.focus();
    await covered.evaluate(whenUsed);
  }
}

/** The browser could ignore the page's input, but then the page would not hear either that its window has come to the front. */
const cover = `location.protocol !== 'about:' && (() => {
  const cover = Object.assign(document.createElement('dialog'), { closedBy: 'none', ariaLabel: 'Waiting for your answer' });
  cover.dataset.cover = '';
  cover.style.cssText = 'inset: 0; margin: 0; width: 100%; height: 100%; max-width: none; max-height: none; border: 0; outline: 0; background: #0003';
  for (const type of ['keydown', 'paste']) cover.addEventListener(type, (event) => event.stopPropagation());
  cover.addEventListener('close', () => cover.remove());
  document.documentElement.append(cover);
  cover.showModal();
  return true;
})()`;

const whenUsed = `new Promise((resolve) => {
  const waiting = new AbortController();
  for (const type of ['focus', 'pointerdown']) addEventListener(type, () => resolve(waiting.abort()), { signal: waiting.signal });
})`;
