import { encodedJSON } from '#contract/powerups/document.ts';
import { isFormula } from '#contract/powerups/spreadsheet/formats.ts';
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

/** What another text holds that differs from that of this sheet in few cells; nothing where there are more. All other cells are shared. */
export function sheetNear(sheet: Worksheet, text: string, other: string): Worksheet | undefined {
  const [, cells, strayed = []] = SheetText.difference(text, other) ?? [];
  if (!cells) return undefined;
  const keys = Object.keys(cells).map((key) => key.split(' ') as [CellKind, string]);
  const kinds = new Set<CellKind | 'formulas'>(keys.map(([kind]) => kind));
  if (kinds.has('data')) kinds.add('formulas');
  const near: Worksheet = { ...sheet, ...SheetText.of(other)?.extent };
  for (const kind of kinds) Object.assign(near, { [kind]: copyOf(sheet[kind]) });
  for (const [kind, id] of keys) writeCell(near, kind, id, cells[`${kind} ${id}`]);
  noteStrayed(near, strayed);
  return asWritten(near, other);
}

export function writeCell(sheet: Worksheet, kind: CellKind, id: string, value: unknown): void {
  const cells: Record<string, unknown> = sheet[kind];
  if (value === undefined) delete cells[id];
  else cells[id] = value;
  if (kind !== 'data') return;
  if (isFormula(value)) sheet.formulas[id] = value;
  else if (id in sheet.formulas) delete sheet.formulas[id];
}

/** Of a large record, this takes half as long as to spread it. */
export function copyOf(record: Cells): Record<string, unknown> {
  const copy: Record<string, unknown> = {};
  for (const name of Object.keys(record)) copy[name] = record[name];
  return copy;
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
