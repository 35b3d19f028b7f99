import { type Colord, colord, type HsvaColor } from 'colord';
import type { Notation } from './edit.ts';

/** As colours are stored: "#RRGGBB", with two more digits when they are not opaque. */
export const hexOf = (color: Colord): string => color.toHex().toUpperCase();

/** Fields show a colour without its mark and take any CSS colour but names. */
export const colorNotation: Notation<string> = {
  toText: (value) => value.replace(/^#/, ''),
  toValue(text) {
    const digits = text.trim().replace(/^#/, '');
    const color = colord(/^[\da-f]+$/i.test(digits) ? `#${digits}` : text);
    return color.isValid() ? hexOf(color) : undefined;
  },
};

/** Exact, so that a colour whose opacity alone changes keeps its other digits. */
export function hsvOf(text: string): HsvaColor {
  const { r, g, b, a } = colord(text).toRgb();
  const most = Math.max(r, g, b);
  const spread = most - Math.min(r, g, b);
  const sector = most === r ? (g - b) / spread : most === g ? 2 + (b - r) / spread : 4 + (r - g) / spread;
  return { h: spread ? (sector * 60 + 360) % 360 : 0, s: most ? (spread / most) * 100 : 0, v: (most / 255) * 100, a };
}
