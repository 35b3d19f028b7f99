import type { Piece } from './frame-lines.ts';

export type Side = 'x' | 'y' | 'w' | 'h';
export const sideOf = (piece: Piece | undefined, key: Side): number => Number(piece?.[key]) || 0;

export const footOf = (piece: Piece) => sideOf(piece, 'y') + sideOf(piece, 'h');
export const endOf = (piece: Piece) => sideOf(piece, 'x') + sideOf(piece, 'w');
export const isNote = ({ t }: Piece): boolean => t === 'QZ_Note2';
const isField = ({ t }: Piece) => /^QZ_(TextInput|TextArea|DateInput|Spinner)/.test(String(t));

/**
 * Puts a text below another one, in its look, and with a field where that has one; beneath the heading of notes it is a note. What would be
 * covered goes down, and boxes grow.
 */
export function insertPiece(pieces: Piece[], before: Piece, text: string): Piece {
  const entry = menuEntry(pieces, before, text);
  if (entry) {
    pieces.push(entry);
    return entry;
  }
  const isBeneath = (piece: Piece) => sideOf(piece, 'x') === sideOf(before, 'x') && sideOf(piece, 'y') >= footOf(before);
  const model = (!isNote(before) && pieces.find((piece) => isNote(piece) && isBeneath(piece))) || before;
  const gap = isNote(model) ? 20 : 12;
  const isOwnField = (piece: Piece) =>
    isField(piece) && Math.abs(sideOf(piece, 'x') - sideOf(model, 'x')) < 2 && Math.abs(sideOf(piece, 'y') - footOf(model) - 8) <= 8;
  const field = pieces.find(isOwnField);
  const foot = footOf(field ?? model);
  const step = foot - sideOf(model, 'y') + gap;
  const copy = ({ id: _, g: __, from: ___, to: ____, ...look }: Piece, words: string) => ({
    ...look,
    y: sideOf(look, 'y') + step,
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
    if (least > footOf(box)) box.h = least - sideOf(box, 'y');
  }
  pieces.push(...all);
  return added;
}

/** Lower than the foot of the bar at the top of a screen. */
export const barFoot = 64;

/** One more in a menu, while there is room. */
function menuEntry(pieces: readonly Piece[], before: Piece, text: string): Piece | undefined {
  const isBeside = (piece: Piece) => piece.t === 'QZ_Text' && sideOf(piece, 'y') === sideOf(before, 'y');
  const [last, ...others] = pieces.filter(isBeside).sort((one, other) => endOf(other) - endOf(one));
  if (!last || others.length < 2 || footOf(before) > barFoot || pieces.some(isNote)) return undefined;
  const { id: _, g: __, ...look } = last;
  const [x, w] = [endOf(last) + 16, text.length * 8];
  return x + w < Math.max(...pieces.map(endOf)) ? { ...look, x, w, text } : undefined;
}

const isWithin = (piece: Piece, box: Piece) =>
  sideOf(piece, 'x') >= sideOf(box, 'x') &&
  endOf(piece) <= endOf(box) &&
  sideOf(piece, 'y') >= sideOf(box, 'y') &&
  footOf(piece) <= footOf(box);

/** Moves what lies below `foot` in the way of new pieces, and what is then in the way of that. */
function makeRoom(pieces: readonly Piece[], added: readonly Piece[], { foot, gap }: { foot: number; gap: number }): void {
  const inTheWay = [...added];
  for (const piece of pieces.filter((each) => sideOf(each, 'y') >= foot).sort((one, other) => sideOf(one, 'y') - sideOf(other, 'y')))
    if (inTheWay.some((other) => sideOf(piece, 'x') < endOf(other) && endOf(piece) > sideOf(other, 'x'))) inTheWay.push(piece);
  const moved = inTheWay.slice(added.length);
  const distance = Math.max(...added.map(footOf)) + gap - Math.min(...moved.map((piece) => sideOf(piece, 'y')));
  if (distance > 0) for (const piece of moved) piece.y = sideOf(piece, 'y') + distance;
}
