import { amount, type Benchmark } from './benchmark.ts';
import { halfYearBoard, toolBoard } from './support/half-year.ts';
import { forgetTasks, longestTask, noteLongTasks, noticed } from './support/long-tasks.ts';
import { openBoard } from './support/open-board.ts';
import { startSignedIn } from './support/start-signed-in.ts';
import { letGo } from './support/whole-board.ts';

const { page, addBoard, addressOf, end } = await startSignedIn();
const boards = { wall: halfYearBoard(amount(3000, 60)), tools: toolBoard(amount(300, 15)) };
await noteLongTasks(page);
for (const [id, form] of Object.entries(boards)) {
  await addBoard(id, form);
  await openBoard(page, await addressOf('mindcove-editorview', id));
  // The board opens there the next time: then nothing but what lies near the view has been drawn.
  await page.evaluate(() => globalThis.qz_main.editorController?.zoomTo(1));
  await page.waitForTimeout(amount(1000, 100));
  await letGo(page);
}

/**
 * The longest time for which the window stands still while a board is first seen as a whole: one of 3,000 things, and one of 300 Kanbans,
 * tables, drawings and the like. It takes 55 to 70 ms.
 */
export default {
  limit: 0.9,
  pairs: 5,
  async ours() {
    const times: number[] = [];
    for (const id of Object.keys(boards)) {
      await openBoard(page, await addressOf('mindcove-editorview', id));
      await forgetTasks(page);
      await page.evaluate(() => globalThis.qz_main.editorController?.zoomFit());
      await page.waitForTimeout(amount(2000, 100));
      times.push(await longestTask(page));
      await page.evaluate(() => globalThis.qz_main.editorController?.zoomTo(1));
      await letGo(page);
    }
    return Math.max(...times);
  },
  bare: noticed,
  tearDown: end,
} satisfies Benchmark;
