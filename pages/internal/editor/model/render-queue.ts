import { inNextFrame, notInNextFrame } from '#common/utils/next-frame.ts';
import { clamp } from '#contract/clamp.ts';

export interface Redrawable {
  renderNow(): void;
  /** Takes its place when the frame has come, for what need not be drawn while nobody sees it. */
  renderIfNear?(): void;
  /** Whether the browser has to lay it out and paint it then. Of thousands, some wait for the next frames. */
  readonly takesPainting?: boolean;
}

/** A view of components, such as a panel. */
export interface Follower extends Redrawable {
  readonly followed: readonly Redrawable[];
}

const waiting = new Set<Redrawable>();

/** How many components come with one frame where thousands wait, and the milliseconds after which it draws no more than the least. */
const [leastAtOnce, mostAtOnce, drawingTime] = [100, 700, 16];
/** How long such a frame may take, with what the browser has to do for it. */
const frameTime = 35;
let atOnce = 200;
/** The frame with which the others come. */
let rest = 0;
let drawnAhead = 0;

/** Drawn again after a component that they follow was. */
export const followers = new Set<Follower>();

/** Redraws in the next frame, once for however many requests. */
export function renderSoon(drawn: Redrawable): void {
  inNextFrame(renderFrame);
  waiting.add(drawn);
}

/** Draws one at once, if it would be drawn in the next frame. */
export function renderIfWaiting(drawn: Redrawable): void {
  if (waiting.delete(drawn)) renderGuarded(drawn);
}

/** Redraws the followers of a component that is not redrawn itself. */
export function renderFollowers(component: Redrawable): void {
  for (const follower of followers) if (follower.followed.includes(component)) renderSoon(follower);
}

/** Draws at once all that waits, also what would come with later frames. */
export function renderWaiting(): void {
  renderWhile(() => true);
}

/** Counts what is drawn without waiting for the next frame. False once that has enough of it. */
export function isRoomInFrame(): boolean {
  inNextFrame(beginFrame);
  return ++drawnAhead <= leastAtOnce;
}

function beginFrame(): void {
  drawnAhead = 0;
}

function renderFrame(): void {
  notInNextFrame(renderFrame);
  cancelAnimationFrame(rest);
  const start = performance.now();
  let count = 0;
  const isLeft = renderWhile(() => count++ < leastAtOnce || (count <= atOnce && performance.now() < start + drawingTime));
  if (!isLeft) return;
  // As no work of the next frame it does not hold up the key that is pressed before that.
  rest = requestAnimationFrame(renderFrame);
  // Comes when the browser has painted.
  setTimeout(() => {
    atOnce = clamp((atOnce * frameTime) / (performance.now() - start), leastAtOnce, mostAtOnce);
  });
}

/** Draws what waits, but of what takes painting only as much as there is room for. Answers whether some of that is left. */
function renderWhile(hasRoom: () => boolean): boolean {
  const [all, drawn, last] = [new Set(waiting), new Set<Redrawable>(), new Set<Follower>()];
  let isLeft = false;
  waiting.clear();
  for (const each of all) {
    // Others may follow one of them, whichever of the two comes first.
    if (followers.has(each as Follower)) {
      drawn.add(each);
      continue;
    }
    if (each.takesPainting && !hasRoom()) {
      waiting.add(each);
      isLeft = true;
      continue;
    }
    drawn.add(each);
    if (each.renderIfNear) each.renderIfNear();
    else renderGuarded(each);
  }
  for (const follower of followers) {
    // Followers are drawn last, also those that somebody has asked to draw.
    if (!all.has(follower) && !follower.followed.some((component) => drawn.has(component))) continue;
    drawn.add(follower);
    last.add(follower);
  }
  for (const follower of last) renderGuarded(follower);
  return isLeft;
}

/** Draws a component. One that fails is reported, and leaves the others standing. */
export function renderGuarded(drawn: Redrawable): void {
  try {
    drawn.renderNow();
  } catch (error) {
    reportError(error);
  }
}
