import { html, nothing, svg, type TemplateResult } from 'lit';
import { areOverlapping, type Box } from '#common/utils/geometry.ts';

/** A path of a chart, in the units of its box. Each can be drawn clean or by hand. */
export interface ChartShape {
  readonly part: 'grid' | 'axis' | 'data' | 'legend';
  readonly d: string;
  readonly fill?: string;
  /** The opacity of the fill. */
  readonly opacity?: number;
  readonly stroke?: string;
  readonly width?: number;
}

/** A line of text in a chart; `y` is the middle of its height. */
export interface ChartLabel {
  readonly text: string;
  readonly x: number;
  readonly y: number;
  readonly anchor?: 'start' | 'middle' | 'end';
  readonly color?: string;
  readonly isTitle?: boolean;
}

export type ChartMark = ChartShape | ChartLabel;

export interface Series {
  readonly legend: string;
  readonly color: string;
  /** One for each category; nothing where there is no number. */
  readonly values: readonly (number | undefined)[];
}

/** The data of a chart, and the room that is left for it. */
export interface Plotted {
  readonly box: Readonly<Box>;
  readonly categories: readonly string[];
  readonly series: readonly Series[];
  readonly fontSize: number;
  readonly gridColor: string;
  readonly showGrid: boolean;
  readonly showLabels: boolean;
}

export type Plot = (plotted: Plotted) => ChartMark[];

export const drawShape = ({ part, d, fill, opacity, stroke, width }: ChartShape): TemplateResult =>
  svg`<path data-part=${part} d=${d} fill=${fill ?? 'none'} fill-opacity=${opacity ?? nothing} stroke=${stroke ?? nothing} stroke-width=${width ?? nothing} />`;

/** Texts lie above all shapes. They take the font of what is around them. */
export function drawMarks(marks: readonly ChartMark[], draw: (shape: ChartShape, index: number) => unknown): TemplateResult {
  const write = ({ text, x, y, anchor = 'middle', color, isTitle }: ChartLabel) =>
    svg`<text class=${isTitle ? 'is-title' : nothing} x=${round(x)} y=${round(y)} text-anchor=${anchor} fill=${color ?? 'currentColor'}>${text}</text>`;
  return html`<svg class="kind-chart">${marks.filter((mark) => 'd' in mark).map(draw)}${marks.filter((mark) => 'text' in mark).map(write)}</svg>`;
}

const round = (length: number) => Math.round(length * 100) / 100;

export const segment = (x1: number, y1: number, x2: number, y2: number): string => `M${round(x1)},${round(y1)}L${round(x2)},${round(y2)}`;

export const chartRectangle = (x1: number, y1: number, x2: number, y2: number): string =>
  `M${round(x1)},${round(y1)}H${round(x2)}V${round(y2)}H${round(x1)}Z`;

export function chartDisc(x: number, y: number, radius: number): string {
  const half = (across: number) => `a${round(radius)},${round(radius)} 0 1 0 ${round(across * radius)},0`;
  return `M${round(x - radius)},${round(y)}${half(2)}${half(-2)}Z`;
}

/** The angles go clockwise from the right. */
export function wedge(x: number, y: number, radius: number, start: number, end: number): string {
  if (end - start > 2 * Math.PI - 1e-4) return chartDisc(x, y, radius);
  const at = (angle: number) => `${round(x + radius * Math.cos(angle))},${round(y + radius * Math.sin(angle))}`;
  return `M${round(x)},${round(y)}L${at(start)}A${round(radius)},${round(radius)} 0 ${Number(end - start > Math.PI)} 1 ${at(end)}Z`;
}

/** A guess that holds for common fonts, so that a chart is laid out alike whether or not its font has loaded. */
export const guessedTextWidth = (text: string, fontSize: number): number => text.length * fontSize * 0.54;

export const widestTextWidth = (texts: readonly string[], fontSize: number): number =>
  texts.reduce((width, text) => Math.max(width, guessedTextWidth(text, fontSize)), 0);

/** The marks of a chart without the labels that would overlap an earlier one. */
export function uncluttered(marks: readonly ChartMark[], fontSize: number): ChartMark[] {
  const taken: Box[] = [];
  return marks.filter((mark) => {
    if ('d' in mark) return true;
    const width = guessedTextWidth(mark.text, fontSize) * 0.9;
    const box = {
      x: mark.x - width * { start: 0, middle: 0.5, end: 1 }[mark.anchor ?? 'middle'],
      y: mark.y,
      width,
      height: fontSize * 0.9,
    };
    return !taken.some((other) => areOverlapping(box, other)) && taken.push(box);
  });
}

export function fittingText(text: string, room: number, fontSize: number): string {
  const most = Math.floor(room / guessedTextWidth('n', fontSize) + 0.01);
  return text.length <= most ? text : `${text.slice(0, Math.max(1, most - 1))}…`;
}

const notations = {
  standard: new Intl.NumberFormat('en', { maximumSignificantDigits: 6 }),
  compact: new Intl.NumberFormat('en', { notation: 'compact', maximumSignificantDigits: 4 }),
  scientific: new Intl.NumberFormat('en', { notation: 'scientific', maximumSignificantDigits: 3 }),
};

/** Numbers that stand below each other are written alike: "5K" beside "10K" is the `largest` of them. */
export function numberText(value: number, largest = value): string {
  const size = Math.abs(value && largest);
  if (size >= 1e15 || (size > 0 && size < 1e-4)) return notations.scientific.format(value);
  return notations[size >= 1e4 ? 'compact' : 'standard'].format(value || 0);
}
