import { getCellId, parseCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { isFormula } from '#contract/powerups/spreadsheet/formats.ts';
import { ofCells } from '#contract/powerups/spreadsheet/lines.ts';
import { nameReferences, placeReferences } from '#contract/powerups/spreadsheet/references.ts';
import type { Worksheet } from '#contract/powerups/spreadsheet.ts';
import type { PartlyRead } from '#editor/model/sharing/merge.ts';
import { applyPatch } from '#editor/model/sharing/patch.ts';
import { type Cells, SheetText } from './SheetText.ts';

type Names = SheetText['names'];

/** Merges what people write in cells, as `NamedSheet` has it, without reading the others. */
export const partlyReadSheets: PartlyRead = {
  difference(before, after) {
    const difference = SheetText.difference(before, after);
    const names = difference && SheetText.of(after)?.names;
    return names && [{ cells: named(difference[0], names) }, { cells: named(difference[1], names) }];
  },

  patched(text, patch) {
    const sheet = SheetText.of(text);
    const [[name, cells] = [], ...others] = 'keys' in patch ? patch.keys : [];
    if (!sheet || name !== 'cells' || others.length > 0 || !cells || !('keys' in cells)) return undefined;
    const { names } = sheet;
    const keys = cells.keys.map(([key]) => {
      const [kind, row = '', col = ''] = key.split(' ');
      const [down, across] = [names.rows.indexOf(row), names.cols.indexOf(col)];
      return down < 0 || across < 0 ? '' : `${kind} ${getCellId(down, across)}`;
    });
    if (keys.includes('')) return undefined;
    const present = Object.fromEntries(keys.map((key) => [key, sheet.valueOf(key)]));
    const now = applyPatch({ cells: named(present, names) }, patch) as { readonly cells: Cells };
    const places = () => ({ rows: placesOf(names.rows), cols: placesOf(names.cols) });
    const placed = (value: unknown) => (isFormula(value) ? placeReferences(value, places()) : value);
    return sheet.with(Object.fromEntries(cells.keys.map(([key], index) => [keys[index], placed(now.cells[key])])));
  },
};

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

/** What a change writes into cells, where it does no more, and does not go through all of them. The sheet stays as it is. */
export function cellsChangedBy(change: (sheet: Worksheet) => unknown, sheet: Worksheet): Cells | undefined {
  const changed: Record<string, unknown> = {};
  const noting = (kind: (typeof ofCells)[number]) => {
    const present = (id: string) => (`${kind} ${id}` in changed ? changed[`${kind} ${id}`] : sheet[kind][id]);
    const write = (id: string, value?: unknown) => Object.assign(changed, { [`${kind} ${id}`]: value }) !== undefined;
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
  const { rows, cols, lines, rowHeights, columnWidths } = sheet;
  const sizes = { rowHeights: Object.freeze({ ...rowHeights }), columnWidths: Object.freeze({ ...columnWidths }) };
  const draft = { ...sheet, ...sizes, ...Object.fromEntries(ofCells.map((kind) => [kind, noting(kind)])) };
  try {
    change(draft);
  } catch {
    return undefined;
  }
  return draft.rows === rows && draft.cols === cols && draft.lines === lines ? changed : undefined;
}
