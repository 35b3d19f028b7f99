/*
 * Adds a text to the pieces of a frame and changes those pieces in place, so a caller that needs
 * the old positions must pass copies. The order matters: the boxes and what they hold are noted
 * before anything moves, then room is made, then the boxes grow, and the new pieces join the list
 * last.
 */
import type { Piece } from './frame-lines.ts';

export type Side = 'x' | 'y' | 'w' | 'h';
export const sideOf = (piece: Piece | undefined, key: Side): number => Number(piece?.[key]) || 0;

const gap = 12;
const footOf = (piece: Piece) => sideOf(piece, 'y') + sideOf(piece, 'h');
const endOf = (piece: Piece) => sideOf(piece, 'x') + sideOf(piece, 'w');
const isField = ({ t }: Piece) => /^QZ_(TextInput|TextArea|DateInput|Spinner)/.test(String(t));

/** Puts a text below another one, in its look, and with a field where that has one. What would be covered goes down, and boxes grow. */
export function insertPiece(pieces: Piece[], model: Piece, text: string): Piece {
  // A field belongs to the text if their left edges nearly agree and it starts 0 to 16 below the
  // text's foot.
  const isOwnField = (piece: Piece) =>
    isField(piece) && Math.abs(sideOf(piece, 'x') - sideOf(model, 'x')) < 2 && Math.abs(sideOf(piece, 'y') - footOf(model) - 8) <= 8;
  const field = pieces.find(isOwnField);
  const foot = footOf(field ?? model);
  // Text and field move by the same step. A text at 100 with a field from 128 to 168 gives 168 -
  // 100 + 12 = 80: the copies start at 180 and 208.
  const step = foot - sideOf(model, 'y') + gap;
  const copy = ({ id: _, g: __, from: ___, to: ____, ...look }: Piece, words: string) => ({
    ...look,
    y: sideOf(look, 'y') + step,
    text: words,
  });
  const added = copy(model, text);
  const all = [added, ...(field ? [copy(field, '')] : [])];
  // A box inside another holds fewer pieces, so it is grown first and the outer one then measures
  // its new foot.
  const boxes = pieces
    .filter((piece) => piece.t === 'QZ_Rectangle2' && !piece.text && isWithin(model, piece))
    .map((box) => ({ box, held: pieces.filter((piece) => piece !== box && isWithin(piece, box)) }))
    .sort((one, other) => one.held.length - other.held.length);
  makeRoom(pieces, all, foot);
  for (const { box, held } of boxes) {
    const least = Math.max(...[...held, ...all].map(footOf)) + 20;
    if (least > footOf(box)) box.h = least - sideOf(box, 'y');
  }
  pieces.push(...all);
  return added;
}

const isWithin = (piece: Piece, box: Piece) =>
  sideOf(piece, 'x') >= sideOf(box, 'x') &&
  endOf(piece) <= endOf(box) &&
  sideOf(piece, 'y') >= sideOf(box, 'y') &&
  footOf(piece) <= footOf(box);

/** Moves what lies below `foot` in the way of new pieces, and what is then in the way of that. */
function makeRoom(pieces: readonly Piece[], added: readonly Piece[], foot: number): void {
  const inTheWay = [...added];
  // Going from top to bottom lets a piece that must move push those beneath it in turn.
  for (const piece of pieces.filter((each) => sideOf(each, 'y') >= foot).sort((one, other) => sideOf(one, 'y') - sideOf(other, 'y')))
    if (inTheWay.some((other) => sideOf(piece, 'x') < endOf(other) && endOf(piece) > sideOf(other, 'x'))) inTheWay.push(piece);
  const moved = inTheWay.slice(added.length);
  // One distance for all keeps the spaces between them. With nothing to move, `Math.min()` is
  // Infinity and the distance negative.
  const distance = Math.max(...added.map(footOf)) + gap - Math.min(...moved.map((piece) => sideOf(piece, 'y')));
  if (distance > 0) for (const piece of moved) piece.y = sideOf(piece, 'y') + distance;
}
