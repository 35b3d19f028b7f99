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
    return written(text, parts, changed) ?? arrangedTo(text, patch) ?? arranged();
  },
});

/** Where cells are written alone, and lines that come at the end. */
function written(text: string, parts: ReadonlyMap<string, Patch | null>, changed: readonly string[]): string | undefined {
  const sheet = changed.length > mostCells ? undefined : SheetText.of(text);
  if (!sheet) return undefined;
  const { extent } = sheet;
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
  const keys = changed.map((key) => {
    const [kind, row = '', col = ''] = key.split(' ');
    const [down, across] = [names.rows.indexOf(row), names.cols.indexOf(col)];
    return down < 0 || across < 0 ? '' : `${kind} ${getCellId(down, across)}`;
  });
  if (keys.includes('')) return undefined;
  const present = named(Object.fromEntries(keys.map((key) => [key, sheet.valueOf(key)])), names);
  const cells = parts.get('cells');
  const now = (cells ? applyPatch(present, cells) : {}) as Cells;
  const places = () => ({ rows: placesOf(names.rows), cols: placesOf(names.cols) });
  const placed = (value: unknown) => (isFormula(value) ? placeReferences(value, places()) : value);
  const lines = { rows: namesToKeep(names.rows), cols: namesToKeep(names.cols) };
  const isSameExtent = names.rows === before.rows && names.cols === before.cols;
  return sheet.with(
    Object.fromEntries(changed.map((key, index) => [keys[index], placed(now[key])])),
    isSameExtent ? extent : { rows: names.rows.length, cols: names.cols.length, ...((lines.rows || lines.cols) && { lines }) },
  );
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
      cells[`${kind} ${id}`] = value;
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
  return SheetText.of(text)?.with(cells, { rows, cols, ...(lines && { lines }) });
}
