import type { Page } from 'playwright';

/** Closes a window as its user does, who may be asked. */
export async function closeWindow(page: Page): Promise<void> {
  const browser = await page.context().newCDPSession(page);
  void browser.send('Page.close').catch(() => {});
}
