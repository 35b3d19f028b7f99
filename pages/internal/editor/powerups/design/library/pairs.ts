/*
 * Makes text pieces that show two fonts together: a small line on top, a headline, and a sentence
 * below. A compact tuple per pair is widened by pair into a full record, and pairItem turns that
 * record into three stacked texts. The small line and the sentence share one font, the headline
 * has the other.
 */
import { heightOf, type LibraryPiece, localItem, T } from './builders.ts';

interface Line {
  readonly font: string;
  readonly weight: number;
  readonly text: string;
  /**
   * Read for the headline alone, where a missing value counts as 0. The small line has a fixed
   * 0.14, and the sentence passes none.
   */
  readonly ls?: number;
}

interface Pair {
  readonly key: string;
  readonly label: string;
  readonly headline: Line;
  readonly sub: Line;
  readonly small: Line;
}

/**
 * Places are handed down from text to text through heightOf, so a headline that wraps pushes the
 * sentence down instead of running into it.
 */
const pairItem = ({ key, label, headline, sub, small }: Pair): LibraryPiece =>
  localItem(key, label, (s) => {
    const w = 0.6 * s;
    const top = T(small.text, 0, 0, w, 0.022 * s, small.weight, '#6b7280', { font: small.font, ls: 0.14 });
    const { ls = 0 } = headline;
    const large = T(headline.text, 0, heightOf(top) + 0.018 * s, w, 0.07 * s, headline.weight, '#111111', {
      font: headline.font,
      ls,
      lh: 1.05,
    });
    const below = large.y + heightOf(large) + 0.016 * s;
    return [top, large, T(sub.text, 0, below, w, 0.03 * s, sub.weight, '#4b5563', { font: sub.font, lh: 1.35 })];
  });

/**
 * The key comes from the label, as in 'By hand' to 'pair-by-hand', so two pairs must not share a
 * label, and renaming one changes its key.
 */
const pair = (
  label: string,
  [font, weight, text, ls = 0]: readonly [font: string, weight: number, text: string, ls?: number],
  [body, line, small]: readonly [font: string, line: string, small: string],
): Pair => ({
  key: `pair-${label.toLowerCase().replaceAll(' ', '-')}`,
  label,
  headline: { font, weight, text, ls },
  sub: { font: body, weight: 400, text: line },
  small: { font: body, weight: 700, text: small },
});

/** Two fonts that go together, as a headline with what stands around it. */
export const fontPairPieces: readonly LibraryPiece[] = [
  pair('Modern', ['Inter', 800, 'Simply better', -0.02], ['Inter', 'Everything you need, and nothing else.', 'NEW THIS SPRING']),
  pair(
    'Classic',
    ['Playfair Display', 700, 'A quiet classic'],
    ['Lato', 'Good paper, good light and an hour to read.', 'THE WEEKEND READ'],
  ),
  pair('Loud', ['Anton', 400, 'TURN IT UP', 0.01], ['Inter', 'Three stages, one long summer night.', 'LIVE AND OUTSIDE']),
  pair('Elegant', ['Cormorant Garamond', 700, 'An evening for two'], ['Lato', 'Dinner by candlelight from seven.', 'BY INVITATION']),
  pair('By hand', ['Caveat', 700, 'From our kitchen'], ['Open Sans', 'Baked this morning, gone by noon.', 'SMALL BATCHES']),
  pair('Script', ['Pacifico', 400, 'Hello sunshine'], ['Open Sans', 'Ice cream, shade and a view of the sea.', 'OPEN ALL SUMMER']),
  pair('Technical', ['JetBrains Mono', 700, 'Ship it today', -0.02], ['Inter', 'From the first line to the last test.', 'RELEASE NOTES']),
  pair('Comic', ['Bangers', 400, 'To the rescue!', 0.02], ['Comic Neue', 'Our hero wakes up late, again.', 'EPISODE ONE']),
].map(pairItem);
