/*
 * Makes large figures with a caption and numbered steps. Both kinds list a lead element first and
 * give the others offsets from it, which follow in placing.ts turns into places.
 */
import { accent, anchoredItem, centreAligned, heightOf, type LibraryPiece, shapeDraft, T } from './builders.ts';

const statItem = (key: string, label: string, number: string, text: string, color: string): LibraryPiece =>
  anchoredItem(key, label, (s) => {
    const w = Math.round(0.36 * s);
    const value = T(number, 0, 0, w, Math.round(0.09 * s), 800, color, { lh: 1 });
    const caption = T(text, 0, 0, w, Math.round(0.026 * s), 600, '#4b5563', { lh: 1.3, upper: true, ls: 0.06, _dx: 0 });
    // The caption's middle lies below the figure by a gap and half of its own height, so its top
    // keeps clear when it wraps.
    return [value, { ...caption, _cy: heightOf(value) + 0.012 * s + heightOf(caption) / 2 }];
  });

/**
 * The disc leads. The number has no offsets, so it falls on the disc's middle by the defaults of
 * follow, while title and body stand 1.3 * d to the right.
 */
const stepItem = (key: string, label: string, n: number): LibraryPiece =>
  anchoredItem(key, label, (s) => {
    const [d, w] = [Math.round(0.08 * s), Math.round(0.42 * s)];
    const title = T('Step title', 0, 0, w, Math.round(0.032 * s), 700, '#111827', { lh: 1.15, _dx: 1.3 * d, _cy: 0.3 * d });
    const body = T('A short line about this step.', 0, 0, w, Math.round(0.024 * s), 400, '#4b5563', { lh: 1.4, _dx: 1.3 * d });
    // The body hangs below the title's middle: for s = 1000 and heights of 36 and 34, _cy is 24 +
    // 18 + 8 + 17 = 67.
    return [
      shapeDraft('ellipse', 0, 0, d, d, '#1c7ce2'),
      T(String(n), 0, 0, d, Math.round(0.5 * d), 800, '#ffffff', { ...centreAligned, lh: 1 }),
      title,
      { ...body, _cy: 0.3 * d + heightOf(title) / 2 + 0.008 * s + heightOf(body) / 2 },
    ];
  });

export const numberPieces: readonly LibraryPiece[] = [
  statItem('stat-share', 'Percentage', '87%', 'would come again', accent(0)),
  statItem('stat-count', 'Count', '1,250', 'trees planted', accent(2)),
  statItem('stat-money', 'Amount', '$3.2M', 'raised so far', accent(3)),
  statItem('stat-factor', 'Factor', '4×', 'faster than before', accent(1)),
  ...[1, 2, 3, 4, 5, 6].map((n) => stepItem(`step-${n}`, `Step ${n}`, n)),
];
