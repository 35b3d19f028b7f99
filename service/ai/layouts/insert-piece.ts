import type { FramePiece } from './frame-lines.ts';

/** The box of a component, with its right and lower edge. */
export function boxOfPiece({ x: left, y: top, w: width, h: height }: FramePiece = {}) {
  const [x, y, w, h] = [Number(left) || 0, Number(top) || 0, Number(width) || 0, Number(height) || 0];
  return { x, y, w, h, right: x + w, foot: y + h };
}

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
  const above = boxOfPiece(before);
  const isBeneath = (piece: FramePiece) => boxOfPiece(piece).x === above.x && boxOfPiece(piece).y >= above.foot;
  const model = (!isNote(before) && pieces.find((piece) => isNote(piece) && isBeneath(piece))) || before;
  const gap = isNote(model) ? 20 : 12;
  const place = boxOfPiece(model);
  const isOwnField = (piece: FramePiece) => {
    const { x, y } = boxOfPiece(piece);
    return isField(piece) && Math.abs(x - place.x) < 2 && Math.abs(y - place.foot - 8) <= 8;
  };
  const field = pieces.find(isOwnField);
  const { foot } = boxOfPiece(field ?? model);
  const step = foot - place.y + gap;
  const copy = ({ id: _, g: __, from: ___, to: ____, ...look }: FramePiece, words: string) => ({
    ...look,
    y: boxOfPiece(look).y + step,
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
    const least = lowestFoot([...held, ...all]) + 20;
    if (least > boxOfPiece(box).foot) box.h = least - boxOfPiece(box).y;
  }
  pieces.push(...all);
  return added;
}

const lowestFoot = (pieces: readonly FramePiece[]) => Math.max(...pieces.map((piece) => boxOfPiece(piece).foot));

/** Lower than the foot of the bar at the top of a screen. */
export const barFoot = 64;

/** One more in a menu, while there is room. */
function menuEntry(pieces: readonly FramePiece[], before: FramePiece, text: string): FramePiece | undefined {
  const { y, foot } = boxOfPiece(before);
  const isBeside = (piece: FramePiece) => piece.t === 'QZ_Text' && boxOfPiece(piece).y === y;
  const [last, ...others] = pieces.filter(isBeside).sort((one, other) => boxOfPiece(other).right - boxOfPiece(one).right);
  if (!last || others.length < 2 || foot > barFoot || pieces.some(isNote)) return undefined;
  const { id: _, g: __, ...look } = last;
  const [x, w] = [boxOfPiece(last).right + 16, text.length * 8];
  return x + w < Math.max(...pieces.map((piece) => boxOfPiece(piece).right)) ? { ...look, x, w, text } : undefined;
}

function isWithin(piece: FramePiece, box: FramePiece): boolean {
  const [inner, outer] = [boxOfPiece(piece), boxOfPiece(box)];
  return inner.x >= outer.x && inner.right <= outer.right && inner.y >= outer.y && inner.foot <= outer.foot;
}

/** Moves what lies below `foot` in the way of new pieces, and what is then in the way of that. */
function makeRoom(pieces: readonly FramePiece[], added: readonly FramePiece[], { foot, gap }: { foot: number; gap: number }): void {
  const inTheWay = added.map((piece) => ({ piece, ...boxOfPiece(piece) }));
  const below = pieces.map((piece) => ({ piece, ...boxOfPiece(piece) })).filter(({ y }) => y >= foot);
  for (const each of below.sort((one, other) => one.y - other.y))
    if (inTheWay.some(({ x, right }) => each.x < right && each.right > x)) inTheWay.push(each);
  const moved = inTheWay.slice(added.length);
  const distance = lowestFoot(added) + gap - Math.min(...moved.map(({ y }) => y));
  if (distance > 0) for (const { piece, y } of moved) piece.y = y + distance;
}
