import { htmlEncode } from '#contract/markup.ts';
import { isRecord } from '#contract/plain-data.ts';
import { cellsIn, colourOf, hearParts, inOneLine, type LinePart, tellParts, unmarked } from '../lines/parts.ts';
import { textOfMarkup } from '../lines/text-lines.ts';
import type { Changing, ContentLines } from '../writer.ts';
import { boxOfPiece, insertPiece, isNote } from './insert-piece.ts';

/** A component in the short form. */
export type FramePiece = Record<string, unknown>;

/** What lies in a frame of a board, as its window tells it. */
export const piecesIn = (layout: unknown): FramePiece[] => {
  const { c, components } = Object(layout);
  return [components ?? c].flat().filter(isRecord);
};

export const aboutFrames =
  'Behind the words of a line can stand "colour: #…", which fills it, and "text colour: #…". A new text stands below the one that it follows, in its look. The last lines are the colours that several things have in common. See that words can be read on their ground.';

type Words = LinePart<FramePiece>;

/** The parts of a line, as in "Open daily | colour: #fff8c4 | text colour: #333333". */
const parts: readonly Words[] = [
  { say: textIn, hear: (piece, text) => void Object.assign(piece, { text: htmlEncode(text) }) },
  { name: 'colour', say: pieceFill, hear: (piece, text) => void Object.assign(piece, text && { fc: [colourOf(text)] }) },
  {
    name: 'text colour',
    say: ({ fontColor }) => hex.exec(String(fontColor ?? ''))?.[0],
    hear: (piece, text) => void Object.assign(piece, text && { fontColor: colourOf(text) }),
  },
];

/** The words of each piece and the colours of all, which a model changes by their numbers. */
export function readFrame(layout: unknown): ContentLines {
  const pieces = piecesIn(layout);
  // Notes stand in columns, beneath what they are about.
  const [first, second] = pieces.some(isNote) ? (['x', 'y'] as const) : (['y', 'x'] as const);
  const texts = pieces
    .filter((piece) => pieceWords(piece) !== '')
    .sort((one, other) => boxOfPiece(one)[first] - boxOfPiece(other)[first] || boxOfPiece(one)[second] - boxOfPiece(other)[second]);
  const lines = texts.map((piece) => ({ text: tellParts(piece, parts), of: piece.id }));
  const colours = coloursOf(pieces).map(([colour, all], index) => ({ text: `${colourName(all, index)}: ${colour}`, of: { colour } }));
  return { title: '', lines: [...lines, ...colours] };
}

/** Writes changed lines into the layout of a frame, and answers only what changes. */
export function writeFrame({ title, lines }: ContentLines, layout: unknown): Record<string, unknown> {
  const pieces = piecesIn(layout);
  const changed = new Map<unknown, FramePiece>();
  const change = ({ id }: FramePiece, fields: FramePiece) => changed.set(id, { ...changed.get(id), id, ...fields });
  for (const { of, text } of lines) if (isRecord(of)) recolour(pieces, String(of.colour), text, change);
  /** The pieces as they come to lie, with the new ones. */
  const placed = pieces.map((piece) => ({ ...piece }));
  let before: FramePiece | undefined;
  for (const { of, text } of lines) {
    const known = pieces.find(({ id }) => id === of);
    if (known && text !== tellParts(known, parts)) {
      const after = { ...known };
      hearParts(after, text, parts);
      change(known, Object.fromEntries(Object.entries(after).filter(([key, value]) => value !== known[key])));
    }
    if (of === undefined) {
      before = insertPiece(placed, before ?? placed.find(pieceWords) ?? firstText, htmlEncode(unmarked(cellsIn(text)[0] ?? '')));
      hearParts(before, text, parts);
    } else before = placed.find(({ id }) => known && id === known.id) ?? before;
  }
  for (const [index, piece] of pieces.entries()) {
    const [old, box] = [boxOfPiece(piece), boxOfPiece(placed[index])];
    for (const side of ['y', 'h'] as const) if (box[side] !== old[side]) change(piece, { [side]: box[side] });
  }
  const added = placed.slice(pieces.length);
  const stays = new Set(lines.map(({ of }) => of));
  const removed = pieces.filter((piece) => pieceWords(piece) !== '' && !stays.has(piece.id)).map(({ id }) => ({ id }));
  return {
    generatedui: JSON.stringify({ ...(title && { title: htmlEncode(title) }), c: [...changed.values(), ...added], removed }),
    isCompressed: true,
  };
}

function textIn({ text }: FramePiece): string {
  return textOfMarkup(String(text ?? ''));
}

export const pieceWords = (piece: FramePiece): string => inOneLine(textIn(piece));

/** What fills it; nothing where that is not seen. */
export function pieceFill({ fc, ft }: FramePiece = {}): string | undefined {
  return ft === 'none' ? undefined : hex.exec(String([fc].flat()[0] ?? ''))?.[0];
}

/** The name of a colour, after the pieces that have it if they are of one kind. */
function colourName(pieces: readonly FramePiece[], index: number): string {
  if (pieces.every(({ t }) => t === 'QZ_Button2')) return 'Button colour';
  return ['Background colour', 'Second colour', 'Third colour'][index] ?? `Colour ${index + 1}`;
}
const hex = /#[0-9a-f]{6}\b/i;

/** The colours of a frame, that of the largest area first, with the pieces that show them. */
function coloursOf(pieces: readonly FramePiece[]): [string, FramePiece[]][] {
  const found = new Map<string, FramePiece[]>();
  for (const piece of pieces) {
    const colour = String([piece.selectedColor ?? piece.fc].flat()[0] ?? '').toLowerCase();
    if (hex.test(colour) && piece.ft !== 'none') found.set(colour, [...(found.get(colour) ?? []), piece]);
  }
  const size = (all: readonly FramePiece[]) => all.map((piece) => boxOfPiece(piece)).reduce((sum, { w, h }) => sum + w * h, 0);
  return [...found].sort(([, one], [, other]) => size(other) - size(one));
}

function recolour(pieces: readonly FramePiece[], old: string, line: string, change: Change): void {
  const colour = colourOf(line.replace(/^[^:]*: */, ''));
  if (colour === old) return;
  for (const piece of coloursOf(pieces).find(([known]) => known === old)?.[1] ?? [])
    change(piece, piece.selectedColor ? { selectedColor: colour } : { fc: [colour] });
}

type Change = (piece: FramePiece, fields: FramePiece) => void;

const firstText: FramePiece = { t: 'QZ_Text', x: 0, y: -36, w: 300, h: 24 };

export const frameChanges = {
  as: 'lines',
  read: readFrame,
  hint: () => aboutFrames,
  write: writeFrame,
} as const satisfies Changing<unknown>;
