/*
 * Draws each row as a series over spokes named by the header, six in the sample.
 */
import { withProperties } from '../base/kind.ts';
import { DataChart } from './DataChart.ts';
import { titleAndColumn } from './plots/heading.ts';
import { radar } from './plots/round.ts';

export { ChartQuickSettings as QZ_RadarChartQuickSettings, ChartSettings as QZ_RadarChartSettings } from './chart-panels.ts';

/** A spoke for each category. */
export class QZ_RadarChart extends withProperties(DataChart, {
  title: 'Product ratings',
  text: 'Legends,Speed,Design,Support,Price,Features,Safety\nOurs,90,80,85,55,70,90\nOthers,60,65,45,80,85,60',
}) {
  override readonly kindTitle = 'Radar Chart';
  override readonly aiName = 'Radar';
  protected override readonly plot = radar;
  /**
   * Lays out title and legends in place of `titleAndLegend`, and the box it returns is what the
   * plot gets to fill.
   */
  protected override readonly heading = titleAndColumn;
  override readonly columns = { areOpen: true };
}
