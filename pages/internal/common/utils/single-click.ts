/** The farthest distance between two clicks, in pixels, that still makes a double click. */
export const farthestSecond = 4;

/**
 * Runs `act` after a click that no second one can follow any more, as the pointer has moved on or time is up. A double click never runs it,
 * nor does who aborts the answer. After 220 milliseconds hardly anybody has yet to begin the second click.
 */
export function onSingleClick({ screenX, screenY }: MouseEvent, act: () => unknown, longest = 220): AbortController {
  const over = new AbortController();
  const end = () => {
    over.abort();
    act();
  };
  const timer = setTimeout(end, longest);
  const options = { capture: true, passive: true, signal: over.signal };
  const follow = (event: PointerEvent) => Math.hypot(event.screenX - screenX, event.screenY - screenY) > farthestSecond && end();
  addEventListener('pointermove', follow, options);
  addEventListener('pointerdown', ({ button }) => button === 0 && clearTimeout(timer), options);
  over.signal.addEventListener('abort', () => clearTimeout(timer));
  return over;
}
