/*
 * Runs two signed-in programs on one service and lets both write in the same long document, to
 * find the longest task that blocks either window. The setup must keep its order: the service
 * comes first, then the second user, the board, and the right to edit it. Each run opens the
 * document in both windows, clears the noted tasks, changes everything in one while typing in the
 * other, and reads the longest task of each.
 */
import type { Page } from 'playwright';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { amount, type Benchmark } from './benchmark.ts';
import { longDocument } from './support/half-year.ts';
import { forgetTasks, longestTask, noteLongTasks, noticed } from './support/long-tasks.ts';
import { openBoard } from './support/open-board.ts';
import { startProgram } from './support/start-program.ts';
import { startSignedIn } from './support/start-signed-in.ts';
import { letGo } from './support/whole-board.ts';

const ada = await startSignedIn();
/**
 * The second program is started with the address of the first one's service, so that both work on
 * the same board.
 */
const grace = await startProgram(await ada.page.evaluate(() => Reflect.get(globalThis, 'shared').service.url));
const member = await ada.service.signUp('grace@example.com', 'Grace', 'Hopper');
await grace.page.evaluate((user) => Reflect.get(globalThis, 'shell').keepLogin(user, false), { ...member });
await ada.addBoard('report', longDocument(amount(60, 2)));
await ada.service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada.user).addCollaborator(ada.user, 'report', member.username, 'Editor');
const windows = [ada.page, grace.page];
for (const page of windows) await noteLongTasks(page);

/** The longest time for which either window stands still while one of two who write in a document of 60 pages changes all of it. */
export default {
  limit: 1,
  pairs: 3,
  async ours() {
    const { keyboard } = ada.page;
    await write(ada.page, await ada.addressOf('mindcove-editorview', 'report'));
    await write(grace.page, await ada.addressOf('mindcove-editorview', 'report', '', member));
    // Forgotten only once both windows are ready, so that opening the document does not count.
    for (const page of windows) await forgetTasks(page);
    // Bold and deletion are each undone before the next change, so the following round again has
    // the whole text to work on. The last round pastes the document over itself.
    for (const keys of [['Control+b'], ['Control+z'], ['Delete'], ['Control+z'], ['Control+c', 'Control+v']]) {
      await keyboard.press('Control+a');
      // The whole document is selected anew before every round, since undoing or pasting may leave
      // another selection.
      for (const key of keys) await keyboard.press(key);
      await grace.page.keyboard.type(' and more', { delay: 50 });
      // Time for the changes to reach the other window, whose work on them belongs to the
      // measurement.
      await ada.page.waitForTimeout(amount(1500, 100));
    }
    const times = await Promise.all(windows.map(longestTask));
    for (const page of windows) await letGo(page);
    return Math.max(...times);
  },
  bare: noticed,
  async tearDown() {
    // The second program goes first, as it depends on the service of the other.
    await grace.end();
    await ada.end();
  },
} satisfies Benchmark;

/** Opens the document and goes into its second paragraph. */
async function write(page: Page, address: string): Promise<void> {
  await openBoard(page, address);
  await page.evaluate(() => {
    // At full size and with the top left corner in view, the second paragraph can be hit by the
    // double click below.
    const editor = globalThis.qz_main.editorController;
    editor?.zoomTo(1);
    editor?.showBox({ x: 0, y: 0, width: 900, height: 600 });
  });
  await page.locator('.written-text p').nth(1).dblclick({ force: true });
  // Keys sent before the text has the focus would go elsewhere.
  await page.locator('.ProseMirror-focused').waitFor();
  await page.waitForTimeout(amount(1500, 100));
}
