/*
 * Works on a swimlane in a browser page and checks lanes, heights, the things lying on them and
 * undo. open stores lanes of given heights inside a component of a given height and enters it. The
 * two need not agree: stored heights count as shares of the component's height until a change to
 * the rows writes them as shown.
 */
import '#styles/index.css';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { encodeDocument } from '#contract/powerups/document.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import { pullBy } from '#editor/testing/pull-by.ts';
import type { QZ_Swimlane_ID } from './QZ_Swimlane_ID.ts';

/**
 * Each key of heights serves as id and title of a lane, in the order given. steps holds further
 * components as markup, placed on the page after the swimlane.
 */
async function open(heights: Record<string, number>, height: number, role?: 'Reviewer', steps = '') {
  const rows = Object.entries(heights).map(([id, height]) => ({ id, title: id, height }));
  const component = storedPowerUp('QZ_Swimlane_ID', 'swimlaneData', encodeDocument({ rows }), { h: height });
  const opened = await openPowerUp<QZ_Swimlane_ID>(component + steps, role);
  const lanes = () => opened.powerUp.document?.rows.map(({ title, height }) => `${title} ${height}`);
  opened.powerUp.openEditor();
  return { ...opened, swimlane: opened.powerUp, lanes };
}

test('a new lane takes its share of the height and is named at once; undo takes the height back too', async () => {
  const { editor, swimlane, inside, all, lanes } = await open({ A: 50, B: 100 }, 300);
  await inside.getByRole('button', { name: 'Add lane below' }).first().click();
  // Shares of 50 and 100 in a height of 300 show as 100 and 200. The new lane gets their mean,
  // 150, and the swimlane grows to 450.
  await expect.poll(() => [lanes(), swimlane.height]).toEqual([['A 100', 'Swim lane 150', 'B 200'], 450]);
  await userEvent.keyboard('Sales{Enter}');
  await expect.poll(() => lanes()?.[1]).toBe('Sales 150');
  await inside.getByRole('heading', { name: 'A', exact: true }).dblClick();
  // A name of blanks counts as none, so the default title shows.
  await userEvent.keyboard('  {Enter}');
  await expect.poll(() => lanes()?.[0]).toBe('Swim lane 100');
  // Adding and naming a lane are two steps, and emptying the name of A is the third.
  expect(editor.page?.undo).toHaveLength(3);
  for (let step = 0; step < 3; step++) QZ_ChangeManager.execUndo();
  await expect.poll(() => all('.lane').map((lane) => lane.offsetHeight)).toEqual([100, 200]);
});

test('a selected lane is coloured and removed, and one always remains', async () => {
  const { editor, swimlane, inside, lanes } = await open({ A: 50, B: 250 }, 300);
  editor.showQuickSettings = true;
  await inside.getByRole('region', { name: 'B' }).click();
  await expect.element(page.getByRole('button', { name: 'Lane colour', exact: true })).toBeVisible();
  swimlane.change('setselectedrowcolor', { rowId: 'B', color: '#112233' });
  await expect.poll(() => swimlane.document?.rows.map(({ color }) => color)).toEqual([undefined, '#112233']);
  await userEvent.keyboard('{Delete}');
  // A keeps its 50, but the swimlane does not go below 100.
  await expect.poll(() => [lanes(), swimlane.height, swimlane.selectedRowId]).toEqual([['A 50'], 100, '']);
  swimlane.change('deleterow', { rowId: 'A' });
  // A second change, seen to arrive, proves that the refused deletion before it has had its time.
  swimlane.change('setbordercolor', { color: '#445566' });
  await expect.poll(() => swimlane.document?.settings.borderColor).toBe('#445566');
  expect(lanes()).toEqual(['A 50']);
});

// What A gains, B loses, and C stays. Both stop at 40: a pull of 500 gives A just the 60 that B
// can spare.
test.each([
  [30, ['A 130', 'B 70', 'C 100']],
  [500, ['A 160', 'B 40', 'C 100']],
  [-90, ['A 40', 'B 160', 'C 100']],
])('the line under a lane, dragged by %i', async (way, expected) => {
  const { all, lanes } = await open({ A: 100, B: 100, C: 100 }, 300);
  pullBy(all('.lane-edge')[0], 0, way);
  await expect.poll(lanes).toEqual(expected);
});

test('a lane that is added after resizing takes its share of the new height', async () => {
  const { swimlane, lanes } = await open({ A: 100, B: 100 }, 200);
  // Sets the size without touching the rows, which still say 100 each. Adding a lane first brings
  // them to 150.
  swimlane.esize = { width: 600, height: 300 };
  swimlane.change('addrow', {});
  await expect.poll(() => [lanes(), swimlane.height]).toEqual([['A 150', 'B 150', 'Swim lane 150'], 450]);
});

test('what lies on a lane goes with it, and one undo takes all of it back', async () => {
  const step = (id: string, y: number, h = 40) =>
    `<component type="QZ_Rectangle2" eid="${id}" cid="${id}" x="200" y="${y}" w="90" h="${h}"><settings></settings></component>`;
  // The swimlane begins at 60. The last one reaches over all lanes.
  const steps = step('inA', 90) + step('inB', 180) + step('inC', 300) + step('line', 60, 300) + step('below', 380);
  const { editor, swimlane } = await open({ A: 100, B: 100, C: 100 }, 300, undefined, steps);
  const places = () => ['inA', 'inB', 'inC', 'line'].map((id) => editor.page?.getComponentByCID(id)?.y);
  swimlane.selectRow('C');
  await userEvent.keyboard('{Alt>}{ArrowUp}{/Alt}');
  // C now begins at 160 instead of 260, so inC goes up by 100 and inB down by 100.
  await expect.poll(places).toEqual([90, 280, 200, 60]);
  swimlane.change('addrow', { below: 'A' });
  expect(places()).toEqual([90, 380, 300, 60]);
  // What lay on the deleted lane lies on none, and covers nothing.
  swimlane.change('deleterow', { rowId: 'C' });
  // The lanes now end at 360. C began at 260, so what lay on it moves down by 100, from 300 to
  // 400.
  expect(places()).toEqual([90, 280, 400, 60]);
  for (let count = 0; count < 3; count++) QZ_ChangeManager.execUndo();
  expect(places()).toEqual([90, 180, 300, 60]);

  const { rows: [a, b, c] = [], settings } = swimlane.document ?? {};
  // C leads, and a new lane of 120 comes before A and B. A thus begins at 280 instead of 60, which
  // takes inA from 90 to 310.
  const rows = [c, { id: 'new', title: 'New', height: 120 }, a, b];
  swimlane.sendGenText({ data: { generatedtext: JSON.stringify({ rows, settings }) } });
  expect([places(), swimlane.height]).toEqual([[310, 400, 100, 60], 420]);
  // The swimlane grew by 120, and what lies below it makes room by as much.
  expect(editor.page?.getComponentByCID('below')?.y).toBe(500);
  QZ_ChangeManager.execUndo();
  expect([places(), swimlane.height]).toEqual([[90, 180, 300, 60], 300]);
});

test('entering gives a Reviewer nothing to change', async () => {
  const { swimlane, all } = await open({ A: 100, B: 100 }, 200, 'Reviewer');
  const { swimlaneData } = swimlane;
  swimlane.change('addrow', {});
  swimlane.fontSize = 20;
  // The font size is drawn even for a Reviewer. Waiting for it makes sure a redraw has happened
  // before the lanes are checked.
  await expect.poll(() => swimlane.ground.style.fontSize).toBe('20px');
  expect([all('.lane').length, all('button, .lane-edge'), swimlane.swimlaneData, swimlane.height]).toEqual([2, [], swimlaneData, 200]);
});
