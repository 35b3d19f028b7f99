import type { MenuItem } from '#common/widgets/menu.ts';
import type { Axis } from '#contract/powerups/spreadsheet.ts';
import { copyCells, pasteCells } from './clipboard.ts';
import type { QZ_Spreadsheet_ID } from './QZ_Spreadsheet_ID.ts';

/** For the selected cells, or with an axis for rows or columns alone. */
export function gridMenu(spreadsheet: QZ_Spreadsheet_ID, axis?: Axis): MenuItem[] {
  const copy = { label: 'Copy', shortcut: 'Ctrl C', run: () => copyCells(spreadsheet) };
  if (spreadsheet.isReadonly) return [copy];
  const ofLines = (each: Axis): MenuItem[] => (axis === undefined || axis === each ? ['line', ...lineItems(spreadsheet, each)] : []);
  const canFit = axis !== 'rows' && !spreadsheet.isFitted;
  return [
    { label: 'Cut', shortcut: 'Ctrl X', run: () => copyCells(spreadsheet, true) },
    copy,
    { label: 'Paste', shortcut: 'Ctrl V', run: () => void pasteCells(spreadsheet) },
    ...ofLines('rows'),
    ...ofLines('cols'),
    canFit && { label: 'Fit columns to width', run: () => spreadsheet.fitColumnsToWidth() },
    'line',
    { label: 'Clear format', icon: 'eraser', run: () => spreadsheet.ofCells('clearFormat') },
  ];
}

/** What can be done to the rows or columns of the selection. */
export function lineItems(spreadsheet: QZ_Spreadsheet_ID, axis: Axis): MenuItem[] {
  const [name, before, behind] = axis === 'rows' ? ['row', 'above', 'below'] : ['column', 'left', 'right'];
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
      run: () => spreadsheet.deleteLines(axis),
    },
  ];
}
