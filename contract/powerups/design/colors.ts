import { clamp } from '../../clamp.ts';
import { isRecord } from '../../plain-data.ts';
import { readNumber, rounded } from './fields.ts';

/** `angle` is that of CSS: 180 runs from top to bottom. */
export interface Gradient {
  type: 'linear' | 'radial';
  angle: number;
  stops: { o: number; c: string }[];
}

export interface Pattern {
  type: 'pattern';
  kind: PatternKind;
  color: string;
  /** A colour, or "none". */
  bg: string;
  /** The distance after which the pattern repeats. */
  size: number;
}

/** "none", a colour, or what runs over the whole thing. */
export type DesignFill = string | Gradient | Pattern;

export type PatternKind = keyof typeof PATTERNS;
/** The patterns that can fill an element, with the names that users see. */
export const PATTERNS = { dots: 'Dots', grid: 'Grid', diagonal: 'Diagonal', paper: 'Paper' } as const;

const [digits, gap] = [String.raw`[+-]?(?:\d*\.)?\d+%?`, String.raw`\s*`];
/** The numbers of a colour, with commas, or with spaces and a slash. */
const channels = [`${digits}(?:${gap},${gap}${digits}){2,3}`, String.raw`${digits}(?:\s+${digits}){2}(?:${gap}/${gap}${digits})?`].join(
  '|',
);
const colors = new RegExp(String.raw`^(?:#(?:[\da-f]{3}|[\da-f]{6}|[\da-f]{8})|rgba?\(${gap}(?:${channels})${gap}\))$`, 'i');

export const isColor = (value: unknown): value is string => typeof value === 'string' && colors.test(value.trim());

export const color =
  (initial: string) =>
  (value: unknown): string =>
    isColor(value) ? value.trim() : initial;

export const someColor = (value: unknown): string | undefined => (isColor(value) ? value.trim() : undefined);

/** `#rrggbb` in lower case, without alpha; the empty text for what is no colour. */
export function hex6(value: unknown): string {
  if (!isColor(value)) return '';
  const text = value.trim().toLowerCase();
  if (text.startsWith('#')) return text.length === 4 ? text.replace(/[^#]/g, '$&$&') : text.slice(0, 7);
  const shown = Array.from(text.matchAll(/([+-]?[\d.]+)(%?)/g), ([, number, isShare]) =>
    clamp(Math.trunc(isShare ? (Number(number) * 255) / 100 : Number(number)), 0, 255),
  );
  return `#${shown
    .slice(0, 3)
    .map((each) => each.toString(16).padStart(2, '0'))
    .join('')}`;
}

/** The first colour with so much of the other in it. */
export function mixHex(one: string, other: string, share: number): string {
  const [from = 0, to = 0] = [one, other].map((each) => Number.parseInt(hex6(each).slice(1) || '0', 16));
  const channels = [16, 8, 0].map((bits) => Math.round(((from >> bits) & 255) * (1 - share) + ((to >> bits) & 255) * share));
  return `#${channels.map((each) => each.toString(16).padStart(2, '0')).join('')}`;
}

/** `initial` for a value that is no fill; a missing colour that says so, as null does, is "none". */
export function cleanFill(value: unknown, initial: DesignFill = 'none'): DesignFill {
  if (value === 'none' || value === null || value === '') return 'none';
  if (isColor(value)) return value.trim();
  if (!isRecord(value)) return initial;
  if (value.type === 'pattern') return cleanPattern(value);
  return Array.isArray(value.stops) ? (cleanGradient(value, value.stops) ?? initial) : initial;
}

/** Each colour that the fill uses. */
export function fillColors(fill: DesignFill | undefined): string[] {
  if (!fill || fill === 'none') return [];
  if (typeof fill === 'string') return [fill];
  if (fill.type === 'pattern') return [fill.bg, fill.color].filter((each) => each !== 'none');
  return fill.stops.map(({ c }) => c);
}

/** The one colour that stands for the fill. */
export const fillColor = (fill: DesignFill | undefined): string | undefined => fillColors(fill)[0];

function cleanPattern({ kind, color: motif, bg, size }: Record<string, unknown>): Pattern {
  return {
    type: 'pattern',
    kind: typeof kind === 'string' && Object.hasOwn(PATTERNS, kind) ? (kind as PatternKind) : 'dots',
    color: color('#111111')(motif),
    bg: bg === 'none' ? bg : color('#ffffff')(bg),
    size: rounded(clamp(readNumber(size) ?? 24, 4, 400)),
  };
}

function cleanGradient({ type, angle }: Record<string, unknown>, given: unknown[]): DesignFill | undefined {
  const stops = given.flatMap((stop) => {
    if (isColor(stop)) return { o: 0, c: stop.trim() };
    return isRecord(stop) && isColor(stop.c) ? { o: clamp(readNumber(stop.o) ?? 0, 0, 1) + 0, c: stop.c.trim() } : [];
  });
  if (stops.length < 2) return stops[0]?.c;
  if (stops.every(({ o }) => o === 0)) for (const [index, stop] of stops.entries()) stop.o = rounded(index / (stops.length - 1));
  return {
    type: type === 'radial' ? 'radial' : 'linear',
    angle: ((readNumber(angle) ?? 180) % 360) + 0,
    stops: stops.slice(0, 6),
  };
}

/** How bright a colour is to the eye, from 0 to 1. */
export function luminanceOf(color: string): number {
  const number = Number.parseInt(hex6(color).slice(1) || 'ffffff', 16);
  const [red = 0, green = 0, blue = 0] = [16, 8, 0].map((bits) => {
    const channel = ((number >> bits) & 255) / 255;
    return channel <= 0.04045 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

/** The contrast ratio of two colours, from 1 to 21, as the guidelines for accessible pages define it. */
export function contrast(one: string, other: string): number {
  const [dark = 0, bright = 0] = [luminanceOf(one), luminanceOf(other)].sort((a, b) => a - b);
  return (bright + 0.05) / (dark + 0.05);
}

/** Black or white, whichever is read better on grounds of these colours. */
export function inkOn(...grounds: string[]): string {
  const bright = grounds.reduce((sum, each) => sum + luminanceOf(each), 0) / (grounds.length || 1);
  return grounds.length === 0 || bright > 0.179 ? '#111111' : '#ffffff';
}
