import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_Authentication } from '#contract/managers/QZ_Authentication.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { Benchmark } from './benchmark.ts';
import { longestTask, noteLongTasks, noticed } from './support/long-tasks.ts';
import { startProgram } from './support/start-program.ts';

const { page, service, end } = await startProgram();
const user = await service.signUp('ada@example.com');
const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
await service.manager<QZ_AtelionManager>('QZ_AtelionManager').create(user.company, { id: 'Research', title: 'Research' }, user);
const board = {
  projectType: 'uidrawing',
  drawingType: 'mindcove',
  spaceId: 'Research',
  data: '<qzproject><page eid="first"></page></qzproject>',
};
for (let index = 0; index < 2000; index++) await projects.create(user, { ...board, id: `board${index}`, title: `Board ${index}` });
await page.evaluate((user) => Reflect.get(globalThis, 'shell').keepLogin(user, false), { ...user });
await noteLongTasks(page);

/** The longest time for which the window stands still while it opens beside 2,000 boards and is searched, against the 100 ms that people notice. */
export default {
  limit: 1,
  async ours() {
    const key = crypto.randomUUID();
    await service.manager<QZ_Authentication>('QZ_Authentication').addSecureKeyHash(user, key, crypto.randomUUID());
    const address = `/mindcove-editorview.html?project=board5&company=${user.company}&space=Research&publicid=${key}&workspace=true`;
    await page.goto(new URL(address, page.url()).href);
    await page.locator('#qzWSSidebar:not([inert]) .qzWSItem[data-id="board5"]').first().waitFor();
    await page.waitForTimeout(1000);
    const search = page.getByRole('searchbox', { name: 'Search boards' });
    await search.pressSequentially('Board 15', { delay: 50 });
    await page.waitForFunction(() => document.querySelector('.qzWSItem')?.textContent?.includes('Board 15'));
    await search.fill('');
    await page.waitForTimeout(300);
    return longestTask(page);
  },
  bare: noticed,
  tearDown: end,
} satisfies Benchmark;
