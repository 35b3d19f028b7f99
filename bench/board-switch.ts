import type { QZ_DerezManager } from '#contract/managers/QZ_DerezManager.ts';
import { pageXML } from '../tests/harness/open-project.ts';
import { amount, type Benchmark } from './benchmark.ts';
import { startSignedIn } from './support/start-signed-in.ts';

const { page, service, user, projects, addressOf, end } = await startSignedIn();
for (let index = 0; index < amount(30, 2); index++) {
  const [id, data] = [`board${index}`, '<qzproject><page eid="first" pageName="First"></page></qzproject>'];
  await projects.create(user, { id, title: `Board ${index}`, projectType: 'uidrawing', drawingType: 'mindcove', data });
  await projects.savePage(user, { eid: 'first', name: 'First', projectid: id, data: pageXML([]) });
}
await service.manager<QZ_DerezManager>('QZ_DerezManager').setLastBoard(user, 'board0');
await page.addInitScript(notePaint);

/**
 * Measures from the moment at which a pressed row opens to its painted board with the sidebar, against a plain navigation to the same
 * editor page without one. Until then the row waits for the second press of a double click.
 */
export default {
  // Was 1.25, when no press was part of it. The bare side is our own editor: what makes boards open faster leaves the sidebar a larger
  // part.
  limit: 1.35,
  // Each side takes some six frames, and a frame more or less on one of them moves a ratio by a sixth.
  pairs: 25,
  async ours() {
    await page.goto(await addressOf('mindcove-editorview', 'board0', '&space=default&workspace=true'));
    const row = page.locator('.qzWSItem[data-gid="default"][data-id="board1"] .qzWSItemTitle');
    await row.hover();
    return timeTo(async () => {
      await page.evaluate(noteOpening);
      await page.mouse.down();
      await page.waitForTimeout(80);
      await page.mouse.up();
      await page.mouse.move(700, 400, { steps: 3 });
    });
  },
  async bare() {
    await page.goto(await addressOf('mindcove-editorview', 'board0', '&space=default'));
    const address = await addressOf('mindcove-editorview', 'board1', '&space=default');
    return timeTo(() =>
      page.evaluate((address) => {
        sessionStorage.setItem('began', String(Date.now()));
        location.replace(address);
      }, address),
    );
  },
  tearDown: end,
} satisfies Benchmark;

/** The board before has come to rest by then, which takes its panels more than a second on two cores. The page notes when it begins to leave. */
async function timeTo(leave: () => Promise<void>): Promise<number> {
  await page.waitForTimeout(amount(2000, 500));
  await leave();
  await page.waitForURL(/project=board1/, { waitUntil: 'commit' });
  return page.evaluate(async () => (await Reflect.get(globalThis, 'painted')) - Number(sessionStorage.getItem('began')));
}

function noteOpening(): void {
  const { sidebarController: sidebar } = qz_main;
  const open = sidebar?.openRow;
  if (!sidebar || !open) throw new Error('There is no sidebar');
  sidebar.openRow = (...row) => {
    sessionStorage.setItem('began', String(Date.now()));
    return open.apply(sidebar, row);
  };
}

function notePaint(): void {
  const painted = new Promise((resolve) => {
    const check = () => (document.querySelector('.is-painted') ? setTimeout(() => resolve(Date.now())) : requestAnimationFrame(check));
    requestAnimationFrame(check);
  });
  Object.assign(globalThis, { painted });
}
