/*
 * Lets an edit to a board table still land when others have given a field another type meanwhile.
 * While an edit is made, `seenIn` compares two merged tables and their patch and records the
 * types, options and readers that the edit relied on. When it is applied, `applySeen` repeats the
 * edit's own conversions on the current table and applies the rest, going through `applyAcross`
 * and `take` where a written field has another type by now. `lostBetween` and `unfitIn` collect
 * the texts that the new type cannot hold. Conversions work on stored rows, so merged tables are
 * turned into these and back.
 */
import { currencyOf } from '#contract/currencies.ts';
import { customsOf } from '#contract/locale.ts';
import { isRecord } from '#contract/plain-data.ts';
import { convertedValue, convertField, type Readers } from '#contract/powerups/boardtable/converting.ts';
import {
  type BoardTable,
  fieldValueIn,
  isEmpty,
  setValue,
  type TableField,
  type TableRow,
  type TableValue,
} from '#contract/powerups/boardtable/document.ts';
import { type MergedRow, rowForMerging, rowFromMerged, storedValue, tableFromMerged } from '#contract/powerups/boardtable/merging.ts';
import { cellTextOf, type TablePerson } from '#contract/powerups/boardtable/values.ts';
import type { InSteps } from '#editor/model/sharing/in-steps.ts';
import { applyPatch, type Patch, patchBetween } from '#editor/model/sharing/patch.ts';

export type MergedTable = Omit<BoardTable, 'rows'> & { readonly rows: readonly MergedRow[] };

/**
 * In a `SeenFields` record options come along for select and multi fields alone, cut down to those
 * that the edit mentions. Where they are missing, the field's present options stay when the
 * earlier field is rebuilt.
 */
type SeenField = Pick<TableField, 'id' | 'type' | 'options'>;

/** How whoever made an edit saw the fields in which it writes: others may have given them another type meanwhile. */
export interface SeenFields extends Readers {
  readonly fields: readonly SeenField[];
  /** The edit has converted these to their type. `rest` is what it has done besides. */
  readonly converted?: { readonly ids: readonly string[]; readonly rest?: Patch | undefined };
}

/** Nothing for an edit that writes in no cell. */
export function* seenIn(
  before: MergedTable,
  after: MergedTable,
  patch: Patch,
  people: () => readonly TablePerson[],
  isUndo = false,
): InSteps<SeenFields | undefined> {
  const ids = convertedIn(before.cols, after.cols);
  // The types on both sides count, since reading a number and making one both need the currency.
  // From number to text the set holds both types and the currency goes along; from text to date
  // neither currency nor people do.
  const types = new Set([...before.cols, ...after.cols].flatMap(({ id, type }) => (ids.includes(id) ? type : [])));
  const readers = {
    hasDecimalComma: customsOf().hasDecimalComma,
    ...(types.has('number') && { currency: currencyOf() }),
    ...(types.has('person') && { people: people().map(({ id, name }) => ({ id, name })) }),
  };
  // Without a conversion `types` is empty, so the readers hold only the decimal comma. People are
  // added if a person field is written, and then just those whose ids occur in the patch's JSON.
  if (ids.length === 0) {
    const fields = fieldsIn(patch, after.cols);
    const named = fields.some(({ type }) => type === 'person') ? people().filter(({ id }) => JSON.stringify(patch).includes(id)) : [];
    return fields.length > 0 ? { fields, ...readers, ...(named.length > 0 && { people: named }) } : undefined;
  }
  // Converting `before` first leaves in `rest` only what the edit did beyond the conversion. The
  // conversion itself travels as ids and types, so `applySeen` can repeat it on cells that have
  // changed since.
  const converted = convert(before, after.cols, ids, readers);
  // Each yield lets whoever drives the generator pause between two passes over the whole table.
  yield;
  const rest = patchBetween(converted, after, [], '', isUndo);
  yield;
  // Converted fields are listed with their new type, because `convert` reads the target type from
  // this list. The filter on the next line keeps them from being listed twice.
  const known = after.cols.flatMap(({ id, type }) => (ids.includes(id) ? { id, type } : []));
  const others = rest ? fieldsIn(rest, after.cols).filter(({ id }) => !ids.includes(id)) : [];
  return { fields: [...known, ...others], ...readers, converted: { ids, ...(rest && { rest }) } };
}

/** Whether somebody has given one of these fields another type since, or this edit does so. */
export const areCrossing = (cols: readonly TableField[], { fields, converted }: SeenFields): boolean =>
  converted !== undefined || crossedIn(cols, fields).length > 0;

/** The fields that have another type in the one table than in the other. */
export const convertedIn = (before: readonly TableField[], after: readonly TableField[]): readonly string[] => {
  // The same array means the same types. Otherwise a field counts only if both tables have it: an
  // added one has no earlier type, and a removed one is not visited.
  if (before === after) return [];
  const types = new Map(before.map(({ id, type }) => [id, type]));
  return after.flatMap(({ id, type }) => (types.has(id) && types.get(id) !== type ? id : []));
};

/** Which of these words stood in cells of a field that has another type now, and do not fit there. */
export function lostBetween(before: BoardTable, now: BoardTable, words: readonly string[]): readonly string[] {
  const [wanted, rows] = [new Set(words), new Set(now.rows.map(({ id }) => id))];
  return convertedIn(before.cols, now.cols).flatMap((id) => {
    // Clones keep the fields of both tables as they are, whatever converting does to the objects
    // it is handed.
    const [old, field] = [before.cols, now.cols].map((cols) => structuredClone(cols.find((each) => each.id === id)));
    if (!old || !field) return [];
    return before.rows.flatMap((row) => {
      const value = fieldValueIn(row, old);
      const text = rows.has(row.id) ? cellTextOf(value, old) : '';
      return wanted.has(text) && isEmpty(convertedValue(value, { row, before: old, field })) ? text : [];
    });
  });
}

/** The texts that a patch writes into cells of fields which have another type by now, and which don't fit there. */
export function unfitIn(patch: string, now: BoardTable): readonly string[] {
  // The record travels inside the serialised patch under `seen`. Without it there are no fields to
  // compare, and the result is empty.
  const { seen, ...change } = JSON.parse(patch) as Patch & { readonly seen?: SeenFields };
  const crossed = crossedIn(now.cols, seen?.fields ?? []);
  const part = partOf(change, 'rows');
  if (crossed.length === 0 || !part || !('changed' in part)) return [];
  const rows = new Map(now.rows.map((row) => [row.id, row]));
  return crossed.flatMap((before) => {
    const field = structuredClone(now.cols.find(({ id }) => id === before.id)) as TableField;
    // The field as the edit saw it: the present one with the earlier type, and any recorded
    // options, laid over it.
    const old = { ...field, ...before };
    return part.changed.flatMap(([names, cells]) => {
      // A row can go by several names. The first one that the table still knows is taken, and a
      // row found under none of them yields nothing.
      const row = names.map((name) => rows.get(name)).find(Boolean);
      const cell = cellsOf(cells).find(([id]) => id === before.id)?.[1];
      // Words may be set within the cell's `content` or together with the whole cell. A finer
      // change carries no complete value to test, so it is passed over.
      const written = partOf(cell, 'content') ?? cell;
      const value = written && 'set' in written ? (written.set as TableValue) : undefined;
      if (!row || isEmpty(value) || !isEmpty(convertedValue(value, { row, before: old, field }, seen))) return [];
      return cellTextOf(value, old) || [];
    });
  });
}

/** Does an edit to a table in which others have converted fields, or converts what they have written since. */
export function applySeen(table: MergedTable, patch: Patch, { converted, fields, ...readers }: SeenFields): unknown {
  // Converting the current table, instead of bringing over cells converted earlier, includes what
  // others have written since. `rest` was measured against a converted table, so it has to come
  // after this step.
  const current = converted ? convert(table, fields, converted.ids, readers) : table;
  const change = converted ? converted.rest : patch;
  if (!change) return current;
  // Compared after the edit's own conversions, so what remains are the types that others have
  // given.
  const crossed = crossedIn(current.cols, fields);
  return crossed.length > 0 && 'keys' in change ? applyAcross(current, change, crossed, readers) : applyPatch(current, change);
}

function convert(table: MergedTable, fields: readonly SeenField[], ids: readonly string[], readers: Readers): MergedTable {
  // `convertField` works on the table it gets, so the columns are cloned to spare the caller's.
  // The rows go back to their merged form by the converted columns, not by the old ones.
  const stored = { ...(tableFromMerged(table) as BoardTable), cols: structuredClone(table.cols) };
  for (const { id, type } of fields) if (ids.includes(id)) convertField(stored, { fieldId: id, type }, readers);
  return { ...stored, rows: stored.rows.map((row) => rowForMerging(row, stored.cols)) };
}

const crossedIn = (cols: readonly TableField[], fields: readonly SeenField[]) =>
  fields.filter(({ id, type }) => cols.some((field) => field.id === id && field.type !== type));

type Cells = readonly (readonly [fieldId: string, Patch | null])[];

/**
 * Undefined says that there is no such part. Null is a part in its own right, which `take` treats
 * as a cell without a value.
 */
const partOf = (patch: Patch | null | undefined, name: string) =>
  patch && 'keys' in patch ? patch.keys.find(([key]) => key === name)?.[1] : undefined;

const cellsOf = (patch: Patch): Cells => {
  const cells = partOf(patch, 'cells');
  return cells && 'keys' in cells ? cells.keys : [];
};

/** The fields in whose cells a patch writes, with the options that it chooses. */
function fieldsIn(patch: Patch, cols: readonly TableField[]): SeenField[] {
  const rows = partOf(patch, 'rows');
  const changed = rows && 'changed' in rows ? rows.changed.flatMap(([, row]) => cellsOf(row).map(([id]) => id)) : [];
  const ids = new Set([...changed, ...newRowsIn(patch).flatMap(({ cells }) => Object.keys(cells))]);
  if (ids.size === 0) return [];
  let text: string | undefined;
  // The JSON is made at the first question and then kept, so a patch that writes in no tables with
  // choices goes without it. An option counts as chosen if its id occurs anywhere in the rows
  // part.
  const isChosen = (id: string) => {
    text ??= JSON.stringify(rows);
    return text.includes(id);
  };
  return cols.flatMap(({ id, type, options }) => {
    const chosen = /^(?:select|multi)$/.test(type) ? options?.filter((option) => isChosen(option.id)) : undefined;
    return ids.has(id) ? { id, type, ...(chosen && { options: chosen }) } : [];
  });
}

/** Rows that come with a patch as a whole. */
function newRowsIn(patch: Patch): readonly MergedRow[] {
  // `set` replaces the whole list of rows, `placed` brings single ones. Entries without a record
  // of cells are dropped, so callers can read `cells` unchecked.
  const rows = partOf(patch, 'rows');
  const given = rows && 'set' in rows ? rows.set : rows && 'placed' in rows ? rows.placed.map(({ value }) => value) : [];
  return (Array.isArray(given) ? given : []).filter((row) => isRecord(row) && isRecord(row.cells));
}

/** The cells of converted fields are converted, too. What does not fit takes the place of nothing. */
function applyAcross(
  table: MergedTable,
  patch: Extract<Patch, { keys: unknown }>,
  crossed: readonly SeenField[],
  readers: Readers,
): unknown {
  const ids = new Set(crossed.map(({ id }) => id));
  const written = new Map<string, Cells>();
  const keys = patch.keys.map(([key, part]) => {
    if (key !== 'rows' || !part || !('changed' in part)) return [key, part] as const;
    const changed = part.changed.map(([names, row]) => {
      // Splits each changed row: what it writes into crossed fields waits in `written`, the rest
      // stays in the patch. Applied directly, a change made for the earlier type would meet a
      // value of the present one.
      const [own, others] = [cellsOf(row).filter(([id]) => ids.has(id)), cellsOf(row).filter(([id]) => !ids.has(id))];
      // Kept under each name of the row, as the lookup further down goes by the id that the row
      // has after patching.
      for (const name of names) if (own.length > 0) written.set(name, own);
      const parts = 'keys' in row ? row.keys.map(([name, each]) => [name, name === 'cells' ? { keys: others } : each] as const) : [];
      return [names, 'keys' in row ? { keys: parts } : row] as const;
    });
    return [key, { ...part, changed }] as const;
  });
  const next = applyPatch(table, { keys }) as MergedTable;
  const cols = next.cols.map((field) => (ids.has(field.id) ? tidied(structuredClone(field)) : field));
  const news = new Set(newRowsIn(patch).map(({ id }) => id));
  const rows = next.rows.map((row) => {
    // A new row has all its cells in crossed fields read again, an existing row just those that
    // the patch writes. Rows with neither pass through untouched.
    const cells = news.has(row.id) ? Object.entries(row.cells).filter(([id]) => ids.has(id)) : written.get(row.id);
    if (!cells) return row;
    // Cells of a new row that still follow the earlier type are left out here, because
    // `rowFromMerged` goes by the present columns. `take` puts them in afterwards.
    const others = Object.fromEntries(Object.entries(row.cells).filter(([id]) => !(news.has(row.id) && ids.has(id))));
    const stored = structuredClone(rowFromMerged({ ...row, cells: others }, cols));
    for (const [id, cell] of cells) {
      const [before, field] = [crossed.find((each) => each.id === id), cols.find((each) => each.id === id)];
      // A cell of a new row is a finished value and no patch, so it is wrapped as `set`.
      if (before && field)
        take(stored, { before: { ...field, ...before }, field }, (news.has(row.id) ? { set: cell } : cell) as Patch | null, readers);
    }
    return rowForMerging(stored, cols);
  });
  return { ...next, cols, rows };
}

/**
 * Writes one cell into `row` in place: the change is carried out in the type that the edit saw,
 * and its result is converted to the type that the field has now.
 */
function take(
  row: TableRow,
  cell: { before: TableField; field: TableField },
  patch: Patch | null | { set: unknown },
  readers: Readers,
): void {
  const { before, field } = cell;
  const words = partOf(patch, 'content');
  // The words that this one has seen and changed were others.
  const isWhole = words && 'set' in words;
  // A partial change only makes sense on a value of the type it was made for, so the present value
  // is converted back first. The list of options is copied so that additions to it do not reach
  // `before`.
  const shown = () => {
    const value = convertedValue(
      row.cells[field.id],
      { row, before: field, field: { ...before, options: [...(before.options ?? [])] } },
      readers,
    );
    return rowForMerging({ ...row, cells: value === undefined ? {} : { [field.id]: value } }, [before]).cells[field.id];
  };
  // Words set whole stand for themselves, a `set` starts from nothing, and a finer change goes
  // onto the value converted back. Null leaves no value at all.
  const merged = isWhole ? words.set : patch ? applyPatch('set' in patch ? undefined : shown(), patch) : undefined;
  const value = storedValue(merged, before.type) as TableValue | undefined;
  const next = convertedValue(value, { row, before, field }, readers);
  // Emptying a cell goes through, but words that do not fit leave it alone. If "abc" converts to
  // nothing in what is now a number field, a cell that holds 5 keeps its 5.
  if (isEmpty(value) || !isEmpty(next)) setValue(row, field.id, next);
}

/** An option that somebody has added to a field which has none any more. */
function tidied(field: TableField): TableField {
  // Deletes in place, which is why `applyAcross` passes a clone.
  if (field.type !== 'select' && field.type !== 'multi') delete field.options;
  return field;
}
