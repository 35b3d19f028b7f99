import type { Page } from 'playwright';

/** Waits for words that may show for a moment only. Begin before they can come: the page itself looks at each frame. */
export const glimpse = async (page: Page, words: string): Promise<void> =>
  void (await page.waitForFunction((words) => document.body.textContent.includes(words), words));
