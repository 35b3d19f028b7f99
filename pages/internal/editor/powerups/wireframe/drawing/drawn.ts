import { unsized, type WireframeNode } from '#contract/powerups/wireframe.ts';
import { readableInk } from './looks/colors.ts';
import { cleanStyle, type NodeStyle, STYLE, type StyleField, type StyleKey } from './looks/style.ts';
import { fontFields, remembered, type WireframeTheme } from './looks/themes.ts';
import type { Note } from './pen/notes.ts';
import { WidgetPen } from './pen/pen.ts';
import { drawnProps, drawOf, type StoredProps, textProp } from './registry.ts';
import { storedPropText } from './values.ts';
import { textSizes } from './widget.ts';
import { onMetrics } from './words/measure.ts';

/** The fields of a node on which its picture depends. */
export type Drawable = Pick<WireframeNode, 'type' | 'props' | 'style'> & { w?: number; h?: number };

export interface DrawnWidget {
  /** A dashed box for a widget that is unknown or has failed. */
  readonly notes: readonly Note[];
  /** Notes of all that was begun, with what failed halfway. */
  readonly begun: readonly Note[];
  readonly theme: WireframeTheme;
  readonly props: StoredProps;
}

const kept = new Map<string, DrawnWidget>();
/** A window shows a few screens at a time. */
const most = 4000;
/** The most letters of the keys, which hold whole pictures where these lie in the document. */
const mostLetters = 20_000_000;
let letters = 0;
onMetrics(() => kept.clear());

/** What a widget draws: once for each size, content and look, and again when a font has been measured. */
export function drawWidget(node: Drawable, theme: WireframeTheme, kids = 0): DrawnWidget {
  const key = JSON.stringify([theme.key, node.type, node.w, node.h, kids, node.props, node.style]);
  let known = kept.get(key);
  if (!known) {
    if (kept.size >= most || letters > mostLetters) {
      kept.clear();
      letters = 0;
    }
    letters += key.length;
    known = draw(node, theme, kids);
    kept.set(key, known);
  }
  return known;
}

function draw(node: Drawable, look: WireframeTheme, kids: number): DrawnWidget {
  const props = drawnProps(node.type, node.props);
  const theme = nodeTheme(look, node, props);
  const pen = new WidgetPen(...drawableSize(node), theme, kids);
  try {
    const take = drawOf(node.type, theme);
    take?.(pen, props, theme);
    if (take) return { notes: pen.notes, begun: pen.notes, theme, props };
  } catch (error) {
    console.error(error);
  }
  return { notes: [dashedBox(pen)], begun: pen.notes, theme, props };
}

function dashedBox({ w, h, theme }: WidgetPen): Note {
  const pen = new WidgetPen(w, h, theme);
  pen.rect(0, 0, w, h, { stroke: theme.soft, dash: '5 4' });
  return pen.notes[0] as Note;
}

/** The size in which a widget is drawn, which is never so small that there is nothing to draw in. */
export const drawableSize = ({ w = unsized.w, h = unsized.h }: { w?: number; h?: number }): [w: number, h: number] => [
  Math.max(4, w),
  Math.max(4, h),
];

/** The theme that a node is drawn and measured in: with its text size and its own style. */
export function nodeTheme(look: WireframeTheme, node: Drawable, props: StoredProps): WireframeTheme {
  const theme = textTheme(look, props);
  const style = shownStyle(look, node);
  return style ? styled(theme, node, props, style) : theme;
}

/** The part of a node's own style that the theme lets show; nothing where that is none. */
export function shownStyle({ styleable }: WireframeTheme, { style }: Drawable): NodeStyle | undefined {
  const clean = cleanStyle(style);
  if (!clean || styleable) return clean;
  const shown = Object.entries(clean).filter(([key]) => fieldOf(key).structure);
  return shown.length > 0 ? Object.fromEntries(shown) : undefined;
}

const fieldOf = (key: string): StyleField => STYLE[key as StyleKey];

/** A widget's words may be larger than usual; its boxes are not. */
export function textTheme(theme: WireframeTheme, { textSize }: Readonly<Record<string, unknown>>): WireframeTheme {
  const textScale = textSizes[textSize as keyof typeof textSizes] ?? 1;
  return textScale === 1 ? theme : remembered(`${theme.key}:${textSize}`, () => ({ ...theme, textScale }));
}

function styled(theme: WireframeTheme, node: Drawable, props: StoredProps, style: NodeStyle): WireframeTheme {
  const { surface, accent, line, radius, font, size, text, weight, italic } = style;
  const tokens = Object.entries(style).filter(([key]) => fieldOf(key).token);
  const own: WireframeTheme = {
    ...theme,
    ...Object.fromEntries(tokens),
    key: `${theme.key}:${JSON.stringify(style)}`,
    ...(surface && { setSurface: surface }),
    ...(accent && { accentText: readableInk(accent), on: theme.on === theme.accent ? accent : theme.on }),
    ...(line && !style.icon && theme.icon === theme.line && { icon: line }),
    ...(radius !== undefined && { pill: false }),
    ...(font && fontFields(font)),
  };
  if (!size && !text && !weight && !italic) return own;
  const words = wordsOf(node, { ...own, textScale: 1 }, props);
  const main = mainSize(words, node.type, props);
  return {
    ...own,
    textScale: size && main ? size / main : own.textScale,
    pSize: leadSize(words),
    pColor: text,
    pWeight: weight,
    pItalic: italic,
  };
}

type Words = Extract<Note, { k: 'text' }>;

/** The notes that consist of words, and not only of signs, also where no word of them fits. */
export const wordNotes = (notes: readonly Note[]): Words[] =>
  notes.filter((note) => note.k === 'text' && /[\p{L}\p{N}]/u.test(note.words)) as Words[];

function wordsOf(node: Drawable, theme: WireframeTheme, props: StoredProps): Words[] {
  const pen = new WidgetPen(...drawableSize(node), theme);
  try {
    drawOf(node.type, theme)?.(pen, props, theme);
  } catch {
    // The error is reported when the widget itself is drawn.
  }
  return wordNotes(pen.notes);
}

/** The size of the largest words. */
const leadSize = (words: readonly Words[]) => Math.max(0, ...words.map(({ size }) => size));

/** The size of the words that somebody means who asks for the size of the widget. */
function mainSize(words: readonly Words[], type: string, props: StoredProps): number {
  const main = storedPropText(props[textProp(type) ?? '']).trim();
  return (words.find((note) => note.words.trim() === main) ?? words[0])?.size ?? 0;
}
