import { type ElementOf, hex6 } from '#contract/powerups/design.ts';
import { joinMarkup, type Markup, none, path, tag } from '../markup.ts';
import { type LabelLook, labelSvg, shortenedLabel } from '../text/label.ts';
import { measure } from '../text/measure.ts';

/** A chart to be drawn. One with a `whole` is a copy that a video moves: its pieces are shares of that, and leave the rest open. */
export type ChartElement = ElementOf<'chart'> & { readonly whole?: number };
export type Datum = ChartElement['data'][number];

const palette = ['#1c7ce2', '#f97316', '#10b981', '#8b5cf6', '#ef4444', '#eab308'];

/** The colour of a thing by its place. */
export const colorAt = (chart: ChartElement, index: number): string =>
  chartSeriesColors(chart)[index % chartSeriesColors(chart).length] as string;

/** Whether a chart has a colour for each series, and not for each label. */
const isBySeries = ({ kind }: ChartElement) => /^(bar|column|area|grouped|stacked|radar)$/.test(kind);

const channelsOf = (color: string) => [1, 3, 5].map((at) => Number.parseInt(hex6(color).slice(at, at + 2) || '0', 16));

/** Two blues that one takes for the same. */
function isNear(one: string, other: string): boolean {
  const others = channelsOf(other);
  return Math.hypot(...channelsOf(one).map((channel, index) => channel - (others[index] ?? 0))) < 60;
}

/** The colours of the series. One that was given none takes a colour that no other has. */
export function chartSeriesColors(chart: ChartElement): readonly string[] {
  const { colors = palette } = chart;
  const missing = isBySeries(chart) ? seriesCount(chart) - colors.length : 0;
  if (missing <= 0) return colors;
  const free = palette.filter((color) => !colors.some((each) => isNear(each, color)));
  const others = free.length > 0 ? free : palette;
  return [...colors, ...Array.from({ length: missing }, (_, index) => others[index % others.length] as string)];
}

/** The colour of the unfilled part. */
export const trackColor = ({ track = '#e5e7eb' }: ChartElement): string => track;

export const datumValues = ({ value }: Datum): number[] => (Array.isArray(value) ? value : [value]);
export const firstOf = (datum: Datum): number => datumValues(datum)[0] ?? 0;

/** How many values each label has at most. */
export const seriesCount = ({ data }: ChartElement): number => Math.max(1, ...data.map((datum) => datumValues(datum).length));
export const seriesName = ({ series }: ChartElement, index: number): string => series?.[index] || `Series ${index + 1}`;

const numbers = new Intl.NumberFormat('en-US', { maximumFractionDigits: 2 });
export const valueText = ({ unit = '' }: ChartElement, value: number): string => numbers.format(value) + unit;

/** One text of a chart. */
export const chartText = (chart: ChartElement, x: number, y: number, text: string, look: Partial<LabelLook> = {}): Markup =>
  text ? labelSvg(text, x, y, { font: chart.font, size: chart.size, color: chart.color, ...look }) : none;

/** One text of a chart, as far as there is room for it. */
export const roomyText = (chart: ChartElement, x: number, y: number, text: string, room: number, look: Partial<LabelLook> = {}): Markup =>
  chartText(chart, x, y, shortenedLabel(text, room, { font: chart.font, size: chart.size, ...look }), look);

/** How large these texts are, against their own size, where each has so much room. */
export const fitOf = (texts: readonly string[], room: number, face: { font: string; size: number; weight?: number }): number =>
  Math.min(1, room / Math.max(...texts.map((text) => measure(text, face))));

/** The size of values that have so much room each; none where it would be too small to read, as a part of a number is another one. */
export function valueSize(chart: ChartElement, values: readonly number[], room: number, size = chart.size): number | undefined {
  const texts = values.map((value) => valueText(chart, value));
  const fit = chart.values === false ? 0 : fitOf(texts, room, { font: chart.font, size, weight: 700 });
  return fit < 0.6 ? undefined : size * fit;
}

/** Draws a column from its base `y0` up to `y1`, or down for a value below zero; nothing for one without a height. */
export function colPath(x: number, w: number, y0: number, y1: number, fill: string, mostRounded = 0): Markup {
  const height = Math.abs(y0 - y1);
  if (height < 0.005) return none;
  const r = Math.min(0.18 * w, mostRounded, height / 2);
  const top = y1 + (y0 > y1 ? r : -r);
  const corners = ['V', top, 'Q', x, y1, x + r, y1, 'H', x + w - r, 'Q', x + w, y1, x + w, top];
  return tag('path', { d: path('M', x, y0, ...(r ? corners : ['V', y1, 'H', x + w]), 'V', y0, 'Z'), fill });
}

/** The series by their colours, in one row around `y`. */
export function legendSvg(chart: ChartElement, color: (index: number) => string, fs: number, y: number): Markup {
  const names = Array.from({ length: seriesCount(chart) }, (_, index) => seriesName(chart, index));
  const widths = names.map((name) => fs * 1.1 + measure(name, { font: chart.font, size: fs }));
  const whole = widths.reduce((sum, width) => sum + width + fs * 1.2, -fs * 1.2);
  let x = chart.x + Math.max(0, (chart.w - whole) / 2);
  return joinMarkup(
    names.flatMap((name, index) => {
      const [left, side] = [x, fs * 0.7];
      x += (widths[index] ?? 0) + fs * 1.2;
      return [
        tag('rect', { x: left, y: y - side / 2, width: side, height: side, rx: side / 5, fill: color(index) }),
        chartText(chart, left + side + fs * 0.4, y, name, { anchor: 'start', mid: true }),
      ];
    }),
  );
}

/** The lowest and the highest value that a chart must show; zero is always among them. */
export function rangeOf({ max }: ChartElement, values: readonly number[]): [least: number, most: number] {
  const least = Math.min(0, ...values);
  return [least, Math.max(least + 1e-9, max ?? 0, ...values)];
}
