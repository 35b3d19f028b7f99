import { type DesignPage, type ElementOf, type ElementType, guid } from '#contract/powerups/design.ts';
import { textHeight, textWidth } from '../drawing/text/layout.ts';

export type FieldsOfElement<Type extends ElementType> = Partial<Omit<ElementOf<Type>, 'type'>>;

/** An element as a piece makes it: the reader of documents adds what it leaves out. */
export type ElementDraft = { [Type in ElementType]: { readonly type: Type } & FieldsOfElement<Type> }[ElementType] & Hints;

/** The position of an element against the first one of its piece. What is left out puts it in the middle. */
interface Hints {
  /** The left edge, from that of the first element. */
  readonly _dx?: number;
  /** The middle, from the top of the first element. */
  readonly _cy?: number;
}

export type DesignPageSize = Readonly<Pick<DesignPage, 'w' | 'h'>>;
/** What pieces read of the page that they go onto. */
export type PageGround = DesignPageSize & Readonly<Pick<DesignPage, 'bg'>>;

/** Something ready to go onto a page, in sizes that suit that page. */
export interface LibraryPiece {
  /** The id under which the piece is remembered as used often. */
  readonly key: string;
  readonly label: string;
  readonly group?: string;
  /** What else it is found by. */
  readonly tags?: string;
  els(page: PageGround): readonly ElementDraft[];
  /** The elements have places of their own. In other pieces they follow the first one. */
  readonly local?: true;
  /** The piece is laid out on the page itself: it fills all of that, lies behind what is there, as places for pictures do, or in front. */
  readonly fills?: 'page' | 'back' | 'front';
  /** The colours were chosen for the background of the page, and stay as they are. */
  readonly colored?: true;
}

/** `s` is the shorter side of the page, so a piece has the same proportions on each. */
type Layout = (s: number, page: DesignPageSize) => readonly ElementDraft[];

const shorter = ({ w, h }: DesignPageSize) => Math.min(w, h);

function inOneGroup(els: readonly ElementDraft[]): readonly ElementDraft[] {
  const g = guid();
  return els.length > 1 ? els.map((element) => ({ ...element, g })) : els;
}

export const localItem = (key: string, label: string, layout: Layout): LibraryPiece => ({
  key,
  label,
  local: true,
  els: (page) => inOneGroup(layout(shorter(page), page)),
});

export const anchoredItem = (key: string, label: string, layout: Layout): LibraryPiece => ({
  key,
  label,
  els: (page) => inOneGroup(layout(shorter(page), page)),
});

/** A whole page. All sizes on it follow `u`, and its column stands in by `m`. */
export const pageItem = (
  key: string,
  label: string,
  layout: (W: number, H: number, u: number, m: number) => readonly ElementDraft[],
): LibraryPiece => ({
  key,
  label,
  fills: 'page',
  els({ w, h }) {
    const u = Math.min(w, h);
    return layout(w, h, u, 0.07 * u);
  },
});

type TextFields = FieldsOfElement<'text'> & Hints;
export type TextDraft = { readonly type: 'text' } & TextFields & Required<Pick<TextFields, 'text' | 'x' | 'y' | 'w' | 'size'>>;

/** A text of a piece. Without a colour it takes one that is read well on its page. */
export const T = (
  text: string,
  x: number,
  y: number,
  w: number,
  size: number,
  weight: number,
  color?: string,
  more: TextFields = {},
): TextDraft => ({
  type: 'text',
  text,
  x,
  y,
  w,
  size,
  weight,
  font: 'Inter',
  align: 'left',
  lh: 1.25,
  ...(color && { color }),
  ...more,
});

/** The height of a text with the lines that it has in its box. */
export const heightOf = (words: TextDraft): number => textHeight({ id: '', h: 0, ...words } as ElementOf<'text'>);

/** The length of a text's longest line, without a box that breaks it. */
export const lengthOf = (words: TextDraft): number => textWidth({ id: '', h: 0, ...words } as ElementOf<'text'>);

export const centreAligned = { align: 'center' } as const;
export const toRight = { align: 'right' } as const;

interface Band {
  readonly y: number;
  readonly h: number;
}

/** Puts a text into the vertical middle of a box, or of so much of it from the top. */
export const on = (words: TextDraft, { y, h }: Band, share = 1): TextDraft => ({ ...words, y: y + (h * share - heightOf(words)) / 2 });

type Shape = { readonly type: 'shape' } & FieldsOfElement<'shape'> & {
    readonly x: number;
    readonly y: number;
    readonly w: number;
    readonly h: number;
  };

/** A shape of this kind. */
export const shapeDraft = (
  kind: string,
  x: number,
  y: number,
  w: number,
  h: number,
  fill: FieldsOfElement<'shape'>['fill'] & {},
  more: FieldsOfElement<'shape'> = {},
): Shape => ({ type: 'shape', shape: kind, x, y, w, h, fill, ...more });

export const tile = (
  x: number,
  y: number,
  w: number,
  h: number,
  fill: FieldsOfElement<'shape'>['fill'] & {},
  more?: FieldsOfElement<'shape'>,
): Shape => shapeDraft('rect', x, y, w, h, fill, more);

export const discDraft = (x: number, y: number, d: number, fill: string, more?: FieldsOfElement<'shape'>): Shape =>
  shapeDraft('ellipse', x, y, d, d, fill, more);

/** An empty place for a picture. */
export const slot = (x: number, y: number, w: number, h: number, more: FieldsOfElement<'image'> = {}): ElementDraft => ({
  type: 'image',
  x,
  y,
  w,
  h,
  ...more,
});

export const iconDraft = (icon: string, x: number, y: number, side: number, color: string): ElementDraft => ({
  type: 'icon',
  icon,
  x,
  y,
  w: side,
  h: side,
  color,
});

/** A line from left to right at this height. */
export const rule = (x: number, y: number, w: number, sw: number, color: string, more: FieldsOfElement<'line'> = {}): ElementDraft => ({
  type: 'line',
  x,
  y: y - 6,
  w,
  h: 12,
  sw,
  color,
  ...more,
});

export const vline = (x: number, y0: number, y1: number, sw: number, color: string): ElementDraft =>
  rule(x - (y1 - y0) / 2, (y0 + y1) / 2, y1 - y0, sw, color, { rot: 90 });

/** A line that follows the two elements with these ids. */
export const link = (from: string, to: string, s: number, color = '#94a3b8'): ElementDraft => ({
  type: 'line',
  from,
  to,
  color,
  sw: Math.max(2, 0.003 * s),
});

/** A word on a ground with round ends. */
export function pill(
  id: string,
  [x, y, w, h]: readonly [x: number, y: number, w: number, h: number],
  [fill, ink]: readonly [fill: string, ink: string],
  label: string,
  s: number,
  more: FieldsOfElement<'shape'> = {},
): ElementDraft[] {
  const ground = tile(x, y, w, h, fill, { id, radius: h / 2, ...more });
  return [ground, on(T(label, x, y, w, 0.022 * s, 700, ink, { ...centreAligned, lh: 1.1 }), ground)];
}

/** What charts, rows and cards of a piece share: the i-th part of it has accent i. */
export const INFO = {
  ink: '#111827',
  muted: '#6b7280',
  soft: '#e2e8f0',
  accents: ['#1668c7', '#c2410c', '#0f766e', '#7c3aed'],
} as const;

export const accent = (index: number): string => INFO.accents[index % INFO.accents.length] as string;
