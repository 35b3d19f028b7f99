import { isTextField, targetOf } from '#common/utils/focus.ts';
import type { LngLat } from '#contract/maps.ts';
import { arrowWays } from '#stage/Nudge.ts';
import type { LiveMap } from '../LiveMap.ts';

interface Aiming {
  readonly signal: AbortSignal;
  /** The cross has come to this place. */
  moved(at: LngLat): void;
  /** A point is to be set there. */
  set(): unknown;
}

/** Pixels of the screen. */
const step = 10;

/** A cross stands in the middle of the map. The arrow keys move it, with Shift five times as far, and Space sets a point. */
export function aimByKeys(live: LiveMap, { signal, moved, set }: Aiming): void {
  const { left, top, right, bottom } = live.container.getBoundingClientRect();
  let at = live.middle;
  moved(live.placeAt(at));
  const press = (event: KeyboardEvent) => {
    const { key, shiftKey, ctrlKey, metaKey, altKey } = event;
    const way = arrowWays[key];
    const target = targetOf(event);
    if ((!way && key !== ' ') || ctrlKey || metaKey || altKey || isTextField(target) || target?.matches('button:focus-visible')) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    if (!way) return void set();
    const [across, down] = way.map((steps) => steps * step * (shiftKey ? 5 : 1)) as [number, number];
    const next = { clientX: at.clientX + across, clientY: at.clientY + down };
    if (next.clientX < left || next.clientX > right || next.clientY < top || next.clientY > bottom) return;
    at = next;
    moved(live.placeAt(at));
  };
  addEventListener('keydown', press, { signal, capture: true });
}
