import { graphemes } from '#common/utils/graphemes.ts';
import { clamp } from '#contract/clamp.ts';
import { rounded } from '#contract/powerups/design/fields.ts';
import { type Attributes, type Markup, tag, wordsMarkup } from '../markup.ts';

/** Letters that come one after another: how far this is, from 0 to 1, and for how many letters one is under way. */
export interface FallingLetters {
  readonly k: number;
  readonly span: number;
  /** Whole words rise into place, and typed letters are there at once. Otherwise each letter falls. */
  readonly by?: 'word' | 'key';
}

/** The pieces of a text that come one at a time: words or letters. */
export const piecesOf = (text: string, by?: FallingLetters['by']): string[] =>
  by === 'word' ? (text.match(/\s*\S+\s*|\s+/g) ?? []) : graphemes(text);

/** The height from which a piece comes, in sizes of the letters. */
const heights = { letter: -0.6, word: 0.25, key: 0 };

interface Progress extends FallingLetters {
  readonly size: number;
  /** The number of pieces in the whole text. */
  readonly n: number;
  /** The letters before this run, and the shift of the last of them when it stands in the same line. */
  readonly first: number;
  readonly shift: number | undefined;
}

/** Each letter of a run by itself. `start` is the place of a new line, which its first letter carries. */
export function letterSpans(
  text: string,
  look: Attributes,
  start: Attributes,
  { k, span, by, size, n, first, shift }: Progress,
): { spans: Markup[]; shift: number | undefined } {
  let last = shift;
  const spans = piecesOf(text, by).map((letter, index) => {
    const p = by === 'key' ? Number(first + index < k * n) : clamp((k * (n + span) - (first + index)) / span, 0, 1);
    const q = 1 + 2.70158 * (p - 1) ** 3 + 1.70158 * (p - 1) ** 2;
    const [own, opacity] = [rounded((1 - q) * heights[by ?? 'letter'] * size), rounded(clamp(2 * p, 0, 1))];
    const dy = rounded(own - (last ?? 0));
    last = own;
    const fading = opacity < 1 && { 'fill-opacity': opacity, 'stroke-opacity': opacity };
    return tag('tspan', { ...(index === 0 && start), dy: dy || undefined, ...look, ...fading }, wordsMarkup(letter));
  });
  return { spans, shift: last };
}
