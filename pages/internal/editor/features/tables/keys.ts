import { keyName } from '#common/utils/key-name.ts';
import type { TableAxis } from '../../components/tables/lines.ts';
import type { QZ_AdvancedDataGrid as Table } from '../../components/tables/QZ_AdvancedDataGrid.ts';
import type { QZ_AdvancedGridEditor as GridEditor } from './QZ_AdvancedGridEditor.ts';

type Keys = Readonly<Record<string, (grid: GridEditor, table: Table) => unknown>>;

const arrows: Readonly<Record<string, readonly [TableAxis, number]>> = {
  ArrowUp: ['row', -1],
  ArrowDown: ['row', 1],
  ArrowLeft: ['column', -1],
  ArrowRight: ['column', 1],
};

const leaving: Keys = { Tab: (grid, table) => tab(grid, table, 1), 'Shift+Tab': (grid, table) => tab(grid, table, -1) };

const whileWriting: Keys = {
  ...leaving,
  Escape: (grid) => grid.writing?.close(),
  Enter: (grid, table) => step(grid, table, 'row', 1),
  'Ctrl+s': ({ writing, editor }) => [writing?.close(), editor.save()],
};

/** The keys of a table that is selected as a whole; all others are those of the canvas. */
const ofTable: Keys = { Escape: (grid) => grid.remove(), Enter: (grid) => grid.selectAt('cell', {}) };

const erase: Keys[string] = (grid, { selection: { type } }) =>
  type === 'row' || type === 'column' ? grid.delete(type) : grid.edit((table) => table.updateSettings('text', ''));

const ofPart: Keys = {
  ...leaving,
  Escape: (grid) => grid.remove(),
  Enter: (grid, { selection }) => (selection.type === 'cell' ? grid.write() : grid.selectAt('cell', grid.place ?? {})),
  F2: (grid) => grid.write(),
  Delete: erase,
  Backspace: erase,
  'Ctrl+a': (grid) => grid.select({ type: 'table' }),
  'Ctrl+ ': (grid, { selection: { type, id } }) =>
    id && grid.select({ type: type === 'cell' ? 'row' : type === 'row' ? 'column' : 'cell', id }),
  'Ctrl+Enter': (grid, { selection }) => {
    const axis = selection.type === 'column' ? 'column' : 'row';
    grid.add(axis, grid.place?.[axis] ?? 0);
    grid.select(selection);
  },
  ...Object.fromEntries(
    Object.entries(arrows).flatMap(([key, [axis, by]]): [string, Keys[string]][] => [
      [key, (grid, table) => step(grid, table, axis, by)],
      [`Alt+${key}`, (grid) => grid.place && grid.move(axis, grid.place[axis], grid.place[axis] + by)],
    ]),
  ),
};

/** Undo, saving, the view, and keys of the system. */
const isOfWindow = /^(?:Ctrl\+(?:Shift\+)?z|Ctrl\+[ys01+=-]|F\d+|\w*Lock|Shift|Control|Alt|Meta| )$/;

/** The keys of an open table come before those of the canvas. A letter begins a new text in the selected cell. */
export function pressGridKey(grid: GridEditor, table: Table, event: KeyboardEvent): void {
  const { writing, editor } = grid;
  const target = event.target as Element;
  const isOurs = writing ? target === writing.field : (target.id === 'qzclipboard' || target === document.body) && editor.isHandlingPointer;
  if (!isOurs) return;
  const { type } = table.selection;
  const action = (writing ? whileWriting : type === 'table' ? ofTable : ofPart)[keyName(event)];
  const isLetter = /^\S$/u.test(event.key) && (event.getModifierState('AltGraph') || (!event.ctrlKey && !event.metaKey));
  if (action) {
    event.preventDefault();
    action(grid, table);
  } else if (isLetter && type !== 'table') grid.write();
  else if (writing || type === 'table' || isOfWindow.test(keyName(event))) return;
  // Left to the canvas, the others would copy, double or lock the whole table. The browser tells of what is copied and pasted.
  else if (!/^Ctrl\+[cxv]$/.test(keyName(event))) event.preventDefault();
  event.stopImmediatePropagation();
}

function step(grid: GridEditor, { selection: { type } }: Table, axis: TableAxis, by: number): void {
  const { place } = grid;
  grid.writing?.close();
  if (place && type !== 'table') grid.selectAt(type, { ...place, [axis]: place[axis] + by });
}

/** Goes through the cells as one reads them. After the last one a new row begins. */
function tab(grid: GridEditor, { cells }: Table, by: number): void {
  const { row = 0, column = 0 } = grid.place ?? {};
  const width = cells[0]?.length ?? 1;
  const next = row * width + column + by;
  grid.writing?.close();
  if (next === cells.length * width) grid.add('row', row);
  grid.selectAt('cell', { row: Math.floor(next / width), column: next % width });
}
