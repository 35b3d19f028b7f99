import { customsBeside, delimiterOf, readRows } from '#common/utils/csv.ts';
import { customsOf } from '#contract/locale.ts';
import { parseNumber } from '#contract/numbers.ts';
import { localCell, settleCell, settleCells } from '#contract/settle-cells.ts';
import type { Chart } from '../Chart.ts';
import { coordinateForm, csvForm, evenedOut, readTable, type TableData, widthOf } from '../chart-text.ts';

export type ChartTableAxis = 'row' | 'column';

export const maxUndoSteps = 100;

/** The data of a chart while it is edited, with an undo of its own. The header row and the column of names stay where they are. */
export class ChartTable {
  tableData: TableData;
  private readonly undoStack: TableData[] = [];
  private readonly redoStack: TableData[] = [];
  /** Where something was typed that may yet mean a number otherwise written. */
  private typed: { readonly row: number; readonly column: number } | undefined;

  constructor(readonly chart: Chart) {
    const stored = chart.tableData;
    this.tableData = stored.length > 0 ? stored : readTable(chart.form, Reflect.get(chart.defaults, 'text'));
  }

  get text(): string {
    return this.chart.form.write(this.tableData);
  }

  count(axis: ChartTableAxis): number {
    return axis === 'row' ? this.tableData.length : widthOf(this.tableData);
  }

  canSort(axis: ChartTableAxis): boolean {
    const { DISABLE_SORTING, columns } = this.chart;
    return !DISABLE_SORTING && (axis === 'row' || (!columns.areFixed && this.count('column') > 2));
  }

  isNumeric(row: number, column: number): boolean {
    return row > 0 && column > 0 && !this.chart.columns.areText;
  }

  isInvalid(row: number, column: number): boolean {
    return this.isNumeric(row, column) && !/^(-?\d*\.?\d+)?$/.test(this.tableData[row]?.[column]?.trim() ?? '');
  }

  /** A cell as its field shows it: what is being typed as it stands, and any other number as the user's country writes it. */
  shownAt(row: number, column: number): string {
    const text = this.tableData[row]?.[column] ?? '';
    const isTyped = this.typed?.row === row && this.typed.column === column;
    return isTyped || !this.isNumeric(row, column) || this.isOfPoints ? text : localCell(text);
  }

  /** Further letters in the same cell belong to the step of the first. */
  type(row: number, column: number, text: string, isNewStep: boolean): void {
    const next = this.tableData.map((cells, index) => (index === row ? cells.with(column, text) : cells));
    this.typed = { row, column };
    if (isNewStep) this.change(next);
    else this.tableData = next;
  }

  /** What was typed becomes the number that it says: "3,5" and "1,200". Only now, as each of them may begin the other. */
  settle(): void {
    const { typed, tableData } = this;
    this.typed = undefined;
    if (!typed || !this.isNumeric(typed.row, typed.column) || this.isOfPoints) return;
    const { row, column } = typed;
    const text = tableData[row]?.[column] ?? '';
    // Whole numbers stay as they were typed, also with zeros before them.
    const number = /[.,]\d/.test(text) ? parseNumber(settleCell(text)) : undefined;
    if (number !== undefined) this.tableData = tableData.with(row, (tableData[row] ?? []).with(column, String(number)));
  }

  add(axis: ChartTableAxis): void {
    this.change(axis === 'row' ? evenedOut([...this.tableData, []]) : evenedOut(this.tableData, this.count('column') + 1));
  }

  /** Answers why not, when it cannot. */
  delete(axis: ChartTableAxis, index = 0): string | undefined {
    if (index === 0) return axis === 'row' ? 'No row is selected.' : 'No Column is selected';
    if (axis === 'row' && this.count('row') <= 2) return 'Cannot delete row. At least one data row is required.';
    if (this.count(axis) <= 1) return 'Cannot delete column. At least one column is required.';
    this.along(axis, (list) => list.toSpliced(index, 1));
    return undefined;
  }

  move(axis: ChartTableAxis, from: number, to: number): void {
    if (this.canSort(axis)) this.along(axis, (list) => list.toSpliced(from, 1).toSpliced(to, 0, ...list.slice(from, from + 1)));
  }

  clear(): void {
    this.change(evenedOut([...this.tableData.slice(0, 1), []]));
  }

  /** Cells of a spreadsheet, from one cell on. The table grows as far as the chart has a use for it. */
  pasteAt(row: number, column: number, text: string): void {
    const separator = !text.includes('\t') && /[\r\n]/.test(text.trim()) && !this.hasCommas(text) ? delimiterOf(text) : '\t';
    // An empty line within a copied column is an empty cell: the values below it keep their rows.
    const block = this.settled(readRows(text.replace(/[\r\n]+$/, ''), separator), separator);
    const width = this.widthFor(column + widthOf(block));
    const rows = Array.from({ length: Math.max(this.count('row'), row + block.length) }, (_, index) => this.tableData[index] ?? []);
    const pasted = (text: string | undefined, down: number, across: number) => text && this.written(text, down, across);
    this.change(
      evenedOut(rows, width).map((cells, down) =>
        cells.map((old, across) => pasted(block[down - row]?.[across - column], down, across) ?? old),
      ),
    );
  }

  /** A whole table instead of this one. Where the first line is no header, the present one stays. */
  replace(text: string): void {
    const delimiter = this.isOfPoints ? '\t' : delimiterOf(text);
    const rows = readRows(text.replace(/^[ \r\n]+|\s+$/g, ''), delimiter);
    this.take(
      this.settled(
        rows.filter((row) => row.join('')),
        delimiter,
      ),
    );
  }

  /** The same with cells that others have read already. */
  take(pasted: TableData): void {
    if (pasted.length === 0) throw new TypeError('There are no cells');
    const hasNames = !pasted.every(([first = '']) => isNumber(first));
    const rows = hasNames ? pasted : pasted.map((cells, index) => [`Item ${index + 1}`, ...cells]);
    const [first = [], ...rest] = rows;
    const hasHeader = first.slice(1).some((cell) => cell.trim() && !isNumber(cell)) || /^(legends?)?$/i.test(first[0] ?? '');
    const table = hasHeader
      ? [first.with(0, first[0] || 'Legends'), ...rest]
      : [(this.tableData[0] ?? []).slice(0, widthOf(rows)), ...rows];
    const hasAnyWidth = this.chart.form === csvForm ? !this.chart.columns.areFixed : this.chart.columns.areOpen;
    const written = table.map((cells, row) => cells.map((cell, column) => this.written(cell, row, column)));
    this.change(evenedOut(written, hasAnyWidth ? widthOf(table) : this.count('column')));
  }

  undo(): void {
    this.replay(this.undoStack, this.redoStack);
  }

  redo(): void {
    this.replay(this.redoStack, this.undoStack);
  }

  private replay(from: TableData[], to: TableData[]): void {
    const table = from.pop();
    if (!table) return;
    to.push(this.tableData);
    this.tableData = table;
  }

  private change(table: TableData): void {
    if (this.undoStack.push(this.tableData) > maxUndoSteps) this.undoStack.shift();
    this.redoStack.length = 0;
    this.tableData = table;
  }

  private along(axis: ChartTableAxis, change: <Item>(list: readonly Item[]) => Item[]): void {
    this.change(axis === 'row' ? change(this.tableData) : this.tableData.map((cells) => change(cells)));
  }

  /** Numbers as they are meant. */
  private settled(cells: TableData, delimiter: string): TableData {
    return this.isOfPoints ? cells : settleCells(cells, { source: customsBeside(delimiter, cells) });
  }

  private get isOfPoints(): boolean {
    return this.chart.form === coordinateForm;
  }

  private widthFor(wanted: number): number {
    return Math.max(this.count('column'), this.chart.columns.areOpen ? wanted : 0);
  }

  /** A number in the form that charts have, whatever marks somebody else writes between its digits. */
  private written(text: string, row: number, column: number): string {
    const number = this.isNumeric(row, column) && !this.isOfPoints ? parseNumber(text) : undefined;
    return number === undefined ? text : String(number);
  }

  /** Whether the commas of one copied column belong to its cells: they are points, or numbers. */
  private hasCommas(text: string): boolean {
    const lines = text.split(/[\r\n]+/).filter(Boolean);
    return this.isOfPoints || lines.some((line) => !/[,;]/.test(line)) || lines.every((line) => parseNumber(line) !== undefined);
  }
}

/** A point counts too. */
const isNumber = (cell: string) => /^\s*-?[\d.]+(,\s*-?[\d.]+)?\s*$/.test(cell);

/** Cleans typed text for a cell of numbers: digits, commas, one point, and a minus in front. Where points part thousands, all of them stay. */
export function cleanNumber(text: string): string {
  const signs = text.replace(/[^\d.,-]/g, '');
  if (customsOf().hasDecimalComma) return signs.replace(/(?!^)-/g, '');
  const [whole = '', ...fractions] = signs.replaceAll('-', '').split('.');
  return `${signs.startsWith('-') ? '-' : ''}${whole}${fractions.length > 0 ? '.' : ''}${fractions.join('')}`;
}
