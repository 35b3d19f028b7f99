import type { Locator, Page } from 'playwright';
import { amount } from '../benchmark.ts';

/** Drags all that is on an open board, and puts it back. */
export async function dragWholeBoard(page: Page, things: Locator): Promise<void> {
  await page.keyboard.press('Control+a');
  const { x, y } = (await things.nth((await things.count()) >> 1).boundingBox()) ?? { x: 0, y: 0 };
  await page.mouse.move(x + 5, y + 5);
  await page.mouse.down();
  await page.mouse.move(x + 65, y + 45, { steps: 20 });
  await page.mouse.up();
  await page.waitForTimeout(amount(500, 100));
  await page.keyboard.press('Control+z');
  await page.waitForTimeout(amount(1000, 100));
}

/** Shows the whole board, and waits until what that brings has been drawn. */
export async function seeWhole(page: Page): Promise<void> {
  await page.evaluate(() => globalThis.qz_main.editorController?.zoomFit());
  await page.waitForTimeout(amount(2000, 100));
}

/** Lets the window leave the page: else it would ask whether to leave what is not saved yet. */
export const letGo = (page: Page): Promise<void> => page.evaluate(() => Reflect.get(globalThis, 'qz_main').letGo?.());
