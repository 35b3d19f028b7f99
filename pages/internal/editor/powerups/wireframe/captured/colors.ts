/** A colour as captures write it: red in the highest byte, the opacity in the lowest; 0 is none. */
export type PackedColor = number;

export const alpha = (color: PackedColor): number => color & 0xff;
export const isVisibleColor = (color: unknown): color is PackedColor =>
  typeof color === 'number' && Number.isFinite(color) && alpha(color) > 0;

const channels = (color: PackedColor) => [color >>> 24, (color >>> 16) & 0xff, (color >>> 8) & 0xff] as const;

/** The colour where what it paints is see-through as a whole. */
export function fade(color: PackedColor | undefined, opacity: number): PackedColor {
  if (!isVisibleColor(color)) return 0;
  return ((color & 0xffffff00) | Math.round(alpha(color) * Math.min(1, Math.max(0, opacity)))) >>> 0;
}

/** The brightness of a colour, from 0 to 1. */
export function lum(color: PackedColor): number {
  const [red, green, blue] = channels(color);
  return (0.299 * red + 0.587 * green + 0.114 * blue) / 255;
}

/** The saturation of a colour, from 0 for a grey to 1. */
export function sat(color: PackedColor): number {
  const all = channels(color);
  const [least, most] = [Math.min(...all), Math.max(...all)];
  return most === 0 ? 0 : (most - least) / most;
}

/** What one sees of a colour on a ground, as "#rrggbb"; nothing where hardly anything is left to see. */
export function hexOn(color: unknown, base?: string): string | undefined {
  if (!isVisibleColor(color) || alpha(color) < 5) return undefined;
  const share = alpha(color) / 255;
  const ground = channelsOf(base) ?? [255, 255, 255];
  const mixed = channels(color).map((part, index) => Math.round(part * share + (ground[index] as number) * (1 - share)));
  return `#${mixed.map((part) => part.toString(16).padStart(2, '0')).join('')}`;
}

/** The red, green and blue of a colour like "#rrggbb". */
export function channelsOf(hex: string | undefined): number[] | undefined {
  const [, digits] = /^#([\da-f]{6})/i.exec(hex ?? '') ?? [];
  return digits?.match(/../g)?.map((pair) => Number.parseInt(pair, 16));
}
