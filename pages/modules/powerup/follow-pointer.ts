/** What a drag does with the way that the pointer has gone since the press. */
export interface Pull {
  /** Whether this way is a drag and no longer a click; without it 3 pixels are. */
  readonly isFar?: (dx: number, dy: number) => boolean;
  readonly move: (dx: number, dy: number) => void;
  /** Without `isKept` the user has given it up, as by Escape. A press that never moved has no end. */
  readonly end: (isKept: boolean) => void;
}

const isBeyondSlack = (dx: number, dy: number) => Math.hypot(dx, dy) >= 3;

/** Follows a press until its release, also beyond the frame. The click that ends a drag reaches nobody. */
export function followPointer(press: PointerEvent, { isFar = isBeyondSlack, move, end }: Pull): void {
  if (press.button !== 0) return;
  const over = new AbortController();
  const options = { signal: over.signal, capture: true };
  let state: 'pressed' | 'moving' | 'ended' = 'pressed';
  const finish = (isKept: boolean) => {
    if (state !== 'moving') return;
    state = 'ended';
    end(isKept);
  };
  const follow = ({ clientX, clientY }: PointerEvent) => {
    const [dx, dy] = [clientX - press.clientX, clientY - press.clientY];
    if (state === 'pressed' && isFar(dx, dy)) state = 'moving';
    if (state === 'moving') move(dx, dy);
  };
  const release = ({ type }: Event) => {
    finish(type === 'pointerup');
    if (state === 'pressed') over.abort();
    else setTimeout(() => over.abort());
  };
  const giveUp = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || state !== 'moving') return;
    event.stopImmediatePropagation();
    finish(false);
  };
  addEventListener('pointermove', follow, options);
  addEventListener('keydown', giveUp, options);
  addEventListener('click', (event) => event.stopPropagation(), options);
  for (const type of ['pointerup', 'pointercancel']) addEventListener(type, release, options);
}
