import type { StyleInfo } from 'lit/directives/style-map.js';
import { roundedThrough } from '#common/utils/points.ts';
import { clamp } from '#contract/clamp.ts';

export interface Tail {
  readonly side: 'top' | 'right' | 'bottom' | 'left';
  /** The position on its side, from 0 to 1; `isMirrored` counts from the other end. */
  readonly position: number;
  readonly isMirrored?: boolean;
  readonly length: number;
  /** The tail is as wide on both sides of its tip, instead of leaning to one. */
  readonly isEven?: boolean;
}

type Body = Readonly<Record<'width' | 'height' | 'borderRadius' | 'textPadding', number>>;

/** The path of a box with a tail and the place of its text, as `outline` takes them. The tail lies within the size. */
export function bubbleOutline(body: Body, { side, position, isMirrored, length, isEven }: Tail): [path: string, place: StyleInfo] {
  const isUpright = side === 'left' || side === 'right';
  // The outline is made with the tail at the top, then turned.
  const [along, across] = isUpright ? [body.height, body.width] : [body.width, body.height];
  const tail = Math.min(length, along / 4, across / 4);
  const foot = isEven ? 2 * tail : tail;
  const radius = Math.min(body.borderRadius, (along - foot) / 2, (across - tail) / 2);
  const start = radius + (along - 2 * radius - foot) * clamp(position, 0, 1);
  const point = (x: number, y: number, round = 0) => {
    const [distance, depth] = [isMirrored ? along - x : x, side === 'top' || side === 'left' ? y : across - y];
    return { x: isUpright ? depth : distance, y: isUpright ? distance : depth, radius: round };
  };
  const spike = [point(start, tail), point(start + foot - tail, 0), point(start + foot, tail)];
  const corners = [point(along, tail, radius), point(along, across, radius), point(0, across, radius), point(0, tail, radius)];
  const inset = ['top', 'right', 'bottom', 'left'].map((each) => `${each === side ? tail : 0}px`).join(' ');
  const place = { inset, width: 'auto', height: 'auto', alignContent: 'center', padding: `${body.textPadding}px` };
  return [roundedThrough([...spike, ...corners], 0, 'closed'), place];
}
