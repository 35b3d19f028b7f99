import { points } from '#contract/ai/chart.ts';
import { classesOf } from '#contract/ai/things.ts';
import { brandChartColors } from '../layouts/brand.ts';
import { chartCells } from '../lines/cells.ts';
import { chartLines } from '../lines/chart-lines.ts';
import { writer } from '../writer.ts';

export default writer({
  asked: classesOf('scatterchart'),
  answers: points,
  reply({ title, axes, points }, { asked, brand }) {
    const shown = ['x', 'y', ...(asked.includes('Bubble') ? ['size'] : [])] as ('x' | 'y' | 'size')[];
    const header = ['Legends', ...shown.map((axis) => axes[axis])];
    const data = chartCells([header, ...points.map((point) => [point.name, ...shown.map((axis) => point[axis])])]);
    return { generatedcharts: JSON.stringify({ title, data, ...brandChartColors(brand) }) };
  },
  changes: chartLines(false),
});
