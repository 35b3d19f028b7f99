import { chart } from '#contract/ai/chart.ts';
import { chartColors } from '../brand.ts';
import { cells } from '../cells.ts';
import { chartLines } from '../chart-lines.ts';
import { writer } from '../writer.ts';

const pie = 'QZ_PieChart2';

export default writer({
  asked: [
    'charts',
    'QZ_VerticalBarChart',
    'QZ_HorizontalBarChart',
    'QZ_HorizontalLineChart',
    'QZ_VerticalLineChart',
    'QZ_AreaChart',
    'QZ_RadarChart',
    pie,
  ],
  answers: chart,
  reply({ title, labels, series }, { asked, brand }) {
    const [first] = series;
    const rows = series.map(({ name, values }) => [name, ...values]);
    const data = asked === pie ? cells([labels, first?.values ?? []]) : cells([['Legends', ...labels], ...rows]);
    return { generatedcharts: JSON.stringify({ title, data, ...chartColors(brand) }) };
  },
  changes: chartLines(true),
});
