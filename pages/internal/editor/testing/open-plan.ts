import { expect } from 'vitest';
import { type FloorPlan, floorPlanForm, readFloorPlan, U } from '#contract/powerups/floor-plan.ts';
import type { QZ_FloorPlan_ID } from '../powerups/floor-plan/QZ_FloorPlan_ID.ts';
import { nextFrame } from './canvas-at-hand.ts';
import { openPowerUp, storedPowerUp } from './open-power-up.ts';
import { pull, type WindowPlace } from './stage-pointer.ts';

const bed = { key: 'bed', label: 'Bed', cat: 'bedroom', w: 3, h: 4, file: 'stamps/bed.svg' };

/** A bedroom, with a bed and a label in it, to the left of a kitchen. */
export const flat = {
  rooms: [
    { id: 'left', label: 'Bedroom', type: 'bedroom', x: 0, y: 0, w: 8, h: 8 },
    { id: 'right', label: 'Kitchen', type: 'kitchen', x: 8, y: 0, w: 6, h: 8 },
  ],
  items: [{ id: 'bed', asset: 'bed', x: 1, y: 1, r: 0 }],
  labels: [{ id: 'note', text: 'Quiet', x: 2, y: 6 }],
  assets: { bed },
};

/** A floor plan on a board, for tests in pages. */
export async function openPlan(plan: object = flat, role?: 'Reviewer') {
  const data = floorPlanForm.write(readFloorPlan(plan));
  const opened = await openPowerUp<QZ_FloorPlan_ID>(storedPowerUp('QZ_FloorPlan_ID', 'floorPlanData', data), role);
  const { powerUp } = opened;
  const work = async () => {
    powerUp.openEditor();
    await expect.poll(() => powerUp.stage !== undefined).toBe(true);
    await nextFrame();
    return powerUp.stage as NonNullable<typeof powerUp.stage>;
  };
  /** The position of a grid unit on the board. */
  const onBoard = (x: number, y: number) => [powerUp.origin.x + x * U, powerUp.origin.y + y * U];
  /** The position of a grid unit in the window, while somebody works inside. */
  const at = (x: number, y: number): WindowPlace => {
    const place = powerUp.stage?.view.toWindow({ x: x * U, y: y * U });
    return [place?.x ?? 0, place?.y ?? 0];
  };
  const drag = (from: WindowPlace, to = from, ...more: [PointerEventInit?, ('pointerup' | 'Escape')?]) =>
    pull(at(...from), from === to ? at(...from) : at(...to), ...more);
  return { ...opened, work, onBoard, at, drag, plan: () => powerUp.document as FloorPlan };
}
