import { withProperties } from '../base/kind.ts';
import { DataChart } from './DataChart.ts';
import { pointPlot } from './plots/points.ts';

export { ChartQuickSettings as QZ_BubbleChartQuickSettings, ChartSettings as QZ_BubbleChartSettings } from './chart-panels.ts';

/** A bubble chart, in which each row is a bubble: its series, x, y and size. */
export class QZ_BubbleChart extends withProperties(DataChart, {
  title: 'Value by effort',
  text: 'Legends,X,Y,Size\nSearch,20,68,40\nSharing,45,42,22\nOffline,72,76,60\nThemes,30,20,12\nExport,62,28,28',
}) {
  override readonly kindTitle = 'Bubble Chart';
  override readonly aiName = 'Bubble';
  protected override readonly plot = pointPlot(true);
  override readonly columns = { areFixed: true };
  protected override readonly joinsLegends = true;
}
