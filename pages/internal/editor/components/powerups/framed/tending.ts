import { type Follower, followers, renderSoon } from '../../../model/render-queue.ts';
import type { Frame } from './Frame.ts';

export interface Tended {
  readonly frame: Frame;
  readonly onPage: object | null;
  /** The user could see its page, or something else needs that. */
  readonly wantsFrame: boolean;
  /** Tells the page what has changed around it. */
  follow(): void;
}

/** So many frames start in one animation frame. */
const stride = 2;
/** For so many milliseconds a frame stays that nobody needs. */
const patience = 30_000;

/** With the time at which each was last wanted. */
const tended = new Map<Tended, number>();
let timer = 0;

/** Runs after the window was drawn: the zoom, the mode, the user's role or the selection may be another. */
const tending: Follower = {
  get followed() {
    const editor = globalThis.qz_main?.editorController;
    return editor ? [editor.selectorResize, editor.view ?? this] : [];
  },

  renderNow(): void {
    // Without an editor around it, a power-up shows its card.
    if (!globalThis.qz_main?.editorController) tended.clear();
    const now = performance.now();
    const missing: Frame[] = [];
    for (const [powerUp, lastWanted] of tended) {
      const { frame, wantsFrame, onPage } = powerUp;
      powerUp.follow();
      if (wantsFrame) tended.set(powerUp, now);
      if (wantsFrame && !frame.element) missing.push(frame);
      if (!wantsFrame && frame.element && now - lastWanted > patience) frame.close();
      if (!onPage && !frame.element) tended.delete(powerUp);
    }
    // What was drawn is painted first.
    if (missing.length > 0) requestIdleCallback(() => openSome(missing), { timeout: 100 });
    clearTimeout(timer);
    if (tended.size > 0) timer = window.setTimeout(() => renderSoon(tending), patience);
    else followers.delete(tending);
  },
};

function openSome(missing: readonly Frame[]): void {
  for (const frame of missing.slice(0, stride)) if (!frame.element && frame.holder.isConnected) frame.open();
  if (missing.length > stride) renderSoon(tending);
}

/** Gives a power-up its frame while it wants one, and takes that away some time after. */
export function tend(powerUp: Tended): void {
  if (!tended.has(powerUp)) tended.set(powerUp, performance.now());
  followers.add(tending);
  renderSoon(tending);
}
