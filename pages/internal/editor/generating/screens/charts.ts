import type { PaintObject } from '#contract/paint-object.ts';

/** The component of each kind of chart, by what pages call it. */
const kinds: Readonly<Record<string, string>> = {
  pie: 'QZ_PieChart2',
  doughnut: 'QZ_PieChart2',
  areachart: 'QZ_AreaChart',
  line: 'QZ_HorizontalLineChart',
  horizontallinechart: 'QZ_HorizontalLineChart',
  bar: 'QZ_VerticalBarChart',
  verticalbarchart: 'QZ_VerticalBarChart',
  horizontalbarchart: 'QZ_HorizontalBarChart',
  bubble: 'QZ_BubbleChart',
  scatter: 'QZ_ScatterChart',
  scatterchart: 'QZ_ScatterChart',
  radar: 'QZ_RadarChart',
  radarchart: 'QZ_RadarChart',
};

const kindOf = ({ chartType, originalChartType }: PaintObject) => chartType || originalChartType || '';

/** The class of the component for a chart; nothing for what is none, or is of a kind that we lack. */
export function chartComponent(object: PaintObject): string | undefined {
  const { isChartComponent, container } = object;
  const kind = kindOf(object);
  return (isChartComponent || 'canvas' in container) && Object.hasOwn(kinds, kind) ? kinds[kind] : undefined;
}

/**
 * The data of a captured chart, as the text of that component. Its forms separate cells by commas, so commas within a cell become
 * references.
 */
export function paintedChartText(object: PaintObject): string {
  try {
    return textOf(object);
  } catch {
    // A screen comes without the data that cannot be read.
    return '';
  }
}

function textOf(object: PaintObject): string {
  const { chartCSV = '', chartData, chartConfig } = object;
  if (chartCSV.trim()) return chartCSV;
  const data = chartData?.labels && chartData.datasets ? chartData : chartConfig?.data;
  const { labels = [], datasets = [] } = data ?? {};
  const line = (cells: readonly unknown[]) => cells.map((cell) => String(cell).replaceAll(',', '&#44;')).join(',');
  if (['pie', 'doughnut'].includes(kindOf(object))) return datasets[0]?.data ? `${line(labels)}\n${line(datasets[0].data)}` : '';
  if (datasets.length === 0) return '';
  const rows = datasets.map(({ label, data = [] }, index) => line([label || `Series ${index + 1}`, ...data]));
  return [line(['Legends', ...labels]), ...rows].join('\n');
}
