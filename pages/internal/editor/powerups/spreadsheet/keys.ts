/*
 * Turns key presses over a sheet into moves of the selection, edits and commands. Both handlers
 * look up the name that keyName gives an event: `ofCells` serves the selected cells,
 * `whileWriting` a cell that is being written. The commands in `sheetKeys` become entries of the
 * first table through keyTable, and the jump keys and Tab are added to them. The moves work out a
 * target from the selected cell, keep it within the sheet and hand it to the selection.
 */
import { keyName } from '#common/utils/key-name.ts';
import { type Command, keyTable } from '#common/widgets/command.ts';
import type { SheetAxis } from '#contract/powerups/spreadsheet.ts';
import { changeSoon } from './change-soon.ts';
import { lookCommands } from './menu.ts';
import type { QZ_Spreadsheet_ID } from './QZ_Spreadsheet_ID.ts';

type Keys = Readonly<Record<string, (spreadsheet: QZ_Spreadsheet_ID) => unknown>>;

const arrows: Readonly<Record<string, readonly [down: number, across: number]>> = {
  ArrowUp: [-1, 0],
  ArrowDown: [1, 0],
  ArrowLeft: [0, -1],
  ArrowRight: [0, 1],
};

/** A step beyond the end of any sheet. */
const toTheEnd = 100_000;

/**
 * Home from column 3 asks for column -99997, which `within` turns into 0. The same clamping ends a
 * PageDown in the last row if fewer than ten rows follow.
 */
const jumps: typeof arrows = {
  Home: [0, -toTheEnd],
  End: [0, toTheEnd],
  'Ctrl+Home': [-toTheEnd, -toTheEnd],
  'Ctrl+End': [toTheEnd, toTheEnd],
  PageUp: [-10, 0],
  PageDown: [10, 0],
};

const leaving: Keys = {
  Tab: (spreadsheet) => tab(spreadsheet, 1),
  'Shift+Tab': (spreadsheet) => tab(spreadsheet, -1),
};

const whileWriting: Keys = {
  ...leaving,
  Enter: (spreadsheet) => nextRow(spreadsheet),
  'Shift+Enter': (spreadsheet) => step(spreadsheet, -1, 0),
  'Ctrl+s': (spreadsheet) => {
    spreadsheet.endWriting();
    void spreadsheet.editor.save();
  },
};

const erase: Keys[string] = (spreadsheet) => spreadsheet.change('clearcells', { cells: spreadsheet.selection.cells });

/** What the keys of the selected cells do. */
export const sheetKeys: readonly Command<QZ_Spreadsheet_ID>[] = [
  { label: 'Write in the cell', keys: ['Enter', 'F2'], run: (spreadsheet) => spreadsheet.enterEditMode() },
  ...Object.entries(arrows).flatMap(([key, [down, across]]): Command<QZ_Spreadsheet_ID>[] => [
    { label: 'Go from cell to cell', keys: [key], run: (spreadsheet) => step(spreadsheet, down, across) },
    { label: 'Select more cells', keys: [`Shift+${key}`], run: (spreadsheet) => stretch(spreadsheet, down, across) },
    {
      label: 'Move the row or the column',
      keys: [`Alt+${key}`],
      // One of the two numbers is 0, so their sum is the signed distance: ArrowLeft gives 'cols'
      // and 0 + -1 = -1.
      run: (spreadsheet) => move(spreadsheet, down ? 'rows' : 'cols', down + across),
    },
    { label: 'Go to the end', keys: [`Ctrl+${key}`], run: (spreadsheet) => step(spreadsheet, down * toTheEnd, across * toTheEnd) },
    {
      label: 'Select all to the end',
      keys: [`Ctrl+Shift+${key}`],
      run: (spreadsheet) => stretch(spreadsheet, down * toTheEnd, across * toTheEnd),
    },
  ]),
  { label: 'Empty the cells', keys: ['Delete', 'Backspace'], run: erase },
  {
    label: 'Select the row, then the column',
    keys: ['Ctrl+ '],
    // Pressed again and again, it goes from the row to the column and then to the single cell. The
    // cell goes along in each call, so that the next press has a place to start from.
    run: ({ selection }) => {
      const { rowStart: cell } = selection;
      if (!cell) return;
      if (selection.wholeLines('rows')) selection.selectLines('cols', cell.col, false, cell);
      else if (selection.wholeLines('cols')) selection.selectCell(cell);
      else selection.selectLines('rows', cell.row, false, cell);
    },
  },
  {
    label: 'Add a row below, or a column behind the selected one',
    keys: ['Ctrl+Enter'],
    run: (spreadsheet) => {
      const axis = spreadsheet.selection.wholeLines('cols') ? 'cols' : 'rows';
      // Lines count from 0 and the second number is the last selected one: with rows 2 to 4
      // selected, the new row gets index 5.
      spreadsheet.insertLines(axis, (spreadsheet.selection.linesOf(axis)?.[1] ?? 0) + 1, 1);
    },
  },
  { label: 'Select all cells', keys: ['Ctrl+a'], run: ({ selection }) => selection.selectAllCells() },
  ...lookCommands,
];

/**
 * The pattern puts Shift before the last word: 'Home' becomes 'Shift+Home' and 'Ctrl+Home' becomes
 * 'Ctrl+Shift+Home'.
 */
const ofCells: Keys = {
  ...leaving,
  ...keyTable(sheetKeys),
  ...Object.fromEntries(
    Object.entries(jumps).flatMap(([key, [down, across]]): [string, Keys[string]][] => [
      [key, (spreadsheet) => step(spreadsheet, down, across)],
      [key.replace(/\w+$/, 'Shift+$&'), (spreadsheet) => stretch(spreadsheet, down, across)],
    ]),
  ),
};

/** Handles the keys of the selected cells. A letter begins a new text. */
export function pressSheetKey(spreadsheet: QZ_Spreadsheet_ID, event: KeyboardEvent): void {
  const action = ofCells[keyName(event)];
  // One character, even one outside the basic plane, counts as a letter; names such as 'Enter'
  // don't. AltGr is asked for first because some systems report it as Ctrl too, and characters
  // typed with it would be lost.
  const isLetter = /^.$/u.test(event.key) && (event.getModifierState('AltGraph') || (!event.ctrlKey && !event.metaKey));
  const { selection } = spreadsheet;
  if (selection.isEmpty) {
    // Whoever only reads has come in without a cell.
    if (!event.key.startsWith('Arrow')) return;
    event.preventDefault();
    selection.selectCell({ row: 0, col: 0 });
  } else if (action) {
    event.preventDefault();
    action(spreadsheet);
    if (/Arrow|Tab|Home|End|Page/.test(event.key)) spreadsheet.revealCell();
  } else if (isLetter) spreadsheet.enterEditMode(true);
}

export function pressSheetKeyWhileWriting(spreadsheet: QZ_Spreadsheet_ID, event: KeyboardEvent): void {
  const action = whileWriting[keyName(event)];
  if (!action) return;
  event.preventDefault();
  // Keys without an entry have returned above, so ordinary typing keeps its default action in the
  // field.
  event.stopPropagation();
  action(spreadsheet);
  spreadsheet.revealCell();
}

function step(spreadsheet: QZ_Spreadsheet_ID, down: number, across: number): void {
  spreadsheet.endWriting();
  const { selection, document: sheet } = spreadsheet;
  const cell = selection.selectedCell;
  if (cell && sheet) selection.selectCell(within(sheet, cell.row + down, cell.col + across));
}

/** The rows or columns of the selection change places with the next one. */
function move(spreadsheet: QZ_Spreadsheet_ID, axis: SheetAxis, by: number): void {
  const [at, last] = spreadsheet.selection.linesOf(axis) ?? [0, 0];
  const to = at + by;
  // With rows 2 to 4 of 6 and `by` 1, 4 + 1 < 6 lets them move to 3. At the next press 5 + 1 < 6
  // fails and nothing happens.
  const isPossible = to >= 0 && last + by < (spreadsheet.document?.[axis] ?? 0);
  if (isPossible) changeSoon(spreadsheet, 'movelines', [{ axis, at, count: last - at + 1, to }], () => spreadsheet.revealCell());
}

/** A table is written row by row: below the cell in which this row began. */
function nextRow(spreadsheet: QZ_Spreadsheet_ID): void {
  const { selection, field } = spreadsheet;
  const hasText = Boolean(field?.element.value);
  spreadsheet.endWriting();
  const start = selection.rowStart;
  // A user who has written in the last row goes on in a new one.
  if (start && hasText) spreadsheet.change('growbelow', { row: start.row });
  // Read after growbelow, because the row count from before would hold the selection in the old
  // last row.
  const { document: sheet } = spreadsheet;
  if (start && sheet) selection.selectCell(within(sheet, start.row + 1, start.col));
}

function stretch({ selection, document: sheet }: QZ_Spreadsheet_ID, down: number, across: number): void {
  const cell = selection.selectedCell;
  if (cell && sheet) selection.selectRange(within(sheet, cell.row + down, cell.col + across));
}

const within = ({ rows, cols }: { rows: number; cols: number }, row: number, col: number) => ({
  row: Math.min(rows - 1, Math.max(0, row)),
  col: Math.min(cols - 1, Math.max(0, col)),
});

/** Goes through the cells as one reads them. */
function tab(spreadsheet: QZ_Spreadsheet_ID, by: number): void {
  spreadsheet.endWriting();
  const { selection, document: sheet } = spreadsheet;
  const { selectedCell: cell, rowStart } = selection;
  if (!cell || !sheet) return;
  // Cells are numbered row by row. With 3 columns, row 1, column 2 is 5; Tab makes it 6, which is
  // row 2, column 0. At either end the selection stays where it is.
  const next = Math.min(sheet.rows * sheet.cols - 1, Math.max(0, cell.row * sheet.cols + cell.col + by));
  // Passing `rowStart` on lets nextRow return to the column in which the user began, however many
  // Tabs came between.
  selection.selectCell({ row: Math.floor(next / sheet.cols), col: next % sheet.cols }, rowStart);
}
