/*
 * Plots each row as a line that runs down through the categories.
 */
import { withProperties } from '../base/kind.ts';
import { DataChart } from './DataChart.ts';
import { linePlot } from './plots/categories.ts';

export { ChartQuickSettings as QZ_VerticalLineChartQuickSettings, ChartSettings as QZ_VerticalLineChartSettings } from './chart-panels.ts';

/** Lines from top to bottom. */
export class QZ_VerticalLineChart extends withProperties(DataChart, {
  title: 'Satisfaction by step',
  text: 'Legends,Search,Compare,Cart,Payment,Delivery\nNew,72,64,58,41,77\nReturning,84,79,74,66,88',
}) {
  override readonly kindTitle = 'Vertical Line Chart';
  /**
   * Without a name `generating` is undefined, and a prompt to convert it says "Line chart".
   */
  override readonly aiName = undefined;
  protected override readonly plot = linePlot('down');
  /**
   * With five stored colours and two legends, all five stay, so a third row finds its colour
   * again.
   */
  protected override readonly keepsColors = true;
}
