import type { ColorRoles } from '#contract/brand-kits.ts';
import {
  covers,
  type DesignElement,
  type DesignFill,
  type DesignPage,
  fillColor,
  fillColors,
  luminanceOf,
  mixHex,
} from '#contract/powerups/design.ts';
import { chartColors } from './kinds.ts';
import { type ColorRole, type DesignPalette, hsl, PALETTES, paint, roleOf } from './palettes.ts';
import { backdropOf, isSeeThrough, leastContrast, neededContrast } from './reading.ts';
import { walkColors } from './walk-colors.ts';

/** A few colours for a whole page, by what they are there for. */
export interface ColorCard extends ColorRoles {
  readonly name: string;
}

export const COLOR_CARDS: readonly ColorCard[] = PALETTES.map(
  ({ name, paper, soft, ink, muted, accents: [accent = ink, accent2 = accent] }) => ({
    name,
    bg: paper,
    surface: soft,
    ink,
    muted,
    accent,
    accent2,
  }),
);

/** The page in the colours of a card. Each thing keeps its part: what was ground, surface, letters or an accent still is. */
export function recolored(page: DesignPage, card: ColorRoles): DesignPage {
  const palette = paletteOf(card);
  const isGround = (element: DesignElement): element is Plate => covers(page, element) && !isSeeThrough(element);
  const ground = page.els.findLast(isGround)?.fill ?? page.bg;
  const isDark = luminanceOf(fillColor(ground) ?? '#ffffff') < darkest;
  const accentOf = accentsByHue();
  const next = (color: string) => paint(roleOn(isDark, color, accentOf), palette);
  // The largest shapes have the first accents.
  const plates = page.els.filter((element) => element.type === 'shape' && !isGround(element) && !isSeeThrough(element)) as Plate[];
  for (const { fill } of plates.toSorted((one, other) => other.w * other.h - one.w * one.h)) walkColors(fill, next);
  const els = page.els.map((element, index): DesignElement => {
    // A code has to stay as it can be scanned, and what lies on a picture as it suits that. Of what is locked only letters change that could not be read any more.
    if (element.lock || element.type === 'qr' || isOnPicture(page, index)) return element;
    if (isGround(element)) return { ...element, fill: groundFill(element.fill, card) };
    if (element.type === 'chart') return { ...element, ...chartColors(palette, element) };
    const { shadow, ...rest } = element;
    const kept = { ...(shadow && { shadow }), ...(isMount(page, index) && { fill: '#ffffff' }) };
    return { ...walkColors(rest, next), ...kept } as DesignElement;
  });
  return readable({ ...page, bg: groundFill(page.bg, card), els }, card);
}

type Plate = Extract<DesignElement, { type: 'shape' }>;

const darkest = 0.2;

/** The palette of these colours. It has four accents, as charts need to tell their parts from each other. */
const paletteOf = ({ bg, surface, ink, muted, accent, accent2 }: ColorRoles): DesignPalette => ({
  name: '',
  ink,
  muted,
  soft: surface,
  paper: bg,
  accents: [accent, accent2, mixHex(accent, bg, 0.45), mixHex(accent2, bg, 0.45)],
  ...(luminanceOf(bg) < darkest && { dark: true }),
});

function isOnPicture(page: DesignPage, index: number): boolean {
  const element = page.els[index] as DesignElement;
  return (element.type === 'text' || element.type === 'icon' || isSeeThrough(element)) && !backdropOf(page, index);
}

/** A white shape right behind an illustration, whose colours are made to be seen on white. */
function isMount({ els }: DesignPage, index: number): boolean {
  const [shape, picture] = [els[index], els[index + 1]];
  if (shape?.type !== 'shape' || shape.fill !== '#ffffff' || picture?.type !== 'image' || picture.fit !== 'contain') return false;
  const isWithin = (start: number, length: number, from: number, room: number) => start >= from && start + length <= from + room;
  return isWithin(picture.x, picture.w, shape.x, shape.w) && isWithin(picture.y, picture.h, shape.y, shape.h);
}

/** Bright and dark tones of a colour are the same accent. */
function accentsByHue(): (hex: string) => number {
  const hues: number[] = [];
  return (hex) => {
    const { h = 0 } = hsl(hex) ?? {};
    const known = hues.findIndex((hue) => Math.abs(((h - hue + 540) % 360) - 180) < 18);
    return known < 0 ? hues.push(h) - 1 : known;
  };
}

/** The role of a colour. The bright greys are the letters of a dark page. A colour that is nearly a grey counts as one. */
function roleOn(isDark: boolean, color: string, accentOf: (hex: string) => number): ColorRole | undefined {
  const { s = 0, l = 0 } = hsl(color) ?? {};
  const strength = s * (1 - Math.abs(2 * l - 1));
  const isGrey = s <= 0.25 || (strength < 0.2 && (isDark || l < 0.35));
  if (!isGrey && l > 0.85) return { tint: accentOf(color) };
  return roleOf(isGrey ? mixHex('#000000', '#ffffff', isDark ? 1 - l : l) : color, accentOf);
}

/** What runs over the whole page stays quiet. */
function groundFill(fill: DesignFill, { bg, surface, accent, muted }: ColorRoles): DesignFill {
  if (fill === 'none') return fill;
  if (typeof fill === 'string') return bg;
  if (fill.type === 'pattern') return { ...fill, color: mixHex(bg, muted, 0.4), bg: fill.bg === 'none' ? fill.bg : bg };
  return { ...fill, stops: fill.stops.map(({ o }, index) => ({ o, c: index % 2 ? mixHex(surface, accent, 0.12) : bg })) };
}

/**
 * Makes letters and icons readable. They keep their colours where these can be read, and get one of the card otherwise, or the best there
 * is.
 */
export function readable(page: DesignPage, { ink, bg, surface, accent, accent2, muted }: ColorRoles): DesignPage {
  const pool = [ink, bg, surface, accent, accent2, muted, '#ffffff', '#111111'];
  const els = page.els.map((element, index) => {
    const grounds = backdropOf(page, index);
    const need = neededContrast(element);
    const on = (color: string, below = grounds) => (below ? legible(color, below, need, pool) : color);
    if (element.type === 'table') {
      const { color, fill, stripe, headColor, headFill } = element;
      const rows = [...fillColors(fill), ...(stripe ? [stripe] : [])];
      return { ...element, color: on(color, rows), headColor: on(headColor, fillColors(headFill)) };
    }
    if (element.type === 'icon' || element.type === 'chart') return { ...element, color: on(element.color) };
    if (element.type !== 'text') return element;
    const { color, accent: marks, fill } = element;
    const letters = fill && { ...fill, stops: fill.stops.map(({ o, c }) => ({ o, c: on(c) })) };
    return { ...element, color: on(color), ...(marks && { accent: on(marks) }), ...(letters && { fill: letters }) };
  });
  return { ...page, els };
}

function legible(color: string, grounds: readonly string[], need: number, pool: readonly string[]): string {
  if (grounds.length === 0 || leastContrast(color, grounds) >= need) return color;
  const [best = color] = pool.toSorted((one, other) => leastContrast(other, grounds) - leastContrast(one, grounds));
  return pool.find((each) => leastContrast(each, grounds) >= need) ?? best;
}
