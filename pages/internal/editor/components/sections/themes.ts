import { colord, type RgbColor } from 'colord';
import { getContrastColor, getHexColor, toHex } from '#common/utils/colours.ts';

/** The colours of a section, by their roles. */
export interface Palette {
  readonly label: string;
  /** The body of the card and tab layouts. */
  readonly tint: string;
  /** The body of the others, and the title band of the card. */
  readonly band: string;
  readonly line: string;
  /** The strong colour. */
  readonly base: string;
  /** The title on the band, on the strong colour, and on the bare page. */
  readonly ink: string;
  readonly onBase: string;
  readonly onPage: string;
}

const dark = '#16181d';

function palette(label: string, tint: string, band: string, line: string, base: string, ink: string, onPage = ink): Palette {
  return { label, tint, band, line, base, ink, onBase: inkOn(base), onPage };
}

/** The themes of sections in the order of the picker: neutral, cool, warm. */
export const THEMES: Readonly<Record<string, Palette>> = {
  white: palette('White', '#ffffff', '#f6f7f7', '#d3d8d6', '#5b6460', '#1f2925'),
  ash: palette('Ash', '#f3f4f6', '#e3e6ea', '#c3c8d0', '#5f6875', '#2a303a'),
  ink: palette('Ink', '#30353d', '#22262c', '#4a515c', '#16181d', '#f3f4f6', '#22262c'),
  quazel: palette('Quazel', '#f1f6fe', '#dbe8fc', '#a9c5f2', '#2f6bd8', '#1b3f82'),
  teal: palette('Teal', '#eef9f9', '#d0eeee', '#92d0d1', '#11808a', '#0c5158'),
  mint: palette('Mint', '#f0faf3', '#d5f0de', '#9dd5b1', '#23834f', '#175434'),
  sunny: palette('Sunny', '#fffbe9', '#fdf0ba', '#ebd277', '#f2c230', '#66500a'),
  citrus: palette('Citrus', '#fff6ed', '#fee3c8', '#f4bc88', '#f59a3c', '#7a3d08'),
  cherry: palette('Cherry', '#fef2f2', '#fbdada', '#efa9a9', '#cf3a3f', '#821f23'),
  blossom: palette('Blossom', '#fef3f8', '#fbdcea', '#efadcb', '#c93c81', '#7e2250'),
  orchid: palette('Orchid', '#f8f4fe', '#e9ddfb', '#c9b1f0', '#7b4bd1', '#4a2a87'),
  sand: palette('Sand', '#faf7f1', '#efe6d6', '#d6c5a6', '#8a6d3f', '#54411f'),
};

/** The accent takes the place of the strong colours. */
export function withAccent(theme: Palette, accent: string, page: string): Palette {
  const inks = { ink: accentInk(accent, theme.band), onBase: inkOn(accent), onPage: accentInk(accent, page) };
  return { ...theme, line: accent, base: accent, ...inks };
}

/** The accent, darkened or lightened until it reads on the backdrop. */
export function accentInk(accent: string, backdrop: string): string {
  const behind = getSimpleLuminance(backdrop);
  let color = getHexColor(accent);
  for (let tries = 0; tries < 6 && Math.abs(getSimpleLuminance(color) - behind) < 0.3; tries++) {
    color = blendColor(color, behind < 0.5 ? '#ffffff' : '#000000', 0.2);
  }
  return color;
}

export function blendColor(hex: string, target: string, amount: number): string {
  const [from, to] = [toRGB(hex), toRGB(target)];
  if (!from || !to) return getHexColor(hex);
  const channels = (['r', 'g', 'b'] as const).map((name) => Math.round(from[name] + (to[name] - from[name]) * amount));
  return `#${channels.map(toHex).join('').toLowerCase()}`;
}

/** The luminance of a colour from 0 to 1. One that cannot be read counts as light. */
export function getSimpleLuminance(hex: string): number {
  const color = channelsOf(hex);
  return color ? (299 * color.r + 587 * color.g + 114 * color.b) / 255_000 : 1;
}

/** Whether two colours are so similar that one would vanish on the other. */
export const areAlike = (one: string, other: string): boolean => Math.abs(getSimpleLuminance(one) - getSimpleLuminance(other)) < 0.18;

const toRGB = (hex: string) => channelsOf(getHexColor(hex));

function channelsOf(hex: string): RgbColor | null {
  const color = colord(hex.replace(/^#?/, '#'));
  return color.isValid() ? color.toRgb() : null;
}

function inkOn(color: string): string {
  return getContrastColor(color) === 'white' ? '#ffffff' : dark;
}
