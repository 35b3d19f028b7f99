import type { Page } from 'playwright';

/** In the code of a key that an input method takes. */
const taken = { type: 'rawKeyDown', windowsVirtualKeyCode: 229 } as const;

/** Writes with an input method, as on a Japanese computer: each step is what shows after another key, as "k", "か", "かい". */
export async function beginWords(page: Page, ...steps: readonly string[]): Promise<void> {
  // Browsers give a key to an input method only in a text field.
  await page.waitForFunction(() => {
    let focused = document.activeElement;
    while (focused?.shadowRoot?.activeElement) focused = focused.shadowRoot.activeElement;
    return focused?.matches(':read-write');
  });
  const devtools = await page.context().newCDPSession(page);
  for (const text of steps) {
    await devtools.send('Input.dispatchKeyEvent', { ...taken, key: 'Process' });
    await devtools.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
    await devtools.send('Input.dispatchKeyEvent', { type: 'keyUp', key: 'Process' });
  }
  await devtools.detach();
}

/**
 * The same, and Enter takes the last step. Some browsers tell of that Enter while the word is composed, others right after it; here both do.
 */
export async function composeWords(page: Page, ...steps: readonly string[]): Promise<void> {
  await beginWords(page, ...steps);
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Input.dispatchKeyEvent', { ...taken, key: 'Enter' });
  await devtools.send('Input.insertText', { text: steps.at(-1) ?? '' });
  await devtools.send('Input.dispatchKeyEvent', { ...taken, key: 'Enter' });
  await devtools.send('Input.dispatchKeyEvent', { type: 'keyUp', key: 'Enter' });
  await devtools.detach();
}
