import { inNextFrame } from '#common/utils/next-frame.ts';

interface Waiting {
  /** Lets the picture load. */
  begin(): void;
}

/** How many pictures begin to load with one frame. */
const atOnce = 20;
/** How long further ones may begin in each frame, in milliseconds. */
const frameTime = 12;

const waiting = new Set<Waiting>();
let begun = 0;

/**
 * Whether a picture may begin to load. Each request takes time, and hundreds at once would freeze the window: the others wait, and are
 * told.
 */
export function mayBegin(picture: Waiting): boolean {
  if (begun === 0 && waiting.size === 0) inNextFrame(goOn);
  if (waiting.size === 0 && begun < atOnce) {
    begun++;
    return true;
  }
  waiting.add(picture);
  return false;
}

function goOn(): void {
  begun = 0;
  const start = performance.now();
  for (const picture of waiting) {
    waiting.delete(picture);
    picture.begin();
    if (performance.now() - start > frameTime) break;
  }
  if (waiting.size > 0) inNextFrame(goOn);
}
