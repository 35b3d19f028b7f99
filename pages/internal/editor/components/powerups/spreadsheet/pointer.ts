/*
 * Turns presses on the grid into selections, and a click on the cell that was already selected
 * alone into writing. It ends any open writing before it touches the selection.
 */
import { runGesture } from '../../../../stage/run-gesture.ts';
import { cellAt } from './draw-grid.ts';
import type { QZ_Spreadsheet_ID } from './QZ_Spreadsheet_ID.ts';

/** A press selects a cell, and a second click writes in it. A drag selects all that it passes. */
export function pressGrid(spreadsheet: QZ_Spreadsheet_ID, press: PointerEvent): void {
  const { selection, presence, field, editor } = spreadsheet;
  // Presses inside the open field are left to the browser, so that they set the caret there.
  if (press.button !== 0 || !presence.isOpen || press.target === field?.element) return;
  const cell = cellAt(spreadsheet, press);
  const { row, col } = (press.target as HTMLElement).closest('th')?.dataset ?? {};
  const isMore = press.ctrlKey || press.metaKey;
  const { selectedCell } = selection;
  // This has to be asked before endWriting and the selection below change what it looks at.
  const wasSelected = !field && selection.cells.length === 1 && selectedCell?.row === cell?.row && selectedCell?.col === cell?.col;
  spreadsheet.endWriting();
  if (!cell) {
    if (row !== undefined) selection.selectLines('rows', Number(row), press.shiftKey);
    else if (col !== undefined) selection.selectLines('cols', Number(col), press.shiftKey);
    else if ((press.target as Element).matches('.sheet-corner')) selection.selectAllCells();
    // Heads and the corner select at once and start no drag.
    return;
  }
  if (press.shiftKey) selection.selectRange(cell);
  else if (isMore) selection.toggleCellSelection(cell);
  else selection.selectCell(cell);
  const start = () => ({
    cursor: 'cell',
    move(event: PointerEvent) {
      const end = cellAt(spreadsheet, event);
      // Outside the cells the last range stays.
      if (end) selection.selectRange(end);
    },
    end() {},
    cancel() {},
  });
  runGesture(press, editor.lifetime, start, () => {
    if (wasSelected && !press.shiftKey && !isMore) spreadsheet.enterEditMode();
  });
}
