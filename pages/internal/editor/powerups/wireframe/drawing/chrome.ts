import { clamp } from '#contract/clamp.ts';
import { deviceOr, inset } from './devices.ts';
import type { WireframeTheme } from './looks/themes.ts';
import { r1 } from './pen/definitions.ts';
import type { Note, NoteBox } from './pen/notes.ts';
import { WidgetPen } from './pen/pen.ts';

export interface Chrome {
  /** The box of the screen in the frame. */
  readonly screen: NoteBox;
  /** Drawn below the screen's content: the page, and what the device's bars show. */
  readonly under: readonly Note[];
  /** Drawn over it. The first box without a fill is the device's outline. */
  readonly over: readonly Note[];
  /** The outline of the screen, which cuts its content. */
  readonly clip: ClipShape;
}

export interface ClipShape extends NoteBox {
  readonly r: number;
  readonly d: string;
}

/** A device around a screen, for a frame of this size. */
export function chrome(key: unknown, w: number, h: number, theme: WireframeTheme): Chrome {
  const device = deviceOr(key);
  const { l, t, r, b } = inset(device);
  const screen = { x: l, y: t, w: Math.max(1, w - l - r), h: Math.max(1, h - t - b) };
  const [under, over] = [new WidgetPen(w, h, theme), new WidgetPen(w, h, theme)];
  const corner = Math.min(device.r, w / 2, h / 2);
  under.rect(0, 0, w, h, { fill: theme.paper, stroke: 'none', r: corner, plain: true });
  if (device.kind === 'browser') drawBrowserBar(under, device.bar);
  if (device.kind === 'phone') drawPhoneBars(under, device.bar, b);
  const edge = theme.lineW / 2;
  over.rect(edge, edge, w - 2 * edge, h - 2 * edge, { r: Math.max(0, corner - edge), stroke: device.plain ? theme.soft : theme.line });
  const [top, bottom] = [cut(corner, t), cut(corner, b)];
  return {
    screen,
    under: under.notes.map((note, index) => (index === 0 && note.k === 'rect' ? { ...note, paper: true } : note)),
    over: over.notes,
    clip: shapeOf(screen, [top, top, bottom, bottom]),
  };
}

function drawPhoneBars({ w, h, theme, text, icon, rect }: WidgetPen, bar: number, foot: number): void {
  if (bar) {
    const middle = bar / 2 + 1;
    text(24, middle, '9:41', { size: 14, weight: 600, keepCase: true });
    for (const [index, name] of ['signal', 'wifi', 'battery'].entries())
      icon(name, w - 78 + index * 20, middle - 8, 16, { color: theme.text });
  }
  const wide = Math.min(134, w / 3);
  rect((w - wide) / 2, h - foot / 2 - 2, wide, 4, { r: 2, fill: theme.mark, stroke: 'none', plain: true });
}

function drawBrowserBar({ w, theme, circle, rect, icon, line }: WidgetPen, bar: number): void {
  const middle = bar / 2;
  for (const x of [20, 38, 56]) circle(x, middle, 5, { fill: theme.fill2, stroke: theme.soft, sw: 1 });
  for (const [index, name] of ['chevron-left', 'chevron-right', 'refresh'].entries()) {
    icon(name, 80 + index * 26, middle - 8, 16, { color: theme.muted });
  }
  rect(168, middle - 13, w - 168 - 20, 26, { r: 13, fill: theme.fill, stroke: 'none' });
  icon('lock', 180, middle - 7, 14, { color: theme.muted });
  line(0, bar, w, bar, { stroke: theme.soft, sw: 1 });
}

type Four<Value> = readonly [topLeft: Value, topRight: Value, bottomRight: Value, bottomLeft: Value];

/** A box with four corners of their own. @public */
export const clipShape = (x: number, y: number, w: number, h: number, radii: Four<number>): ClipShape =>
  shapeOf({ x, y, w, h }, radii.map((r) => round(clamp(r, 0, Math.min(w, h) / 2))) as unknown as Four<Corner>);

/** An arc, as far as it reaches along the two sides that it joins. */
interface Corner {
  readonly r: number;
  readonly across: number;
  readonly down: number;
}

const round = (r: number): Corner => ({ r, across: r, down: r });

/** What is left of a round corner so far away from its edge. */
function cut(r: number, away: number): Corner {
  const down = Math.max(0, r - away);
  return { r, across: r - Math.sqrt(r ** 2 - down ** 2), down };
}

function shapeOf({ x, y, w, h }: NoteBox, corners: Four<Corner>): ClipShape {
  const [topLeft, topRight, bottomRight, bottomLeft] = corners;
  const turn = ({ r, down }: Corner, toX: number, toY: number) => (down ? `A${r1(r)} ${r1(r)} 0 0 1 ${r1(toX)} ${r1(toY)}` : '');
  const [right, bottom] = [x + w, y + h];
  const d = [
    `M${r1(x + topLeft.across)} ${r1(y)}L${r1(right - topRight.across)} ${r1(y)}${turn(topRight, right, y + topRight.down)}`,
    `L${r1(right)} ${r1(bottom - bottomRight.down)}${turn(bottomRight, right - bottomRight.across, bottom)}`,
    `L${r1(x + bottomLeft.across)} ${r1(bottom)}${turn(bottomLeft, x, bottom - bottomLeft.down)}`,
    `L${r1(x)} ${r1(y + topLeft.down)}${turn(topLeft, x + topLeft.across, y)}Z`,
  ];
  return { x, y, w, h, r: Math.max(...corners.map(({ down }) => down)), d: d.join('') };
}
