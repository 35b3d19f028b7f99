import { colord, extend } from 'colord';
import names from 'colord/plugins/names';
import { gradientOf } from '../drawing/looks/colors.ts';

extend([names]);

/** Channels from 0 to 255, the opacity from 0 to 1. */
export interface Color {
  readonly r: number;
  readonly g: number;
  readonly b: number;
  readonly a: number;
}

/** Reads a colour as drawings have it; nothing where none is meant. A gradient counts by its first colour. */
export function parseColor(value: string | undefined): Color | undefined {
  const text = (gradientOf(value)?.stops[0] ?? value ?? '').trim().toLowerCase();
  if (!text || text === 'none' || text === 'transparent' || text.startsWith('url(')) return undefined;
  const [, short] = /^#([\da-f]{3,4})$/.exec(text) ?? [];
  const [, long = short?.replace(/./g, '$&$&')] = /^#([\da-f]{6}|[\da-f]{8})$/.exec(text) ?? [];
  if (long) {
    const [r = 0, g = 0, b = 0, a = 255] = (long.match(/../g) ?? []).map((pair) => Number.parseInt(pair, 16));
    return { r, g, b, a: a / 255 };
  }
  const [, inside] = /^rgba?\((.*)\)$/.exec(text) ?? [];
  if (inside !== undefined) {
    const [r, g, b, a = 1] = inside
      .split(/[\s,/]+/)
      .filter(Boolean)
      .map(Number);
    return r === undefined || g === undefined || b === undefined || [r, g, b, a].some(Number.isNaN) ? undefined : { r, g, b, a };
  }
  return /^[a-z]+$/.test(text) && colord(text).isValid() ? colord(text).toRgb() : undefined;
}

/** A colour as paint objects have it: red in the highest byte, the opacity in the lowest; 0 is none. */
export function paintInt(value: string | undefined, opacity = 1): number {
  const color = parseColor(value);
  return color ? ((color.r << 24) | (color.g << 16) | (color.b << 8) | Math.round(Math.min(1, color.a * opacity) * 255)) >>> 0 : 0;
}
