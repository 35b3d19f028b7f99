import { inNextFrame } from '#common/utils/next-frame.ts';

export interface Redrawable {
  renderNow(): void;
  /** Takes its place when the frame has come, for what need not be drawn while nobody sees it. */
  renderIfNear?(): void;
}

/** A view of components, such as a panel. */
export interface Follower extends Redrawable {
  readonly followed: readonly Redrawable[];
}

const waiting = new Set<Redrawable>();

/** Drawn again after a component that they follow was. */
export const followers = new Set<Follower>();

/** Redraws in the next frame, once for however many requests. */
export function renderSoon(drawn: Redrawable): void {
  if (waiting.size === 0) inNextFrame(renderWaiting);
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

/** Draws at once what would be drawn in the next frame. */
export function renderWaiting(): void {
  const all = new Set(waiting);
  waiting.clear();
  for (const follower of followers) {
    // Followers are drawn last, also those that somebody has asked to draw.
    if (all.delete(follower) || follower.followed.some((component) => all.has(component))) all.add(follower);
  }
  for (const drawn of all) {
    if (drawn.renderIfNear) drawn.renderIfNear();
    else renderGuarded(drawn);
  }
}

/** Draws a component. One that fails is reported, and leaves the others standing. */
export function renderGuarded(drawn: Redrawable): void {
  try {
    drawn.renderNow();
  } catch (error) {
    reportError(error);
  }
}
