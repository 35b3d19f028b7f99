import { placesAfter } from '#common/utils/differences.ts';
import type { Point } from '#common/utils/geometry.ts';
import type { WireframeNode } from '#contract/powerups/wireframe.ts';
import type { Words } from '#stage/Scene.ts';
import { gridOf } from './document/tables.ts';
import type { WireframeLook } from './drawing/looks/themes.ts';
import { parts, partValue, type TextPart } from './drawing/parts.ts';
import type { PartPath } from './drawing/pen/notes.ts';
import { drawnProps, textProp, WIDGETS, withDefaults } from './drawing/registry.ts';
import { listOf, rowsOf } from './drawing/values.ts';
import type { WidgetGrid } from './drawing/widget.ts';
import { richFill, richHas, richRead, richToggle } from './drawing/words/rich-field.ts';
import { richMarkup, richRuns } from './drawing/words/rich-text.ts';

/** A text that can be written where it stands. */
export interface WidgetText extends TextPart {
  /** The distance from the edge of a cell to its words. */
  readonly inset?: number;
}

export const isSamePath = (one: PartPath, other: PartPath): boolean => one.k === other.k && one.i === other.i && one.j === other.j;

/** The texts of a widget. One that draws none now has its main words all the same, and a table all of its cells. */
export function widgetTexts(node: WireframeNode, look: WireframeLook): WidgetText[] {
  const drawn = parts(node, look);
  const grid = gridOf(node);
  if (grid) return cellsOf(grid, drawn);
  const k = textProp(node.type);
  if (drawn.length > 0 || k === undefined) return drawn;
  return [{ path: { k }, x: 0, y: 0, w: node.w, h: Math.min(node.h, 40), ...plain, size: 14, weight: 400 }];
}

const plain = { anchor: 'start', italic: false, underline: false, upper: false, color: 'inherit', spacing: 0, font: 'inherit' } as const;

/** An empty cell is written like the others of its column. */
function cellsOf({ rows, cols }: WidgetGrid, drawn: readonly TextPart[]): WidgetText[] {
  const keyOf = ({ k, i, j }: PartPath) => `${k}/${i}/${j}`;
  const byPath = new Map(drawn.map((part) => [keyOf(part.path), part]));
  return rows.flatMap(({ y, h, k, i }) =>
    cols.slice(1).map((right, column) => {
      const x = cols[column] as number;
      const path = i === undefined ? { k, i: column } : { k, i, j: column };
      const like =
        byPath.get(keyOf(path)) ?? drawn.find((part) => part.path.k === k && (part.path.j === column || part.path.j === undefined));
      const type = like ?? { ...plain, size: i === undefined ? 12 : 13, weight: i === undefined ? 700 : 400, x, w: 0 };
      const inset = type.anchor === 'end' ? right - type.x - type.w : type.x - (cols[like?.path.j ?? like?.path.i ?? column] ?? x);
      return { ...type, path, x, y, w: right - x, h, inset: Math.max(0, inset) };
    }),
  );
}

/**
 * The text nearest to a point, and of two that are equally near the one that is drawn first. A point on the edge of a cell is in the next
 * one.
 */
export function nearestTo(texts: readonly WidgetText[], { x, y }: Point): WidgetText {
  const away = ({ x: left, y: top, w, h }: WidgetText) =>
    Math.hypot(Math.max(left - x, 0, x - left - w), Math.max(top - y, 0, y - top - h));
  const isBefore = (text: WidgetText, best: WidgetText) =>
    away(text) < away(best) || (text.inset !== undefined && away(text) === away(best));
  return texts.reduce((best, text) => (isBefore(text, best) ? text : best));
}

/** The place of a text after others have put in, taken out or moved items, rows or columns; nothing when it has gone. */
export function pathAfter({ k, i, j }: PartPath, before: WireframeNode, after: WireframeNode): PartPath | undefined {
  if (i === undefined) return { k };
  const [old, now] = [before, after].map(({ type, props }) => drawnProps(type, props)) as [Values, Values];
  const linesOf = (props: Values) => (isTable(props[k]) ? rowsOf(props[k]) : listOf(props[k]));
  const row = placesAfter(linesOf(old), linesOf(now))[i];
  const titles = gridOf(after)?.header;
  const column = j === undefined || titles === undefined ? j : placesAfter(listOf(old[titles]), listOf(now[titles]))[j];
  if (row === undefined || (j !== undefined && column === undefined)) return undefined;
  return { k, i: row, ...(column !== undefined && { j: column }) };
}

type Values = Readonly<Record<string, unknown>>;
const isTable = (value: unknown) => Array.isArray(value) && Array.isArray(value[0]);

/** The words of a text as the stage writes them. `others` are all texts of the widget. */
export function wordsToWrite(node: WireframeNode, text: WidgetText, others: readonly WidgetText[]): Words {
  const each = text.path.i === undefined ? WIDGETS.get(node.type)?.props[text.path.k] : undefined;
  const isCode = each?.pre === true;
  const isRich = text.rich || each?.para === true;
  const value = partValue(withDefaults(node), text.path);
  return {
    // The same styles may be marked in several ways.
    text: isRich ? richMarkup(richRuns(value)) : value,
    style: isCode ? codeStyle(text, each.font ?? 'monospace') : each?.para ? linesStyle(paragraph(node, text, others)) : styleOf(text),
    isLine: !(text.multi || each?.para || isCode),
    ...(isCode && { isCode }),
    ...(text.inset !== undefined && { isCell: true }),
    fields: { path: text.path },
    ...(isRich && { form: { fill: richFill, read: richRead, toggle: richToggle, has: richHas } }),
  };
}

/** Has the room that the widget leaves below its words, unless another text stands there. */
function paragraph(node: WireframeNode, text: WidgetText, others: readonly WidgetText[]): WidgetText {
  const { path, y, h, multi } = text;
  const isFree = !others.some((other) => !isSamePath(other.path, path) && other.y >= y + h - 1);
  return { ...text, ...(!multi && { x: 0, w: node.w }), h: isFree ? Math.max(h, node.h - 2 * y) : h };
}

const aligned = { start: 'left', middle: 'center', end: 'right' } as const;

function styleOf(text: WidgetText): string {
  const { x, y, w, h, anchor, inset, multi } = text;
  if (multi) return linesStyle(text);
  if (inset !== undefined)
    return `${typeOf(text)}; left: ${x}px; top: ${y}px; width: ${w}px; height: ${h}px; padding: 0 ${inset}px; box-sizing: border-box; white-space: pre; overflow: hidden`;
  // One line grows with its words, to the side to which these hang.
  const shift = { start: 0, middle: -50, end: -100 }[anchor];
  const left = { start: x, middle: x + w / 2, end: x + w }[anchor];
  return `${typeOf(text)}; left: ${left}px; top: ${y}px; translate: ${shift}%; min-width: ${w}px; width: max-content; min-height: ${h}px; white-space: pre`;
}

/** What is too long for the box scrolls, as the drawing cuts it. */
const linesStyle = (text: WidgetText) =>
  `${typeOf(text)}; left: ${text.x}px; top: ${text.y}px; width: ${text.w}px; height: ${text.h}px; overflow: hidden auto; scrollbar-width: none`;

/** Code grows both ways. */
const codeStyle = (text: WidgetText, font: string) =>
  `${typeOf({ ...text, font })}; left: ${text.x}px; top: ${text.y}px; min-width: ${text.w}px; width: max-content; min-height: ${text.h}px; white-space: pre`;

function typeOf({ h, size, weight, italic, underline, anchor, upper, color, spacing, font, lineH = h }: WidgetText): string {
  return [
    `position: relative; font: ${italic ? 'italic' : 'normal'} ${weight} ${size}px / ${lineH}px ${font}; letter-spacing: ${spacing}px`,
    `text-align: ${aligned[anchor]}; color: ${color.startsWith('#') ? color : 'inherit'}`,
    `text-transform: ${upper ? 'uppercase' : 'none'}; text-decoration: ${underline ? 'underline' : 'none'}`,
  ].join('; ');
}
