/*
 * Works out the new text of a sheet after a patch or a local change while touching as few cells as
 * it can. Patches name cells by the names of their lines, so that they still fit after lines have
 * moved, while the stored text uses places such as B2; formulas are translated along with the
 * keys. A patch first tries the way for written cells and added or sized lines, and falls back to
 * arranging the sheet anew. Local changes are run against a draft that notes what they write. Long
 * work is done in steps, and the sheet is asked for again after a pause because it may have been
 * replaced.
 */
import { getCellId, parseCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { isFormula } from '#contract/powerups/spreadsheet/formats.ts';
import {
  type Line,
  lineNames,
  linesOf,
  type NamedSheet,
  namesToKeep,
  ofCells,
  type SheetAxis,
  sizesOf,
} from '#contract/powerups/spreadsheet/lines.ts';
import { nameReferences, placeReferences } from '#contract/powerups/spreadsheet/references.ts';
import { rearranging, type Worksheet } from '#contract/powerups/spreadsheet.ts';
import { finish, type InSteps } from '#editor/model/sharing/in-steps.ts';
import type { PartlyRead } from '#editor/model/sharing/merge.ts';
import { applyPatch, type Patch } from '#editor/model/sharing/patch.ts';
import { isSame } from '#editor/model/values.ts';
import { arrangedBetween, arrangedTo, arranging, isLongStep, recalled, type Shown, sheetsOf } from './arranging.ts';
import { type Frame, filling } from './filling.ts';
import { type Cells, mostCells, SheetText } from './SheetText.ts';

type Names = ReturnType<typeof lineNames>;
/**
 * Names one of the records by cell in a sheet, and is also the first word in the key of a cell.
 */
type CellKind = (typeof ofCells)[number];

/** The letters of a patch that names more cells than are written one by one. */
const longPatch = 20 * mostCells;

/**
 * Merges what people write in cells, and the lines that come, go and move, without reading the whole text. The patches are those of
 * `NamedSheet`. `shown` answers what a text holds, if it is the present one,
 * or else what was shown last.
 */
export const readPartly = (shown: (text: string) => Shown | undefined): PartlyRead => ({
  recalled,
  isLongStep,

  // Gives the old and the new state, reduced to the cells that differ, or nothing if either text
  // can't be read in part.
  difference(before, after) {
    const arranged = arrangedBetween(before, after);
    if (arranged) return arranged;
    const [old, now] = SheetText.difference(before, after) ?? [];
    const [one, other] = [before, after].map((text) => SheetText.of(text)?.extent);
    if (!old || !now || !one || !other) return undefined;
    const [names, grown] = [lineNames(one), lineNames(other)];
    // The lists are compared as objects, not by content. If they are the same ones, the lines are
    // left out and the patch is about cells alone.
    const areSame = names.rows === grown.rows && names.cols === grown.cols;
    const lines = ({ rows, cols }: Names) => (areSame ? {} : { rows: rows.map((id) => ({ id })), cols: cols.map((id) => ({ id })) });
    return [
      { ...lines(names), cells: named(old, names) },
      { ...lines(grown), cells: named(now, grown) },
    ];
  },

  *patched(text, written) {
    // For a long patch this is asked before parsing, which saves the parsing when the answer is
    // known already. Shorter ones ask further down, after the cheaper way has failed.
    const known = written.length > longPatch ? arrangedTo(text, written) : undefined;
    if (known !== undefined) return known;
    const patch: Patch = JSON.parse(written);
    const parts = new Map('keys' in patch ? patch.keys : []);
    const cells = parts.get('cells');
    const hasOthers = [...parts.keys()].some((name) => !['rows', 'cols', 'cells'].includes(name));
    // Nothing is returned for a patch that is empty, that touches another part of the sheet, or
    // that replaces or removes the cells as a whole.
    if (hasOthers || !parts.size || (cells !== undefined && (!cells || !('keys' in cells)))) return undefined;
    const changed = cells ? cells.keys : [];
    const { sheetOf, reading } = sheetsOf(text, shown);
    const keys = changed.map(([key]) => key);
    // This has to come before the arranging below: it gives nothing as soon as a line has gone or
    // moved, and that is the sign to go on.
    const into = yield* writtenInto(text, parts, keys, reading, sheetOf);
    if (into !== undefined) return into;
    const same = arrangedTo(text, written);
    if (same !== undefined) return same;
    // A cell that is removed together with its row or column is left out of the cells to look at,
    // but the patch itself is applied in full.
    const [rows, cols] = [removedBy(parts.get('rows')), removedBy(parts.get('cols'))];
    // What goes with its line need not be looked at.
    const seen = changed.flatMap(([key, value]) => {
      const [, row = '', col = ''] = key.split(' ');
      return value === null && (rows.has(row) || cols.has(col)) ? [] : key;
    });
    yield* reading();
    const arrange = (draft: Worksheet) => rearranging(draft, (named) => applyPatch(named, patch) as NamedSheet, seen);
    return yield* arranging(arrange, sheetOf, text, seen);
  },
});

/** Where cells are written alone, and lines that come at the end or get other sizes. */
function* writtenInto(
  text: string,
  parts: ReadonlyMap<string, Patch | null>,
  changed: readonly string[],
  reading: () => InSteps<void>,
  sheetOf: () => Worksheet,
): InSteps<string | undefined> {
  const isSized = (['rows', 'cols'] as const).some((axis) => hasSizes(parts.get(axis)));
  // New sizes or many cells need the sheet itself; otherwise the stored text is enough and the
  // sheet isn't read.
  const isLong = isSized || changed.length > mostCells;
  const stored = isLong ? undefined : SheetText.of(text);
  if (!stored) yield* reading();
  const whole = stored ? undefined : sheetOf();
  const extent = stored?.extent ?? sheetOf();
  const before = lineNames(extent);
  // The lines of one axis after the patch, or nothing if the patch leaves that axis alone.
  const grown = (axis: SheetAxis) => {
    const patch = parts.get(axis);
    return patch ? (applyPatch(linesOf({ columnWidths: {}, rowHeights: {}, ...extent })[axis], patch) as readonly Line[]) : undefined;
  };
  const now = { rows: grown('rows'), cols: grown('cols') };
  const names = { rows: now.rows?.map(({ id }) => id) ?? before.rows, cols: now.cols?.map(({ id }) => id) ?? before.cols };
  // The old names must be the beginning of the new ones. From a, b to a, b, c is fine; b, a or a
  // alone is a move or a deletion, which would shift cells that the patch doesn't name.
  if (!before.rows.every((id, row) => id === names.rows[row]) || !before.cols.every((id, col) => id === names.cols[col])) return undefined;
  const places = { rows: placesOf(names.rows), cols: placesOf(names.cols) };
  const cells = changed.flatMap((key) => {
    const [kind = 'data', row = '', col = ''] = key.split(' ') as [CellKind, string, string];
    const [down, across] = [places.rows.get(row), places.cols.get(col)];
    return down === undefined || across === undefined ? [] : [{ key, kind, id: getCellId(down, across) }];
  });
  // A key was dropped above because its line isn't in this sheet, so the patch can't be carried
  // out here in full.
  if (cells.length < changed.length) return undefined;
  // Holds just the cells that the patch names, in the form the patch expects: keyed by line names,
  // with names in the formulas too.
  const present: Record<string, unknown> = {};
  for (const { key, kind, id } of cells) {
    const value = stored ? stored.valueOf(`${kind} ${id}`) : whole?.[kind][id];
    if (value !== undefined) present[key] = isFormula(value) ? nameReferences(value, names) : value;
  }
  yield;
  const patch = parts.get('cells');
  const next = (patch ? applyPatch(present, patch) : {}) as Cells;
  // Back from names to places. A cell that the patch removed stays in the list with undefined,
  // which is how its removal is passed on.
  const placed = cells.map(({ key, kind, id }) => {
    const { [key]: value } = next;
    return [kind, id, isFormula(value) ? placeReferences(value, places) : value] as const;
  });
  const kept = { rows: namesToKeep(names.rows), cols: namesToKeep(names.cols) };
  const isSameExtent = names.rows.length === before.rows.length && names.cols.length === before.cols.length;
  // Names are written out only where namesToKeep returns some for the rows or the columns.
  const grownTo = isSameExtent
    ? extent
    : { rows: names.rows.length, cols: names.cols.length, ...((kept.rows || kept.cols) && { lines: kept }) };
  if (stored) return stored.with(Object.fromEntries(placed.map(([kind, id, value]) => [`${kind} ${id}`, value])), grownTo);
  yield;
  const sheet = sheetOf();
  const { columnWidths, rowHeights } = sheet;
  // An axis that the patch doesn't touch keeps the sizes of the sheet as it is now.
  const sizes = { columnWidths: now.cols ? sizesOf(now.cols) : columnWidths, rowHeights: now.rows ? sizesOf(now.rows) : rowHeights };
  const values = new Map(ofCells.map((kind) => [kind, new Map<string, unknown>()]));
  for (const [kind, id, value] of placed) values.get(kind)?.set(id, value);
  const { rows, cols, lines: named } = grownTo;
  return yield* filling(values, { rows, cols, ...(named && { lines: named }), ...sizes }, sheet, text);
}

/** The names of lines that a patch takes away. */
const removedBy = (lines: Patch | null | undefined): ReadonlySet<string> =>
  new Set(lines && 'removed' in lines ? lines.removed.flat() : []);

/**
 * Lines that are merely added at the end without a size don't count. Anything else does, also
 * null, since it may change sizes that exist. Object makes the test work for a value that is no
 * object.
 */
const hasSizes = (lines: Patch | null | undefined): boolean =>
  lines !== undefined &&
  !(lines && 'placed' in lines && lines.changed.length === 0 && lines.placed.every(({ value }) => !('size' in Object(value))));

/**
 * Turns keys by place into keys by name: with rows a, b and columns c, d, the key data B2 becomes
 * data b d. Cells without a value or outside the named lines are left out.
 */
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

/** The text of a sheet after a change that writes in cells or sizes lines, and does no more; nothing for one that goes through all cells. */
export const writtenBy = (change: (sheet: Worksheet) => unknown, sheet: Worksheet, text: string): string | undefined =>
  finish(writing(change, () => sheet, text));

/** The same in steps. `sheetOf` is asked anew after each: somebody may have written in the sheet meanwhile. */
export function* writing(change: (sheet: Worksheet) => unknown, sheetOf: () => Worksheet, text: string): InSteps<string | undefined> {
  let sheet: Worksheet;
  let noted: ReturnType<typeof noteChange>;
  // The change is noted again if the sheet was replaced during the pause, as the notes hold only
  // for the sheet they were compared with.
  do {
    sheet = sheetOf();
    noted = noteChange(change, sheet);
    yield;
  } while (noted && sheet !== sheetOf());
  if (!noted) return undefined;
  const { values, frame } = noted;
  const { rowHeights, columnWidths, ...extent } = frame;
  const count = [...values.values()].reduce((sum, { size }) => sum + size, 0);
  // The change got copies of the sizes, so comparing them with those of the sheet tells whether it
  // set any.
  const isSized = !isSame(rowHeights, sheet.rowHeights) || !isSame(columnWidths, sheet.columnWidths);
  const stored = count > mostCells || isSized ? undefined : SheetText.of(text);
  // A sheet that was pasted or made by the AI has another form until its first change.
  if (!stored) return yield* filling(values, frame, sheet, text);
  const cells = [...values].flatMap(([kind, ofKind]) => [...ofKind].map(([id, value]) => [`${kind} ${id}`, value]));
  return stored.with(Object.fromEntries(cells), extent);
}

/** What a change writes, without doing it to the sheet. */
function noteChange(
  change: (sheet: Worksheet) => unknown,
  sheet: Worksheet,
): { readonly values: ReadonlyMap<CellKind, ReadonlyMap<string, unknown>>; readonly frame: Frame } | undefined {
  const values = new Map<CellKind, Map<string, unknown>>();
  // Stands in for one record of the sheet: reads see what was written before, then the sheet, and
  // writes go into the notes. Deleting a cell notes undefined, and deleting one that isn't there
  // notes nothing.
  const noting = (kind: CellKind) => {
    const written = new Map<string, unknown>();
    values.set(kind, written);
    const stored: Readonly<Record<string, unknown>> = sheet[kind];
    // Asks has and not the value, because a noted undefined means emptied and must hide what is
    // stored.
    const present = (id: string) => (written.has(id) ? written.get(id) : stored[id]);
    const write = (id: string, value?: unknown) => {
      // A change of the format writes each value anew, mostly as it was.
      if (stored[id] === value) written.delete(id);
      else written.set(id, value);
      // A proxy has to answer true here, or the assignment throws in strict code.
      return true;
    };
    // Listing the keys would show the empty object behind the proxy, so it is stopped, and the
    // caller gets undefined and has to do the change on the whole sheet.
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
  // The sizes are copied and can be listed and changed freely without reaching the sheet.
  const sizes = { rowHeights: { ...sheet.rowHeights }, columnWidths: { ...sheet.columnWidths } };
  const draft = { ...sheet, ...sizes, ...Object.fromEntries(ofCells.map((kind) => [kind, noting(kind)])) };
  try {
    change(draft);
  } catch {
    // It is done again to all of the sheet, and fails there if it does.
    return undefined;
  }
  // Read from the draft after the change, since that may have set a new number of rows or columns.
  const { rows, cols, lines, rowHeights, columnWidths } = draft;
  return { values, frame: { rows, cols, ...(lines && { lines }), rowHeights, columnWidths } };
}
