/*
 * Opens boards with 1,000 to 25,000 rectangles and checks that saving, loading, copying and
 * restoring stay complete and in order. The work is driven through the page's own editor
 * controller or by keys, and the outcome is read from the same controller or from the project
 * manager. Since much of it goes on after a call or a key press has returned, the tests poll for
 * the final state. Where two windows are compared, a second application shares the service of the
 * first.
 */
import type { Page, Route } from 'playwright';
import { expect, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { Hand } from './harness/Hand.ts';
import { openEditor, openProject, rectangles } from './harness/open-project.ts';
import { shareApplication } from './harness/share-application.ts';
import { startApplication } from './harness/start-application.ts';

// As it is stored, the page is larger than a request may be.
const count = 25_000;

test('a page of tens of thousands of shapes is saved and kept in a revision, whole', async () => {
  const app = await shareApplication();
  const { editor, user, project } = await openProject(app, rectangles(count));
  const revision = await editor.evaluate(async () => {
    const controller = qz_main.editorController;
    await controller?.createComponent('QZ_Rectangle2', 100, 100);
    // A save that did not succeed throws the editor's own account of the problem, so the test
    // fails with the cause and not later with a wrong count.
    if (!(await controller?.saveProject())) throw controller?.savingProblem;
    return (await controller?.use('revisionController'))?.addRevision('All of it');
  });
  const projects = (await app.service()).manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  // The same count has to come back for the page itself, asked for with null, and for the
  // revision.
  for (const id of [null, String(revision?.id)]) {
    const page = await projects.getPageData(user, project.id, project.company, 'first', false, id);
    // The 25,000 rectangles and the one drawn above make 25,001, and splitting at each gives
    // 25,002 pieces.
    expect(page?.data.split('type="QZ_Rectangle2"')).toHaveLength(count + 2);
  }
});

test('what lies in view of a large page shows while the page itself is on its way', async () => {
  const app = await shareApplication();
  const { editor } = await openProject(app, rectangles(count), 'mindcove');
  const shown = editor.locator('.qzWFCompCls', { hasText: /^1$/ });
  const held: Route[] = [];
  // The first request for the page's data is caught and left unanswered; `times: 1` lets later
  // ones through. As long as it is held, whatever the board shows has come by another way.
  await editor.route(/getPageData/, (route) => void held.push(route), { times: 1 });
  // Waiting just for the commit hands control back early, so the next lines can watch the page
  // while it still loads.
  await editor.reload({ waitUntil: 'commit' });
  await shown.waitFor();
  await expect.poll(() => held.length).toBe(1);
  // Checked after the shape has appeared and while the request is still held: the shape is there
  // before the page counts as loaded.
  expect(await editor.evaluate(() => qz_main.editorController?.pageloaded)).toBe(false);
  await held[0]?.fallback();
  await editor.waitForFunction((count) => qz_main.editorController?.page?.childComponents.size() === count, count);
  await editor.waitForFunction(() => qz_main.editorController?.pageloaded);
  await shown.waitFor();
});

test('what is pressed while a long copy is coming does what it would do afterwards', async () => {
  const app = await shareApplication();
  const { editor } = await openProject(app, rectangles(1500), 'mindcove');
  await editor.waitForFunction(() => qz_main.editorController?.hasStarted);
  const hand = new Hand(editor);
  /** How many there are, how many of them are the first ones, and how many steps can be undone. */
  const state = () =>
    editor.evaluate(() => {
      const page = qz_main.editorController?.page;
      const ids = page?.childComponents.data.map(({ cid }) => cid) ?? [];
      return [ids.length, ids.filter((cid) => /^r\d+$/.test(cid)).length, page?.undo.length];
    });
  // Each row is traced from 1500 shapes. Control+d adds 1500 copies and Control+x takes those away
  // again, which leaves 1500 shapes, all of them first ones, and two steps. A further Control+v
  // brings the total to 3000 with a third step. Had a key acted before the copies were there, it
  // would have hit the first ones, and the second number would fall below 1500.
  for (const { keys, expected } of [
    { keys: ['Control+d', 'Control+x'], expected: [1500, 1500, 2] },
    { keys: ['Control+d', 'Control+x', 'Control+v'], expected: [3000, 1500, 3] },
    { keys: ['Control+d', 'Delete', 'Control+v'], expected: [3000, 1500, 3] },
    { keys: ['Control+v', 'Delete', 'Control+0'], expected: [1500, 1500, 2] },
    { keys: ['Control+v', 'Control+z', 'Control+v'], expected: [3000, 1500, 1] },
  ]) {
    // Nothing waits between the keys, so the later ones arrive while the copy may still be under
    // way.
    await hand.press('Control+a', 'Control+c', ...keys);
    await expect.poll(state, { message: keys.join() }).toEqual(expected);
    // Taking back as many steps as the row expects has to restore the start, with no step left
    // over. The next row relies on that.
    for (let step = expected[2] ?? 0; step > 0; step--) await hand.press('Control+z');
    await expect.poll(state).toEqual([1500, 1500, 0]);
  }
});

test('a large revision comes back in both windows, and its undo leaves what the other one has drawn since', async () => {
  const app = await shareApplication();
  const { editor, user, project } = await openProject(app, rectangles(1000), 'mindcove');
  const second = await startApplication({ serviceUrl: await app.serviceUrl() });
  await second.page('signin');
  const other = await openEditor(second, user, project, 'mindcove-editorview');
  // The distinct widths in order of first appearance, or a value that is not a list until the page
  // has loaded. Width serves as the mark of a shape: 24 for the initial ones, 55 and 77 for those
  // drawn later.
  const widths = (page: Page) =>
    page.evaluate(() => {
      const { page, pageloaded } = qz_main.editorController ?? {};
      return pageloaded && [...new Set(page?.childComponents.data.map(({ width }) => width))];
    });
  const draw = (page: Page, width: number) =>
    page.evaluate(async (width) => {
      const drawn = await qz_main.editorController?.createComponent('QZ_Rectangle2', 100, 100);
      drawn?.e2xml.addPropSingle('esize', { width, height: 20 });
    }, width);
  const bothShow = async (expected: number[]) => {
    for (const page of [editor, other]) await expect.poll(() => widths(page)).toEqual(expected);
  };
  // Restoring takes no argument and works on the selected revision, so that is set here. The list
  // is loaded before the lookup, which goes by the identifier of an item in that list.
  await editor.evaluate(async () => {
    const revisions = await qz_main.editorController?.use('revisionController');
    const { id } = (await revisions?.addRevision('Before the wide one')) ?? {};
    await revisions?.listRevisions();
    if (revisions) revisions.selectedRevision = revisions.getRevisionByHTMLID(`qzRevisionItem${id}`);
  });
  await draw(editor, 55);
  await bothShow([24, 55]);
  await editor.evaluate(() => qz_main.revisionController?.restoreRevision());
  await bothShow([24]);
  await draw(other, 77);
  await bothShow([24, 77]);
  // Undoing the restore brings 55 back and must keep 77, which the other window drew after it.
  // Returning to the page as it was before the restore would lose 77.
  await editor.keyboard.press('Control+z');
  await bothShow([24, 55, 77]);
  await editor.keyboard.press('Control+Shift+z');
  await bothShow([24, 77]);
});
