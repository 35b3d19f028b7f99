import type { Point } from '#common/utils/geometry.ts';
import { placeIn, type TurnedBox } from './boxes.ts';
import type { Thing } from './Scene.ts';
import { directionOf, type Side, sidesWithRoom } from './sides.ts';
import type { View } from './View.ts';

export interface StageHandle extends Point {
  /** Missing for the one that turns the thing. */
  readonly side?: Side;
}

/** The size of a handle, in screen pixels. */
export const handleSize = 8;

/** The handles of the selection: those that it has room for, and for a single thing one that turns it, where that is possible. */
export function handlesFor(box: TurnedBox, view: View, thing?: Thing, canTurn = true, sidesOf = sidesWithRoom): StageHandle[] {
  const px = view.px(1);
  const shown = thing?.sides ?? sidesOf(box.width / px, box.height / px);
  const placed = shown.map((side) => {
    const { across, down } = directionOf(side);
    return { side, ...placeIn(box, { x: (across * box.width) / 2, y: (down * box.height) / 2 }) };
  });
  return thing && canTurn ? [...placed, turningPlace(thing, view, px)] : placed;
}

/** The place of the handle that turns a thing: above it, or beside it where that does not show. */
function turningPlace(thing: Thing, view: View, px: number): Point {
  const gap = (thing.isLine ? 18 : 26) * px;
  const [across, down] = [thing.width / 2 + gap, thing.height / 2 + gap];
  const places = [
    { x: 0, y: -down },
    { x: 0, y: down },
    { x: across, y: 0 },
    { x: -across, y: 0 },
  ].map((fromMiddle) => placeIn(thing, fromMiddle));
  return places.find((place) => view.isSeen(place, handleSize)) ?? (places[0] as Point);
}
