import { getContrastColor } from '#common/utils/colours.ts';
import type { PaintedBox, PaintObject } from '#contract/paint-object.ts';

/** "#rrggbb", and two digits more where it is see-through. */
export function intToHexColor(color: number): string {
  const [alpha, rest] = [color & 0xff, (color >>> 8).toString(16).padStart(6, '0')];
  return `#${rest}${alpha < 255 ? alpha.toString(16).padStart(2, '0') : ''}`;
}

/** Converts a CSS colour into hexadecimal digits; white when it is none. */
export function RGBToHex(color: string): string {
  if (color.startsWith('#')) return color;
  const [, ...parts] = /^rgba?\((\d+), (\d+), (\d+)(?:, ([\d.]+))?\)$/.exec(color) ?? [];
  const [red, green, blue, alpha] = parts.map((part) => (part === undefined ? undefined : Number(part)));
  if (red === undefined || alpha === 0) return '#FFFFFF';
  const digits = [red, green, blue, alpha === undefined ? undefined : Math.round(alpha * 255)].filter((part) => part !== undefined);
  return `#${digits.map((part) => part.toString(16).padStart(2, '0')).join('')}`.toUpperCase();
}

/** The opaque grounds of a screen, the smallest first. */
export function groundsOf(objects: readonly PaintObject[]): { readonly box: PaintedBox; readonly area: number; readonly color: string }[] {
  return objects
    .flatMap(({ container: { bounds, styles } }) => {
      const color = styles.backgroundColor ?? 0;
      const area = bounds.width * bounds.height;
      return (color & 0xff) >= 200 && bounds.width > 0 && bounds.height > 0
        ? [{ box: bounds, area, color: intToHexColor(color).slice(0, 7) }]
        : [];
    })
    .sort((one, other) => one.area - other.area);
}

/** The colour on which something lies; `page` where nothing is beneath it. */
export function surfaceUnder({ left, top, width, height }: PaintedBox, grounds: ReturnType<typeof groundsOf>, page: string): string {
  const [x, y] = [left + width / 2, top + height / 2];
  const holds = ({ left, top, width, height }: PaintedBox) => x >= left && x <= left + width && y >= top && y <= top + height;
  return grounds.find(({ box, area }) => area > width * height && holds(box))?.color ?? page;
}

/** A colour in which an icon shows on its ground: its own, or black or white where that is too much alike. */
export function readableIconColor(color: string, surface: string): string {
  const [own, beneath] = [luminance(color), luminance(surface)];
  if (own === undefined || beneath === undefined || Math.abs(own - beneath) >= 0.25) return color;
  return getContrastColor(surface) === 'white' ? '#FFFFFF' : '#000000';
}

function luminance(color: string): number | undefined {
  const digits = color.slice(1).replace(/^(.)(.)(.)$/, '$1$1$2$2$3$3');
  const [red, green, blue] = [0, 2, 4].map((start) => Number.parseInt(digits.slice(start, start + 2), 16));
  const value = (0.299 * (red ?? Number.NaN) + 0.587 * (green ?? Number.NaN) + 0.114 * (blue ?? Number.NaN)) / 255;
  return digits.length < 6 || Number.isNaN(value) ? undefined : value;
}
