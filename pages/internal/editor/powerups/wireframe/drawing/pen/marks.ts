import { ICONS } from '../icons.ts';
import type { ShapePaint } from './notes.ts';
import type { TypeOptions, WidgetPen } from './pen.ts';
import { glass } from './pieces.ts';

type Paint = Partial<ShapePaint>;

/** A star of a rating. It is the same in every look. */
export function star({ path, theme }: WidgetPen, x: number, y: number, scale: number, isFilled: boolean, sw: number): void {
  path(ICONS.star as string, { x, y, scale, fill: isFilled ? theme.accent : 'none', stroke: theme.icon, sw });
}

/** A picture of somebody, by their initials; these may stand `away` from its middle, to the left. */
export function drawInitials(
  pen: WidgetPen,
  cx: number,
  cy: number,
  r: number,
  words: string,
  { size, color, maxW, away = 0, ...circle }: Paint & Pick<TypeOptions, 'size' | 'color'> & { maxW?: number; away?: number },
): void {
  pen.circle(cx, cy, r, circle);
  pen.text(cx - away, cy, words, { size, weight: 700, color, anchor: 'middle', maxW, keepCase: true });
}

interface Switch {
  x: number;
  w: number;
  h: number;
  isOn: boolean;
  track: Paint;
  /** The radius of its knob. */
  r: number;
  knob: Paint;
}

/** A switch in the middle of the height; answers where its knob is. */
export function drawSwitch({ h: high, rect, circle }: WidgetPen, { x, w, h, isOn, track, r, knob }: Switch): number {
  rect(x, (high - h) / 2, w, h, { r: h / 2, ...track });
  const cx = isOn ? x + w - h / 2 : x + h / 2;
  circle(cx, high / 2, r, knob);
  return cx;
}

/** A switch at the right end with a knob of glass; answers where it begins. */
export function glassSwitch(pen: WidgetPen, high: number, isOn: boolean, tint: string, off: Paint = { stroke: 'none' }): number {
  const { w, h, theme } = pen;
  const wide = Math.round(2.25 * high);
  const knob = Math.round(1.35 * high);
  const x = w - wide;
  const look = isOn ? { fill: theme.on, stroke: 'none' } : { fill: theme.fill2, ...off };
  pen.rect(x, (h - high) / 2, wide, high, { r: high / 2, ...look });
  glass(pen, isOn ? w - 2 - knob : x + 2, (h - high) / 2 + 2, knob, high - 4, { tint });
  return x;
}

/** The grip at the top of a sheet. */
export function drawGrip({ w, rect, theme }: WidgetPen, y: number, wide: number, high: number): void {
  rect((w - wide) / 2, y, wide, high, { r: high / 2, fill: theme.mark, stroke: 'none', plain: true });
}

interface Tabs {
  items: readonly string[];
  icons: readonly string[];
  active: number;
  /** The left edge of the tabs; `w` is the width of all. */
  x?: number;
  w?: number;
}

/** Calls for each cell of a bar whose items share its width. */
export function drawTabCells(pen: WidgetPen, { items, icons, active, x = 0, w = pen.w }: Tabs, draw: (cell: TabCell) => void): void {
  const wide = w / Math.max(1, items.length);
  for (const [i, item] of items.entries()) {
    const left = x + i * wide;
    const place = { x: left, w: wide, middle: left + wide / 2 };
    draw({ ...place, icon: icons[i] ?? 'grid', item, isActive: i === Math.round(active), prop: { k: 'items', i } });
  }
}

export interface TabCell {
  readonly x: number;
  readonly w: number;
  readonly middle: number;
  readonly icon: string;
  readonly item: string;
  readonly isActive: boolean;
  readonly prop: { readonly k: string; readonly i: number };
}
