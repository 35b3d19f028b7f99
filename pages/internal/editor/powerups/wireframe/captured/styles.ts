/*
 * Reads the raw styles of a captured element and answers in plain numbers, colours, shadows and
 * border sides. Since any field may be missing, the readers fall back to defaults instead of
 * failing. Colours are faded by the element's own opacity before they are judged or turned into
 * hex. Fills come in two forms: one with measures for comparing, and one as a CSS string for a
 * widget. Shadows feed the border sides, as a ring can stand in for a border.
 */
import type { PaintedStyles } from '#contract/paint-object.ts';
import { alpha, fade, hexOn, isVisibleColor, lum, type PackedColor, sat } from './colors.ts';

/** Whatever wrote a capture, any field of it may be missing. */
export type Styles = Partial<PaintedStyles>;

/** A number, or one with a unit. */
export function styleNumber(value: unknown): number {
  const number = typeof value === 'object' && value !== null ? (value as { number?: unknown }).number : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : 0;
}

export const opacityOf = ({ opacity = 1 }: Styles): number => (typeof opacity === 'number' ? Math.min(1, Math.max(0, opacity)) : 1);
/**
 * Zero counts as missing here, as does a word that is no number.
 */
export const weightOf = ({ fontWeight }: Styles): number => Number(fontWeight) || 400;
export const fontSizeIn = ({ fontSize }: Styles): number => styleNumber(fontSize) || 14;

export type CapturedAlign = 'left' | 'center' | 'right';
/**
 * Any value other than 1 or 2, also a missing one, counts as left.
 */
export const alignOf = ({ textAlign }: Styles): CapturedAlign => (textAlign === 1 ? 'center' : textAlign === 2 ? 'right' : 'left');

export interface CapturedFill {
  readonly c: PackedColor;
  /**
   * For a gradient, this and the saturation are means over its stops, while the colour is just the
   * first stop.
   */
  readonly lum: number;
  readonly sat: number;
  /** The opacity, from 0 to 1. */
  readonly alpha: number;
  /** The colour stands for a gradient. */
  readonly gradient?: true;
}

/** The least opacity of a fill that anybody sees. */
const MIN_FILL = 0.02;

/**
 * Only the first background layer is looked at.
 */
const layerOf = ({ backgroundImage }: Styles) => backgroundImage?.[0];
const stopsOf = (st: Styles): PackedColor[] => {
  // A layer with an address is a picture and has no stops to offer.
  const layer = layerOf(st);
  return layer && !layer.url ? (layer.stops ?? []).map(({ color }: { readonly color: PackedColor }) => color) : [];
};
/** What paints the letters is no ground. */
const isOnText = ({ backgroundClip }: Styles) => backgroundClip === 3;

export function fillOf(st: Styles): CapturedFill | undefined {
  if (isOnText(st)) return undefined;
  const opacity = opacityOf(st);
  const c = fade(st.backgroundColor, opacity);
  // Alpha runs to 255, so the least fill is 5.1 of it: 5 is dropped, 6 counts. Opacity is already
  // in it through the fade above.
  if (isVisibleColor(c) && alpha(c) / 255 >= MIN_FILL) return { c, lum: lum(c), sat: sat(c), alpha: alpha(c) / 255 };
  const stops = stopsOf(st);
  // One that fades lies over something else.
  if (stops.length === 0 || opacity < 0.5 || stops.some((stop) => alpha(stop) < 128)) return undefined;
  // The check above has ruled out an empty list, so this never divides by zero.
  const mean = (of: (color: PackedColor) => number) => stops.reduce((sum, stop) => sum + of(stop), 0) / stops.length;
  return { c: stops[0] as PackedColor, lum: mean(lum), sat: mean(sat), alpha: 1, gradient: true };
}

/** The fill as the style of a widget takes it. */
export function paintOf(st: Styles, base?: string): string | undefined {
  const opacity = opacityOf(st);
  const layer = layerOf(st);
  const stops = isLinear(layer?.type) ? stopsOf(st).map((stop) => hexOn(fade(stop, opacity), base)) : [];
  if (stops.length > 1 && stops.every(Boolean)) {
    // More than three stops are thinned to the first, the middle and the last: of five, the first,
    // third and fifth.
    const shown = stops.length > 3 ? [stops[0], stops[Math.floor(stops.length / 2)], stops.at(-1)] : stops;
    return `linear-gradient(${Math.round(layer?.angle ?? 180)}deg, ${shown.join(', ')})`;
  }
  return hexOn(fade(st.backgroundColor, opacity), base);
}

/** Captures count the kinds of gradients, or name them. */
const isLinear = (type: unknown) => type === undefined || type === null || type === 1 || String(type).includes('linear');

/** The colour of the words, also where the ground paints them. */
export function inkOf(st: Styles, base?: string): string | undefined {
  // Nearly clear letters over a ground clipped to them take the first stop of the gradient, or
  // else the background colour.
  const isPainted = alpha(st.color ?? 0) < 25 && isOnText(st);
  return hexOn(fade(isPainted ? (stopsOf(st)[0] ?? st.backgroundColor) : st.color, opacityOf(st)), base);
}

export const isInvisible = (st: Styles): boolean => alpha(st.color ?? 0) < 25 && !isOnText(st);

export interface CapturedShadow {
  readonly blur: number;
  readonly spread: number;
  readonly dx: number;
  readonly dy: number;
  readonly color: PackedColor;
  /** The way in which pages draw an outline. */
  readonly ring: boolean;
}

export function shadowsOf({ boxShadow = [] }: Styles): CapturedShadow[] {
  return boxShadow.flatMap((shadow) => {
    const [blur, spread, dx, dy] = [
      styleNumber(shadow.blur),
      styleNumber(shadow.spread),
      styleNumber(shadow.offsetX),
      styleNumber(shadow.offsetY),
    ];
    // A shadow without blur, spread or offset lies wholly beneath its element, so it is dropped
    // like one that is nearly clear.
    const isSeen = alpha(shadow.color) >= 10 && (blur !== 0 || spread !== 0 || dx !== 0 || dy !== 0);
    // A ring is pure spread, with no blur or offset. A spread of 2 alone is an outline 2 wide.
    return isSeen ? [{ blur, spread, dx, dy, color: shadow.color, ring: !blur && !dx && !dy && spread > 0 }] : [];
  });
}

export interface BorderSide {
  readonly w: number;
  readonly c: PackedColor;
}

const sides = ['Top', 'Right', 'Bottom', 'Left'] as const;
export type SideName = (typeof sides)[number];
export type Sides = { readonly [Name in SideName]?: BorderSide } & { readonly n: number };

/**
 * Keeps the sides that have a width and a visible colour, and counts them in n. With just a bottom
 * border, n is 1 and the other names are absent.
 */
export function sidesOf(st: Styles): Sides {
  const own = sides.flatMap((side) => {
    const [w, c] = [styleNumber(st[`border${side}Width`]), st[`border${side}Color`] ?? 0];
    return w > 0 && alpha(c) >= 12 ? [[side, { w, c }] as const] : [];
  });
  // A ring counts only where no side of its own is seen; it then gives all four sides the same
  // width and colour, so n is 4.
  const ring = own.length === 0 ? shadowsOf(st).find((shadow) => shadow.ring) : undefined;
  const all = ring ? sides.map((side) => [side, { w: ring.spread, c: ring.color }] as const) : own;
  return { ...Object.fromEntries(all), n: all.length };
}
