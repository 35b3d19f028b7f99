import { points } from '#contract/ai/chart.ts';
import { chartColors } from '../brand.ts';
import { cells } from '../cells.ts';
import { chartLines } from '../chart-lines.ts';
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
  changes: chartLines(false),
});
