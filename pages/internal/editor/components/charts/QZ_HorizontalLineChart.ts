/*
 * Plots each row as a line, with the categories of the header from left to right; the rest comes
 * from `DataChart`.
 */
import { withProperties } from '../base/kind.ts';
import { DataChart } from './DataChart.ts';
import { linePlot } from './plots/categories.ts';

export {
  ChartQuickSettings as QZ_HorizontalLineChartQuickSettings,
  ChartSettings as QZ_HorizontalLineChartSettings,
} from './chart-panels.ts';

/** Lines from left to right. */
export class QZ_HorizontalLineChart extends withProperties(DataChart, {
  title: 'Sign-ups',
  text: 'Legends,Jan,Feb,Mar,Apr,May,Jun\nThis year,42,55,51,68,74,91\nLast year,31,34,44,41,52,57',
}) {
  override readonly kindTitle = 'Line Chart';
  /**
   * Put into the prompt as " Generate Line Chart for:", so it must leave out the word "Chart".
   */
  override readonly aiName = 'Line';
  protected override readonly plot = linePlot('across');
  override readonly columns = { areOpen: true };
}
