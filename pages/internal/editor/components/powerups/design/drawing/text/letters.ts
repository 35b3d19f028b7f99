import { clamp } from '../../../../../../../../contract/clamp.ts';
import { rounded } from '../../../../../../../../contract/powerups/design/fields.ts';
import { graphemes } from '../../../../../../common/utils/graphemes.ts';
import { type Attributes, type Markup, tag, words } from '../markup.ts';

/** Letters that fall into place one after another: how far this is, from 0 to 1, and for how many letters one is under way. */
export interface FallingLetters {
  readonly k: number;
  readonly span: number;
}

interface Progress extends FallingLetters {
  readonly size: number;
  /** Of letters in the whole text. */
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
  { k, span, size, n, first, shift }: Progress,
): { spans: Markup[]; shift: number | undefined } {
  let last = shift;
  const spans = graphemes(text).map((letter, index) => {
    const p = clamp((k * (n + span) - (first + index)) / span, 0, 1);
    const q = 1 + 2.70158 * (p - 1) ** 3 + 1.70158 * (p - 1) ** 2;
    const [own, opacity] = [rounded(-(1 - q) * 0.6 * size), rounded(clamp(2 * p, 0, 1))];
    const dy = rounded(own - (last ?? 0));
    last = own;
    const fading = opacity < 1 && { 'fill-opacity': opacity, 'stroke-opacity': opacity };
    return tag('tspan', { ...(index === 0 && start), dy: dy || undefined, ...look, ...fading }, words(letter));
  });
  return { spans, shift: last };
}
