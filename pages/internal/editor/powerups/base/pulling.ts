import type { Point } from '#common/utils/geometry.ts';
import { runGesture, type ScreenPoint } from '#stage/run-gesture.ts';
import type { PowerUp } from './PowerUp.ts';
import { placeInside } from './places.ts';

/** A drag within a power-up, such as that of an edge or a bar. */
export interface Pull {
  readonly cursor: string;
  /** Hears the way since the press, in the component's own pixels, and the position of the pointer. */
  move(way: Point, at: ScreenPoint): void;
  /** The drag is over; without `isKept` the user has given it up. */
  end(isKept: boolean): void;
}

/** Follows the pointer from a `pointerdown` until its release, whatever the zoom and the angle. A click stays a click. */
export function followPull(powerUp: PowerUp, press: PointerEvent, start: () => Pull, isDrag?: (dx: number, dy: number) => boolean): void {
  if (press.button !== 0 || powerUp.isReadonly) return;
  const from = placeInside(powerUp, press);
  const begin = () => {
    const { cursor, move, end } = start();
    const follow = (event: PointerEvent) => {
      const at = placeInside(powerUp, event);
      move({ x: at.x - from.x, y: at.y - from.y }, event);
    };
    return { cursor, move: follow, end: (isReset?: boolean) => end(!isReset), cancel: () => end(false) };
  };
  runGesture(press, powerUp.editor.lifetime, begin, undefined, isDrag);
}
