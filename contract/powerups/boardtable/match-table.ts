import { type BoardTable, fieldValueIn, isEmpty, setValue, type TableField, type TableRow } from './document.ts';
import { cellTextOf, type TablePerson, valueFrom } from './values.ts';

/** A new table takes over who has voted and who is named in the rows of the present one. Rows are known by their first field. */
export function keepVotesAndPeople(current: BoardTable, table: BoardTable, people: readonly TablePerson[] = []): void {
  const known = new Map(current.rows.map((row) => [keyOf(current, row, people), row]));
  known.delete('');
  for (const field of table.cols) {
    if (field.type !== 'votes' && field.type !== 'person') continue;
    const isSame = ({ type, name }: TableField) => type === field.type && name.toLowerCase() === field.name.toLowerCase();
    const before = current.cols.findLast(isSame);
    for (const row of before ? table.rows : []) {
      const value = known.get(keyOf(table, row, people))?.cells[before?.id ?? ''];
      if (!isEmpty(value)) setValue(row, field.id, structuredClone(value));
    }
  }
}

/** Numbers from a file look as those of the same field do here: mostly it has only their digits. */
export function keepFormats(current: BoardTable, table: BoardTable): void {
  for (const field of table.cols) {
    const isSame = ({ type, name }: TableField) => type === 'number' && name.trim().toLowerCase() === field.name.toLowerCase();
    const known = field.type === 'number' && !field.format ? current.cols.findLast(isSame) : undefined;
    if (known?.format) Object.assign(field, { format: { ...known.format }, w: Math.max(known.w, field.w) });
  }
}

/** Gives the fields and rows of a new version of a table the ids that they have in the present one, where they are the same. */
export function matchTable(current: BoardTable, next: BoardTable, people: readonly TablePerson[] = []): void {
  const left = new Set(current.cols);
  const nameOf = ({ name }: TableField) => name.trim().toLowerCase();
  for (const field of next.cols) {
    const known = [...left].find((each) => nameOf(each) === nameOf(field));
    if (!known) continue;
    left.delete(known);
    const before = field.id;
    const isSame = known.type === field.type;
    const texts = next.rows.map((row) => cellTextOf(fieldValueIn(row, field), field, people));
    // What the AI does not say of a field stays, and its options keep their colours.
    Object.assign(field, structuredClone(known), isSame ? {} : { type: field.type, options: field.options }, { name: field.name });
    for (const [index, row] of next.rows.entries()) {
      const value = row.cells[before];
      delete row.cells[before];
      setValue(row, field.id, isSame && field.options ? valueFrom(texts[index] ?? '', field, people) : value);
    }
  }
  const rows = new Set(current.rows);
  const takeOver = (row: TableRow, known: TableRow | undefined) => {
    if (!known || !rows.delete(known)) return false;
    Object.assign(row, { id: known.id, ...(known.st && { st: known.st }), ...(known.fill && { fill: known.fill }) });
    // What the AI cannot write is none of its answer.
    for (const { id, type } of next.cols) if (type === 'icon' && known.cells[id]) row.cells[id] = known.cells[id];
    return true;
  };
  const found = next.rows.filter((row) => {
    const key = keyOf(next, row, people);
    return !takeOver(row, key ? [...rows].find((each) => keyOf(current, each, people) === key) : undefined);
  });
  // A row whose first cell has changed is known by its place.
  for (const row of found) takeOver(row, next.rows.length === current.rows.length ? current.rows[next.rows.indexOf(row)] : undefined);
}

/** What a row is known by: the text of its first field. */
const keyOf = ({ cols: [first] }: BoardTable, row: TableRow, people: readonly TablePerson[]): string =>
  first ? cellTextOf(fieldValueIn(row, first), first, people).trim().toLowerCase() : '';
