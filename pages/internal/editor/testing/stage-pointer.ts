/*
 * Plays a pointer on a stage with synthetic events: pull presses, moves and ends a drag, and the
 * helpers find window places to hand to it. Frames pass between the moves, so that the stage can
 * draw before the next event.
 */
import { nextFrame } from './canvas-at-hand.ts';

export type WindowPlace = readonly [x: number, y: number];

/** Drags from one place of the window to another in steps, and lets go. For tests of a stage. */
export async function pull(
  from: WindowPlace,
  to: WindowPlace,
  keys: PointerEventInit = {},
  end: 'pointerup' | 'Escape' = 'pointerup',
  scroll = 0,
) {
  const at = ([x, y]: WindowPlace) => ({ clientX: x, clientY: y, bubbles: true, cancelable: true, ...keys });
  // A press with Shift would add to the selection.
  document.elementFromPoint(...from)?.dispatchEvent(new PointerEvent('pointerdown', { ...at(from), shiftKey: false }));
  // Compares the arrays themselves: one array passed twice gives a press without moves, two equal
  // ones still send three.
  for (const share of from === to ? [] : [0.3, 0.7, 1]) {
    // From 100 to 200 the moves go to 130, 170 and 200.
    const step: WindowPlace = [from[0] + (to[0] - from[0]) * share, from[1] + (to[1] - from[1]) * share];
    dispatchEvent(new PointerEvent('pointermove', at(step)));
    await nextFrame();
  }
  if (scroll) {
    scrollBy(0, scroll);
    await nextFrame();
  }
  if (end === 'Escape') dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
  else dispatchEvent(new PointerEvent('pointerup', at(to)));
  await nextFrame();
}

export const middleOfElement = (element: Element | null | undefined): WindowPlace => {
  // Throws without an element, so a wrong id fails here and not in the drag.
  const { x, y, width, height } = (element as Element).getBoundingClientRect();
  return [x + width / 2, y + height / 2];
};
export const thingAt = (id: string) => middleOfElement(document.querySelector(`[data-id="${id}"]`));
export const handle = (side: string) => middleOfElement(document.querySelector(side === 'turn' ? '[data-turns]' : `[data-side="${side}"]`));
export const plus = ([x, y]: WindowPlace, dx: number, dy: number): WindowPlace => [x + dx, y + dy];
