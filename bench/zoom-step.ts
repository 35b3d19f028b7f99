import { amount, type Benchmark } from './benchmark.ts';
import { sheetBoard } from './support/half-year.ts';
import { forgetTasks, longestTask, noteLongTasks, noticed } from './support/long-tasks.ts';
import { openBoard } from './support/open-board.ts';
import { startSignedIn } from './support/start-signed-in.ts';

const { page, addBoard, addressOf, end } = await startSignedIn();
await noteLongTasks(page);
await addBoard('sheets', sheetBoard(amount(200, 5)));
await openBoard(page, await addressOf('mindcove-editorview', 'sheets'));
await page.evaluate(() => globalThis.qz_main.editorController?.zoomFit());
await page.waitForTimeout(amount(3000, 100));
await page.mouse.move(640, 400);

/** The longest time for which a turn of the wheel that zooms holds the window, among 200 sheets whose 24,000 cells are all too full. */
export default {
  limit: 1,
  pairs: 5,
  async ours() {
    await forgetTasks(page);
    await page.keyboard.down('Control');
    for (const turn of [-60, -60, 60, 60]) {
      await page.mouse.wheel(0, turn);
      await page.waitForTimeout(amount(300, 20));
    }
    await page.keyboard.up('Control');
    return longestTask(page);
  },
  bare: noticed,
  tearDown: end,
} satisfies Benchmark;
