import { openMenu } from '#common/widgets/menu.ts';
import type { CellPlace } from '#contract/powerups/spreadsheet/cells.ts';
import type { SheetAxis } from '#contract/powerups/spreadsheet.ts';
import { runGesture } from '#stage/run-gesture.ts';
import { followPull } from '../base/pulling.ts';
import type { FormulaEntry } from './formulas/FormulaEntry.ts';
import { gridMenu } from './menu.ts';
import type { QZ_Spreadsheet_ID } from './QZ_Spreadsheet_ID.ts';

/** The least size of a row or column, in pixels. */
const leastSize = { rows: 25, cols: 30 };

/** What lies beneath the pointer: a cell, the head of a row or column, or the corner between them. */
interface Met {
  readonly row?: number;
  readonly col?: number;
}

/** A press selects, and a second click on a cell writes in it. A drag selects all that it passes. */
export function pressGrid(spreadsheet: QZ_Spreadsheet_ID, press: PointerEvent): void {
  const { selection, presence, field, editor } = spreadsheet;
  if (press.button !== 0 || !presence.isOpen || press.target === field?.element) return;
  const met = metAt(spreadsheet, press);
  if (!met) return;
  const pointed = cellOf(met);
  if (pointed && field?.entry.startRangeSelection(pointed)) {
    pointAtRange(spreadsheet, press, field.entry);
    return;
  }
  const isEdge = (press.target as Element).matches('.sheet-edge');
  const isMore = press.ctrlKey || press.metaKey;
  const { selectedCell: before, cells } = selection;
  const wasSelected = !field && cells.length === 1 && before?.row === met.row && before?.col === met.col;
  spreadsheet.endWriting();
  if (isEdge) {
    pullEdge(spreadsheet, press, met);
    return;
  }
  const cell = cellOf(met);
  // A selection by Shift needs a corner that stays; a drag begins with one.
  const hasCorner = !press.shiftKey || !selection.isEmpty;
  if (cell && isMore) selection.toggleCellSelection(cell);
  else if (hasCorner) select(spreadsheet, met, press.shiftKey);
  const start = () => {
    if (!hasCorner) select(spreadsheet, met, false);
    return {
      cursor: 'cell',
      move: (event: PointerEvent) => select(spreadsheet, alongside(met, metAt(spreadsheet, event)), true),
      end() {},
      cancel() {},
    };
  };
  runGesture(press, editor.lifetime, start, () => {
    if (wasSelected && !press.shiftKey && !isMore) spreadsheet.enterEditMode();
  });
}

/** A drag over cells writes their range into the formula, which keeps the keys. */
function pointAtRange(spreadsheet: QZ_Spreadsheet_ID, press: PointerEvent, entry: FormulaEntry): void {
  addEventListener('mousedown', (event) => event.preventDefault(), { once: true, capture: true });
  const move = (event: PointerEvent) => {
    const met = metAt(spreadsheet, event);
    const cell = met && cellOf(met);
    if (cell) entry.updateRangeSelection(cell);
  };
  const end = () => entry.endRangeSelection();
  runGesture(press, spreadsheet.editor.lifetime, () => ({ cursor: 'crosshair', move, end, cancel: end }), end);
}

/** Selects the cell, row or column at the pointer; with `isRange` all from the corner that stays. */
function select({ selection }: QZ_Spreadsheet_ID, met: Met | undefined, isRange: boolean): void {
  const cell = met && cellOf(met);
  if (cell && isRange) selection.selectRange(cell);
  else if (cell) selection.selectCell(cell);
  else if (met?.row !== undefined) selection.selectLines('rows', met.row, isRange);
  else if (met?.col !== undefined) selection.selectLines('cols', met.col, isRange);
  else if (met) selection.selectAllCells();
}

/** A drag that began on the head of a row goes on through the rows, wherever the pointer is. */
function alongside(from: Met, to: Met | undefined): Met | undefined {
  if (!to || cellOf(from)) return to && cellOf(to) ? to : undefined;
  if (from.row !== undefined) return to.row === undefined ? undefined : { row: to.row };
  return from.col === undefined || to.col === undefined ? undefined : { col: to.col };
}

/** Pulls the end of a row or column; of several that are selected as a whole, all take its size. */
function pullEdge(spreadsheet: QZ_Spreadsheet_ID, press: PointerEvent, { row, col }: Met): void {
  const [axis, line]: [SheetAxis, number] = row === undefined ? ['cols', col ?? 0] : ['rows', row];
  const head = (press.target as Element).parentElement as HTMLElement;
  const first = axis === 'rows' ? head.offsetHeight : head.offsetWidth;
  const whole = spreadsheet.selection.wholeLines(axis);
  const [from, to] = whole && whole[0] <= line && line <= whole[1] ? whole : [line, line];
  const lines = Array.from({ length: to - from + 1 }, (_, index) => from + index);
  let size = first;
  followPull(spreadsheet, press, () => ({
    cursor: axis === 'rows' ? 'row-resize' : 'col-resize',
    move({ x, y }) {
      size = Math.max(leastSize[axis], first + (axis === 'rows' ? y : x));
      spreadsheet.preview('setsizes', { axis, lines, size });
    },
    end(isKept) {
      if (isKept) spreadsheet.change('setsizes', { axis, lines, size });
      else spreadsheet.endPreview();
    },
  }));
}

/** The menu of what is selected, or else of what is pressed. */
export function openGridMenu(spreadsheet: QZ_Spreadsheet_ID, event: MouseEvent): void {
  const { selection, presence, field } = spreadsheet;
  const met = metAt(spreadsheet, event);
  if (!presence.isOpen || !met || event.target === field?.element) return;
  event.preventDefault();
  event.stopPropagation();
  spreadsheet.endWriting();
  const isIn = (axis: SheetAxis, line: number | undefined) => {
    const [from, to] = selection.wholeLines(axis) ?? [1, 0];
    return line !== undefined && from <= line && line <= to;
  };
  const cell = cellOf(met);
  const isSelected = cell ? selection.includes(cell) : isIn('rows', met.row) || isIn('cols', met.col);
  if (!isSelected) select(spreadsheet, met, false);
  openMenu(event, gridMenu(spreadsheet, met.row === undefined ? 'cols' : met.col === undefined ? 'rows' : undefined));
}

const cellOf = ({ row, col }: Met): CellPlace | undefined => (row === undefined || col === undefined ? undefined : { row, col });

export function metAt({ ground }: QZ_Spreadsheet_ID, { clientX, clientY }: { clientX: number; clientY: number }): Met | undefined {
  for (const element of document.elementsFromPoint(clientX, clientY)) {
    if (!(element instanceof HTMLTableCellElement) || !ground.contains(element)) continue;
    const { row, col } = element.dataset;
    return { ...(row !== undefined && { row: Number(row) }), ...(col !== undefined && { col: Number(col) }) };
  }
  return undefined;
}
