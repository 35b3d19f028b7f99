import {
  cleanEl,
  type DesignElement,
  type DesignPage,
  type ElementOf,
  scaleElement,
  textColorFor,
} from '../../../../../../contract/powerups/design.ts';
import type { Point } from '../../../../common/utils/geometry.ts';
import { newLine, newShape, newText, type TextRole } from './adding.ts';
import { iconCategory, iconNames } from './drawing/icons.ts';
import { render } from './drawing/page.ts';
import { SHAPES } from './drawing/shapes.ts';
import { textHeight, textWidth } from './drawing/text/layout.ts';

/** Something ready to go onto a page. */
export interface Piece {
  /** It is kept for what is used often. */
  readonly key: string;
  readonly label: string;
  readonly group?: string;
  /** In the middle of the page, and as large as suits it. */
  make(page: DesignPage): DesignElement;
}

const text = (role: TextRole, label: string): Piece => ({ key: `text-${role}`, label, make: (page) => newText(page, role) });

const texts = [text('heading', 'Heading'), text('subheading', 'Subheading'), text('body', 'Body text')];

const lines: readonly Piece[] = [
  { key: 'line-plain', label: 'Line', make: (page) => newLine(page) },
  { key: 'line-arrow', label: 'Line with an arrow', make: (page) => newLine(page, 'arrow') },
];

const shapes = Object.entries(SHAPES).map(
  ([shape, { label }]): Piece => ({ key: `shape-${shape}`, label, make: (page) => newShape(page, shape) }),
);

/** There are none until the set of icons has loaded. */
const icons = (): Piece[] =>
  iconNames().map((name) => ({
    ...{ key: `icon:${name}`, label: name.replaceAll('-', ' '), group: iconCategory(name) },
    make(page) {
      const side = Math.round(Math.min(page.w, page.h) * 0.14);
      const place = { x: Math.round((page.w - side) / 2), y: Math.round((page.h - side) / 2), w: side, h: side };
      return cleanEl({ type: 'icon', icon: name, ...place, color: textColorFor(page) }) as DesignElement;
    },
  }));

export const piecePacks = {
  texts: { name: 'Texts', pieces: (): readonly Piece[] => texts },
  shapes: { name: 'Shapes', pieces: (): readonly Piece[] => shapes },
  lines: { name: 'Lines', pieces: (): readonly Piece[] => lines },
  icons: { name: 'Icons', pieces: (): readonly Piece[] => icons() },
};

export const allPieces = (): Piece[] => Object.values(piecePacks).flatMap(({ pieces }) => pieces());
export const pieceOf = (key: string): Piece | undefined => allPieces().find((piece) => piece.key === key);

/** With its middle at a point of the page. */
export function pieceAt(piece: Piece, page: DesignPage, at?: Readonly<Point>): DesignElement {
  const element = piece.make(page);
  return at ? { ...element, x: Math.round(at.x - element.w / 2), y: Math.round(at.y - element.h / 2) } : element;
}

const tilePage: DesignPage = { id: 'tile', w: 400, h: 300, bg: 'none', els: [] };
const margin = 20;
const mostEnlarged = 6;

/** An SVG of this size, in which the piece is as large as it can be. */
export function pieceTile(piece: Piece, w: number, h: number): string {
  // It is a piece for a white page.
  const element = { ...piece.make({ ...tilePage, bg: '#ffffff' }) } as DesignElement;
  if (element.type === 'text') Object.assign(element, ownSize(element));
  const room = { w: tilePage.w - 2 * margin, h: tilePage.h - 2 * margin };
  scaleElement(element, Math.min(room.w / element.w, room.h / element.h, mostEnlarged));
  Object.assign(element, { x: (tilePage.w - element.w) / 2, y: (tilePage.h - element.h) / 2 });
  const prefix = `t${piece.key.replaceAll(/[^a-z\d]/gi, '')}`;
  return String(render({ ...tilePage, els: [element] }, { scale: Math.min(w / tilePage.w, h / tilePage.h), prefix, fontLinks: false }));
}

/** Its words are shown large rather than their wide box. */
const ownSize = (words: ElementOf<'text'>) => {
  const w = textWidth(words) + 2;
  return { w, h: textHeight({ ...words, w }) };
};
