/*
 * Carries out one randomly picked action on the floor plan of a page: rooms, openings, labels, the
 * display of dimensions, or undo and redo. It reads the current document, draws a room, an item
 * and a label from it, and runs one closure on them. The anchor room is kept out of the draw, so a
 * caller has one room that these actions do not single out.
 */
import { OPENINGS } from '#contract/powerups/floor-plan/library.ts';
import { U } from '#contract/powerups/floor-plan.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { QZ_Page } from '#editor/model/QZ_Page.ts';
import type { QZ_FloorPlan_ID } from '#editor/powerups/floor-plan/QZ_FloorPlan_ID.ts';
import type { randomNumbers } from '#editor/testing/random-edits.ts';

/** Nobody ever moves this room. */
export const anchor = 'Anchor';

/** One thing that a user may do to the floor plan of a page. It leaves the anchor and the component itself alone. */
export function useFloorPlan(page: QZ_Page, { next, pick }: ReturnType<typeof randomNumbers>): void {
  const plan = page.getComponentByCID('QZ_FloorPlan_ID') as QZ_FloorPlan_ID;
  const { rooms = [], items = [], labels = [] } = plan.document ?? {};
  // The label alone tells the anchor from other rooms, so no text written below may equal it.
  const others = rooms.filter(({ label }) => label !== anchor);
  const id = pick(others)?.id ?? '';
  const [item, label] = [pick(items)?.id ?? '', pick(labels)?.id ?? ''];
  const place = () => ({ x: next(80) - 40, y: next(60) - 30 });
  const size = () => ({ w: 2 + next(10), h: 2 + next(8) });
  // The reshape action is given pixels, so plan units are multiplied by U here. Actions such as
  // addroom and setsize get the units as they are.
  const inPixels = ({ x, y }: { x: number; y: number }, { w, h }: { w: number; h: number }) => ({
    x: x * U,
    y: y * U,
    width: w * U,
    height: h * U,
  });
  // This is undefined when the anchor is the only room, and the reshape actions are then skipped.
  const room = others.find((each) => each.id === id);
  // Limits count everything present, so the anchor is one of the 8 rooms at which adding turns
  // into deleting. The first reshape only moves a room, the second also resizes it, and the third
  // pulls its left side out: x 10 and w 5 become x 8 and w 7, with the right side still at 15. In
  // placelabel, a drawn 0 spreads to nothing, so the label is sent without a place.
  pick([
    () => (rooms.length < 8 ? plan.change('addroom', { ...place(), ...size() }) : plan.change('delete', { ids: [id] })),
    () => plan.change('delete', { ids: [id] }),
    () => room && plan.change('reshape', { things: [{ id, ...inPixels(place(), room) }] }),
    () => room && plan.change('reshape', { things: [{ id, ...inPixels(place(), size()) }] }),
    () => plan.change('setsize', { id, ...size() }),
    () => room && plan.change('reshape', { things: [{ id, ...inPixels({ x: room.x - 2, y: room.y }, { w: room.w + 2, h: room.h }) }] }),
    () => items.length < 10 && plan.change('additem', { stamp: pick(OPENINGS), ...place() }),
    () => items.length < 10 && plan.change('additem', { stamp: pick(OPENINGS), x: rooms[0]?.x ?? 0, y: rooms[0]?.y ?? 0 }),
    () => plan.change('flip', { ids: [item] }),
    () => (labels.length < 6 ? plan.change('addlabel', { ...place(), text: `Text ${next(99)}` }) : plan.change('delete', { ids: [label] })),
    () => plan.change('write', { id, text: pick(['Bath', 'A room with a very long name', 'Study']) }),
    () => plan.change('placelabel', { id, ...(next(2) && { at: place() }) }),
    () => plan.change('paste', { copies: { kind: 'label', label: { text: 'Copy', ...place() } } }),
    () => next(4) === 0 && QZ_ChangeManager.edit([plan], () => Object.assign(plan, { showDims: pick(['true', 'false']) })),
    () => pick([QZ_ChangeManager.execUndo, QZ_ChangeManager.execUndo, QZ_ChangeManager.execRedo])(),
  ])();
}
