/*
 * Shrinks straight texts in place, first until the widest word fits the box, then step by step
 * towards the wanted height. Curved texts keep their size, and each text gets its height measured
 * anew at the end.
 */
import { wordsIn } from '#common/utils/line-ends.ts';
import { rounded } from '#contract/powerups/design/fields.ts';
import { plainText } from '#contract/powerups/design/marks.ts';
import type { DesignPage, ElementOf } from '#contract/powerups/design.ts';
import { textHeight } from './layout.ts';
import { measure } from './measure.ts';

type TextElement = ElementOf<'text'>;

/** Makes the texts of a page smaller until they fit, for answers of AI. `wantOf` says how high a text was meant to be, or 0. */
export function fitText({ els }: Pick<DesignPage, 'els'>, wantOf: (element: TextElement) => number): void {
  for (const element of els) {
    if (element.type !== 'text') continue;
    if (!element.curve) shrink(element, wantOf(element));
    element.h = textHeight(element);
  }
}

function shrink(element: TextElement, wanted: number): void {
  const least = Math.max(6, element.size * 0.55);
  const text = plainText(element.upper ? element.text.toUpperCase() : element.text);
  const widest = Math.max(...wordsIn(text).map(([start, end]) => measure(text.slice(start, end), element)));
  // At size 40 a word 400 wide in a box of 300 gives 30, less 2% as slack: 29.4, rounded down to a
  // tenth. The floor of 22 wins if the word needs less.
  if (widest > element.w) element.size = Math.max(least, Math.floor(((element.size * element.w) / widest) * 0.98 * 10) / 10);
  if (!(wanted > 0)) return;
  for (let round = 0; round < 12 && element.size > least && textHeight(element) > 1.15 * wanted + 1; round++)
    element.size = Math.max(least, rounded(element.size * 0.93, 1));
}
