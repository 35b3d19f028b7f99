import { parseNumber } from '#contract/numbers.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { Chart } from '../Chart.ts';
import { pieForm, type TableData, widthOf } from '../chart-text.ts';
import { ChartTable } from './ChartTable.ts';

/** Shows the cells of a spreadsheet, in one undo step. */
export function fillChart(chart: Chart, cells: TableData): void {
  const { text, ...others } = fieldsFor(chart, cells);
  QZ_ChangeManager.edit([chart], () => {
    chart.setData(text);
    Object.assign(chart, others);
  });
}

/** What there is more of, as the months of a year, goes along the axis. */
export function fieldsFor(chart: Chart, cells: TableData): { text: string; title?: string } {
  const isLong = cells.length > widthOf(cells);
  const isPie = chart.form === pieForm;
  const rows = (isPie ? !isLong : chart.columns.areOpen && isLong) ? turned(cells) : cells;
  const table = new ChartTable(chart);
  table.take(rows.flatMap((row) => (row.some(Boolean) ? [row.map((cell) => cell.replaceAll(/\s+/g, ' '))] : [])));
  const [, first = [], other] = table.tableData;
  const [name = ''] = isPie ? (rows[0] ?? []).slice(1) : other ? [] : first;
  // The title of the sample would not fit the new data.
  const isSample = chart.title && chart.title === Reflect.get(chart.defaults, 'title');
  return { text: table.text, ...(isSample && { title: parseNumber(name) === undefined ? name : '' }) };
}

const turned = (cells: TableData): TableData =>
  Array.from({ length: widthOf(cells) }, (_, column) => cells.map((row) => row[column] ?? ''));
