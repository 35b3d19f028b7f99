import type { Page } from 'playwright';
import { amount } from '../benchmark.ts';

/** Opens a board and waits until nothing more comes of it: what is drawn around the view follows over some frames. */
export async function openBoard(page: Page, address: string): Promise<void> {
  await page.goto(address);
  await page.waitForFunction(() => globalThis.qz_main?.editorController?.pageloaded);
  await page.waitForTimeout(amount(3000, 100));
}
