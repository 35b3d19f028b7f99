import { cutText } from '#contract/cut-text.ts';
import { type Markup, tag, wordsMarkup } from '../markup.ts';
import { drawnFontFamily } from './fonts.ts';
import { measure } from './measure.ts';

export interface LabelLook {
  readonly font: string;
  readonly size: number;
  readonly color: string;
  readonly weight?: number;
  /** The point at which the text is held; the middle if left out. */
  readonly anchor?: 'start' | 'middle' | 'end';
  /** `y` is the middle of the letters, not their line. */
  readonly mid?: boolean;
}

/** A text of one line, without marks. */
export const labelSvg = (
  text: string,
  x: number,
  y: number,
  { font, size, color, weight = 400, anchor = 'middle', mid }: LabelLook,
): Markup =>
  tag(
    'text',
    {
      x,
      y: mid ? y + size * 0.35 : y,
      'font-family': drawnFontFamily(font),
      'font-size': size,
      'font-weight': weight,
      fill: color,
      'text-anchor': anchor !== 'start' && anchor,
      'text-rendering': 'geometricPrecision',
    },
    wordsMarkup(text),
  );

/** Cuts a text to the room that there is for it. */
export function shortenedLabel(text: string, room: number, face: { font: string; size: number; weight?: number }): string {
  if (measure(text, face) <= room) return text;
  let [short, long] = [0, text.length];
  while (long - short > 1) {
    const middle = (short + long) >> 1;
    if (measure(`${text.slice(0, middle)}…`, face) <= room) short = middle;
    else long = middle;
  }
  return short ? `${cutText(text, short).trimEnd()}…` : '';
}
