import { type Colord, colord, type HsvaColor } from 'colord';
import type { Notation } from './edit.ts';

/** A colour as it is stored: "#RRGGBB", with two more digits when it is not opaque. */
export const hexOf = (color: Colord): string => color.toHex().toUpperCase();

/** Fields show a colour without its mark and take any CSS colour, also a whole declaration: "color: teal;". */
export const colorNotation: Notation<string> = {
  isChosenWhole: true,
  toText: (value) => value.replace(/^#/, ''),
  toValue(text) {
    const given = text.replace(/^[\s\w-]+:|;\s*$/g, '').trim();
    const color = colord(/^[\da-f]+$/i.test(given) ? `#${given}` : given);
    return color.isValid() ? hexOf(color) : browserHex(given);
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

/** Names and the newer notations, as the browser reads them. */
function browserHex(text: string): string | undefined {
  canvas ??= new OffscreenCanvas(1, 1).getContext('2d');
  if (!canvas) return undefined;
  canvas.fillStyle = white;
  // Mixed with itself in sRGB, a colour of any space comes out as "color(srgb 0.1 0.2 0.3 / 0.4)".
  canvas.fillStyle = `color-mix(in srgb, ${text}, ${text})`;
  if (canvas.fillStyle === white) return undefined;
  const [r = 0, g = 0, b = 0, a = 1] = canvas.fillStyle.match(/(?<= )-?[\d.]+(?:e-?\d+)?/g)?.map(Number) ?? [];
  return hexOf(colord({ r: r * 255, g: g * 255, b: b * 255, a }));
}

const white = '#ffffff';
let canvas: OffscreenCanvasRenderingContext2D | null | undefined;
