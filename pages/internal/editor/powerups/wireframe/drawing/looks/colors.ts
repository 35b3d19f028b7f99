import { colord } from 'colord';
import { contrast as contrastOf } from '#contract/powerups/design.ts';

export interface PaintGradient {
  /** The direction in whole degrees: 0 points up, 90 to the right. */
  readonly angle: number;
  /** Two or three colours like "#rrggbb". */
  readonly stops: readonly string[];
  readonly css: string;
}

/** A colour like "#rgb" or "#rrggbb". */
export const isHexColor = (text: string): boolean => /^\s*#([\da-f]{3}|[\da-f]{6})\s*$/i.test(text);

const sides = { top: [0, -1], bottom: [0, 1], left: [-1, 0], right: [1, 0] } as const;
const read = new Map<string, PaintGradient | undefined>();

/** Reads a linear gradient as CSS writes it; only stops like "#rrggbb" count. */
export function gradientOf(value: unknown): PaintGradient | undefined {
  if (typeof value !== 'string' || !/^\s*linear-gradient\(/i.test(value)) return undefined;
  if (!read.has(value)) read.set(value, readGradient(value));
  return read.get(value);
}

function readGradient(text: string): PaintGradient | undefined {
  const stops = Array.from(text.matchAll(/#[\da-f]{6}(?![\da-f])/gi), ([color]) => color.toLowerCase()).slice(0, 3);
  if (stops.length < 2) return undefined;
  const degrees = Number(/([+-]?\d*\.?\d+)deg/i.exec(text)?.[1] ?? directionOf(text));
  const angle = Math.round(((degrees % 360) + 360) % 360);
  return { angle, stops, css: `linear-gradient(${angle}deg, ${stops.join(', ')})` };
}

function directionOf(text: string): number {
  const [, first, second] = /\bto\s+(top|bottom|left|right)(?:\s+(top|bottom|left|right))?/i.exec(text) ?? [];
  const steps = [first, second].flatMap((side) => (side ? [sides[side.toLowerCase() as keyof typeof sides]] : []));
  const x = steps.reduce((sum, step) => sum + step[0], 0);
  const y = steps.reduce((sum, step) => sum + step[1], 0);
  return steps.length ? (Math.atan2(x, -y) * 180) / Math.PI : 180;
}

/** One colour in place of a paint that may be a gradient. */
export const solidOf = (paint: string): string => gradientOf(paint)?.stops[0] ?? paint;

/** The ratio by which people tell two colours apart, from 1 to 21. */
export const contrast = (one: string, other: string): number => contrastOf(colord(solidOf(one)).toHex(), colord(solidOf(other)).toHex());

/** The colour of words on a paint: white as long as they can be read, dark on all lighter colours. */
export const readableInk = (paint: string): string => (contrast(paint, '#ffffff') >= 3 ? '#ffffff' : '#111111');
