/** What has a frame that may be closed for a while. */
export interface Tended {
  readonly isNear: boolean;
  readonly isOnCanvas: boolean;
  openFrame(): void;
  closeFrame(): void;
}

/** Frames cost much while they are open, and time when they open again: this is how long one stays that is out of view, in milliseconds. */
const stay = 30_000;

const closing = new Map<Tended, number>();

/** Opens the frame of what has come near the view, and closes it some time after that has left. What is unsaved is stored before. */
export function tend(tended: Tended): void {
  if (tended.isNear && tended.isOnCanvas) {
    clearTimeout(closing.get(tended));
    closing.delete(tended);
    tended.openFrame();
  } else if (!closing.has(tended))
    closing.set(
      tended,
      window.setTimeout(() => forget(tended), stay),
    );
}

/** Closes a frame at once. */
export function forget(tended: Tended): void {
  clearTimeout(closing.get(tended));
  closing.delete(tended);
  tended.closeFrame();
}
