import { type Markup, none } from '../markup.ts';
import { barChart, columnChart, manyColumns } from './columns.ts';
import { areas, heatmap, progress, scatter, treeMap, waffle } from './fields.ts';
import { type ChartElement, seriesCount } from './parts.ts';
import { pieces, radarChart, ring } from './rounds.ts';

/** Draws a chart with texts no higher than the rows that they stand in. */
const inRows = (draw: (chart: ChartElement) => Markup) => (chart: ChartElement) =>
  draw({ ...chart, size: Math.min(chart.size, (chart.h / chart.data.length) * 0.9) });

const kinds: Readonly<Record<string, (chart: ChartElement) => Markup>> = {
  bar: inRows(barChart),
  column: (chart) => (seriesCount(chart) > 1 ? manyColumns : columnChart)(chart),
  area: areas,
  pie: inRows(pieces),
  donut: inRows(pieces),
  ring,
  progress,
  waffle,
  grouped: manyColumns,
  stacked: manyColumns,
  scatter,
  heatmap: inRows(heatmap),
  treemap: treeMap,
  radar: radarChart,
};

/** Whether a kind of chart shows one value as a part of a whole. */
export const chartSingle = (kind: string): boolean => ['ring', 'progress', 'waffle'].includes(kind);

/** A kind that this version lacks shows its data as bars. */
export const chartSvg = (chart: ChartElement): Markup =>
  chart.data.length > 0 ? ((Object.hasOwn(kinds, chart.kind) && kinds[chart.kind]) || inRows(barChart))(chart) : none;
