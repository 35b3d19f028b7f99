import { bold, centredText, Kit } from './kit.ts';
import { at, type Piece, type PieceBox, type Pieces, piece } from './pieces.ts';

/** The themes of sections, each with the colour of the notes that lie on it. */
const papers = {
  mint: '#BCEE8E',
  cherry: '#FFAFAF',
  quazel: '#A9C4FF',
  sunny: '#FFE976',
  citrus: '#FFC98A',
  orchid: '#DFAEFF',
  teal: '#8FE0EF',
  ash: '#CFD6E0',
  white: '#FFE976',
};

export type PaperTheme = keyof typeof papers;
type Side = 'top' | 'right' | 'bottom' | 'left';

export const kit = new Kit({ ink: '#333333' });

/** The side of a note, and from one note to the next. */
export const noteSide = 150;
export const noteStep = 166;

/** A title and how to use the board, with the board itself beneath them. */
export const sheet = (title: string, help: string, ...content: Pieces[]): Pieces => [
  kit.text(title, [0, 0, 900], 40, bold),
  kit.text(help, [0, 58, 1100], 18),
  at(0, 112, content),
];

export const notePiece = (text: string, x: number, y: number, theme: PaperTheme, height = noteSide): Piece =>
  piece('QZ_Note2', [x, y, noteSide, height], { text, fontSize: 16, textPadding: 12, fillColors: [papers[theme], papers[theme]] });

export const sectionPiece = (title: string, box: PieceBox, theme: PaperTheme): Piece =>
  piece('QZ_Section', box, { text: title, theme, fontSize: 20 });

/** A section with its question, and beneath that its notes in rows. An empty text is a note to write on. */
export function area(title: string, question: string, box: PieceBox, theme: PaperTheme, notes: readonly string[]): Pieces {
  const [x, y, width] = box;
  const columns = Math.floor((width - 24) / noteStep);
  const place = (text: string, index: number) =>
    notePiece(text, (index % columns) * noteStep, Math.floor(index / columns) * noteStep, theme);
  return [sectionPiece(title, box, theme), kit.note(question, [x + 20, y + 62, width - 40], 15), at(x + 20, y + 98, notes.map(place))];
}

/** A copy renews only the references that are as long as a real id. */
const idOf = (name: string) => `piece-of-template-${name.replace(/\W+/g, '-')}`;

/** Connectors know it by this name. */
export const namedPiece = (name: string, piece: Piece): Piece => ({ ...piece, id: idOf(name) });

/** A rounded box with its text. */
export const bubblePiece = (name: string, text: string, box: PieceBox, theme: PaperTheme, fontSize = 18): Piece =>
  namedPiece(
    name,
    kit.box(box, papers[theme], 14, papers[theme], { text, fontSize, fontColor: kit.look.ink, ...centredText, ...(fontSize > 16 && bold) }),
  );

const opposite: Record<Side, Side> = { top: 'bottom', right: 'left', bottom: 'top', left: 'right' };

/**
 * A connector between the sides of two pieces, the facing ones unless `end` says otherwise. It finds its route itself, so it has no box.
 */
export const connectorPiece = (from: string, side: Side, to: string, values: Piece['values'] = {}, end = opposite[side]): Piece =>
  piece('QZ_ConnectorPath', [0, 0, 0, 0], {
    startComp: { compid: idOf(from), GROUP: false, side },
    endComp: { compid: idOf(to), GROUP: false, side: end },
    arrowColor: '#8A94A3',
    ...values,
  });
