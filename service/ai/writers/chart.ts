import { type ChartAnswer, chart } from '#contract/ai/chart.ts';
import { chartColors } from '../brand.ts';
import { cells, readCells } from '../cells.ts';
import { type Wanted, writer } from '../writer.ts';

const pie = 'QZ_PieChart2';

export default writer({
  asked: [
    ...['charts', 'QZ_VerticalBarChart', 'QZ_HorizontalBarChart', 'QZ_HorizontalLineChart', 'QZ_VerticalLineChart', 'QZ_AreaChart'],
    ...['QZ_RadarChart', pie],
  ],
  answers: chart,
  reply({ title, labels, series }, { asked, brand }) {
    const [first] = series;
    const rows = series.map(({ name, values }) => [name, ...values]);
    const data = asked === pie ? cells([labels, first?.values ?? []]) : cells([['Legends', ...labels], ...rows]);
    return { generatedcharts: JSON.stringify({ title, data, ...chartColors(brand) }) };
  },
  changes: {
    as: 'whole',
    read,
    without({ title, labels, series }, names) {
      const stays = (_: unknown, index: number) => !names.has(labels[index] ?? '');
      const left = series.filter(({ name }) => !names.has(name)).map(({ name, values }) => ({ name, values: values.filter(stays) }));
      return { title, labels: labels.filter(stays), series: left };
    },
  },
});

function read(present: unknown, { asked }: Wanted): ChartAnswer {
  const { title = '', data = '' } = Object(present);
  const [header = [], ...rows] = readCells(String(data));
  const [labels, series] = asked === pie ? [header, [['Values', ...(rows[0] ?? [])]]] : [header.slice(1), rows];
  const valuesOf = ([, ...values]: readonly string[]) => labels.map((_, index) => numberIn(values[index]));
  return { title: String(title), labels, series: series.map((row) => ({ name: row[0] ?? '', values: valuesOf(row) })) };
}

function numberIn(cell = ''): number | null {
  const value = Number.parseFloat(cell);
  return Number.isNaN(value) ? null : value;
}
