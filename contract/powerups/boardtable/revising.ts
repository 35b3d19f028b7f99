import { isRecord } from '../../plain-data.ts';
import { type BoardTable, findOption, newId, type TableField, type TableRow } from './document.ts';
import { fieldFromSpec, readSpec, setCellFromSpec, type TableSpec, toSpec } from './spec.ts';
import { optionId, type TablePerson } from './values.ts';

type From = number | null | undefined;

/** A table that the AI has changed, with where each field and each row has stood. */
export interface RevisedSpec extends TableSpec {
  readonly from: { readonly fields: readonly From[]; readonly rows: readonly From[] };
}

/** Reads a revised table from an answer of the AI. Undefined where the answer does not say what the table was before. */
export function readRevised(given: unknown): RevisedSpec | undefined {
  const spec = readSpec(given);
  const { from } = Object(typeof given === 'string' && spec ? JSON.parse(given) : given);
  return spec && isRecord(from) && Array.isArray(from.fields) && Array.isArray(from.rows) ? { ...spec, from: from as never } : undefined;
}

export function reviseTable(table: BoardTable, { fields, rows, fills, from }: RevisedSpec, people: readonly TablePerson[] = []): void {
  const told = toSpec(table, people);
  const knownField = (index: number) => table.cols[from.fields[index] ?? -1];
  const cols = fields.map((given, index): TableField => {
    const known = knownField(index);
    if (!known) return fieldFromSpec(given, index);
    const { name = known.name, summary, format, align } = given;
    const { summary: _, format: __, align: ___, ...kept } = known;
    const look = Object.entries({ summary, format, align }).filter(([, value]) => value);
    return { ...kept, ...Object.fromEntries(look), ...(name !== known.name.trim() && { name }) };
  });
  const toldCell = (row: number, column: number) => told.rows[from.rows[row] ?? -1]?.[from.fields[column] ?? -1];
  const isSame = (row: number, column: number) => {
    const before = toldCell(row, column);
    return before !== undefined && JSON.stringify(before) === JSON.stringify(rows[row]?.[column]);
  };
  for (const [column, field] of cols.entries())
    renameOptions(
      field,
      rows.map((cells, row) => [toldCell(row, column), cells[column]] as const),
    );
  const revised = rows.map((cells, index): TableRow => {
    const known = table.rows[from.rows[index] ?? -1];
    const row: TableRow = known ? structuredClone(known) : { id: newId('r'), cells: {} };
    for (const [column, field] of cols.entries()) {
      if (isSame(index, column)) continue;
      const before = row.cells[field.id];
      delete row.cells[field.id];
      // A text that is no value of the field leaves the one that is there.
      if (!setCellFromSpec(row, field, cells[column], { people }) && before !== undefined && cells[column] !== '')
        row.cells[field.id] = before;
    }
    if (fills?.[index]) row.fill = fills[index];
    else if (fills) delete row.fill;
    return row;
  });
  for (const [index, field] of cols.entries()) {
    const { options } = fields[index] ?? {};
    if (field.options && options && String(options) !== String(told.fields[from.fields[index] ?? -1]?.options))
      takeOptions(field, options, revised);
  }
  const kept = new Set(cols.map(({ id }) => id));
  for (const row of revised) for (const id of Object.keys(row.cells)) if (!kept.has(id)) delete row.cells[id];
  Object.assign(table, { cols, rows: revised });
}

/** Keeps the named options, in that order, and behind them those that cells still use. */
function takeOptions(field: TableField, labels: readonly string[], rows: readonly TableRow[]): void {
  const named = labels.flatMap((label) => optionId(field, label) ?? []);
  const used = new Set([...named, ...rows.flatMap(({ cells }) => [cells[field.id]].flat() as unknown[])]);
  field.options = [...named, ...(field.options ?? []).flatMap(({ id }) => (named.includes(id) ? [] : id))]
    .filter((id) => used.has(id))
    .flatMap((id) => findOption(field, id) ?? []);
}

/** A choice that says something else in all of its rows, as in another language, is the same one with another name. */
function renameOptions(field: TableField, cells: readonly (readonly [before: unknown, now: unknown])[]): void {
  for (const option of field.type === 'select' ? (field.options ?? []) : []) {
    const texts = new Set(cells.flatMap(([before, now]) => (contentOf(before) === option.l ? String(contentOf(now)) : [])));
    const [name] = texts;
    const isTaken = field.options?.some(({ l }) => l === name);
    if (texts.size === 1 && name && !isTaken) option.l = name;
  }
}

const contentOf = (cell: unknown) => (isRecord(cell) && 'value' in cell ? cell.value : cell);
