import { type Drawable, drawWidget } from './drawn.ts';
import { look, type WireframeLook } from './looks/themes.ts';
import { type Anchor, movedNote, type Note, type NoteBox, type PartPath } from './pen/notes.ts';
import { shownIn } from './pen/svg.ts';
import { isWordsProp, propKind } from './props.ts';
import { defaults, type Registered, WIDGETS } from './registry.ts';
import { listOf, rowCells, rowsOf, storedPropText } from './values.ts';

/** Words that a widget shows and that can be edited in place, in the widget's own pixels. */
export interface TextPart extends NoteBox {
  readonly path: PartPath;
  /** The size of the text as it is drawn. */
  readonly size: number;
  readonly weight: number;
  readonly italic: boolean;
  readonly underline: boolean;
  readonly anchor: Anchor;
  readonly upper: boolean;
  readonly color: string;
  readonly spacing: number;
  readonly font: string;
  /** A paragraph, with its line pitch. */
  readonly multi?: true;
  readonly lineH?: number;
  /** The text carries marks for bold, italic and underlined words. */
  readonly rich?: boolean;
}

/** The least width of a box in which one types, as far as there is room. */
const leastW = 60;

/**
 * The texts of a widget, in the order in which they are drawn. Words that several props hold go to these in their order, unless the widget
 * names one.
 */
export function parts(node: Drawable, theme: WireframeLook): TextPart[] {
  const widget = WIDGETS.get(node.type);
  if (!widget) return [];
  const {
    begun,
    props,
    theme: { font },
  } = drawWidget(node, look(theme));
  const words = begun.filter((note) => note.k === 'text');
  const index = partIndex(widget, props);
  const taken = new Set(words.flatMap(({ path }) => (path ? keyOf(path) : [])));
  return words.flatMap((note) => {
    const path = note.path ?? index.get(note.words.trim())?.find((other) => !taken.has(keyOf(other)));
    // What a hidden prop holds is shown, and not edited here.
    if (!path || widget.props[path.k]?.hidden) return [];
    taken.add(keyOf(path));
    const { size, weight, italic, underline, anchor, upper, color, spacing } = note;
    return { path, ...boxOf(note), size, weight, italic, underline, anchor, upper, color, spacing, font: note.font ?? font, ...more(note) };
  });
}

/** The box in which a widget shows its picture, on the screen. */
export function picBox(node: Drawable & { x: number; y: number }, theme: WireframeLook): NoteBox | undefined {
  const picture = drawWidget(node, look(theme)).notes.find((note) => note.k === 'image');
  return picture && shownIn(movedNote(picture, node.x, node.y));
}

type Words = Extract<Note, { k: 'text' }>;

const keyOf = ({ k, i, j }: PartPath) => `${k}/${i}/${j}`;
const more = (note: Words) => (note.multi ? { multi: true as const, lineH: note.lineH, rich: note.rich } : {});

function boxOf(note: Words): NoteBox {
  if (note.multi) return { x: note.x, y: note.y, w: note.w, h: note.h };
  const { x, y, anchor, size, maxW = 0 } = note;
  const w = Math.max(note.w, Math.min(maxW, leastW));
  return { x: anchor === 'middle' ? x - w / 2 : anchor === 'end' ? x - w : x, y: y - 0.7 * size, w, h: 1.4 * size };
}

/** The props in which each text of a widget is stored. */
export function partIndex(widget: Registered, props: Readonly<Record<string, unknown>>): Map<string, PartPath[]> {
  const index = new Map<string, PartPath[]>();
  const add = (words: string, path: PartPath) => {
    const text = words.trim();
    if (text) index.set(text, [...(index.get(text) ?? []), path]);
  };
  for (const [k, each] of Object.entries(widget.props)) {
    if (!isWordsProp(k, each)) continue;
    const kind = propKind(each);
    if (kind === 'string') add(storedPropText(props[k]), { k });
    else if (kind === 'string[][]')
      for (const [i, row] of rowsOf(props[k]).entries()) for (const [j, cell] of row.entries()) add(cell, { k, i, j });
    else {
      for (const [i, item] of listOf(props[k]).entries()) {
        add(item, { k, i });
        const cells = rowCells(item);
        if (cells.length > 1) for (const [j, cell] of cells.entries()) add(cell, { k, i, j });
      }
    }
  }
  return index;
}

/** The text at a place in a widget's props. */
export function partValue(props: Readonly<Record<string, unknown>>, { k, i, j }: PartPath): string {
  const value = props[k];
  if (i === undefined) return storedPropText(value);
  if (Array.isArray(value) && Array.isArray(value[0])) return rowsOf(value)[i]?.[j ?? 0] ?? '';
  const item = listOf(value)[i] ?? '';
  return j === undefined ? item : (rowCells(item)[j] ?? '');
}

/** Writes it there; rows, items and cells that are missing before it are empty ones. */
export function setPart(node: { type: string; props?: Record<string, unknown> }, { k, i, j }: PartPath, text: string): void {
  const each = WIDGETS.get(node.type)?.props[k];
  if (!each) return;
  node.props ??= {};
  const props = node.props;
  const kind = propKind(each);
  const value = props[k] ?? defaults(node.type)[k];
  if (i === undefined || kind === 'string') {
    props[k] = text;
  } else if (kind === 'string[][]') {
    const rows = padded(rowsOf(value), i, []);
    rows[i] = Object.assign(padded(rows[i] as string[], j ?? 0, ''), { [j ?? 0]: text });
    props[k] = rows;
  } else {
    const items = padded(listOf(value), i, '');
    items[i] = j === undefined ? text : withCell(items[i] as string, j, text);
    props[k] = items;
  }
}

function padded<Item>(list: readonly Item[], index: number, empty: Item): Item[] {
  return [...list, ...Array.from({ length: Math.max(0, index + 1 - list.length) }, () => empty)];
}

/** An item keeps the sign between its cells. */
function withCell(item: string, j: number, text: string): string {
  const cells = padded(item.trim() ? rowCells(item) : [''], j, '');
  cells[j] = text;
  return cells.join(!item.includes('|') && /[·•]/.test(item) ? ' · ' : '|');
}
