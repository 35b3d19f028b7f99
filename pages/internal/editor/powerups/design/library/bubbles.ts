/*
 * Makes the speech bubbles and the caption box of comics. A bubble is an outlined shape followed
 * by its words, which are placed against it; the caption is a single text with a background of its
 * own.
 */
import { anchoredItem, centreAligned, type LibraryPiece, shapeDraft, T } from './builders.ts';

/**
 * `kind` names the shape and also ends the key, as in `bubble-speech`.
 */
const bubbleItem = (kind: string, label: string, text: string): LibraryPiece =>
  anchoredItem(`bubble-${kind}`, label, (s) => {
    // With `s` = 1000 a bubble is 464 by 320, and a burst 352 high.
    const [b, isBurst] = [Math.round(0.32 * s), kind === 'burst'];
    const [w, h] = [Math.round(1.45 * b), isBurst ? Math.round(1.1 * b) : b];
    const border = { stroke: '#111111', sw: Math.max(2, Math.round(0.025 * b)) };
    // The words of others stand above the tail.
    const [size, inner, look] = isBurst
      ? [0.2, 0.55, { font: 'Bangers', upper: true, _cy: 0.5 * h } as const]
      : [0.12, 0.7, { font: 'Comic Neue', _cy: 0.41 * h } as const];
    // `look` brings the font and `_cy`: 0.41 of a height of 320 puts the middle of the words at
    // about 131.
    const words = { ...centreAligned, lh: 1.1, ...look };
    return [
      shapeDraft(kind, 0, 0, w, h, isBurst ? '#ffde59' : '#ffffff', border),
      T(text, 0, 0, Math.round(inner * w), Math.round(size * b), 700, '#111111', words),
    ];
  });

const caption: LibraryPiece = {
  key: 'comic-caption',
  label: 'Caption',
  // The width follows the page's width, but letters and padding its shorter side: 1600 by 1000
  // gives 640, 30 and 15.
  els({ w, h }) {
    const s = Math.min(w, h);
    const bg = { color: '#ffde59', pad: Math.round(0.015 * s), radius: 0 };
    const look = { font: 'Comic Neue', lh: 1.2, bg };
    return [T('Meanwhile, across town...', 0, 0, Math.round(0.4 * w), Math.round(0.03 * s), 700, '#111111', look)];
  },
};

export const bubblePieces: readonly LibraryPiece[] = [
  bubbleItem('bubble', 'Oval bubble', 'Did you hear that?'),
  bubbleItem('speech', 'Speech bubble', 'Let me show you something.'),
  bubbleItem('thought', 'Thought', 'I could use a nap…'),
  bubbleItem('burst', 'Bang', 'Boom!'),
  caption,
];
