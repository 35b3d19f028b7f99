import type { Point } from '#common/utils/geometry.ts';
import { clamp } from '#contract/clamp.ts';
import { isRecord } from '#contract/plain-data.ts';
import { rounded } from '#contract/powerups/design/fields.ts';
import type { DesignDocument, DesignRect } from '#contract/powerups/design.ts';
import { type ClipElement, clipLength, hasRecording } from '#contract/powerups/video.ts';
import { ease } from './easing.ts';

type Zoom = NonNullable<ClipElement['zooms']>[number];
type Row = readonly [ms: number, x: number, y: number];

/** What the pointer did while a screen was recorded. */
export interface EventTrack {
  readonly surface: 'browser' | 'window' | 'monitor';
  /** The width of the recorded surface, in pixels. */
  readonly w: number;
  readonly h: number;
  readonly samples: readonly Row[];
  readonly clicks: readonly Row[];
}

/** A pointer in a box of 14 by 21. */
export const CURSOR_PATH = 'M0 0V17.5L4.1 13.7L6.8 20.3L9.8 19L7.1 12.6H12.6Z';

/** How long a zoom takes to begin and to let go, in seconds. */
export const RAMP = 0.6;
/** How long the rings of a click show, in seconds. */
export const RIPPLE = 0.6;
const mostRows = 200_000;

/** Which second of a recording shows at a time of its scene. The last one stays. */
export function clipTime(clip: Pick<ClipElement, 'trim' | 'vdur'>, lt: number): number {
  const length = clipLength(clip);
  return (clip.trim?.[0] ?? 0) + Math.max(0, length ? Math.min(lt, length) : lt);
}

export const hasClip = (document: Pick<DesignDocument, 'pages'> | undefined): boolean => document?.pages.some(hasRecording) ?? false;

/** Reads a stored track; nothing for what is none. */
export function cleanEvents(value: unknown): EventTrack | undefined {
  if (!isRecord(value)) return undefined;
  const { w, h, surface } = value;
  if (typeof w !== 'number' || typeof h !== 'number' || !(w > 0 && h > 0)) return undefined;
  const rows = (list: unknown): Row[] =>
    (Array.isArray(list) ? list.slice(0, mostRows) : [])
      .filter((row): row is number[] => Array.isArray(row) && row.length >= 3 && row.slice(0, 3).every(Number.isFinite))
      .map(([ms = 0, x = 0, y = 0]): Row => [ms, x, y])
      .sort(([one], [other]) => one - other);
  return {
    surface: surface === 'browser' || surface === 'window' ? surface : 'monitor',
    w,
    h,
    samples: rows(value.samples),
    clicks: rows(value.clicks),
  };
}

/** Brings what was clicked nearer, from half a second before until shortly after. */
export function autoZooms({ trim, vdur, screen }: Pick<ClipElement, 'trim' | 'vdur' | 'screen'>, track: EventTrack | undefined): Zoom[] {
  if (track?.surface !== 'browser') return [];
  const [from, to] = trim ?? [0, vdur || 1e9];
  const found: { t0: number; t1: number; x: number; y: number; count: number }[] = [];
  for (const [ms, left, top] of track.clicks) {
    if (ms / 1000 < from || ms / 1000 > to) continue;
    const [at, x, y, last] = [ms / 1000 - from, left / track.w, top / track.h, found.at(-1)];
    if (last && at - last.t1 < 1.4) {
      last.count++;
      Object.assign(last, { t1: at + 1.4, x: last.x + (x - last.x) / last.count, y: last.y + (y - last.y) / last.count });
    } else found.push({ t0: Math.max(0, at - 0.5), t1: at + 1.4, x, y, count: 1 });
  }
  return found.map(({ t0, t1, x, y }) => ({
    t0: rounded(t0, 3),
    t1: rounded(Math.min(t1, to - from), 3),
    x: rounded(clamp(x, 0, 1), 3),
    y: rounded(clamp(y, 0, 1), 3),
    s: screen?.depth ?? 1.6,
  }));
}

export interface ZoomPose {
  readonly s: number;
  readonly x: number;
  readonly y: number;
  readonly w: number;
}

/** How near a recording is at a second of what is left of it, and to which place in it. */
export function camera({ screen, zooms = [] }: Pick<ClipElement, 'screen' | 'zooms'>, time: number): ZoomPose {
  let pose: ZoomPose = { s: 1, x: 0.5, y: 0.5, w: 0 };
  if (!screen?.zoom) return pose;
  for (const { t0, t1, x, y, s } of zooms) {
    const weight = ease('inout', 1 - Math.max(t0 - time, time - t1, 0) / RAMP);
    if (weight > pose.w) pose = { s: 1 + (s - 1) * weight, x, y, w: weight };
  }
  return pose;
}

/** Draws a point P at k P + (tx, ty). What is zoomed in on comes towards the middle of the element. */
export function cameraMatrix(
  clip: DesignRect,
  { video }: { readonly video: DesignRect },
  { s, x, y }: ZoomPose,
): { k: number; tx: number; ty: number } {
  if (s <= 1.001) return { k: 1, tx: 0, ty: 0 };
  const pull = Math.min(1, (s - 1) / 0.6) * 0.9;
  const along = (focus: number, centre: number) => focus + (centre - focus) * pull - s * focus;
  return {
    k: s,
    tx: along(video.x + x * video.w, clip.x + clip.w / 2),
    ty: along(video.y + y * video.h, clip.y + clip.h / 2),
  };
}

/** The position of the pointer, as shares of the recorded surface. */
export function cursor(clip: ClipElement, track: EventTrack | undefined, lt: number): Point | undefined {
  if (track?.surface !== 'browser' || track.samples.length === 0 || !(clip.screen?.cursor ?? 0)) return undefined;
  const { samples, w, h } = track;
  const ms = clipTime(clip, lt) * 1000;
  const window = 40 + 260 * (clip.screen?.smooth ?? 0);
  const first = firstFrom(samples, ms - window);
  let [sum, left, top] = [0, 0, 0];
  for (let index = first; index < samples.length; index++) {
    const [time, x, y] = samples[index] as Row;
    if (time > ms + window) break;
    const weight = 1 - Math.abs(time - ms) / (window + 1);
    sum += weight;
    left += x * weight;
    top += y * weight;
  }
  if (sum > 0) return { x: left / sum / w, y: top / sum / h };
  const [, x, y] = samples[Math.max(0, first - 1)] as Row;
  return { x: x / w, y: y / h };
}

/** The place of the first one that is no earlier. */
function firstFrom(rows: readonly Row[], ms: number): number {
  let [low, high] = [0, rows.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if ((rows[middle]?.[0] ?? 0) < ms) low = middle + 1;
    else high = middle;
  }
  return low;
}

/** The clicks that still show. */
export function ripples(clip: ClipElement, track: EventTrack | undefined, lt: number): (Point & { age: number })[] {
  if (track?.surface !== 'browser' || !clip.screen?.ripple) return [];
  const time = clipTime(clip, lt);
  return track.clicks
    .slice(firstFrom(track.clicks, (time - RIPPLE) * 1000))
    .map(([ms, x, y]) => ({ x: x / track.w, y: y / track.h, age: time - ms / 1000 }))
    .filter(({ age }) => age >= 0 && age < RIPPLE);
}
