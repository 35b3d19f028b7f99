/** The farthest distance between two clicks, in pixels, that still makes a double click. */
export const farthestSecond = 4;

/**
 * For what a double click does not do: acts as soon as none can come any more, when the pointer has moved on or time is up. Aborting the
 * answer keeps it from acting, as the second click does. After 220 milliseconds hardly anybody has yet to begin that.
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
