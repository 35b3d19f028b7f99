import { chromium } from 'playwright';
import { amount, type Benchmark } from './benchmark.ts';
import { longestTask, noteLongTasks, noticed } from './support/long-tasks.ts';
import { notesXML } from './support/notes.ts';
import { startSignedIn } from './support/start-signed-in.ts';

const count = amount(300, 10);
const { page, user, projects, addBoard, addressOf, end } = await startSignedIn();
const notes = '.qzWFCompCls';
await addBoard('notes', notesXML(count));
await page.goto(await addressOf('mindcove-editorview', 'notes'));
await page
  .locator(notes)
  .nth(count - 1)
  .waitFor();
// As the editor saves it, with all that a note has.
const data = await page.evaluate(() => globalThis.qz_main.editorController?.page?.formXML() ?? '');
await projects.savePage(user, { eid: 'first', name: 'First', projectid: 'notes', data });
await projects.updateProjectPublic(user, { id: 'notes', share: true }, null);
const address = `${await page.evaluate(() => Reflect.get(globalThis, 'shared').service.url)}view/notes`;
const browser = await chromium.launch({ executablePath: process.env.QZ_BROWSER as string });

/** The longest time for which the page stands still while a visitor opens a public board of 300 notes. Below 50 ms it counts as none. */
export default {
  limit: 1,
  pairs: 5,
  async ours() {
    const visitor = await browser.newPage();
    await noteLongTasks(visitor);
    await visitor.goto(address);
    await visitor
      .locator(notes)
      .nth(count - 1)
      .waitFor();
    await visitor.waitForTimeout(amount(1000, 100));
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
