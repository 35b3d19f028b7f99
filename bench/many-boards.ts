/*
 * Fills one space with boards, then opens one of them beside the workspace list, searches that
 * list and reads the longest task noted on the page. The space, the boards and the noting of tasks
 * are set up once, before any run, while each run navigates anew.
 */
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import { amount, type Benchmark } from './benchmark.ts';
import { longestTask, noteLongTasks, noticed } from './support/long-tasks.ts';
import { startSignedIn } from './support/start-signed-in.ts';
import { letGo } from './support/whole-board.ts';

const { page, service, user, projects, addressOf, end } = await startSignedIn();
await service.manager<QZ_AtelionManager>('QZ_AtelionManager').create(user.company, { id: 'Research', title: 'Research' }, user);
const board = {
  projectType: 'uidrawing',
  drawingType: 'mindcove',
  spaceId: 'Research',
  data: '<qzproject><page eid="first"></page></qzproject>',
};
for (let index = 0; index < amount(2000, 20); index++)
  await projects.create(user, { ...board, id: `board${index}`, title: `Board ${index}` });
await noteLongTasks(page);

/** The longest time for which the window stands still while it opens beside 2,000 boards and is searched, against the 100 ms that people notice. */
export default {
  limit: 1,
  async ours() {
    await page.goto(await addressOf('mindcove-editorview', 'board5', '&space=Research&workspace=true'));
    // The sidebar must have stopped being inert and list the open board before the search begins.
    await page.locator('#qzWSSidebar:not([inert]) .qzWSItem[data-id="board5"]').first().waitFor();
    await page.waitForTimeout(amount(1000, 100));
    const search = page.getByRole('searchbox', { name: 'Search by name' });
    await search.pressSequentially('Board 15', { delay: 50 });
    // Waits until the first item matches, so that the search has done its work before the field is
    // emptied. Board 150 would satisfy this too.
    await page.waitForFunction(() => document.querySelector('.qzWSItem')?.textContent?.includes('Board 15'));
    await search.fill('');
    await page.waitForTimeout(300);
    // Read before letGo, which keeps the cost of leaving out of the figure.
    const longest = await longestTask(page);
    // The cursor is still in the search field.
    await letGo(page);
    return longest;
  },
  bare: noticed,
  tearDown: end,
} satisfies Benchmark;
