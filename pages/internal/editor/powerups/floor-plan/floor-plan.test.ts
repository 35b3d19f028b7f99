import '#styles/index.css';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { U } from '#contract/powerups/floor-plan.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { mergeProperty } from '#editor/model/sharing/merge.ts';
import { nextFrame } from '#editor/testing/canvas-at-hand.ts';
import { openPlan } from '#editor/testing/open-plan.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import { handle, plus, pull } from '#editor/testing/stage-pointer.ts';
import type { QZ_FloorPlan_ID } from './QZ_FloorPlan_ID.ts';

test('the component grows to any side while the rooms stand still on the board', async () => {
  const { powerUp, onBoard } = await openPlan();
  const { x, y, width, height } = powerUp;
  const place = onBoard(0, 0);
  powerUp.change('addroom', { x: -20, y: 0, w: 4, h: 4 });
  expect(onBoard(0, 0)).toEqual(place);
  expect(powerUp.x).toBeLessThan(x - 10 * U);
  expect(powerUp.x + powerUp.width).toBe(x + width);
  expect([powerUp.y, powerUp.height]).toEqual([y, height]);
  QZ_ChangeManager.edit([powerUp], (plan) => {
    plan.x += 50;
  });
  expect(onBoard(0, 0)).toEqual([(place[0] as number) + 50, place[1]]);
  QZ_ChangeManager.execUndo();
  QZ_ChangeManager.execUndo();
  expect([powerUp.x, powerUp.width]).toEqual([x, width]);
});

test('a dragged room takes its furniture along and comes to the edge of its neighbor', async () => {
  const { powerUp, work, plan, drag } = await openPlan();
  const stage = await work();
  const places = () => [...plan().rooms, ...plan().items, ...plan().labels].map(({ id, x, y }) => `${id} ${x} ${y}`).join(', ');
  // The kitchen is off the grid, and the edge of the bedroom comes to it all the same.
  powerUp.change('reshape', { things: [{ id: 'right', x: 11.2 * U, y: 0, width: 6 * U, height: 8 * U }] });
  await nextFrame();
  await drag([6, 7], [9.1, 9.1]);
  expect(places()).toBe('left 3.2 2, right 11.2 0, bed 4.2 3, note 5.2 8');
  await drag([10, 9], [10, 4], {}, 'Escape');
  expect(places()).toBe('left 3.2 2, right 11.2 0, bed 4.2 3, note 5.2 8');
  await drag([5, 4], [6.9, 4.2]);
  expect(stage.selection.ids).toEqual(['bed']);
  expect(places()).toBe('left 3.2 2, right 11.2 0, bed 6 3, note 5.2 8');
  for (let steps = 3; steps > 0; steps--) QZ_ChangeManager.execUndo();
  expect(places()).toBe('left 0 0, right 8 0, bed 1 1, note 2 6');
});

test('handles keep to the grid and to the least size, and a side may be the wall of another room', async () => {
  const { work, plan } = await openPlan();
  const stage = await work();
  stage.selection.select(['right']);
  await nextFrame();
  await pull(handle('EE'), plus(handle('EE'), 2.3 * U, 0));
  expect(plan().rooms[1]).toMatchObject({ x: 8, w: 8.5 });
  await pull(handle('WW'), plus(handle('WW'), 30 * U, 0));
  expect(plan().rooms[1]).toMatchObject({ x: 15.5, w: 1 });
  // A narrow room has only its corners.
  await pull(handle('NW'), plus(handle('NW'), -7.2 * U, 0));
  expect(plan().rooms[1]).toMatchObject({ x: 8, w: 8.5 });
});

test('things are selected together, and a room alone', async () => {
  const { work } = await openPlan();
  const { selection, commands } = await work();
  selection.select(['left']);
  selection.toggle('bed');
  expect(selection.ids).toEqual(['bed']);
  selection.toggle('left');
  selection.toggle('note');
  expect(selection.ids).toEqual(['bed', 'note']);
  commands.selectAll();
  expect(selection.ids).toEqual(['bed', 'note']);
  selection.select(['left', 'right']);
  expect(selection.ids).toEqual(['left']);
});

test('a name is written by a double click; Escape takes it back, and a label without words goes', async () => {
  const { work, plan, inside } = await openPlan();
  const stage = await work();
  await inside.getByText('Kitchen').dblClick();
  await userEvent.keyboard('Pantry{Escape}');
  expect(plan().rooms[1]?.label).toBe('Kitchen');
  await inside.getByText('Kitchen').dblClick();
  await userEvent.keyboard('Pantry{Enter}');
  expect([plan().rooms[1]?.label, stage.selection.ids]).toEqual(['Pantry', ['right']]);
  await inside.getByText('Quiet').dblClick();
  await userEvent.keyboard('{Delete}{Enter}');
  expect(plan().labels).toEqual([]);
});

test('a stored text that is no plan stays as it is', async () => {
  const text = '%5B1%5D';
  const { powerUp, inside } = await openPowerUp<QZ_FloorPlan_ID>(storedPowerUp('QZ_FloorPlan_ID', 'floorPlanData', text));
  await expect.element(inside.getByRole('alert')).toHaveTextContent('This content cannot be read.');
  powerUp.openEditor();
  powerUp.change('addroom', { x: 0, y: 0, w: 4, h: 4 });
  expect([powerUp.floorPlanData, powerUp.width]).toEqual([text, 632]);
});

test('the first room comes to the middle of the sheet, which stays where it lies, and so does one without its last room', async () => {
  const { powerUp } = await openPowerUp<QZ_FloorPlan_ID>(storedPowerUp('QZ_FloorPlan_ID', 'floorPlanData', ''));
  const sheet = () => [powerUp.x, powerUp.y, powerUp.width, powerUp.height];
  const before = sheet();
  powerUp.change('addroom', { x: 1, y: 1, w: 4, h: 3 });
  const { frame } = powerUp;
  expect([frame.x + frame.w / 2, frame.y + frame.h / 2, sheet()]).toEqual([3, 2.5, before]);
  powerUp.change('delete', { ids: powerUp.document?.rooms.map(({ id }) => id) ?? [] });
  expect([powerUp.document?.rooms, sheet()]).toEqual([[], before]);
  QZ_ChangeManager.execUndo();
  QZ_ChangeManager.execUndo();
  expect(sheet()).toEqual(before);
});

test('two people who each draw the first room have both', async () => {
  const { powerUp } = await openPowerUp<QZ_FloorPlan_ID>(storedPowerUp('QZ_FloorPlan_ID', 'floorPlanData', ''));
  const drawn = [0, 20].map((x) => {
    powerUp.change('addroom', { x, y: 0, w: 4, h: 4 });
    const { floorPlanData } = powerUp;
    QZ_ChangeManager.execUndo();
    return floorPlanData;
  });
  const [ada = '', grace = ''] = drawn;
  powerUp.floorPlanData = mergeProperty(powerUp, 'floorPlanData', '', ada, grace);
  expect(powerUp.document?.rooms.map(({ x }) => x).sort()).toEqual([0, 20]);
  expect(powerUp.width).toBeGreaterThan(24 * U);
});

test('two people who pull opposite sides of one room both have theirs', async () => {
  const { powerUp, plan } = await openPlan();
  const stored = powerUp.floorPlanData;
  const pulled = [
    { id: 'right', x: 8 * U, y: 0, width: 10 * U, height: 8 * U },
    { id: 'right', x: 5 * U, y: 0, width: 9 * U, height: 8 * U },
  ].map((thing) => {
    powerUp.change('reshape', { things: [thing] });
    const { floorPlanData } = powerUp;
    QZ_ChangeManager.execUndo();
    return floorPlanData;
  });
  const [ada = '', grace = ''] = pulled;
  powerUp.floorPlanData = mergeProperty(powerUp, 'floorPlanData', stored, ada, grace);
  expect(plan().rooms[1]).toMatchObject({ x: 5, y: 0, w: 13, h: 8 });
});

test('furniture comes to the face of a wall of the room that it is held over, and else to the grid', async () => {
  const { work, plan, drag } = await openPlan();
  await work();
  const bed = () => [plan().items[0]?.x, plan().items[0]?.y];
  await drag([2, 3], [1.2, 3.9]);
  expect(bed()).toEqual([0.2, 2]);
  await drag([2, 3], [9.2, 3]);
  expect(bed()).toEqual([7.5, 2]);
});
