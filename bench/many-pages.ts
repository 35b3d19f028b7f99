import { amount, type Benchmark } from './benchmark.ts';
import { longestTask, noteLongTasks, noticed } from './support/long-tasks.ts';
import { startSignedIn } from './support/start-signed-in.ts';
import { storedPage } from './support/stored-page.ts';
import { letGo } from './support/whole-board.ts';

const { page, user, projects, addressOf, end } = await startSignedIn();
const pages = Array.from({ length: amount(200, 16) }, (_, index) => ({ eid: `p${index}`, name: `Page ${index}` }));
const data = `<qzproject>${pages.map(({ eid, name }) => `<page eid="${eid}" pageName="${name}"></page>`).join('')}</qzproject>`;
await projects.create(user, { id: 'pages', title: 'Pages', projectType: 'uidrawing', drawingType: 'wireframe', data });
for (const each of pages) await projects.savePage(user, { ...each, projectid: 'pages', data: storedPage(amount(60, 5)) });
await noteLongTasks(page);

/**
 * The longest time for which a new window stands still while a project of 200 pages opens and its pages are searched, in the panel and among
 * their pictures. It takes 85 to 145 ms, as the window is built with its first page, before anything shows.
 */
export default {
  limit: 1.4,
  pairs: 5,
  async ours() {
    // Like a new window, the next page then begins in a process of its own.
    await page.goto('data:text/html,.');
    await page.goto(await addressOf('editor', 'pages'));
    await page.locator('#qzNavPagesBtn').click();
    const search = page.getByPlaceholder('Search pages');
    await search.pressSequentially('Page 15', { delay: 50 });
    await search.fill('');
    await page.getByText('All pages', { exact: true }).click();
    const among = page.getByRole('dialog').getByRole('searchbox');
    await among.pressSequentially('Page 15', { delay: 50 });
    await among.fill('');
    await page.waitForTimeout(amount(500, 100));
    const longest = await longestTask(page);
    // The cursor is still in the search field.
    await letGo(page);
    return longest;
  },
  bare: noticed,
  tearDown: end,
} satisfies Benchmark;
