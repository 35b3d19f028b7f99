import { amount, type Benchmark } from './benchmark.ts';
import { longSheet, longTable } from './support/half-year.ts';
import { startSignedIn } from './support/start-signed-in.ts';
import { touchBoards } from './support/touch-boards.ts';

const program = await startSignedIn();
const { page, addBoard } = program;
const { keyboard } = page;
const rows = amount(10_000, 60);
await addBoard('table', longTable(rows));
await addBoard('sheet', longSheet(rows));

/**
 * The longest time for which the window stands still while somebody writes in a board table and in a spreadsheet of ten thousand rows, changes
 * whole columns and rows of them, and takes each back.
 */
export default {
  limit: 1.35,
  pairs: 1,
  ...(await touchBoards(program, ['table', 'sheet'], {
    goThere: enter,
    touch: (board) => (board === 'table' ? touchTable() : touchSheet()),
  })),
} satisfies Benchmark;

/** The second cell of the second row. */
const cell = 'tbody tr:nth-of-type(2) td:nth-of-type(2)';

/** Goes into the board's table, whose first rows then show at full size. */
async function enter(): Promise<void> {
  await page.evaluate(() => {
    const editor = globalThis.qz_main.editorController;
    editor?.zoomTo(1);
    editor?.showBox({ x: 0, y: 0, width: 1000, height: 600 });
  });
  // All rows are measured by then.
  await page.waitForTimeout(amount(12_000, 300));
  await press(cell);
  await press(cell, { clickCount: 2 });
  await page.waitForTimeout(amount(1000, 100));
}

async function press(selector: string, options?: Parameters<typeof page.mouse.click>[2]): Promise<void> {
  const { x, y, width, height } = (await page.locator(selector).first().boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
  await page.mouse.click(x + width / 2, y + height / 2, options);
}

async function andBack(act: Promise<unknown>): Promise<void> {
  await act;
  await page.waitForTimeout(amount(1500, 100));
  await keyboard.press('Control+z');
  await page.waitForTimeout(amount(1500, 100));
}

const choose = (name: string) => press(`button.qz-row:has-text("${name}")`);

async function touchTable(): Promise<void> {
  await keyboard.type('Ship it', { delay: 50 });
  await keyboard.press('Escape');
  for (const name of ['Sort descending', 'Delete field']) {
    await press('th[data-field]:nth-of-type(2) button');
    await andBack(choose(name));
  }
  await keyboard.press('Escape');
  await keyboard.press('Escape');
  await andBack(keyboard.press('Control+d'));
}

async function touchSheet(): Promise<void> {
  await press('th[data-col="1"]');
  for (const key of ['Control+b', 'Delete', 'Alt+ArrowRight']) await andBack(keyboard.press(key));
  for (const [head, name] of [
    ['th[data-col="1"]', 'Insert column left'],
    ['th[data-col="1"]', 'Delete column'],
    ['th[data-row="4"]', 'Delete row'],
  ] as const) {
    await press(head, { button: 'right' });
    await andBack(choose(name));
  }
}
