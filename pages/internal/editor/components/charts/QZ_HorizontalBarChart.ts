/*
 * Draws a table of series and categories as lying bars; `DataChart` reads the text and hands the
 * plot its numbers and colours.
 */
import { withProperties } from '../base/kind.ts';
import { DataChart } from './DataChart.ts';
import { barPlot } from './plots/categories.ts';

export {
  ChartQuickSettings as QZ_HorizontalBarChartQuickSettings,
  ChartSettings as QZ_HorizontalBarChartSettings,
} from './chart-panels.ts';

/** Bars that lie. */
export class QZ_HorizontalBarChart extends withProperties(DataChart, {
  title: 'Orders by region',
  text: 'Legends,North,South,East,West\nOnline,86,64,72,45\nIn store,52,58,34,39',
}) {
  override readonly kindTitle = 'Horizontal Bar Chart';
  override readonly aiName = 'Horizontal Bar';
  /**
   * The direction is that in which the categories follow one another, so lying bars need 'down'.
   */
  protected override readonly plot = barPlot('down');
  override readonly columns = { areOpen: true };
}
