import type { WireframeTheme } from '../looks/themes.ts';
import { choiceProp, drawnValues } from '../props.ts';
import { shortNumber, valueTicks } from '../values.ts';
import type { WidgetKind } from '../widget.ts';
import { movedNote, type NoteBox, type OutlinePaint } from './notes.ts';
import { penBox, type TypeOptions, WidgetPen } from './pen.ts';

export type BorderName = 'none' | 'thin' | 'thick' | 'dashed';
export const borders = ['none', 'thin', 'thick', 'dashed'] as const satisfies BorderName[];
export type FillName = 'none' | 'light' | 'medium' | 'accent';
export const fills = ['none', 'light', 'medium', 'accent'] as const satisfies FillName[];

/** An outline as a widget's `border` names it. */
export function borderOf(border: BorderName, { line, lineW }: WireframeTheme): Pick<OutlinePaint, 'stroke' | 'sw' | 'dash'> {
  if (border === 'none') return { stroke: 'none', sw: 0 };
  const sw = border === 'thick' ? Math.max(2.5, 2 * lineW) : lineW;
  return { stroke: line, sw, dash: border === 'dashed' ? '5 4' : undefined };
}

/** Whether a look is one of lines, which it also keeps around filled parts. */
export const isLineLook = ({ lineW }: WireframeTheme): boolean => lineW > 1;
export const filledOutline = (theme: WireframeTheme): Pick<OutlinePaint, 'stroke'> => ({ stroke: isLineLook(theme) ? theme.line : 'none' });

/** A fill as a widget's `fill` names it. */
export const paintByName = (name: FillName, { fill, fill2, accent }: WireframeTheme): string =>
  ({ none: 'none', light: fill, medium: fill2, accent })[name];

export interface ButtonOptions extends Pick<TypeOptions, 'prop' | 'keepCase'> {
  variant?: 'primary' | 'secondary' | 'ghost';
  size?: number;
  icon?: string;
  iconRight?: boolean;
  /** The radius of the corners; where it or `border` is missing, those of the theme. */
  r?: number;
  border?: BorderName;
}

/** A button that fills a box, with its label and icon in the middle. */
export function button(pen: WidgetPen, x: number, y: number, w: number, h: number, label: string, options: ButtonOptions = {}): void {
  const { variant = 'primary', size = 13, icon, iconRight = false, border, prop, keepCase } = options;
  const { theme } = pen;
  const ink = { primary: theme.accentText, secondary: theme.text, ghost: theme.text }[variant];
  const { r = theme.pill ? h / 2 : theme.radius } = options;
  const isOutlined = variant === 'secondary' || (variant === 'primary' && isLineLook(theme));
  const outline = borderOf(border ?? (isOutlined ? 'thin' : 'none'), theme);
  pen.rect(x, y, w, h, { r, fill: variant === 'primary' ? theme.accent : 'none', ...outline });
  const iconW = icon ? Math.min(18, h - 8) : 0;
  const slot = iconW && label ? iconW + 8 : iconW;
  const maxW = Math.max(0, w - 16 - slot);
  const width = Math.min(maxW, pen.textWidth(label, size, { weight: 600, keepCase }));
  const start = x + (w - slot - width) / 2;
  if (icon) pen.icon(icon, iconRight ? start + width + slot - iconW : start, y + (h - iconW) / 2, iconW, { color: ink });
  const middle = start + (iconRight ? 0 : slot) + width / 2;
  pen.text(middle, y + h / 2, label, { anchor: 'middle', size, weight: 600, color: ink, maxW, prop, keepCase });
}

/** A translucent panel that floats; without a radius it is a capsule. */
export function glass(
  pen: WidgetPen,
  x: number,
  y: number,
  w: number,
  h: number,
  { r = Math.min(w, h) / 2, tint }: { r?: number; tint?: string } = {},
): void {
  const { surface, dark } = pen.theme;
  const edge = { stroke: dark ? '#ffffff' : '#000000', sw: 0.6 };
  pen.rect(x, y, w, h, { r, fill: tint ?? surface, stroke: 'none', opacity: tint ? 0.9 : 0.72, plain: true, shadow: true });
  pen.rect(x + 0.3, y + 0.3, w - 0.6, h - 0.6, { r, ...edge, opacity: 0.12, plain: true });
}

export type LabelPosition = 'auto' | 'top' | 'floating' | 'none';

/** The position of a field's label. "auto" leaves it to the theme. */
export const LABEL_PROP = choiceProp<LabelPosition>(['auto', 'top', 'floating', 'none'], {
  label: 'Label position',
  labels: ['Automatic', 'Above', 'On the outline', 'None'],
});

interface Field {
  label: string;
  labelPos: LabelPosition;
  size?: number;
  /** The position that "auto" gives. */
  usual?: LabelPosition;
}

/** Draws the label of a field, and the field where the label leaves room for it. */
export function fieldLabel(
  pen: WidgetPen,
  { label, labelPos, size = 12, usual = 'top' }: Field,
  drawField: (y: number, h: number) => void,
): void {
  const position = label ? (labelPos === 'auto' ? usual : labelPos) : 'none';
  const { w, h, theme } = pen;
  const above = { none: 0, auto: 0, top: Math.round(size * 1.7), floating: size / 2 }[position];
  const isFloating = position === 'floating';
  const words = { size, weight: isFloating ? 400 : 600, color: isFloating ? theme.muted : theme.text, prop: 'label' } as const;
  if (position === 'top') pen.text(0, above / 2 - 1, label, { ...words, maxW: w });
  drawField(above, Math.max(0, h - above));
  if (!isFloating) return;
  // The field's own outline is interrupted by its label.
  pen.rect(8, 0, Math.min(w - 20, pen.textWidth(label, size)) + 8, size, { r: 0, fill: theme.field, stroke: 'none', plain: true });
  pen.text(12, above, label, { ...words, anchor: 'left', maxW: w - 20 });
}

export interface Bubble {
  fill?: string;
  stroke?: string;
  r?: number;
  /** How far it points out of the box, and at which corner. */
  tail?: { corner: 'tl' | 'tr' | 'bl' | 'br'; length: number };
}

/** A speech bubble. */
export function bubble(pen: WidgetPen, x: number, y: number, w: number, h: number, { fill, stroke, r, tail }: Bubble = {}): void {
  pen.rect(x, y, w, h, { fill, stroke, r });
  if (!tail) return;
  const { corner, length } = tail;
  const [toRight, toBottom] = [corner.endsWith('r'), corner.startsWith('b')];
  const [edgeX, edgeY] = [toRight ? x + w : x, toBottom ? y + h : y];
  const [inX, inY] = [toRight ? -1 : 1, toBottom ? -1 : 1];
  const away = Math.min(w, h) / 4;
  const points = [
    [edgeX + inX * away, edgeY + inY * 1.5],
    [edgeX - inX * length * 0.3, edgeY - inY * length],
    [edgeX + inX * away * 2.2, edgeY + inY * 1.5],
  ] as const;
  pen.poly(points, { fill, stroke: 'none' });
  pen.poly(points, { stroke, open: true });
}

/** Bars that stand for lines of words. */
export function bars(
  pen: WidgetPen,
  x: number,
  y: number,
  w: number,
  h: number,
  options: { bar?: number; gap?: number; fill?: string; opacity?: number } = {},
): void {
  const { bar = 8, gap = 8, fill = pen.theme.placeholder, opacity } = options;
  const count = Math.floor((h + gap) / (bar + gap));
  for (let index = 0; index < count; index++) {
    const share = index > 0 && index === count - 1 ? 0.6 : Math.min(1, 0.85 + ((37 * index) % 15) / 100);
    pen.rect(x, y + index * (bar + gap), w * share, bar, { r: bar / 2, fill, stroke: 'none', opacity, plain: true });
  }
}

/** The axis of a chart with its marks; tells where it stands and how far it reaches. */
export function valueAxis(pen: WidgetPen, most: number, left: number, top: number, h: number): { x: number; max: number; ticks: number[] } {
  const size = 10;
  const { max, ticks } = valueTicks(most);
  const labels = ticks.map(shortNumber);
  const x = left + Math.max(...labels.map((label) => pen.textWidth(label, size, { keepCase: true }))) + 6;
  pen.line(x, top, x, top + h, { stroke: pen.theme.soft, sw: 1 });
  for (const [index, label] of labels.entries()) {
    const y = top + h - (h * (ticks[index] as number)) / max;
    pen.text(x - 5, y, label, { size, color: pen.theme.muted, anchor: 'end', keepCase: true });
  }
  return { x, max, ticks };
}

interface Inside {
  /** The whole widget, unless given. */
  box?: NoteBox;
  /** The props of the outer widget that hold its words. Only needed where two of them may hold the same. */
  names?: Readonly<Record<string, string>>;
}

/** Draws another widget, in its own way in every theme, with these props and its defaults for the others. */
export function drawAs<V>(pen: WidgetPen, widget: WidgetKind<V>, props: Partial<V>, { box = penBox(pen), names = {} }: Inside = {}): void {
  const inner = new WidgetPen(box.w, box.h, pen.theme);
  widget.draw(inner, drawnValues(widget.props, props) as V, pen.theme);
  for (const note of inner.notes) {
    const placed = movedNote(note, box.x, box.y);
    if (placed.k !== 'text') pen.notes.push(placed);
    else {
      const { k = '', ...place } = placed.path ?? {};
      pen.notes.push({ ...placed, path: names[k] ? { ...place, k: names[k] } : undefined });
    }
  }
}

/** A field whose icon says what opens there. */
export function signedField(
  pen: WidgetPen,
  { value, ...field }: { label: string; value: string; labelPos: LabelPosition },
  sign: string,
  { field: fill, muted }: WireframeTheme,
): void {
  fieldLabel(pen, field, (y, h) => {
    const high = Math.max(28, h);
    const middle = y + high / 2;
    pen.rect(0, y, pen.w, high, { fill });
    pen.text(12, middle, value, { size: 13, maxW: pen.w - 48, keepCase: true });
    pen.icon(sign, pen.w - 30, middle - 9, 18, { color: muted });
  });
}
