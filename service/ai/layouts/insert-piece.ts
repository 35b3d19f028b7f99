import type { FramePiece } from './frame-lines.ts';

export type PieceMeasure = 'x' | 'y' | 'w' | 'h';
export const measureOfPiece = (piece: FramePiece | undefined, key: PieceMeasure): number => Number(piece?.[key]) || 0;

export const footOf = (piece: FramePiece) => measureOfPiece(piece, 'y') + measureOfPiece(piece, 'h');
export const rightEdgeOf = (piece: FramePiece) => measureOfPiece(piece, 'x') + measureOfPiece(piece, 'w');
export const isNote = ({ t }: FramePiece): boolean => t === 'QZ_Note2';
const isField = ({ t }: FramePiece) => /^QZ_(TextInput|TextArea|DateInput|Spinner)/.test(String(t));

/**
 * Puts a text below another one, in its look, and with a field where that has one; beneath the heading of notes it is a note. What would be
 * covered goes down, and boxes grow.
 */
export function insertPiece(pieces: FramePiece[], before: FramePiece, text: string): FramePiece {
  const entry = menuEntry(pieces, before, text);
  if (entry) {
    pieces.push(entry);
    return entry;
  }
  const isBeneath = (piece: FramePiece) =>
    measureOfPiece(piece, 'x') === measureOfPiece(before, 'x') && measureOfPiece(piece, 'y') >= footOf(before);
  const model = (!isNote(before) && pieces.find((piece) => isNote(piece) && isBeneath(piece))) || before;
  const gap = isNote(model) ? 20 : 12;
  const isOwnField = (piece: FramePiece) =>
    isField(piece) &&
    Math.abs(measureOfPiece(piece, 'x') - measureOfPiece(model, 'x')) < 2 &&
    Math.abs(measureOfPiece(piece, 'y') - footOf(model) - 8) <= 8;
  const field = pieces.find(isOwnField);
  const foot = footOf(field ?? model);
  const step = foot - measureOfPiece(model, 'y') + gap;
  const copy = ({ id: _, g: __, from: ___, to: ____, ...look }: FramePiece, words: string) => ({
    ...look,
    y: measureOfPiece(look, 'y') + step,
    text: words,
  });
  const added = copy(model, text);
  const all = [added, ...(field ? [copy(field, '')] : [])];
  const boxes = pieces
    .filter((piece) => piece.t === 'QZ_Rectangle2' && !piece.text && isWithin(model, piece))
    .map((box) => ({ box, held: pieces.filter((piece) => piece !== box && isWithin(piece, box)) }))
    .sort((one, other) => one.held.length - other.held.length);
  makeRoom(pieces, all, { foot, gap });
  for (const { box, held } of boxes) {
    const least = Math.max(...[...held, ...all].map(footOf)) + 20;
    if (least > footOf(box)) box.h = least - measureOfPiece(box, 'y');
  }
  pieces.push(...all);
  return added;
}

/** Lower than the foot of the bar at the top of a screen. */
export const barFoot = 64;

/** One more in a menu, while there is room. */
function menuEntry(pieces: readonly FramePiece[], before: FramePiece, text: string): FramePiece | undefined {
  const isBeside = (piece: FramePiece) => piece.t === 'QZ_Text' && measureOfPiece(piece, 'y') === measureOfPiece(before, 'y');
  const [last, ...others] = pieces.filter(isBeside).sort((one, other) => rightEdgeOf(other) - rightEdgeOf(one));
  if (!last || others.length < 2 || footOf(before) > barFoot || pieces.some(isNote)) return undefined;
  const { id: _, g: __, ...look } = last;
  const [x, w] = [rightEdgeOf(last) + 16, text.length * 8];
  return x + w < Math.max(...pieces.map(rightEdgeOf)) ? { ...look, x, w, text } : undefined;
}

const isWithin = (piece: FramePiece, box: FramePiece) =>
  measureOfPiece(piece, 'x') >= measureOfPiece(box, 'x') &&
  rightEdgeOf(piece) <= rightEdgeOf(box) &&
  measureOfPiece(piece, 'y') >= measureOfPiece(box, 'y') &&
  footOf(piece) <= footOf(box);

/** Moves what lies below `foot` in the way of new pieces, and what is then in the way of that. */
function makeRoom(pieces: readonly FramePiece[], added: readonly FramePiece[], { foot, gap }: { foot: number; gap: number }): void {
  const inTheWay = [...added];
  for (const piece of pieces
    .filter((each) => measureOfPiece(each, 'y') >= foot)
    .sort((one, other) => measureOfPiece(one, 'y') - measureOfPiece(other, 'y')))
    if (inTheWay.some((other) => measureOfPiece(piece, 'x') < rightEdgeOf(other) && rightEdgeOf(piece) > measureOfPiece(other, 'x')))
      inTheWay.push(piece);
  const moved = inTheWay.slice(added.length);
  const distance = Math.max(...added.map(footOf)) + gap - Math.min(...moved.map((piece) => measureOfPiece(piece, 'y')));
  if (distance > 0) for (const piece of moved) piece.y = measureOfPiece(piece, 'y') + distance;
}
