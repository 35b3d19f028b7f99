/*
 * Draws a table of series and categories as standing bars, the categories side by side.
 */
import { withProperties } from '../base/kind.ts';
import { DataChart } from './DataChart.ts';
import { barPlot } from './plots/categories.ts';

export { ChartQuickSettings as QZ_VerticalBarChartQuickSettings, ChartSettings as QZ_VerticalBarChartSettings } from './chart-panels.ts';

/** Bars that stand. */
export class QZ_VerticalBarChart extends withProperties(DataChart, {
  title: 'Sales and costs',
  text: 'Legends,Q1,Q2,Q3,Q4\nSales,40,52,47,68\nCosts,30,34,31,42',
}) {
  override readonly kindTitle = 'Bar Chart';
  /**
   * Differs from the title because the prompt has to tell the two bar charts apart: " Generate
   * Vertical Bar Chart for:".
   */
  override readonly aiName = 'Vertical Bar';
  protected override readonly plot = barPlot('across');
  override readonly columns = { areOpen: true };
}
