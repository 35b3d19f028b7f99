/*
 * Plots each row as a point, where rows that share a name make up one series.
 */
import { withProperties } from '../base/kind.ts';
import { DataChart } from './DataChart.ts';
import { pointPlot } from './plots/points.ts';

export { ChartQuickSettings as QZ_ScatterChartQuickSettings, ChartSettings as QZ_ScatterChartSettings } from './chart-panels.ts';

/** A scatter chart, in which each row is a point: its series, x and y. */
export class QZ_ScatterChart extends withProperties(DataChart, {
  title: 'Pages by minutes spent',
  text: 'Legends,X,Y\nNew,2,3\nReturning,6,11\nNew,4,4\nReturning,9,13\nNew,5,7\nReturning,12,12\nNew,8,6\nReturning,15,17\nNew,10,9\nReturning,18,16',
}) {
  override readonly kindTitle = 'Scatter Chart';
  override readonly aiName = 'Scatter';
  protected override readonly plot = pointPlot(false);
  override readonly columns = { areFixed: true, areText: true };
  /**
   * The ten sample rows show two legends: the third row, "New" again, takes the colour of the
   * first, and only positions 0 and 1 are listed.
   */
  protected override readonly joinsLegends = true;
}
