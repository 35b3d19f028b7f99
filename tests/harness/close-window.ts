import type { Locator, Page } from 'playwright';

/** Closes a window as its user does, who may be asked. */
export async function closeWindow(page: Page): Promise<void> {
  const browser = await page.context().newCDPSession(page);
  void browser.send('Page.close').catch(() => {});
}

/** Presses a button that closes its own window, which at times is gone before the browser has said that the click was done. */
export async function pressToClose(button: Locator): Promise<void> {
  await button.click().catch((error: Error) => error.message.includes('has been closed') || Promise.reject(error));
}
