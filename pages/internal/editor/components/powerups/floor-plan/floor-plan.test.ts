/*
 * Checks how a floor plan's component follows its rooms: it grows to the left for a new room while
 * the existing rooms keep their place on the board, and undo restores it. The plan is stored and
 * opened through shared helpers, and positions are compared on the board, not in grid units.
 */
import '../../../../../styles/index.css';
import { expect, test } from 'vitest';
import { type FloorPlan, floorPlanForm, readFloorPlan, U } from '../../../../../../contract/powerups/floor-plan.ts';
import { QZ_ChangeManager } from '../../../model/QZ_ChangeManager.ts';
import { nextFrame } from '../../../testing/canvas-at-hand.ts';
import { openPowerUp, storedPowerUp } from '../../../testing/open-power-up.ts';
import type { QZ_FloorPlan_ID } from './QZ_FloorPlan_ID.ts';

const bed = { key: 'bed', label: 'Bed', cat: 'bedroom', w: 3, h: 4, file: 'stamps/bed.svg' };

/**
 * The rooms meet at x = 8 and together cover 14 by 8 units.
 */
const flat = {
  rooms: [
    { id: 'left', label: 'Bedroom', type: 'bedroom', x: 0, y: 0, w: 8, h: 8 },
    { id: 'right', label: 'Kitchen', type: 'kitchen', x: 8, y: 0, w: 6, h: 8 },
  ],
  items: [{ id: 'bed', asset: 'bed', x: 1, y: 1, r: 0 }],
  labels: [{ id: 'note', text: 'Quiet', x: 2, y: 6 }],
  assets: { bed },
};

async function open(plan: object = flat, role?: 'Reviewer') {
  // Read and written by the contract's own form, so the component starts from stored data as it
  // would in use.
  const data = floorPlanForm.write(readFloorPlan(plan));
  const opened = await openPowerUp<QZ_FloorPlan_ID>(storedPowerUp('QZ_FloorPlan_ID', 'floorPlanData', data), role);
  const { powerUp } = opened;
  const work = async () => {
    powerUp.openEditor();
    await expect.poll(() => powerUp.stage !== undefined).toBe(true);
    await nextFrame();
    return powerUp.stage as NonNullable<typeof powerUp.stage>;
  };
  /** Where a grid unit lies on the board. */
  const onBoard = (x: number, y: number) => [powerUp.origin.x + x * U, powerUp.origin.y + y * U];
  return { ...opened, work, onBoard, plan: () => powerUp.document as FloorPlan };
}

test('the component grows to any side while the rooms stand still on the board', async () => {
  const { powerUp, onBoard } = await open();
  const { x, y, width, height } = powerUp;
  const place = onBoard(0, 0);
  // Spans x from -20 to -16 and y from 0 to 4: beyond the left edge, but within the present height
  // of the rooms.
  powerUp.change('addroom', { x: -20, y: 0, w: 4, h: 4 });
  expect(onBoard(0, 0)).toEqual(place);
  expect(powerUp.x).toBeLessThan(x - 10 * U);
  // The right edge stays, so the width grew by just as much as x went left.
  expect(powerUp.x + powerUp.width).toBe(x + width);
  expect([powerUp.y, powerUp.height]).toEqual([y, height]);
  QZ_ChangeManager.edit([powerUp], (plan) => {
    plan.x += 50;
  });
  // Moving the component, unlike growing it, takes the rooms along.
  expect(onBoard(0, 0)).toEqual([(place[0] as number) + 50, place[1]]);
  // The first undo takes back the move by 50, the second the added room.
  QZ_ChangeManager.execUndo();
  QZ_ChangeManager.execUndo();
  expect([powerUp.x, powerUp.width]).toEqual([x, width]);
});
