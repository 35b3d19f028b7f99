import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_DerezManager } from '#contract/managers/QZ_DerezManager.ts';
import { amount, type Benchmark } from './benchmark.ts';
import { longestTask, noteLongTasks, noticed } from './support/long-tasks.ts';
import { startSignedIn } from './support/start-signed-in.ts';
import { storedPage } from './support/stored-page.ts';

const { page, service, user, projects, addressOf, end } = await startSignedIn();
await service.manager<QZ_DerezManager>('QZ_DerezManager').setWorkspaceLayout(user, 'old');
await service.manager<QZ_AtelionManager>('QZ_AtelionManager').create(user.company, { id: 'Research', title: 'Research' }, user);
const data = '<qzproject><page eid="first" pageName="First"></page></qzproject>';
const board = { projectType: 'uidrawing', drawingType: 'mindcove', data };
for (let index = 0; index < amount(2000, 20); index++)
  await projects.create(user, { ...board, spaceId: 'Research', id: `board${index}`, title: `Board ${index}` });
await projects.savePage(user, { eid: 'first', name: 'First', projectid: 'board5', data: storedPage(amount(300, 10)) });
await noteLongTasks(page);

/**
 * The longest time for which the dashboard stands still when somebody goes back to it from a board of 300 things and opens a workspace of
 * 2,000 projects. It takes some 55 ms, which leaves room for a machine that is half as fast.
 */
export default {
  limit: 1.1,
  pairs: 5,
  async ours() {
    await page.goto(await addressOf('mindcove-editorview', 'board5'));
    await page.locator('.is-painted').waitFor();
    await page.waitForTimeout(amount(1000, 100));
    await page.getByRole('button', { name: 'Back to the dashboard' }).click();
    await page.waitForURL(/dashboard/, { waitUntil: 'commit' });
    await page.getByRole('button', { name: 'Research' }).first().click();
    await page
      .getByRole('list', { name: 'Projects' })
      .getByText(/^Board \d+$/)
      .first()
      .waitFor();
    await page.waitForTimeout(amount(1000, 100));
    return longestTask(page);
  },
  bare: noticed,
  tearDown: end,
} satisfies Benchmark;
