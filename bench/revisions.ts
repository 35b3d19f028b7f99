import { amount, type Benchmark } from './benchmark.ts';
import { collectGarbage } from './support/collect-garbage.ts';
import { forgetTasks, longestTask, noteLongTasks, noticed } from './support/long-tasks.ts';
import { openBoard } from './support/open-board.ts';
import { startSignedIn } from './support/start-signed-in.ts';
import { storedPage } from './support/stored-page.ts';
import { letGo } from './support/whole-board.ts';

const count = amount(25_000, 600);
/** In milliseconds. A machine whose memory is full lets no program go on for minutes, and what was pressed comes after that. */
const patience = 300_000;
const { page, addBoard, addressOf, end } = await startSignedIn();
await addBoard('shapes', storedPage(count));
await noteLongTasks(page);
const tools = await page.context().newCDPSession(page);

/**
 * The longest time for which the window stands still while a revision of 25,000 shapes is looked at, restored, taken back, brought again and
 * taken back: at full size, and from so far off that half of them are in sight, on a light and a dark board. Above 1 it is the browser that
 * clears its memory.
 */
export default {
  limit: 1.5,
  pairs: 3,
  ours: async () => Math.max(await restoreAt(1), await restoreAt(0.1), await restoreAt(0.1, 'dark')),
  bare: noticed,
  tearDown: end,
} satisfies Benchmark;

async function restoreAt(scale: number, colorScheme: 'light' | 'dark' = 'light'): Promise<number> {
  await page.emulateMedia({ colorScheme });
  await openBoard(page, await addressOf('mindcove-editorview', 'shapes'));
  await page.evaluate((scale) => globalThis.qz_main.editorController?.zoomTo(scale), scale);
  // From afar they come over many frames.
  await page.waitForTimeout(amount(3000, 100));
  // Else it also measures what the runs before have left.
  await collectGarbage(tools);
  await page.waitForTimeout(amount(2000, 100));
  await forgetTasks(page);
  await page.evaluate(async () => {
    const revisions = await globalThis.qz_main.editorController?.use('revisionController');
    await revisions?.addRevision('All of it');
    await revisions?.listRevisions();
    if (revisions) revisions.selectedRevision = revisions.revisionCollection[0] ?? null;
    void revisions?.previewRevision();
  });
  // A search by roles would itself hold up a window with so many elements.
  const areDrawn = (count: number) => document.querySelector('dialog')?.getElementsByClassName('qzWFCompCls').length === count;
  await page.waitForFunction(areDrawn, count, { polling: 100, timeout: patience });
  await page.locator('dialog .qz-btn.is-main').click();
  await page.waitForFunction(() => globalThis.qz_main.editorController?.page?.undo.length === 1, null, { timeout: patience });
  for (const [key, steps] of [
    ['Control+z', 0],
    ['Control+y', 1],
    ['Control+z', 0],
  ] as const) {
    await page.keyboard.press(key);
    await page.waitForFunction(
      (steps) => {
        const { page, pageloaded } = globalThis.qz_main.editorController ?? {};
        return pageloaded && page?.undo.length === steps;
      },
      steps,
      { polling: 100, timeout: patience },
    );
    await page.waitForTimeout(amount(2000, 100));
  }
  await letGo(page);
  return longestTask(page);
}
