/*
 * Makes the line pieces: single lines that differ in their ends, dashes or course, and two boxes
 * joined by an arrow. The single ones take their differences on top of one shared draft. The pair
 * makes two ids and gives them to both the boxes and the arrow, which ties the three together.
 */
import { guid } from '#contract/powerups/design.ts';
import { anchoredItem, centreAligned, type ElementDraft, type LibraryPiece, T, tile } from './builders.ts';

/**
 * The length follows the page width, the thickness s: for s = 200 it is 1.2, rounded to 1 and
 * raised to 2. As more is spread last, it wins over these defaults.
 */
const lineItem = (key: string, label: string, more: Partial<Extract<ElementDraft, { type: 'line' }>> = {}): LibraryPiece =>
  anchoredItem(key, label, (s, { w }) => [
    { type: 'line', w: Math.round(0.4 * w), sw: Math.max(2, Math.round(0.006 * s)), color: '#111111', ...more },
  ]);

/** Two boxes, and an arrow that follows them. */
const connected: LibraryPiece = {
  key: 'line-connected',
  label: 'Connected shapes',
  local: true,
  // Without the local flag, follow in placing.ts would centre the second box on the first.
  els({ w, h }) {
    const s = Math.min(w, h);
    const [bw, bh] = [0.2 * s, 0.11 * s];
    // New at each call, so the arrow of one copy does not name the boxes of another.
    const [from, to] = [guid(), guid()];
    const box = (id: string, x: number, label: string): ElementDraft[] => [
      tile(x, 0, bw, bh, '#e8f1fc', { id, radius: 0.015 * s, stroke: '#1c7ce2', sw: Math.max(2, 0.003 * s) }),
      T(label, x, bh / 2 - 0.016 * s, bw, 0.026 * s, 700, '#1c5fb8', { ...centreAligned, lh: 1.2 }),
    ];
    // Spans the gap between the boxes: for s = 1000 it runs from 200 to 360, where the second box
    // begins.
    const arrow = { x: bw, y: bh / 2, w: 0.16 * s, sw: Math.max(2, 0.004 * s), color: '#475569', cap2: 'arrow' } as const;
    return [...box(from, 0, 'Idea'), ...box(to, bw + 0.16 * s, 'Launch'), { type: 'line', ...arrow, from, to }];
  },
};

export const linePieces: readonly LibraryPiece[] = [
  lineItem('line-plain', 'Line'),
  lineItem('line-arrow', 'Line with an arrow', { cap2: 'arrow' }),
  lineItem('line-arrows', 'Line with two arrows', { cap1: 'arrow', cap2: 'arrow' }),
  lineItem('line-open', 'Line with an open arrow', { cap2: 'open' }),
  lineItem('line-dashed', 'Dashed line', { dash: 'dashed' }),
  lineItem('line-dotted', 'Dotted line', { dash: 'dotted' }),
  lineItem('line-dots', 'Line between dots', { cap1: 'circle', cap2: 'circle' }),
  lineItem('line-bars', 'Line between bars', { cap1: 'bar', cap2: 'bar' }),
  lineItem('line-curve', 'Curved arrow', { style: 'curve', cap2: 'arrow' }),
  lineItem('line-elbow', 'Arrow with a corner', { style: 'elbow', cap2: 'arrow' }),
  lineItem('line-wave', 'Wave', { style: 'wave' }),
  lineItem('line-zigzag', 'Zigzag', { style: 'zigzag' }),
  connected,
];
