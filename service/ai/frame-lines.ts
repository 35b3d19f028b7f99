import { htmlEncode } from '#contract/markup.ts';
import { isRecord } from '#contract/plain-data.ts';
import { inkOn, luminanceOf } from '#contract/powerups/design.ts';
import { insertPiece, isNote, type Side, sideOf } from './insert-piece.ts';
import type { Lines } from './writer.ts';

/** A component in the short form. */
export type Piece = Record<string, unknown>;

/** What lies in a frame of a board, as its window tells it. */
export const piecesIn = (layout: unknown): Piece[] => {
  const { c, components } = Object(layout);
  return [components ?? c].flat().filter(isRecord);
};

const areaOf = (piece: Piece) => sideOf(piece, 'w') * sideOf(piece, 'h');

/** The words of each piece and the colours of all, which a model changes by their numbers. */
export function readFrame(layout: unknown): Lines {
  const pieces = piecesIn(layout);
  // Notes stand in columns, beneath what they are about.
  const [first, second] = pieces.some(isNote) ? (['x', 'y'] as const) : (['y', 'x'] as const);
  const texts = pieces
    .filter((piece) => wordsOf(piece) !== '')
    .sort((one, other) => sideOf(one, first) - sideOf(other, first) || sideOf(one, second) - sideOf(other, second));
  const lines = texts.map((piece) => ({ text: wordsOf(piece), of: piece.id }));
  const colours = coloursOf(pieces).map(([colour, all], index) => ({ text: `${colourName(all, index)}: ${colour}`, of: { colour } }));
  return { title: '', lines: [...lines, ...colours] };
}

/** Answers only what changes. A new text stands below the one that it follows, in its look. */
export function writeFrame({ title, lines }: Lines, layout: unknown): Record<string, unknown> {
  const pieces = piecesIn(layout);
  const changed = new Map<unknown, Piece>();
  const change = ({ id }: Piece, fields: Piece) => changed.set(id, { ...changed.get(id), id, ...fields });
  /** As they come to lie, with the new ones. */
  const placed = pieces.map((piece) => ({ ...piece }));
  let before: Piece | undefined;
  for (const { of, text } of lines) {
    const known = pieces.find(({ id }) => id === of);
    if (known && text !== wordsOf(known)) change(known, { text: markupOf(text) });
    if (isRecord(of)) recolour(pieces, String(of.colour), text, change);
    if (of === undefined && !/^\w+ colour\b/i.test(text)) {
      before = insertPiece(placed, before ?? placed.find(wordsOf) ?? firstText, markupOf(text));
    } else before = placed.find(({ id }) => known && id === known.id) ?? before;
  }
  for (const [index, piece] of pieces.entries())
    for (const side of ['y', 'h'] satisfies Side[])
      if (sideOf(placed[index], side) !== sideOf(piece, side)) change(piece, { [side]: sideOf(placed[index], side) });
  const added = placed.slice(pieces.length);
  keepReadable(pieces, changed, change);
  const stays = new Set(lines.map(({ of }) => of));
  const removed = pieces.filter((piece) => wordsOf(piece) !== '' && !stays.has(piece.id)).map(({ id }) => ({ id }));
  return {
    generatedui: JSON.stringify({ ...(title && { title: htmlEncode(title) }), c: [...changed.values(), ...added], removed }),
    isCompressed: true,
  };
}

/** In one line, without formats. */
export function wordsOf({ text }: Piece): string {
  const lines = String(text ?? '').replaceAll(/<(?:br|\/div|\/p)\b[^<>]*>|\n/gi, ' / ');
  const decoded = lines.replaceAll(/<[^<>]*>/g, '').replaceAll(/&(?:#(x?)([\da-f]+)|(\w+));/gi, (entity, isHex, code, name) => {
    const number = Number.parseInt(code, isHex ? 16 : 10);
    return name ? (named[name] ?? entity) : number <= 0x10ffff ? String.fromCodePoint(number) : entity;
  });
  return decoded
    .replaceAll(/\s+/g, ' ')
    .replace(/( \/ )+$/, '')
    .trim();
}
const named: Readonly<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'", nbsp: ' ' };
const markupOf = (words: string) => htmlEncode(words).replaceAll(' / ', '\n');

/** By what has it, where that is of one kind. */
function colourName(pieces: readonly Piece[], index: number): string {
  if (pieces.every(({ t }) => t === 'QZ_Button2')) return 'Button colour';
  return ['Background colour', 'Second colour', 'Third colour'][index] ?? `Colour ${index + 1}`;
}
const hex = /#[0-9a-f]{6}\b/i;

/** Those that most of the frame has, with the pieces that show them. */
function coloursOf(pieces: readonly Piece[]): [string, Piece[]][] {
  const found = new Map<string, Piece[]>();
  for (const piece of pieces) {
    const colour = String([piece.selectedColor ?? piece.fc].flat()[0] ?? '').toLowerCase();
    if (hex.test(colour) && piece.ft !== 'none') found.set(colour, [...(found.get(colour) ?? []), piece]);
  }
  const size = (all: readonly Piece[]) => all.reduce((sum, piece) => sum + areaOf(piece), 0);
  return [...found].sort(([, one], [, other]) => size(other) - size(one)).slice(0, 6);
}

function recolour(pieces: readonly Piece[], old: string, line: string, change: Change): void {
  const colour = hex.exec(line)?.[0].toLowerCase();
  if (!colour || colour === old) return;
  for (const piece of coloursOf(pieces).find(([known]) => known === old)?.[1] ?? [])
    change(piece, piece.selectedColor ? { selectedColor: colour } : { fc: [colour] });
}

/** Words that can hardly be read on a ground of another colour take a colour that can, and so do buttons that would be lost there. */
function keepReadable(pieces: readonly Piece[], changed: ReadonlyMap<unknown, Piece>, change: Change): void {
  for (const [index, piece] of pieces.entries()) {
    const isWithin = (other: Piece) => {
      const [x, y] = [sideOf(piece, 'x') + sideOf(piece, 'w') / 2, sideOf(piece, 'y') + sideOf(piece, 'h') / 2];
      return (
        x >= sideOf(other, 'x') &&
        x <= sideOf(other, 'x') + sideOf(other, 'w') &&
        y >= sideOf(other, 'y') &&
        y <= sideOf(other, 'y') + sideOf(other, 'h')
      );
    };
    const colourUnder = (end: number) => {
      const ground = pieces.slice(0, end).findLast((other) => other.fc && other.ft !== 'none' && isWithin(other));
      return [changed.get(ground?.id)?.fc].flat()[0];
    };
    const [around, own] = [colourUnder(index), [changed.get(piece.id)?.fc ?? piece.fc].flat()[0]];
    if (piece.t === 'QZ_Button2' && typeof around === 'string' && Math.abs(luminanceOf(String(own)) - luminanceOf(around)) < 0.05) {
      const plate = inkOn(around);
      change(piece, { fc: [plate], fontColor: inkOn(plate) });
      continue;
    }
    const colour = colourUnder(index + 1);
    // The words of an empty picture stand on its own ground.
    if (!wordsOf(piece) || piece.t === 'QZ_ImageComp' || typeof colour !== 'string') continue;
    const ink = hex.exec(String(piece.fontColor ?? '#333333'))?.[0] ?? '#333333';
    if (Math.abs(luminanceOf(ink) - luminanceOf(colour)) < 0.35) change(piece, { fontColor: inkOn(colour) });
  }
}

type Change = (piece: Piece, fields: Piece) => void;

const firstText: Piece = { t: 'QZ_Text', x: 0, y: -36, w: 300, h: 24 };
