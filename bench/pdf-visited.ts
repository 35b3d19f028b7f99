/*
 * Times how long a visitor's page is blocked while it exports a shared board as PDF. The signing
 * in, the board, its public address and a second browser are prepared once when the module loads,
 * and each run then opens a fresh page in that browser and closes it. What counts lies between the
 * press on Export in the dialog and the appearance of Download.
 */
import { chromium } from 'playwright';
import { amount, type Benchmark } from './benchmark.ts';
import { halfYearBoard } from './support/half-year.ts';
import { forgetTasks, longestTask, noteLongTasks, noticed } from './support/long-tasks.ts';
import { startSignedIn } from './support/start-signed-in.ts';

const count = amount(3000, 30);
const { page, user, projects, addBoard, end } = await startSignedIn();
await addBoard('board', halfYearBoard(count));
await projects.updateProjectPublic(user, { id: 'board', share: true }, null);
const address = `${await page.evaluate(() => Reflect.get(globalThis, 'shared').service.url)}view/board`;
const browser = await chromium.launch({ executablePath: process.env.QZ_BROWSER as string });

/** The longest time for which the page stands still while a visitor makes a PDF of a board of 3,000 things. */
export default {
  limit: 1.5,
  pairs: 5,
  async ours() {
    const visitor = await browser.newPage();
    await noteLongTasks(visitor);
    await visitor.goto(address);
    // Playwright refuses a click when several elements match, so the last match is named here.
    await visitor.getByRole('button', { name: 'Export', exact: true }).last().click();
    await visitor.getByRole('menuitem', { name: 'PDF…', exact: true }).click();
    const dialog = visitor.getByRole('dialog');
    const start = dialog.getByRole('button', { name: 'Export', exact: true });
    await start.waitFor();
    await visitor.waitForTimeout(amount(2000, 100));
    // Drops what loading the board and opening the dialog have cost, which is why the wait comes
    // first.
    await forgetTasks(visitor);
    await start.click();
    await dialog.getByRole('button', { name: 'Download', exact: true }).waitFor();
    const longest = await longestTask(visitor);
    await visitor.close();
    return longest;
  },
  bare: noticed,
  async tearDown() {
    await browser.close();
    await end();
  },
} satisfies Benchmark;
