/** A place in the window, in screen pixels. */
export interface ScreenPoint {
  readonly clientX: number;
  readonly clientY: number;
}

/** A gesture of the pointer, from the first movement on. */
export interface Gesture {
  /** Shown over the whole window meanwhile. */
  readonly cursor: string;
  move(event: PointerEvent): void;
  /** The button is released, or with `isReset` a co-editor's change has ended the drag. */
  end(isReset?: boolean): void;
  /** Escape is pressed, or the pointer is lost: all is as before. */
  cancel(): void;
}

/** How far the pointer may stray, in screen pixels, while it clicks. */
const slack = 3;
const isBeyondSlack = (dx: number, dy: number) => Math.hypot(dx, dy) >= slack;

let release: (() => void) | null = null;

/** Ends each press under way, whether or not it has become a gesture. */
const presses = new Set<() => void>();

/**
 * Follows the pointer from a press to its release: `click` when it stayed where it was, otherwise the gesture that `start` makes.
 * That begins at the press, so what was pressed stays under the pointer. The signal ends with the press; its reason tells how.
 */
export function runGesture(
  press: PointerEvent,
  lifetime: AbortSignal,
  start: (from: ScreenPoint) => Gesture,
  click?: () => void,
  isDrag = isBeyondSlack,
): AbortSignal {
  const over = new AbortController();
  const options = { signal: AbortSignal.any([over.signal, lifetime]), capture: true };
  const shield = Object.assign(document.createElement('div'), { className: 'editor-shield' });
  let gesture: Gesture | null = null;
  let last = press;

  const move = (event: PointerEvent) => {
    last = event;
    const [dx, dy] = [event.clientX - press.clientX, event.clientY - press.clientY];
    if (!gesture && !isDrag(dx, dy)) return;
    if (!gesture) {
      gesture = start(press);
      release = () => finish('end', true);
      shield.style.cursor = gesture.cursor;
      document.body.append(shield);
    }
    gesture.move(event);
  };
  const finish = (how: 'end' | 'cancel', isReset = false) => {
    presses.delete(cancel);
    over.abort(how);
    release = null;
    shield.remove();
    if (gesture) gesture[how](isReset);
    else if (how === 'end') click?.();
  };
  const cancel = () => finish('cancel');
  presses.add(cancel);
  const pressKey = (event: KeyboardEvent) => {
    // Other keys would change what is being dragged, and Alt alone opens a menu.
    if (event.type === 'keydown') event.stopImmediatePropagation();
    event.preventDefault();
    if (event.key === 'Escape') cancel();
    else if (gesture && modifiers.has(event.key)) gesture.move(withKeys(last, event));
  };
  // The assistant may drag beside the user's own pointer.
  const follow = (type: string, listener: (event: PointerEvent) => void) =>
    addEventListener(type, (event) => event.isTrusted === press.isTrusted && listener(event as PointerEvent), options);
  follow('pointermove', move);
  // The page has moved away beneath the pointer.
  addEventListener('scroll', () => gesture?.move(last), options);
  follow('pointerup', () => finish('end'));
  follow('pointercancel', cancel);
  addEventListener('blur', ({ target }) => target === window && cancel(), options);
  addEventListener('keydown', pressKey, options);
  addEventListener('keyup', pressKey, options);
  // What it belongs to has gone.
  lifetime.addEventListener('abort', cancel, { signal: over.signal });
  return over.signal;
}

export const isGestureUnderWay = (): boolean => release !== null;

/** Ends the gesture under way where it is. */
export function releaseGesture(): void {
  release?.();
}

/** Cancels all presses that are under way: they cause neither a change nor a click. */
export function cancelPresses(): void {
  for (const cancel of presses) cancel();
}

const modifiers = new Set(['Shift', 'Alt']);

/** The last movement, as if it were made with the keys that are held now. */
function withKeys({ clientX, clientY }: PointerEvent, { shiftKey, altKey }: KeyboardEvent): PointerEvent {
  return new PointerEvent('pointermove', { clientX, clientY, shiftKey, altKey });
}
