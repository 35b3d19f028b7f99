/*
 * Plots each row after the header as a filled line over the categories of the header, with
 * colours, legend and title left to `DataChart`.
 */
import { withProperties } from '../base/kind.ts';
import { DataChart } from './DataChart.ts';
import { linePlot } from './plots/categories.ts';

export { ChartQuickSettings as QZ_AreaChartQuickSettings, ChartSettings as QZ_AreaChartSettings } from './chart-panels.ts';

/** Lines with the area beneath them filled. */
export class QZ_AreaChart extends withProperties(DataChart, {
  title: 'Active users',
  text: 'Legends,Jan,Feb,Mar,Apr,May,Jun\nMobile,320,410,390,520,610,740\nDesktop,260,280,330,310,380,420',
}) {
  override readonly kindTitle = 'Area Chart';
  override readonly aiName = 'Area';
  /**
   * The second argument asks for the filled area; `QZ_HorizontalLineChart` makes the same call
   * without it.
   */
  protected override readonly plot = linePlot('across', true);
  override readonly columns = { areOpen: true };
}
