import type { Page } from 'playwright';

/**
 * Waits until words have shown that `act` leads to, though it be for a moment only: the page notes them as they are written into it, from
 * before the act on. On a busy machine they may be gone by the next frame.
 */
export async function glimpse(page: Page, words: string, act: () => unknown): Promise<void> {
  const given = { words, name: `glimpse ${crypto.randomUUID()}` };
  await page.evaluate(look, given);
  await Promise.all([act(), page.waitForFunction(look, given, { polling: 100 })]);
}

/** Whether the words have shown since this was first asked in this document. */
function look({ words, name }: { readonly words: string; readonly name: string }): boolean {
  const shown = document.body?.textContent.includes(words) === true;
  const known: { hasShown: boolean } | undefined = Reflect.get(globalThis, name);
  if (known) return shown || known.hasShown;
  const noted = { hasShown: shown };
  Reflect.set(globalThis, name, noted);
  const watch = new MutationObserver((changes) => {
    const places = new Set(changes.map(({ target }) => (target instanceof Element ? target : target.parentElement)));
    noted.hasShown ||= [...places].some((place) => place?.textContent.includes(words));
    if (noted.hasShown) watch.disconnect();
  });
  watch.observe(document, { subtree: true, childList: true, characterData: true });
  return shown;
}
