import { encodedJSON } from '#contract/powerups/document.ts';
import { ofCells } from '#contract/powerups/spreadsheet/lines.ts';
import { formulasIn, readSheet, type Worksheet } from '#contract/powerups/spreadsheet.ts';
import { SheetText } from './SheetText.ts';

type CellKind = (typeof ofCells)[number];
type Cells = Readonly<Record<string, unknown>>;

/** Cells of shown sheets that lie in another order than in the text, as after an undo has brought some back into their midst. */
const strayed = new WeakSet<Cells>();

/** Each with the sheet as its text has it. */
const ordered = new WeakMap<Worksheet, Worksheet>();

export function noteStrayed(sheet: Worksheet, kinds: Iterable<CellKind>): void {
  for (const kind of kinds) strayed.add(sheet[kind]);
}

/**
 * The sheet whose cells are in the order of its text, so that what is written of them is the same in all windows. Only cells that have strayed
 * are looked up there. It is the same object as long as `shown` is.
 */
export function asWritten(shown: Worksheet, text: string): Worksheet {
  const kinds = ofCells.filter((kind) => strayed.has(shown[kind]));
  if (kinds.length === 0) return shown;
  const known = ordered.get(shown);
  if (known) return known;
  const cells = Object.fromEntries(kinds.map((kind) => [kind, inOrder(shown[kind], idsIn(text, kind))])) as Partial<Worksheet>;
  const sheet = { ...shown, ...cells, ...(cells.data && { formulas: formulasIn(cells.data) }) };
  ordered.set(shown, sheet);
  return sheet;
}

function idsIn(text: string, kind: CellKind): readonly string[] {
  try {
    return Object.keys(SheetText.of(text)?.cellsOf(kind) ?? readSheet(encodedJSON.read(text))[kind]);
  } catch {
    // What is shown takes the place of a text that cannot be read.
    return [];
  }
}

function inOrder(cells: Cells, ids: readonly string[]): Cells {
  const sorted: Record<string, unknown> = {};
  for (const id of ids) if (id in cells) sorted[id] = cells[id];
  for (const id of Object.keys(cells)) if (!(id in sorted)) sorted[id] = cells[id];
  return sorted;
}
