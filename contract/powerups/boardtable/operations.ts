import {
  type BoardTable,
  fieldValueIn,
  findField,
  findRow,
  isEmpty,
  type TableField,
  type TableFieldType,
  type TableRow,
} from './document.ts';
import { fieldFromSpec, readSpec, replyField, setCellFromSpec, toSpec } from './spec.ts';
import { displayText, type TablePerson } from './values.ts';

/** What the AI is asked to write in a table. It travels with the request, and comes back with its answer. */
export type TableOp = (
  | { readonly kind: 'fill'; readonly col: string; readonly replace: boolean }
  | { readonly kind: 'record'; readonly row: string; readonly replace: boolean }
  | { readonly kind: 'field'; readonly at?: number | undefined }
  | { readonly kind: 'rows'; readonly count: number }
) & {
  /** The user's own words. */
  readonly ask: string;
  readonly id?: string;
  /** The cells that it writes. */
  readonly cells?: readonly string[];
  /** The rows of the answer, by their ids. */
  readonly rows?: readonly string[];
};

/** The most pictures that the AI draws for a table at one time. */
export const mostTablePictures = 5;
/** The most rows of a table that a prompt for another program has. */
const mostRows = 30;

export const tableCellKey = (rowId: string, fieldId: string): string => `${rowId} ${fieldId}`;

/** Whether the AI can write in such a field: it knows no people, and gives no votes. */
export const isFillable = ({ type }: Pick<TableField, 'type'>): boolean => !/^(?:votes|icon|person)$/.test(type);

/** Whether the AI draws pictures to fill such a field. */
export const isOfPictures = ({ type }: Pick<TableField, 'type'>): boolean => type === 'media';

/** The rows in which something stands: there the AI has something to go by. In an empty table these are all. */
export function rowsWithContent({ rows }: BoardTable): TableRow[] {
  const written = rows.filter(({ cells }) => Object.values(cells).some((value) => !isEmpty(value)));
  return written.length > 0 ? written : [...rows];
}

export const emptyRows = (table: BoardTable, field: TableField): TableRow[] =>
  rowsWithContent(table).filter((row) => fieldValueIn(row, field) === undefined);

/** A field or a row that the model is to write, as one line. */
interface Line {
  readonly name: string;
  readonly about: string;
}

export interface OpRequest {
  readonly prompt: string;
  readonly op: TableOp;
  /** What the service's own model writes: it gets one line for each value. */
  readonly wanted: {
    readonly field?: string;
    readonly type?: TableFieldType;
    /** The fields in words, and in `form` the one that is written: what can be chosen there, it has to know. */
    readonly form?: string;
    readonly names: readonly string[];
    readonly lines: readonly Line[];
  };
  /** How many rows wait for the next time. */
  readonly left?: number;
}

/** What is asked for an operation, or why it cannot be. */
export function opRequest(table: BoardTable, op: TableOp, people: readonly TablePerson[] = []): OpRequest | { readonly msg: string } {
  const { cols } = table;
  const names = cols.map(inWords);
  const shown = cols.filter(({ type }) => !/^(?:icon|media|votes)$/.test(type));
  const told = (row: TableRow, but?: TableField): string =>
    shown.flatMap((field) => (field === but ? [] : pair(field, displayText(fieldValueIn(row, field), field, people)))).join(' | ');
  const lineOf = (row: TableRow, but?: TableField): Line => {
    const [first] = shown.filter((field) => field !== but);
    return { name: first ? displayText(fieldValueIn(row, first), first, people) : '', about: told(row, but) };
  };
  const data = (rows: readonly TableRow[]) => JSON.stringify(toSpec({ ...table, rows: [...rows] }, people));
  const answer = 'Answer with JSON like {"fields": [{"name": "…", "type": "text"}], "rows": [["…"]]}';
  const own = op.ask.trim() && ` ${op.ask.trim()}`;

  if (op.kind === 'rows') {
    const prompt = `Write ${op.count} more rows for this table.${own} ${answer}, with its fields and only the new rows. The table: ${data(table.rows.slice(-mostRows))}`;
    return {
      prompt,
      op,
      wanted: {
        names,
        lines: rowsWithContent(table).map((row) => lineOf(row)),
      },
    };
  }
  if (op.kind === 'record') {
    const row = findRow(table, op.row);
    const fields = row
      ? cols.filter((field) => isFillable(field) && !isOfPictures(field) && (op.replace || fieldValueIn(row, field) === undefined))
      : [];
    if (!row || fields.length === 0) return { msg: 'There is nothing to fill in this row.' };
    const prompt = `Write the fields ${fields.map(({ name }) => `"${name}"`).join(', ')} of this row.${own} ${answer}, with these fields and one row. The row: ${data([row])}`;
    const lines = fields.map((field) => ({ name: field.name, about: `${inWords(field)}, of ${told(row)}` }));
    return { prompt, op: { ...op, rows: [row.id], cells: fields.map(({ id }) => tableCellKey(row.id, id)) }, wanted: { names, lines } };
  }
  const field = op.kind === 'fill' ? findField(table, op.col) : undefined;
  if (op.kind === 'fill' && !field) return { msg: 'This field is gone.' };
  const all = field && op.kind === 'fill' && !op.replace ? emptyRows(table, field) : rowsWithContent(table);
  const rows = field && isOfPictures(field) ? all.slice(0, mostTablePictures) : all;
  if (rows.length === 0) return { msg: 'There is nothing to fill.' };
  const what = field ? `the field "${field.name}" (${field.type})` : 'a new field, with its name and type,';
  const prompt = `Write ${what} for each of these ${rows.length} rows.${own} ${answer}, with this one field and one row for each, in their order. The rows: ${data(rows)}`;
  return {
    prompt,
    op: { ...op, rows: rows.map(({ id }) => id), cells: field ? rows.map(({ id }) => tableCellKey(id, field.id)) : ['field'] },
    wanted: {
      ...(field && { field: field.name, type: field.type, form: inWords(field) }),
      names,
      lines: rows.map((row) => lineOf(row, field)),
    },
    left: all.length - rows.length,
  };
}

/** A field in words, as in: "State" (select: Open, Done). */
const inWords = ({ name, type, options = [] }: TableField): string =>
  `"${name}" (${type}${options.length > 0 ? `: ${options.map(({ l }) => l).join(', ')}` : ''})`;

const pair = (field: TableField, text: string): string[] => (text ? [`${field.name}: ${text}`] : []);

interface Answered {
  readonly op: TableOp;
  readonly reply: unknown;
  /** The table as it was when it was asked about: what people have written since stays. */
  readonly asked?: BoardTable | undefined;
  readonly people?: readonly TablePerson[] | undefined;
}

export const tableAIFailure = "AI couldn't complete that. Try again.";

/** Merges an answer into the table. Answers a sentence where the user has to hear something. */
export function applyOp(table: BoardTable, { op, reply, asked, people }: Answered): string | undefined {
  const spec = readSpec(reply);
  if (!spec || spec.rows.length === 0) return tableAIFailure;
  const write = (row: TableRow, field: TableField, given: unknown, onlyEmpty: boolean): boolean => {
    const before = asked && findRow(asked, row.id)?.cells[field.id];
    const isTouched = asked !== undefined && JSON.stringify(before) !== JSON.stringify(row.cells[field.id]);
    return !isTouched && setCellFromSpec(row, field, given, { onlyEmpty, people });
  };
  let count = 0;
  if (op.kind === 'rows') {
    const rows = spec.rows.slice(0, op.count).map((cells): TableRow => {
      const row: TableRow = { id: `r${crypto.randomUUID().slice(0, 8)}`, cells: {} };
      for (const field of table.cols) setCellFromSpec(row, field, cells[replyField(spec, field, table)], { people });
      return row;
    });
    const written = rows.filter(({ cells }) => Object.keys(cells).length > 0);
    table.rows.push(...written);
    return written.length > 0 ? undefined : tableAIFailure;
  }
  if (op.kind === 'record') {
    const row = findRow(table, op.row);
    for (const field of row ? table.cols : [])
      if (row && write(row, field, spec.rows[0]?.[replyField(spec, field, table)], !op.replace)) count++;
    return count > 0 || !row ? undefined : 'The AI has found nothing to write here.';
  }
  const rows = (op.rows ?? rowsWithContent(table).map(({ id }) => id)).map((id) => findRow(table, id));
  let field = op.kind === 'fill' ? findField(table, op.col) : undefined;
  if (op.kind === 'field') {
    const [first = { name: '' }] = spec.fields;
    field = fieldFromSpec(first, table.cols.length);
    table.cols.splice(op.at ?? table.cols.length, 0, field);
  }
  if (!field) return undefined;
  const column = Math.max(0, replyField(spec, field));
  for (const [index, row] of rows.entries())
    if (row && write(row, field, spec.rows[index]?.[column], op.kind === 'fill' && !op.replace)) count++;
  return count > 0 ? undefined : 'The AI has found nothing to write here.';
}
