/*
 * Builds the text that shows as a frame's number: the format picks a writer, startFrom shifts the
 * sequence before it is written, and a prefix goes in front with a space.
 */
import { getColumnName } from '../spreadsheet/cells.ts';

export const numberFormats = {
  number: '1, 2, 3',
  padded: '001, 002, 003',
  'scene-frame': '1.1, 1.2, 1.3',
  letter: 'A, B, C',
  roman: 'I, II, III',
} as const;

export interface FrameNumber {
  /** One of `numberFormats`; any other is plain numbers. */
  format: string;
  prefix: string;
  startFrom: number;
}

const writers: Readonly<Record<string, (number: number) => string>> = {
  padded: (number) => String(number).padStart(3, '0'),
  letter: (number) => numberToLetter(number),
  roman: (number) => numberToRoman(number),
};

/** How the number of a frame reads. `scene` is the place of what it lies in, from 0. */
export function formatFrameNumber({ format, prefix, startFrom }: FrameNumber, sequence: number, scene = 0): string {
  const write = Object.hasOwn(writers, format) ? writers[format] : String;
  // With startFrom 3, sequence 1 becomes 1 + 3 - 1 = 3, which reads 003 or III. A startFrom of 0
  // counts as 1, and scene-frame ignores it.
  const text = format === 'scene-frame' ? `${scene + 1}.${sequence}` : write?.(sequence + (Number(startFrom) || 1) - 1);
  return prefix ? `${prefix} ${text}` : `${text}`;
}

export const numberToLetter = (number: number): string => getColumnName(Math.max(number, 1) - 1);

/**
 * Must stay in falling order, as the loop takes the largest value that fits: 14 gives X, then IV.
 */
const romanValues = Object.entries({ M: 1000, CM: 900, D: 500, CD: 400, C: 100, XC: 90, L: 50, XL: 40, X: 10, IX: 9, V: 5, IV: 4, I: 1 });

export function numberToRoman(number: number): string {
  let rest = number;
  let roman = '';
  for (const [letters, value] of romanValues) for (; rest >= value; rest -= value) roman += letters;
  return roman || 'I';
}
