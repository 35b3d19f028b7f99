import type { Chart } from '../../components/charts/Chart.ts';
import { shownCells } from './clipboard.ts';
import type { QZ_Spreadsheet_ID } from './QZ_Spreadsheet_ID.ts';

/** The distance from the sheet to its chart, in units of the page. */
const gap = 40;

/** Shows the selected cells in a chart beside the spreadsheet. */
export async function makeChart(spreadsheet: QZ_Spreadsheet_ID): Promise<void> {
  const { editor, x, y, width } = spreadsheet;
  const cells = shownCells(spreadsheet);
  const [sample, { fieldsFor }] = await Promise.all([
    editor?.newComponent('QZ_VerticalBarChart'),
    import('../../components/charts/data-editor/fill-chart.ts'),
  ]);
  if (!sample) return;
  const values = fieldsFor(sample as Chart, cells);
  const chart = await editor?.invokeComponent('QZ_VerticalBarChart', 'new', x + width + gap, y, { values });
  if (chart) editor?.showAll([chart]);
}
