import { htmlEncode } from '../../contract/markup.ts';
import { isRecord } from '../../contract/plain-data.ts';
import type { Lines } from './kind.ts';

/** A component in the short form. */
export type Piece = Record<string, unknown>;

/** What lies in a frame of a board, as its window tells it. */
export const piecesIn = (layout: unknown): Piece[] => {
  const { c, components } = Object(layout);
  return [components ?? c].flat().filter(isRecord);
};

const sideOf = (piece: Piece | undefined, key: 'x' | 'y' | 'w' | 'h') => Number(piece?.[key]) || 0;
const areaOf = (piece: Piece) => sideOf(piece, 'w') * sideOf(piece, 'h');

/** The words of each piece and the colours of all, which a model changes by their numbers. */
export function readFrame(layout: unknown): Lines {
  const pieces = piecesIn(layout);
  const texts = pieces
    .filter((piece) => wordsOf(piece) !== '')
    .sort((one, other) => sideOf(one, 'y') - sideOf(other, 'y') || sideOf(one, 'x') - sideOf(other, 'x'));
  const lines = texts.map((piece) => ({ text: wordsOf(piece), of: piece.id }));
  const colours = coloursOf(pieces).map(([colour], index) => ({ text: `${colourName(index)}: ${colour}`, of: { colour } }));
  return { title: '', lines: [...lines, ...colours] };
}

/** Answers only what changes. A new text stands below the one that it follows, in its look, and what lies beneath them grows. */
export function writeFrame({ title, lines }: Lines, layout: unknown): Record<string, unknown> {
  const pieces = piecesIn(layout);
  const changed = new Map<unknown, Piece>();
  const change = ({ id }: Piece, fields: Piece) => changed.set(id, { ...changed.get(id), id, ...fields });
  const added: Piece[] = [];
  let before: Piece | undefined;
  for (const { of, text } of lines) {
    const known = pieces.find(({ id }) => id === of);
    if (known && text !== wordsOf(known)) change(known, { text: markupOf(text) });
    if (isRecord(of)) recolour(pieces, String(of.colour), text, change);
    if (of === undefined && !/^\w+ colour\b/i.test(text)) {
      before = below(before ?? pieces.find(wordsOf), text);
      added.push(before);
    } else before = known ?? before;
  }
  const foot = Math.max(0, ...added.map((piece) => sideOf(piece, 'y') + sideOf(piece, 'h') + 20));
  const ground = groundOf(pieces);
  if (ground && foot > sideOf(ground, 'y') + sideOf(ground, 'h')) change(ground, { h: foot - sideOf(ground, 'y') });
  const stays = new Set(lines.map(({ of }) => of));
  const removed = pieces.filter((piece) => wordsOf(piece) !== '' && !stays.has(piece.id)).map(({ id }) => ({ id }));
  return { generatedui: JSON.stringify({ ...(title && { title }), c: [...changed.values(), ...added], removed }), isCompressed: true };
}

/** In one line, without formats. */
export function wordsOf({ text }: Piece): string {
  const lines = String(text ?? '').replaceAll(/<(?:br|\/div|\/p)[^>]*>|\n/gi, ' / ');
  const decoded = lines
    .replaceAll(/<[^>]*>/g, '')
    .replaceAll(/&(?:#39|#x27|quot|lt|gt|nbsp|amp);/g, (entity) => entities[entity] ?? entity);
  return decoded
    .replaceAll(/\s+/g, ' ')
    .replace(/( \/ )+$/, '')
    .trim();
}
const entities: Readonly<Record<string, string>> = {
  ...{ '&amp;': '&', '&lt;': '<', '&gt;': '>', '&quot;': '"', '&#39;': "'", '&#x27;': "'", '&nbsp;': ' ' },
};
const markupOf = (words: string) => htmlEncode(words).replaceAll(' / ', '\n');

const colourName = (index: number) => ['Background colour', 'Second colour', 'Third colour'][index] ?? `Colour ${index + 1}`;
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

function recolour(pieces: readonly Piece[], old: string, line: string, change: (piece: Piece, fields: Piece) => void): void {
  const colour = hex.exec(line)?.[0].toLowerCase();
  if (!colour || colour === old) return;
  for (const piece of coloursOf(pieces).find(([known]) => known === old)?.[1] ?? [])
    change(piece, piece.selectedColor ? { selectedColor: colour } : { fc: [colour] });
}

function groundOf(pieces: readonly Piece[]): Piece | undefined {
  const [largest] = pieces.filter((piece) => !wordsOf(piece) && piece.fc).sort((one, other) => areaOf(other) - areaOf(one));
  return largest && pieces.every((piece) => areaOf(piece) <= areaOf(largest)) ? largest : undefined;
}

function below(model: Piece | undefined, text: string): Piece {
  const { id: _, g: __, from: ___, to: ____, ...look } = model ?? { t: 'QZ_Text', x: 0, y: 0, w: 300, h: 24 };
  return { ...look, y: sideOf(look, 'y') + sideOf(look, 'h') + 12, text: markupOf(text) };
}
