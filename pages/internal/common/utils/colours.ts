import { clamp } from '#contract/clamp.ts';

/** A colour as stored records and pickers give it: any text, or nothing. */
export type ColourText = string | null | undefined;

const white = '#FFFFFF';

/** `#RRGGBB`, or `#RRGGBBAA` for a text with alpha; a text with "#" stays as it is. */
export function RGBToHex(colour: ColourText): string {
  if (typeof colour !== 'string') return white;
  if (colour.startsWith('#')) return colour;
  const [, red, green, blue, alpha] = /rgba?\(\s*(\d+)\s*,\s*(\d+)\s*,\s*(\d+)\s*(?:,\s*([\d.]+)\s*)?\)/.exec(colour) ?? [];
  if (blue === undefined) return white;
  const opaque = `#${toHex(Number(red))}${toHex(Number(green))}${toHex(Number(blue))}`;
  return alpha === undefined ? opaque : opaque + toHex(Math.round(Number(alpha) * 255));
}

/** The colour as a colour picker takes it: eight hexadecimal digits become rgba text, any other text stays. */
export function getHexColor(colour: ColourText): string {
  if (typeof colour !== 'string' || !colour) return white;
  return colour.length === 9 ? hexToRGB(colour) : colour;
}

/** A colour of a document, which may hold anything. */
export const colorOr = (color: unknown, otherwise: string): string =>
  typeof color === 'string' && /^#([\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/i.test(color) ? color : otherwise;

/** Writes a number as two upper-case hexadecimal digits. What is no number from 0 to 255 becomes the nearest, or "00". */
export function toHex(value?: number): string {
  const byte = clamp(Math.trunc(Number(value)) || 0, 0, 255);
  return byte.toString(16).toUpperCase().padStart(2, '0');
}

/** The alpha of an eight-digit colour wins over `alpha`. */
export function hexToRGB(colour: ColourText, alpha = 1): string {
  if (!colour) return `rgba(255,255,255,${alpha})`;
  if (typeof colour !== 'string') return 'rgba(255,255,255,1)';
  const digits = withoutMark(colour);
  return `rgba(${channelsOrWhite(digits)},${digits.length === 8 ? alphaOf(digits, alpha) : alpha})`;
}

export function hexToRGB2(colour: ColourText): string {
  return typeof colour === 'string' && colour ? `rgb(${channelsOrWhite(withoutMark(colour))})` : 'rgb(255,255,255)';
}

/** Lightens by `lightness` per cent, and by ten more at a time until black text is readable on the colour. */
export function lightenColor(colour: ColourText, lightness = 50): string {
  if (typeof colour !== 'string' || !colour) return white;
  const channels = channelsOf(withoutMark(colour));
  if (channels.some(Number.isNaN)) return white;
  for (let amount = Math.max(0, lightness); amount < 100; amount += 10) {
    const lighter = channels.map((channel) => Math.round(channel + ((255 - channel) * amount) / 100));
    const hex = `#${lighter.map(toHex).join('').toLowerCase()}`;
    if (isReadableForBlack(hex)) return hex;
  }
  return white;
}

/** The text colour to use on that background. */
export function getContrastColor(colour: ColourText): 'black' | 'white' {
  if (typeof colour !== 'string') return 'black';
  const digits = withoutMark(colour);
  const [red, green, blue] = channelsOf(digits.length === 3 ? digits.replace(/./g, '$&$&') : digits);
  return (0.299 * red + 0.587 * green + 0.114 * blue) / 255 <= 0.5 ? 'white' : 'black';
}

/** Weighs the channels otherwise than `getContrastColor`, so the two can differ on colours of middle lightness. */
export function isReadableForBlack(colour: ColourText): boolean {
  if (typeof colour !== 'string') return true;
  const [red, green, blue] = channelsOf(withoutMark(colour));
  return !((0.2126 * red + 0.7152 * green + 0.0722 * blue) / 255 <= 0.5);
}

const withoutMark = (colour: string) => (colour.startsWith('#') ? colour.slice(1) : colour);

const channelsOf = (digits: string): [red: number, green: number, blue: number] => [
  Number.parseInt(digits.slice(0, 2), 16),
  Number.parseInt(digits.slice(2, 4), 16),
  Number.parseInt(digits.slice(4, 6), 16),
];

const channelsOrWhite = (digits: string) => channelsOf(digits).map((channel) => (Number.isNaN(channel) ? 255 : channel));

function alphaOf(digits: string, otherwise: number): number {
  const alpha = Number.parseInt(digits.slice(6, 8), 16) / 255;
  return Number.isNaN(alpha) ? otherwise : alpha;
}
