import { amount, type Benchmark } from './benchmark.ts';
import { longestTask, noteLongTasks, noticed } from './support/long-tasks.ts';
import { notesXML } from './support/notes.ts';
import { startSignedIn } from './support/start-signed-in.ts';
import { dragWholeBoard, letGo } from './support/whole-board.ts';

const { page, addBoard, addressOf, end } = await startSignedIn();
const count = amount(300, 10);
await addBoard('notes', notesXML(count));
await noteLongTasks(page);

/**
 * The longest time for which the window stands still while a board of 300 notes opens, and all of them are dragged, put back, deleted and
 * brought back. It takes less than 50 ms, of which the browser does not tell.
 */
export default {
  limit: 1,
  pairs: 5,
  async ours() {
    await page.goto(await addressOf('mindcove-editorview', 'notes'));
    const shown = page.locator('.qzWFCompCls');
    await shown.nth(count - 1).waitFor();
    await page.waitForTimeout(amount(1000, 100));
    await dragWholeBoard(page, shown);
    await page.keyboard.press('Control+a');
    await page.keyboard.press('Delete');
    await shown.first().waitFor({ state: 'detached' });
    await page.keyboard.press('Control+z');
    await shown.nth(count - 1).waitFor();
    await page.waitForTimeout(amount(1000, 100));
    await letGo(page);
    return longestTask(page);
  },
  bare: noticed,
  tearDown: end,
} satisfies Benchmark;
