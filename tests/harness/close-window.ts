import type { Page } from 'playwright';

/** Closes a window as its user does, who may be asked. */
export async function closeWindow(page: Page): Promise<void> {
  // With a listener, the program that drives the test answers no question by itself.
  page.on('dialog', () => {});
  const browser = await page.context().newCDPSession(page);
  void browser.send('Page.close').catch(() => {});
}
