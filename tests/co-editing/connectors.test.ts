/*
 * Tests that the end of a connector lies at the same point in all windows when the shape or group
 * it is joined to is moved, deleted or dissolved at the same time. Each test opens a page with two
 * boxes for three people, holds windows back with pause, edits in them, and lets them go on one
 * after another with goOn, so that the order of arrival is known. Somebody who loads the saved
 * page in between is compared as well. The check at the end reads the points of the connector in
 * each window and then compares the boards.
 */
import type { Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import type { QZ_ConnectorPath } from '#editor/components/paths/QZ_ConnectorPath.ts';
import { pageXML } from '../harness/open-project.ts';
import { Stage } from './Stage.ts';
import { Windows } from './Windows.ts';

const stage = await Stage.share();

const box = (id: string, x: number) =>
  `<component type="QZ_Rectangle2" eid="${id}" cid="${id}" x="${x}" y="100" w="100" h="80"><settings></settings></component>`;
const end = (name: string, compid: string, side: string) =>
  `<property name="${name}" type="Object"><obj><prop name="compid" type="String">${compid}</prop><prop name="GROUP" type="Boolean">false</prop><prop name="side" type="String">${side}</prop></obj></property>`;
/**
 * It runs from the middle of the right side of "a" (100 + 100 = 200, 100 + 80 / 2 = 140) to that
 * of the left side of "b" (400, 140).
 */
const connector = `<component type="QZ_ConnectorPath" eid="c" cid="c" startX="200" startY="140" endX="400" endY="140"><settings>${end('startComp', 'a', 'right')}${end('endComp', 'b', 'left')}</settings></component>`;

/**
 * Gives undefined in a window that has no connector "c".
 */
const endsIn = (page: Page) =>
  page.evaluate(() => JSON.stringify((hands.main.editorController.getComponentByCId('c') as QZ_ConnectorPath | undefined)?.points));

/** Three people have the shapes "a" and "b" before them, and what else is on the page. */
async function openShapes(others: readonly string[]): Promise<[windows: Windows, ada: Page, grace: Page]> {
  const windows = await Windows.start(stage);
  onTestFinished(() => windows.end());
  const data = pageXML([box('a', 100), box('b', 400), ...others]);
  // The page must be saved before the first window opens, as the windows load it from there.
  await windows.projects.savePage(windows.user, { eid: 'first', name: 'First', projectid: windows.project.id, data });
  const ada = await windows.open(1);
  await windows.openForEditors(['grace', 'lin']);
  await windows.quiet();
  return [windows, ada, windows.pages[1] as Page];
}

/** Has a window neither hear of the others nor tell them anything, until it goes on. */
const pause = (page: Page) => page.evaluate(() => void Object.assign(hands.main.rtc ?? {}, { isInStep: false }));

async function goOn(page: Page): Promise<void> {
  // Object.assign returns rtc itself, so isInStep is true here and sendOwn runs.
  await page.evaluate(() => Object.assign(hands.main.rtc ?? {}, { isInStep: true }).isInStep && hands.main.rtc?.sendOwn());
  // Whoever calls this for two windows in turn relies on the wait: the edits of the first have
  // left its list before the second begins.
  await expect.poll(() => page.evaluate(() => hands.main.rtc?.own.size)).toBe(0);
}

/** Draws a connector from "a" to something, as the user does. Runs in a window. */
async function joinTo(id: string): Promise<void> {
  // This function is carried into the browser, where nothing of this module exists. So it has an
  // "end" of its own.
  const { editorController: editor } = hands.main;
  const connections = await editor.use('connectionController');
  // The boxes have ids of one letter, so "b" gives false and the longer id of a group gives true.
  // A box with a longer id would be taken for a group.
  const end = (compid: string, side: string) => ({ compid, GROUP: compid.length > 1, side });
  const added = connections?.newConnector(end('a', 'right'), end(id, 'left'));
  if (!added || !editor.page) return;
  Object.assign(added, { cid: 'c', drawnOn: editor.page });
  added.setPoints(added.points);
  editor.addComponent(added, editor.page, true);
}

/** Somebody comes who knows only what is saved by now. */
async function saveAndOpen(windows: Windows, saver: Page, name: string): Promise<void> {
  await saver.evaluate(() => hands.main.editorController.saveProject());
  await windows.openForEditors([name]);
}

async function expectOneEnd(windows: Windows): Promise<void> {
  await windows.quiet();
  const ends = await Promise.all(windows.pages.map(endsIn));
  // Without this, windows that have all lost the connector would count as equal.
  expect(ends[0]).toContain('"x"');
  expect(ends).toEqual(ends.map(() => ends[0]));
  await expect.poll(() => windows.differences(() => [])).toEqual([]);
}

test.each(['first', 'last'])(
  'the free end of a connector lies at one place when one deletes a shape that another moves, who is %s, also for who comes between',
  async (order) => {
    const [windows, ada, grace] = await openShapes([connector]);
    await Promise.all([ada, grace].map(pause));
    await ada.evaluate(() => hands.removeShape('b'));
    await grace.evaluate(() => hands.moveShape('b', 60));
    // With "first", Grace's move arrives before Ada's deletion; with "last", after it. Max loads
    // what stands between the two.
    const [one, other] = order === 'first' ? ([grace, ada] as const) : ([ada, grace] as const);
    await goOn(one);
    await saveAndOpen(windows, one, 'max');
    await goOn(other);
    await expectOneEnd(windows);
  },
);

test('a connector to a shape that somebody moves and deletes meanwhile ends at one place in all windows', async () => {
  const [windows, ada, grace] = await openShapes([]);
  await pause(grace);
  await grace.evaluate(joinTo, 'b');
  await ada.evaluate(() => hands.moveShape('b', 60));
  await ada.evaluate(() => hands.removeShape('b'));
  // The move and the deletion must be out before Max comes and before Grace, who still knows "b"
  // at its old place, sends her connector.
  await expect.poll(() => ada.evaluate(() => hands.main.rtc?.own.size)).toBe(0);
  await saveAndOpen(windows, ada, 'max');
  await goOn(grace);
  await expectOneEnd(windows);
});

test.each<[string, (ada: Page, grace: Page) => Promise<unknown>]>([
  ['whose making is undone', (ada) => ada.evaluate(() => hands.undoAll())],
  [
    'of which two people delete a half each at once',
    async (ada, grace) => {
      await Promise.all([ada, grace].map(pause));
      await ada.evaluate(() => hands.removeShape('b'));
      await grace.evaluate(() => hands.removeShape('d'));
      await goOn(ada);
      await goOn(grace);
    },
  ],
])('a connector to a group ends where that lay last, in all windows, also for who comes between: one %s', async (_name, dissolve) => {
  const [windows, ada, grace] = await openShapes([box('d', 550)]);
  await ada.evaluate(() => {
    const { editorController: editor } = hands.main;
    editor.selectItems(['b', 'd'].flatMap((id) => editor.getComponentByCId(id) ?? []));
  });
  await ada.keyboard.press('Control+g');
  const group = await ada.evaluate(() => hands.main.editorController.getComponentByCId('b')?.GROUPID ?? '');
  // Grace's window has to know the group before she can join a connector to it.
  await windows.quiet();
  await grace.evaluate(joinTo, group);
  // Both halves move by the same distance, so the group keeps its shape.
  for (const id of ['b', 'd']) await grace.evaluate((id) => hands.moveShape(id, 60), id);
  await windows.quiet();
  // Max comes while the group exists, Ned after it is gone. Both are in the comparison at the end.
  await saveAndOpen(windows, grace, 'max');
  await dissolve(ada, grace);
  await windows.quiet();
  await saveAndOpen(windows, ada, 'ned');
  await expectOneEnd(windows);
  // The left side of the group was at x = 400 with its middle at y = 140. Both halves moved by 60
  // each way, which gives 460 and 200.
  expect(await endsIn(ada)).toContain('{"x":460,"y":200}');
});
