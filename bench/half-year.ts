import { amount, type Benchmark } from './benchmark.ts';
import { startHalfYear } from './support/half-year-account.ts';
import { touchBoards } from './support/touch-boards.ts';

const account = await startHalfYear();
const { page } = account;

/**
 * The longest time for which the window stands still at any touch, on the account of a team after half a year: on its board of 3,000 things,
 * among 300 Kanbans, tables, drawings and the like, on the long Kanban, table and document, each seen as a whole.
 */
export default {
  limit: 1,
  pairs: 3,
  ...(await touchBoards(account, ['wall', 'tools', 'work', 'orders', 'report'], { touch })),
} satisfies Benchmark;

/** Turns the wheel, moves over things, selects one, moves it by keys, copies it, moves it by the pointer, writes in it, and takes all that back. */
async function touch(): Promise<void> {
  const { mouse, keyboard } = page;
  await mouse.move(640, 400);
  for (const turn of [60, 60, -60, -60]) await mouse.wheel(0, turn);
  await keyboard.down('Control');
  for (const turn of [-60, -60, 60, 60]) await mouse.wheel(0, turn);
  await keyboard.up('Control');
  await mouse.move(700, 440, { steps: 20 });
  const things = page.locator('.qzWFCompCls');
  const { x, y, width, height } = (await things.nth((await things.count()) >> 1).boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
  const [left, top] = [x + width / 2, Math.min(y + height / 2, 500)];
  await mouse.click(left, top);
  await keyboard.press('ArrowRight');
  await keyboard.press('Control+d');
  await page.waitForTimeout(amount(500, 50));
  await keyboard.press('Control+z');
  await mouse.click(left, top);
  await mouse.down();
  await mouse.move(left + 60, top + 40, { steps: 20 });
  await mouse.up();
  await keyboard.type('Ship it', { delay: 50 });
  await keyboard.press('Escape');
  await keyboard.press('Escape');
  for (let step = 0; step < 3; step++) await keyboard.press('Control+z');
  await page.waitForTimeout(amount(500, 50));
}
