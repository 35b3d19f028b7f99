import type { ANIM, Anim } from '#contract/powerups/design.ts';
import { measure } from '../../design/drawing/text/measure.ts';
import { type DesignPageSize, type ElementDraft, type FieldsOfElement, rule, shapeDraft } from '../../design/library/builders.ts';
import type { PieceColors } from './look.ts';

// What the pieces of a video are written in: a word for each element, with its place from the upper left corner of the piece. The last
// argument takes any other field, and what a motion gives.

export const [PAPER, NIGHT, GREY] = ['#ffffff', '#111418', '#667085'] as const;
export const [SUN, RED, HOT, VIO, OK, OKD] = ['#ffc933', '#e5343d', '#f0457e', '#7c4dff', '#17b26a', '#0a7d4b'] as const;

/** A text; hollow letters are their outline. */
export function T(
  text: string,
  size: number,
  weight: number,
  color: string,
  x: number,
  y: number,
  w: number,
  extra: FieldsOfElement<'text'> = {},
): ElementDraft {
  const outline = extra.hollow && { stroke: { color, w: size * 0.02 } };
  return { type: 'text', text, size, weight, color, x, y, w, font: 'Inter', lh: 1.2, ...outline, ...extra };
}

/** A headline. */
export const HL = (
  text: string,
  size: number,
  color: string,
  x: number,
  y: number,
  w: number,
  extra: FieldsOfElement<'text'> = {},
): ElementDraft => T(text, size, 900, color, x, y, w, { lh: 1.08, ...extra });

/** How wide a text is in one line. Headlines have a weight of 900. */
export const setW = (text: string, size: number, weight: number): number => measure(text, { font: 'Inter', size, weight });

/** A text that suits a scene of any size, in pixels of the scene. */
export function txt(
  { w, h }: DesignPageSize,
  text: string,
  factor: number,
  weight: number,
  extra: FieldsOfElement<'text'> = {},
): ElementDraft {
  const size = Math.max(12, Math.round(Math.min(w, 1.4 * h) * factor));
  return T(text, size, weight, PAPER, 0, 0, Math.round(0.7 * w), { align: 'center', ...extra });
}

/** A button: a word on a ground with round ends, which begins at this place and is so wide. */
export function wordButton(
  label: string,
  size: number,
  color: string,
  fill: string,
  x: number,
  y: number,
  w: number,
  extra: FieldsOfElement<'text'> = {},
): ElementDraft {
  const pad = 0.3 * size;
  const bg = { color: fill, pad, radius: size };
  return T(label, size, 800, color, x + pad, y + pad, w - 2 * pad, { align: 'center', bg, ...extra });
}

/** A shape of this kind: "rect", "ellipse", "burst" and so on. */
export const S = shapeDraft;

/** A straight line to the right, from a point. With `style` and `bend` it takes another way to the same end. */
export const L = rule;

/** An icon in a square, or on a ground of that size. */
export const I = (icon: string, x: number, y: number, side: number, color: string, extra: FieldsOfElement<'icon'> = {}): ElementDraft => ({
  type: 'icon',
  icon,
  x,
  y,
  w: side,
  h: side,
  color,
  ...extra,
});

/** The ground on which an icon stands. */
export const ON = (shape: 'circle' | 'rounded', color: string) => ({ bg: { shape, color } }) as const;

interface Moving {
  readonly anim: Anim;
}
type Effect = (typeof ANIM.enter)[number];
type Ease = (typeof ANIM.ease)[number];

/** Comes in so, from this second on and for so long. `more` is what else moves it. */
export const IN = (fx: Effect, at: number, dur: number, ease: Ease = 'smooth', more: Anim = {}): Moving => ({
  anim: { in: { fx, at, dur, ease }, ...more },
});
export const MASK = (at: number, dur = 0.6): Moving => IN('mask', at, dur);
export const POP = (at: number, dur = 0.5, more?: Anim): Moving => IN('pop', at, dur, 'smooth', more);
export const BAR = (at: number, dur: number, color: string): Moving => ({ anim: { in: { fx: 'bar', at, dur, color } } });
/** Moves an element again and again, each time for `dur`. */
export const LOOP = (fx: (typeof ANIM.emph)[number], dur: number): Anim => ({ emph: { fx, dur } });

export const SHADOW = { shadow: { x: 0, y: 14, blur: 36, color: '#0a0e16', op: 0.28 } } as const;

/** The colour of devices. */
export const body = ({ dk }: PieceColors): string => (dk ? '#3b475e' : '#111418');

/** A key of a keyboard. */
export function key3({ dk, acc }: PieceColors, x: number, w: number, label: string, at: number): ElementDraft[] {
  const [h, radius, pop] = [110, 20, IN('pop', at, 0.4, 'bouncy')];
  return [
    S('rect', x, 12, w, h, acc, { radius, ...pop }),
    S('rect', x, 0, w, h, dk ? '#2a3245' : NIGHT, { radius, ...pop }),
    T(label, 48, 800, PAPER, x, h / 2 - 29, w, { align: 'center', ...pop }),
  ];
}

type Case = readonly [x: number, y: number, w: number, h: number];

/** The case of a device and its screen, which stands in by the bezel. */
export function deviceCase(
  c: PieceColors,
  [x, y, w, h]: Case,
  radius: number,
  bezel: number,
  motion: Moving,
  screen: FieldsOfElement<'shape'> = {},
): ElementDraft[] {
  const { fill = c.dk ? '#2a3245' : '#eef1f5', ...more } = screen;
  const inner = { radius: Math.max(4, radius - bezel), ...more, ...motion };
  return [
    S('rect', x, y, w, h, body(c), { radius, ...SHADOW, ...motion }),
    S('rect', x + bezel, y + bezel, w - 2 * bezel, h - 2 * bezel, fill, inner),
  ];
}

/** A phone that floats once it is there. */
export function phone(
  c: PieceColors,
  x: number,
  w: number,
  h: number,
  at: number,
  fx: Effect = 'rise',
  fill?: FieldsOfElement<'shape'>['fill'],
): ElementDraft[] {
  const [bezel, radius] = [Math.round(0.045 * w), Math.round(0.16 * w)];
  const motion = IN(fx, at, 0.7, 'snappy', fx === 'flip' ? {} : LOOP('float', 1.6));
  const slot = { radius: Math.round(0.03 * w), ...motion };
  return [
    ...deviceCase(c, [x, 0, w, h], radius, bezel, motion, { fill: fill ?? LINEAR(160, c.acc, VIO) }),
    S('rect', x + Math.round(0.38 * w), Math.round(2.2 * bezel), Math.round(0.24 * w), Math.round(0.06 * w), body(c), slot),
  ];
}

/** A gradient from one colour to another. */
export const LINEAR = (angle: number, from: string, to: string) =>
  ({
    type: 'linear',
    angle,
    stops: [
      { o: 0, c: from },
      { o: 1, c: to },
    ],
  }) satisfies FieldsOfElement<'shape'>['fill'];
