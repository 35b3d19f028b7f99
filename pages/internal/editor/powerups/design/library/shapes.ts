/*
 * Turns the entries of SHAPES into library pieces, one grey shape for each, with proportions taken
 * from the entry's ratio.
 */
import { SHAPES } from '../drawing/shapes.ts';
import { anchoredItem, type LibraryPiece } from './builders.ts';

function shapeItem(kind: string): LibraryPiece {
  const { label, ratio = 1 } = SHAPES[kind] as { label: string; ratio?: number };
  return anchoredItem(`shape:${kind}`, label, (s) => {
    // With s = 1000, ratio 0.5 gives 150 by 300. Ratio 2 gives 420 by 210, because the width stops
    // at 0.42 of s.
    const w = ratio < 1 ? Math.round(0.3 * ratio * s) : Math.round(s * Math.min(0.42, 0.3 * ratio));
    return [{ type: 'shape', shape: kind, w, h: ratio < 1 ? Math.round(0.3 * s) : Math.round(w / ratio), fill: '#94a3b8' }];
  });
}

export const shapePieces: readonly LibraryPiece[] = Object.keys(SHAPES).map(shapeItem);
