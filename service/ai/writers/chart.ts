/*
 * Turns labels and series into the cells of a bar, line or pie chart; changes go through
 * `chartLines`.
 */
import { chart } from '#contract/ai/chart.ts';
import { classesOf } from '#contract/ai/things.ts';
import { brandChartColors } from '../layouts/brand.ts';
import { chartCells } from '../lines/cells.ts';
import { chartLines } from '../lines/chart-lines.ts';
import { writer } from '../writer.ts';

const pies: readonly string[] = classesOf('piechart');

export default writer({
  asked: [...classesOf('barchart'), ...classesOf('linechart'), ...classesOf('piechart')],
  answers: chart,
  reply({ title, labels, series, colours = [] }, { asked, brand }) {
    const [first] = series;
    const rows = series.map(({ name, values }) => [name, ...values]);
    // Labels x and y with a series A of 1 and 2 give the rows "Legends, x, y" and "A, 1, 2". A pie
    // has no such first column and takes only the first series.
    const data = pies.includes(asked) ? chartCells([labels, first?.values ?? []]) : chartCells([['Legends', ...labels], ...rows]);
    return {
      generatedcharts: JSON.stringify({ title, data, ...(colours.length > 0 ? { chartColors: colours } : brandChartColors(brand)) }),
    };
  },
  changes: chartLines(true),
});
