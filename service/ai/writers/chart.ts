import { chart } from '#contract/ai/chart.ts';
import { classesOf } from '#contract/ai/things.ts';
import { chartColors } from '../layouts/brand.ts';
import { cells } from '../lines/cells.ts';
import { chartLines } from '../lines/chart-lines.ts';
import { writer } from '../writer.ts';

const pies: readonly string[] = classesOf('piechart');

export default writer({
  asked: [...classesOf('barchart'), ...classesOf('linechart'), ...classesOf('piechart')],
  answers: chart,
  reply({ title, labels, series, colours = [] }, { asked, brand }) {
    const [first] = series;
    const rows = series.map(({ name, values }) => [name, ...values]);
    const data = pies.includes(asked) ? cells([labels, first?.values ?? []]) : cells([['Legends', ...labels], ...rows]);
    return { generatedcharts: JSON.stringify({ title, data, ...(colours.length > 0 ? { chartColors: colours } : chartColors(brand)) }) };
  },
  changes: chartLines(true),
});
