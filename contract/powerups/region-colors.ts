/*
 * Turns a ramp name or a hex colour into a row of shades and paints rows with them. shadeRows
 * picks how many shades to use and asks shadesOf for them; that takes a named ramp, or lets
 * nearestRamp choose one by hue and saturation, and blends between its colours with lerpHex.
 * Colours are split into channels from 0 to 255 for the blending and written back as six-digit
 * hex. Rows are changed in place, and the same list is returned.
 */
import { schemeBlues, schemeGreens, schemeGreys, schemeOranges, schemePurples, schemeReds, schemeYlOrRd } from 'd3-scale-chromatic';
import { clamp } from '../clamp.ts';

/** The colours from light to dark. The lightest of the scheme would be lost on a white map. */
const anchorsOf = (scheme: readonly (readonly string[])[]): readonly string[] => (scheme[8] ?? []).slice(1);

/**
 * Seven colours each: entry 8 of a scheme is its list of eight, and the first is cut off.
 */
export const RAMPS = {
  Greys: anchorsOf(schemeGreys),
  Reds: anchorsOf(schemeReds),
  Oranges: anchorsOf(schemeOranges),
  YlOrRd: anchorsOf(schemeYlOrRd),
  Greens: anchorsOf(schemeGreens),
  Blues: anchorsOf(schemeBlues),
  Purples: anchorsOf(schemePurples),
} as const;

export type Ramp = keyof typeof RAMPS;

export const defaultFill = '#3b82f6';

/**
 * Short forms are doubled, so "#f00" reads as ff0000. Digits after the sixth are ignored, and a
 * pair that is no hex counts as 0.
 */
const channelsOf = (color: string): [red: number, green: number, blue: number] => {
  const digits = color.replace('#', '');
  const long = digits.length < 6 ? [...digits].map((digit) => digit + digit).join('') : digits;
  return [0, 2, 4].map((at) => Number.parseInt(long.slice(at, at + 2), 16) || 0) as [number, number, number];
};

const toHex = (channels: readonly number[]) =>
  `#${channels.map((channel) => clamp(Math.round(channel), 0, 255).toString(16).padStart(2, '0')).join('')}`;

/** Converts a colour to its hue, saturation and lightness, each as a fraction. */
export function hexToHsl(color: string): [hue: number, saturation: number, lightness: number] {
  const [red, green, blue] = channelsOf(color || defaultFill).map((channel) => channel / 255) as [number, number, number];
  const [most, least] = [Math.max(red, green, blue), Math.min(red, green, blue)];
  const lightness = (most + least) / 2;
  const range = most - least;
  // A grey has no hue, and the divisions below would be by zero.
  if (range === 0) return [0, 0, lightness];
  const saturation = range / (lightness > 0.5 ? 2 - most - least : most + least);
  // The hue in sixths of the circle. Adding 6 keeps reds that lean to blue from going negative:
  // #ff0080 gives about 5.5, which is 330 degrees.
  const turn =
    most === red ? (green - blue) / range + (green < blue ? 6 : 0) : most === green ? (blue - red) / range + 2 : (red - green) / range + 4;
  return [turn / 6, saturation, lightness];
}

export function nearestRamp(color: string): Ramp {
  const [fraction, saturation] = hexToHsl(color);
  const hue = fraction * 360;
  // Must come before the hues, because a pure grey has hue 0 and would pass for a red.
  if (saturation < 0.12) return 'Greys';
  if (hue < 20 || hue >= 345) return 'Reds';
  if (hue < 45) return 'Oranges';
  if (hue < 66) return 'YlOrRd';
  if (hue < 170) return 'Greens';
  return hue < 255 ? 'Blues' : 'Purples';
}

export function lerpHex(from: string, to: string, fraction: number): string {
  const end = channelsOf(to);
  return toHex(channelsOf(from).map((channel, index) => channel + ((end[index] ?? 0) - channel) * fraction));
}

/** Creates this many colours along a ramp, or along the ramp that is nearest to a colour. */
export function shadesOf(base: string, count: number): string[] {
  const anchors = RAMPS[(Object.hasOwn(RAMPS, base) ? base : nearestRamp(base)) as Ramp];
  const last = anchors.at(-1) as string;
  // Also keeps the division by count - 1 from being one by zero.
  if (count <= 1) return [last];
  return Array.from({ length: count }, (_, index) => {
    // The position among the anchors: five shades over seven anchors fall at 0, 1.5, 3, 4.5 and 6,
    // so the second is halfway between anchors 1 and 2.
    const at = (index / (count - 1)) * (anchors.length - 1);
    return lerpHex(anchors[Math.floor(at)] as string, anchors[Math.floor(at) + 1] ?? last, at % 1);
  });
}

interface Row {
  value?: number | string;
  color?: string;
}

/** Colours rows by the rank of their values; where most have none, they take the shades in turn. */
export function shadeRows<Rows extends readonly Row[]>(rows: Rows, base: string): Rows {
  const count = clamp(rows.length, 3, 7);
  const shades = shadesOf(base, count);
  // Numbers written as text don't count here, though the ranking below does read them.
  const valued = rows.filter(({ value }) => typeof value === 'number' && !Number.isNaN(value));
  if (valued.length >= Math.ceil(rows.length / 2)) {
    // Sorts a copy, so the rows keep their order while their objects get the colours. A missing or
    // unreadable value ranks as 0.
    const ranked = rows.toSorted((one, other) => (Number(one.value) || 0) - (Number(other.value) || 0));
    for (const [rank, row] of ranked.entries()) row.color = shades[Math.min(count - 1, Math.floor((rank / rows.length) * count))];
  } else for (const [index, row] of rows.entries()) row.color = shades[index % count];
  return rows;
}
