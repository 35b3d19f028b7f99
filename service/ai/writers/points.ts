import { points } from '#contract/ai/chart.ts';
import { chartColors } from '../brand.ts';
import { cells, readCells } from '../cells.ts';
import { writer } from '../writer.ts';

const scatter = 'QZ_ScatterChart';

export default writer({
  asked: [scatter, 'QZ_BubbleChart'],
  answers: points,
  reply({ title, axes, points }, { asked, brand }) {
    const shown = ['x', 'y', ...(asked === scatter ? [] : ['size'])] as ('x' | 'y' | 'size')[];
    const header = ['Legends', ...shown.map((axis) => axes[axis])];
    const data = cells([header, ...points.map((point) => [point.name, ...shown.map((axis) => point[axis])])]);
    return { generatedcharts: JSON.stringify({ title, data, ...chartColors(brand) }) };
  },
  changes: {
    as: 'whole',
    without: (answer, names) => ({ ...answer, points: answer.points.filter(({ name }) => !names.has(name)) }),
    read(present) {
      const { title = '', data = '' } = Object(present);
      const [[, x = 'X', y = 'Y', size = 'Size'] = [], ...rows] = readCells(String(data));
      const numbers = rows.map(([name = '', ...values]) => [name, ...values.map((value) => Number.parseFloat(value) || 0)] as const);
      return {
        title: String(title),
        axes: { x, y, size },
        points: numbers.map(([name, x = 0, y = 0, size = 1]) => ({ name, x, y, size })),
      };
    },
  },
});
