import { clamp } from '#contract/clamp.ts';
import type { DesignDocument } from '#contract/powerups/design.ts';
import { MAX_TOTAL, sceneDur } from '#contract/powerups/video.ts';

/** How a scene comes in, as it plays. */
export interface PlayedTransition {
  readonly fx: string;
  readonly dur: number;
  readonly color?: string;
}

/** A scene on the line of the video, in seconds. */
export interface PlayedScene {
  readonly i: number;
  readonly t0: number;
  readonly dur: number;
  readonly trans?: PlayedTransition;
  /** The next scene takes its elements away, so they play no exit. */
  readonly keep: boolean;
}

/** The scene that shows at a time of a video. */
export interface Located {
  readonly i: number;
  /** Seconds into the scene. */
  readonly lt: number;
  readonly dur: number;
  readonly keep: boolean;
  /** The scene before, and how far the transition from it is, while this one comes in. */
  readonly from?: { readonly i: number; readonly dur: number; readonly k: number; readonly d: number; readonly fx: string };
}

/** In seconds, more than sums of times are off: a transition is over at its end. */
const rounding = 1e-9;

type Scenes = Pick<DesignDocument, 'pages'> | undefined;

export function scenes(document: Scenes): PlayedScene[] {
  let t0 = 0;
  const pages = document?.pages ?? [];
  const played = pages.map((page, i) => {
    const dur = Math.max(0, Math.min(sceneDur(page), MAX_TOTAL - t0));
    const trans = i > 0 && page.trans && page.trans.fx !== 'none' && { ...page.trans, dur: Math.min(page.trans.dur, dur) };
    const scene = { i, t0, dur, ...(trans && { trans }) };
    t0 += dur;
    return scene;
  });
  return played.map((scene, i) => ({ ...scene, keep: played[i + 1]?.trans !== undefined }));
}

export function total(document: Scenes): number {
  const last = scenes(document).at(-1);
  return last ? last.t0 + last.dur : 0;
}

export function locate(document: Scenes, time: number): Located | undefined {
  const list = scenes(document);
  const last = list.at(-1);
  if (!last) return undefined;
  const t = clamp(time, 0, last.t0 + last.dur);
  const scene = list.find(({ t0, dur }) => t0 + dur > t) ?? last;
  const { i, t0, dur, trans, keep } = scene;
  const lt = Math.min(t - t0, dur);
  const before = trans && lt < trans.dur - rounding ? list[i - 1] : undefined;
  const from = before && trans && { i: i - 1, dur: before.dur, k: lt / trans.dur, d: trans.dur, fx: trans.fx };
  return { i, lt, dur, keep, ...(from && { from }) };
}
