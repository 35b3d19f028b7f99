/*
 * Draws the pie chart and covers its middle with a disc.
 */
import { clamp } from '#contract/clamp.ts';
import { colorRow, PropertiesPanel, slider, withProperties } from '../../base/kind.ts';
import { editDataButton } from '../chart-panels.ts';
import { type ChartMark, chartDisc } from '../plots/marks.ts';
import { QZ_PieChart } from './QZ_PieChart.ts';

/** The hole is painted white, not cut out. */
export class QZ_DoughnutChart extends withProperties(QZ_PieChart, { holeSize: 0.5 }) {
  override readonly hasThemes = true;
  override readonly kindTitle = 'Doughnut Chart';

  override marks(): ChartMark[] {
    // A radius of 100 and a hole size of 0.5 give a hole of 50. The clamp keeps it within the pie.
    const hole = this.radius * clamp(this.holeSize, 0, 1);
    // Must come last, as later marks are painted over earlier ones.
    return [...super.marks(), { part: 'grid', d: chartDisc(this.width / 2, this.height / 2, hole), fill: '#ffffff' }];
  }
}

export class QZ_DoughnutChartSettings extends PropertiesPanel<QZ_DoughnutChart> {
  override controls() {
    return [colorRow('Slices', this.property('pieColor')), slider('Hole', this.property('holeSize'), { max: 0.95 }), editDataButton(this)];
  }
}
