import { readMergedJSON, writeMergedJSON } from '../../model/sharing/merge.ts';
import { toFormOf } from '../../model/values.ts';
import { tones } from '../base/control.ts';
import type { Text } from '../base/properties.ts';

export const blankCell = {
  id: '',
  /** The text, with character references. */
  text: '',
  icon: '',
  /** The height of the row; `width` is that of the column. They are shares: the cells fill the table, however large that is. */
  height: 36,
  width: 120,
  textAlign: 'left' as Text['textAlign'],
  fontWeight: 'normal' as Text['fontWeight'],
  fontStyle: 'normal' as Text['fontStyle'],
  textDecoration: 'none' as Text['textDecoration'],
  fontColor: tones.ink,
  fontSize: 14,
  fillColor: tones.paper,
  link: '',
  linkType: '',
  iconSize: 16,
  textPadding: 12,
  fillAlpha: 1,
};

/** A cell of a table. It keeps whatever further keys it was stored with. */
export type Cell = Readonly<typeof blankCell & Partial<Pick<Text, 'keepsLeft'>>>;
export type CellRow = readonly Cell[];
/** Rows of one length, from the top. */
export type Cells = readonly CellRow[];

export const headerLook: Partial<Cell> = { fontWeight: 'bold', fillColor: tones.wash };

/** Rows are replaced, never changed: so only the rows of an edit are checked, written and drawn again. */
const soundRows = new WeakMap<object, CellRow>();
const rowTexts = new WeakMap<CellRow, string>();

/** The cells of a stored text. What a cell lacks has its first value, and a broken text has no rows. */
export function readCells(text: string): Cells {
  const { gridLayout } = Object(readMergedJSON(text));
  const rows = (Array.isArray(gridLayout) ? gridLayout : []).filter((row) => Array.isArray(row) && row.length > 0).map(soundRow);
  const [first = []] = rows;
  if (rows.every(({ length }) => length === first.length)) return rows;
  // One person has added a row while another added or deleted a column.
  const width = rows.reduce((width, row) => Math.max(width, row.findLastIndex(({ text, icon }) => text || icon) + 1), first.length);
  const filler = (last: Cell, column: number) => ({ ...last, id: `${last.id}-${column}`, text: '', icon: '' });
  return rows.map((row) =>
    row.length === width ? row : Array.from({ length: width }, (_, column) => row[column] ?? filler(row.at(-1) as Cell, column)),
  );
}

export function writeCells(cells: Cells): string {
  const texts = cells.map((row) => {
    const text = rowTexts.get(row) ?? JSON.stringify(row);
    rowTexts.set(row, text);
    return text;
  });
  return writeMergedJSON({ gridLayout: cells }, `{"gridLayout":[${texts.join()}]}`);
}

function soundRow(stored: unknown[], index: number): CellRow {
  const known = soundRows.get(stored);
  if (known) return known;
  const cells = stored.map((cell, column) => soundCell(Object(cell), `cell-${index}-${column}`));
  const row = cells.every((cell, column) => cell === stored[column]) ? (stored as CellRow) : cells;
  soundRows.set(stored, row);
  return row;
}

const firstValues = Object.entries(blankCell);

function soundCell(cell: Record<string, unknown>, id: string): Cell {
  const lacking = firstValues.filter(([key, first]) => typeof cell[key] !== typeof first);
  if (lacking.length === 0 && cell.id) return cell as Cell;
  const mended = lacking.map(([key, first]) => [key, toFormOf(first, cell[key]) ?? first]);
  return { ...cell, ...Object.fromEntries(mended), id: String(cell.id || id) } as Cell;
}
