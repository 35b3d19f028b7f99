/*
 * Declares what can be done with the selected cells and builds the menus of the grid from it. A
 * command is plain data: a label, sometimes keys or a condition, and a `run` that gets the
 * spreadsheet. `gridMenu` binds the cell commands to one spreadsheet and puts the items for rows
 * and columns among them. The look commands don't appear in that menu; they are exported as a list
 * of their own.
 */
import { type Command, commandItem } from '#common/widgets/command.ts';
import type { MenuItem } from '#common/widgets/menu.ts';
import type { SheetAxis } from '#contract/powerups/spreadsheet.ts';
import { copyCells, pasteIntoSheet } from './clipboard.ts';
import { makeChart } from './make-chart.ts';
import type { QZ_Spreadsheet_ID } from './QZ_Spreadsheet_ID.ts';

const isWritable = ({ isReadonly }: QZ_Spreadsheet_ID) => !isReadonly;

/** What can be done with the selected cells. The keys of the clipboard are the browser's own. */
export const cellCommands = {
  cut: { label: 'Cut', shownKey: 'Ctrl+x', isOffered: isWritable, run: (spreadsheet) => copyCells(spreadsheet, true) },
  copy: { label: 'Copy', shownKey: 'Ctrl+c', run: (spreadsheet) => copyCells(spreadsheet) },
  paste: { label: 'Paste', shownKey: 'Ctrl+v', isOffered: isWritable, run: pasteIntoSheet },
  fit: {
    label: 'Fit columns to width',
    isOffered: (spreadsheet) => isWritable(spreadsheet) && !spreadsheet.isFitted,
    run: (spreadsheet) => spreadsheet.fitColumnsToWidth(),
  },
  chart: {
    label: 'Make a chart',
    icon: 'chart-bar',
    // Fewer than three selected cells are not offered a chart.
    isOffered: (spreadsheet) => isWritable(spreadsheet) && spreadsheet.selection.cells.length > 2,
    run: (spreadsheet) => void makeChart(spreadsheet),
  },
  clearFormat: { label: 'Clear format', icon: 'eraser', isOffered: isWritable, run: (spreadsheet) => spreadsheet.ofCells('clearFormat') },
} as const satisfies Readonly<Record<string, Command<QZ_Spreadsheet_ID>>>;

/**
 * The key comes from the first letter of the name, so 'italic' gives Ctrl+i. A further look needs
 * a name with another first letter.
 */
const look = (name: 'bold' | 'italic' | 'underline', label: string, change: 'toggleBold' | 'toggleItalic' | 'toggleUnderline') =>
  ({
    label,
    icon: name,
    keys: [`Ctrl+${name.charAt(0)}`],
    isOn: ({ formatOfSelected }) => formatOfSelected[name],
    run: (spreadsheet) => spreadsheet.ofCells(change),
  }) satisfies Command<QZ_Spreadsheet_ID>;

/** How the words in the selected cells look. */
export const lookCommands = [
  look('bold', 'Bold', 'toggleBold'),
  look('italic', 'Italic', 'toggleItalic'),
  look('underline', 'Underline', 'toggleUnderline'),
];

/** The menu of the selected cells, or with an axis that of rows or columns alone. */
export function gridMenu(spreadsheet: QZ_Spreadsheet_ID, axis?: SheetAxis): MenuItem[] {
  const item = (name: keyof typeof cellCommands) => commandItem<QZ_Spreadsheet_ID>(cellCommands[name], spreadsheet);
  // Gives nothing to readers or for the axis that wasn't asked for. Without an axis, rows and
  // columns each get their group, with a line before it.
  const ofLines = (each: SheetAxis): MenuItem[] =>
    spreadsheet.isReadonly || (axis !== undefined && axis !== each) ? [] : ['line', ...lineItems(spreadsheet, each)];
  return [
    ...(['cut', 'copy', 'paste'] as const).map(item),
    ...ofLines('rows'),
    ...ofLines('cols'),
    axis !== 'rows' && item('fit'),
    'line',
    item('chart'),
    item('clearFormat'),
  ];
}

/** What can be done to the rows or columns of the selection. */
export function lineItems(spreadsheet: QZ_Spreadsheet_ID, axis: SheetAxis): MenuItem[] {
  const [name, before, behind] = axis === 'rows' ? ['row', 'above', 'below'] : ['column', 'left', 'right'];
  // Both ends are included: rows 2 to 4 make a count of 3, and 'Insert 3 rows below' puts them at
  // index 5. Without selected lines it falls back to the first one.
  const [from, to] = spreadsheet.selection.linesOf(axis) ?? [0, 0];
  const count = to - from + 1;
  const what = count > 1 ? `${count} ${name}s` : name;
  return [
    { label: `Insert ${what} ${before}`, run: () => spreadsheet.insertLines(axis, from, count) },
    { label: `Insert ${what} ${behind}`, run: () => spreadsheet.insertLines(axis, to + 1, count) },
    {
      label: `Delete ${what}`,
      danger: true,
      disabled: count >= (spreadsheet.document?.[axis] ?? 0),
      // Takes only the axis, since the spreadsheet finds the lines itself. The item is disabled
      // when the selection covers all of them, so a sheet keeps at least one.
      run: () => spreadsheet.deleteLines(axis),
    },
  ];
}
