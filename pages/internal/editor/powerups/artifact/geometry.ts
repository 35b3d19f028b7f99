import { clamp } from '#contract/clamp.ts';

/** What an application says is a number, held within bounds; 0 for anything else. */
export const boundedNumber = (value: unknown, least: number, most: number): number =>
  clamp(typeof value === 'number' && Number.isFinite(value) ? value : 0, least, most);

export interface Area {
  readonly x: number;
  readonly y: number;
  readonly w: number;
  readonly h: number;
}

const far = 20_000;

function areaOf(given: unknown): Area {
  const { x, y, w, h } = Object(given) as Readonly<Record<string, unknown>>;
  return { x: boundedNumber(x, -far, far), y: boundedNumber(y, -far, far), w: boundedNumber(w, 0, far), h: boundedNumber(h, 0, far) };
}

function overlap(one: Area, other: Area): Area {
  const [x, y] = [Math.max(one.x, other.x), Math.max(one.y, other.y)];
  const [right, bottom] = [Math.min(one.x + one.w, other.x + other.w), Math.min(one.y + one.h, other.y + other.h)];
  return { x, y, w: Math.max(0, right - x), h: Math.max(0, bottom - y) };
}

/** The part of an area that shows within the page, and within `clip` where there is one. */
export function embedRect(rect: unknown, clip: unknown, page: { readonly w: number; readonly h: number }): Area & { readonly full: Area } {
  const full = areaOf(rect);
  const shown = overlap(full, { x: 0, y: 0, ...page });
  return { ...(typeof clip === 'object' && clip !== null ? overlap(shown, areaOf(clip)) : shown), full };
}

/** The place of a video within the page, which is never cut. */
export function videoRect(rect: unknown, page: { readonly w: number; readonly h: number }): Area {
  const { x, y, w, h } = Object(rect) as Readonly<Record<string, unknown>>;
  const [left, top] = [boundedNumber(x, 0, page.w), boundedNumber(y, 0, page.h)];
  return { x: left, y: top, w: boundedNumber(w, 0, page.w - left), h: boundedNumber(h, 0, page.h - top) };
}

/** Lays an element over an area, and hides it where the area is hardly there. */
export function placeElement({ style }: HTMLElement, { x, y, w, h }: Area): void {
  Object.assign(style, { left: `${x}px`, top: `${y}px`, width: `${w}px`, height: `${h}px`, display: w < 2 || h < 2 ? 'none' : '' });
}
