/*
 * Draws one row of labels and one of numbers as a pie, which needs a form of text other than the
 * CSV of `DataChart`.
 */
import { withProperties } from '../base/kind.ts';
import { pieForm } from './chart-text.ts';
import { DataChart } from './DataChart.ts';
import { pie } from './plots/round.ts';

export { ChartQuickSettings as QZ_PieChart2QuickSettings, ChartSettings as QZ_PieChart2Settings } from './chart-panels.ts';

/** A slice for each label. */
export class QZ_PieChart2 extends withProperties(DataChart, {
  title: 'Visits by source',
  text: 'Search,Direct,Social,Email\n42,27,19,12',
  showLabels: true,
  esize: { width: 320, height: 280 },
}) {
  override readonly kindTitle = 'Pie Chart';
  override readonly aiName = 'Pie';
  protected override readonly plot = pie;
  override readonly form = pieForm;
  /**
   * Replaces the inherited list instead of adding to it, so 'text' has to be repeated.
   */
  override readonly hiddenControls = ['text', 'showGrid', 'gridColor'];
}
