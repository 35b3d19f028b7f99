import { encodedJSON } from '#contract/powerups/document.ts';
import { getCellId, parseCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { isFormula } from '#contract/powerups/spreadsheet/formats.ts';
import { lineNames, type NamedSheet, namesToKeep, ofCells, type SheetAxis } from '#contract/powerups/spreadsheet/lines.ts';
import { nameReferences, placeReferences } from '#contract/powerups/spreadsheet/references.ts';
import { rearrange, type Worksheet } from '#contract/powerups/spreadsheet.ts';
import type { PartlyRead } from '#editor/model/sharing/merge.ts';
import { applyPatch, type Patch } from '#editor/model/sharing/patch.ts';
import { arrangedBetween, arrangedBy, arrangedTo, recalled } from './arranging.ts';
import { type Cells, mostCells, SheetText } from './SheetText.ts';

type Names = ReturnType<typeof lineNames>;
type Extent = Pick<Worksheet, 'rows' | 'cols' | 'lines'>;

/**
 * Merges what people write in cells, and the lines that come, go and move, without reading the whole text. The patches are those of
 * `NamedSheet`. `sheetOf` answers what a text holds, if somebody has read it.
 */
export const readPartly = (sheetOf: (text: string) => Worksheet | undefined): PartlyRead => ({
  recalled,

  difference(before, after) {
    const arranged = arrangedBetween(before, after);
    if (arranged) return arranged;
    const [old, now] = SheetText.difference(before, after) ?? [];
    const [one, other] = [before, after].map((text) => SheetText.of(text)?.extent);
    if (!old || !now || !one || !other) return undefined;
    const [names, grown] = [lineNames(one), lineNames(other)];
    const areSame = names.rows === grown.rows && names.cols === grown.cols;
    const lines = ({ rows, cols }: Names) => (areSame ? {} : { rows: rows.map((id) => ({ id })), cols: cols.map((id) => ({ id })) });
    return [
      { ...lines(names), cells: named(old, names) },
      { ...lines(grown), cells: named(now, grown) },
    ];
  },

  patched(text, patch) {
    const parts = new Map('keys' in patch ? patch.keys : []);
    const cells = parts.get('cells');
    const hasOthers = [...parts.keys()].some((name) => !['rows', 'cols', 'cells'].includes(name));
    if (hasOthers || !parts.size || (cells !== undefined && (!cells || !('keys' in cells)))) return undefined;
    const changed = cells ? cells.keys.map(([key]) => key) : [];
    const arranged = () => {
      const sheet = sheetOf(text);
      const arrange = (draft: Worksheet) => rearrange(draft, (named) => applyPatch(named, patch) as NamedSheet, changed);
      return sheet && arrangedBy(arrange, sheet, text, changed);
    };
    const known = changed.length > mostCells ? arrangedTo(text, patch) : undefined;
    return known ?? written(text, parts, changed, sheetOf) ?? arrangedTo(text, patch) ?? arranged();
  },
});

/** Where cells are written alone, and lines that come at the end. */
function written(
  text: string,
  parts: ReadonlyMap<string, Patch | null>,
  changed: readonly string[],
  sheetOf: (text: string) => Worksheet | undefined,
): string | undefined {
  const [stored, whole] = changed.length > mostCells ? [undefined, sheetOf(text)] : [SheetText.of(text), undefined];
  const extent = stored?.extent ?? whole;
  if (!extent) return undefined;
  if ((['rows', 'cols'] as const).some((axis) => hasSizes(parts.get(axis)))) return undefined;
  const before = lineNames(extent);
  const grown = (axis: SheetAxis) => {
    const lines = parts.get(axis);
    const list =
      lines &&
      (applyPatch(
        before[axis].map((id) => ({ id })),
        lines,
      ) as readonly { readonly id: string }[]);
    return list ? list.map(({ id }) => id) : before[axis];
  };
  const names = { rows: grown('rows'), cols: grown('cols') };
  if (!before.rows.every((id, row) => id === names.rows[row]) || !before.cols.every((id, col) => id === names.cols[col])) return undefined;
  const places = { rows: placesOf(names.rows), cols: placesOf(names.cols) };
  const keys = changed.map((key) => {
    const [kind, row = '', col = ''] = key.split(' ');
    const [down, across] = [places.rows.get(row), places.cols.get(col)];
    return down === undefined || across === undefined ? '' : `${kind} ${getCellId(down, across)}`;
  });
  if (keys.includes('')) return undefined;
  const present = named(Object.fromEntries(keys.map((key) => [key, stored ? stored.valueOf(key) : valueIn(whole, key)])), names);
  const cells = parts.get('cells');
  const now = (cells ? applyPatch(present, cells) : {}) as Cells;
  const placed = (value: unknown) => (isFormula(value) ? placeReferences(value, places) : value);
  const lines = { rows: namesToKeep(names.rows), cols: namesToKeep(names.cols) };
  const isSameExtent = names.rows === before.rows && names.cols === before.cols;
  const next = Object.fromEntries(changed.map((key, index) => [keys[index], placed(now[key])]));
  const grownTo = isSameExtent
    ? extent
    : { rows: names.rows.length, cols: names.cols.length, ...((lines.rows || lines.cols) && { lines }) };
  return stored ? stored.with(next, grownTo) : whole && filled(next, grownTo, whole, text);
}

const hasSizes = (lines: Patch | null | undefined): boolean =>
  lines !== undefined &&
  !(lines && 'placed' in lines && lines.changed.length === 0 && lines.placed.every(({ value }) => !('size' in Object(value))));

const valueIn = (sheet: Worksheet | undefined, key: string): unknown => {
  const [kind, id = ''] = key.split(' ') as [(typeof ofCells)[number], string];
  return sheet?.[kind][id];
};

/** The text with something else in so many cells that all of it is written. */
function filled(cells: Cells, { rows, cols, lines }: Extent, sheet: Worksheet, text: string): string {
  const names = lineNames({ rows, cols, ...(lines && { lines }) });
  const fill = (draft: Worksheet) => {
    for (const [key, value] of Object.entries(cells)) writeCell(draft, key, value);
    Object.assign(draft, { rows, cols, ...(lines && { lines }) });
  };
  const seen = Object.keys(cells).flatMap((key) => {
    const [kind, id = ''] = key.split(' ');
    const { row = -1, col = -1 } = parseCellId(id) ?? {};
    const [down, across] = [names.rows[row], names.cols[col]];
    return down && across ? `${kind} ${down} ${across}` : [];
  });
  const kinds = new Set(Object.keys(cells).map((key) => key.slice(0, key.indexOf(' '))));
  if (kinds.has('data')) kinds.add('formulas');
  return rewrittenBy(fill, sheet, text, seen, (next) => SheetText.of(text)?.withSections(kinds, next) ?? encodedJSON.write(next));
}

/** The text after a change that writes in very many cells, or gives lines other sizes. Whoever shows a sheet changes it in place, so two share nothing. */
export function rewrittenBy(
  change: (sheet: Worksheet) => unknown,
  sheet: Worksheet,
  text: string,
  seen: readonly string[] = [],
  write?: (sheet: Worksheet) => string,
): string {
  const records = [...ofCells, 'formulas', 'rowHeights', 'columnWidths'] as const;
  const copied = (draft: Worksheet) => Object.assign(draft, Object.fromEntries(records.map((name) => [name, copyOf(sheet[name])])));
  return arrangedBy((draft) => change(copied(draft)), sheet, text, seen, write);
}

/** Of a large record, this takes half as long as to spread it. */
function copyOf(record: Readonly<Record<string, unknown>>): object {
  const copy: Record<string, unknown> = {};
  for (const name of Object.keys(record)) copy[name] = record[name];
  return copy;
}

/** Writes in the cell of a key such as "data B7"; nothing empties it. */
export function writeCell(sheet: Worksheet, key: string, value: unknown): void {
  const [kind, id] = key.split(' ') as [(typeof ofCells)[number], string];
  const cells: Record<string, unknown> = sheet[kind];
  if (value === undefined) delete cells[id];
  else cells[id] = value;
  if (kind === 'data' && isFormula(value)) sheet.formulas[id] = value;
  else if (kind === 'data') delete sheet.formulas[id];
}

function named(cells: Cells, names: Names): Cells {
  const entries = Object.entries(cells).flatMap(([key, value]) => {
    const [kind, id = ''] = key.split(' ');
    const { row = -1, col = -1 } = parseCellId(id) ?? {};
    const [down, across] = [names.rows[row], names.cols[col]];
    const isThere = value !== undefined && down && across;
    return isThere ? [[`${kind} ${down} ${across}`, isFormula(value) ? nameReferences(value, names) : value]] : [];
  });
  return Object.fromEntries(entries);
}

const placesOf = (names: readonly string[]) => new Map(names.map((name, index) => [name, index]));

/** The text of a sheet after a change that writes in cells and does no more; nothing for one that goes through all of them. */
export function writtenBy(change: (sheet: Worksheet) => unknown, sheet: Worksheet, text: string): string | undefined {
  const cells: Record<string, unknown> = {};
  const noting = (kind: (typeof ofCells)[number]) => {
    const present = (id: string) => (`${kind} ${id}` in cells ? cells[`${kind} ${id}`] : sheet[kind][id]);
    const write = (id: string, value?: unknown) => {
      // A change of the format writes each value anew, mostly as it was.
      if (sheet[kind][id] === value) delete cells[`${kind} ${id}`];
      else cells[`${kind} ${id}`] = value;
      return true;
    };
    const goThrough = () => {
      throw new TypeError('This change goes through all cells');
    };
    return new Proxy<object>(
      {},
      {
        get: (_, id) => present(String(id)),
        has: (_, id) => present(String(id)) !== undefined,
        set: (_, id, value) => write(String(id), value),
        deleteProperty: (_, id) => write(String(id)),
        ownKeys: goThrough,
      },
    );
  };
  const sizes = { rowHeights: Object.freeze({ ...sheet.rowHeights }), columnWidths: Object.freeze({ ...sheet.columnWidths }) };
  const draft = { ...sheet, ...sizes, ...Object.fromEntries(ofCells.map((kind) => [kind, noting(kind)])) };
  try {
    change(draft);
  } catch {
    // It is done again to all of the sheet, and fails there if it does.
    return undefined;
  }
  const { rows, cols, lines } = draft;
  const extent = { rows, cols, ...(lines && { lines }) };
  return Object.keys(cells).length > mostCells ? filled(cells, extent, sheet, text) : SheetText.of(text)?.with(cells, extent);
}
