import { type ScaleLinear, scaleLinear } from 'd3-scale';
import type { Box } from '#common/utils/geometry.ts';
import { clamp } from '#contract/clamp.ts';
import { type ChartMark, fittingText, numberText, type Plotted, segment, widestTextWidth } from './marks.ts';

/** A place on an axis, as a share of its length from the left or from below. */
export interface Tick {
  readonly at: number;
  readonly text: string;
}

export interface PlotAxis {
  readonly ticks: readonly Tick[];
  /** The position of a value, or of the middle of a category, on the axis. */
  readonly share: (value: number) => number;
  readonly isOfValues: boolean;
}

/** A scale from 0 to 1 over round numbers that includes 0 and all values. */
export function valueScale(values: readonly (number | undefined)[], count: number, headroom = 1): ScaleLinear<number, number> {
  const least = values.reduce((least: number, value = 0) => Math.min(least, value), 0);
  const most = values.reduce((most: number, value = 0) => Math.max(most, value), 0);
  return scaleLinear()
    .domain([least * headroom, most === least ? 1 : most * headroom])
    .nice(count);
}

/** `room` is its length in letters. With `headroom` it goes further than the values, for what stands beyond them. */
export function plotValueAxis(values: readonly (number | undefined)[], room: number, headroom = 1): PlotAxis {
  const count = clamp(Math.floor(room / 3.5), 2, 6);
  const share = valueScale(values, count, headroom);
  const places = share.ticks(count);
  const largest = Math.max(...places.map(Math.abs));
  return { share, isOfValues: true, ticks: places.map((value) => ({ at: share(value), text: numberText(value, largest) })) };
}

/** Downwards, the first one is on top. */
export function categoryAxis(categories: readonly string[], isDownwards: boolean): PlotAxis {
  const share = (index: number) => Math.abs(Number(isDownwards) - (index + 0.5) / categories.length);
  return { share, isOfValues: false, ticks: categories.map((text, index) => ({ at: share(index), text })) };
}

export interface Axes {
  readonly marks: ChartMark[];
  /** What the axes enclose. */
  readonly area: Readonly<Box>;
  readonly x: (value: number) => number;
  readonly y: (value: number) => number;
}

/** The grid and the labels of two axes. Labels that would touch are thinned out. */
export function drawAxes({ box, fontSize, gridColor, showGrid }: Plotted, across: PlotAxis, up: PlotAxis): Axes {
  const widthOf = ({ ticks }: PlotAxis) =>
    widestTextWidth(
      ticks.map(({ text }) => text),
      fontSize,
    );
  const left = Math.min(widthOf(up), box.width / 3) + fontSize * 0.6;
  const width = Math.max(1, box.width - left - (across.isOfValues ? widthOf(across) / 2 : 0));
  const area = { x: box.x + left, y: box.y + fontSize / 2, width, height: Math.max(1, box.height - 2.2 * fontSize) };
  const [right, bottom] = [area.x + area.width, area.y + area.height];
  const toX = (share: number) => area.x + share * area.width;
  const toY = (share: number) => bottom - share * area.height;
  const marks: ChartMark[] = [];
  const rule = (d: string) => showGrid && marks.push({ part: 'grid', d, stroke: gridColor });

  const below = thinnedOut(across.ticks, area.width, Math.min(widthOf(across), 5 * fontSize) + fontSize / 2);
  for (const { at, text } of below) {
    if (across.isOfValues) rule(segment(toX(at), area.y, toX(at), bottom));
    const shown = across.isOfValues ? text : fittingText(text, area.width / below.length, fontSize);
    marks.push({ text: shown, x: toX(at), y: bottom + fontSize });
  }
  for (const { at, text } of thinnedOut(up.ticks, area.height, fontSize * 1.2)) {
    if (up.isOfValues) rule(segment(area.x, toY(at), right, toY(at)));
    marks.push({ text: fittingText(text, left - fontSize * 0.6, fontSize), x: area.x - fontSize * 0.6, y: toY(at), anchor: 'end' });
  }
  const [x, y] = [(value: number) => toX(across.share(value)), (value: number) => toY(up.share(value))];
  if (up.isOfValues) marks.push({ part: 'axis', d: segment(area.x, y(0), right, y(0)), stroke: gridColor, width: 1.5 });
  if (across.isOfValues) marks.push({ part: 'axis', d: segment(x(0), area.y, x(0), bottom), stroke: gridColor, width: 1.5 });
  return { marks, area, x, y };
}

function thinnedOut(ticks: readonly Tick[], length: number, room: number): Tick[] {
  const step = Math.max(1, Math.ceil((ticks.length * room) / length));
  return ticks.filter((_, index) => index % step === 0);
}
