import { getCellId, parseCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { lineNames, linesOf, type NamedSheet, ofCells, type SheetAxis } from '#contract/powerups/spreadsheet/lines.ts';
import { nameReferences } from '#contract/powerups/spreadsheet/references.ts';
import { sheetForm, type Worksheet } from '#contract/powerups/spreadsheet.ts';
import { type Patch, patchBetween } from '#editor/model/sharing/patch.ts';

/** What a sheet has by the lasting names of its lines, as far as it matters. */
type Part = Pick<NamedSheet, 'rows' | 'cols' | 'cells'>;

interface Arranged {
  readonly before: string;
  readonly after: string;
  readonly difference: readonly [before: Part, after: Part];
  /** What the texts hold, as far as no component has it. */
  old?: Worksheet | undefined;
  now?: Worksheet | undefined;
}

/** The last ones. Their texts are compared and read by several others in the same moment, and mostly these are what is undone. */
const recent: Arranged[] = [];

/** The text of a sheet after lines of it were inserted, deleted or moved. What that has changed is known then, and nobody goes through all cells. */
export function arrangedBy(change: (sheet: Worksheet) => unknown, sheet: Worksheet, text: string): string {
  const arranged = { ...sheet };
  change(arranged);
  const after = sheetForm.write(arranged);
  recent.unshift({ before: text, after, difference: differenceOf(sheet, arranged), now: arranged });
  recent.splice(3);
  return after;
}

/** Gives the sheet of one text for that of the other, if lines were arranged between the two. Whoever holds a sheet changes it. */
export function exchangeArranged(sheet: Worksheet, before: string, after: string): Worksheet | undefined {
  for (const arranged of recent) {
    const { old, now } = arranged;
    if (now && arranged.before === before && arranged.after === after) {
      Object.assign(arranged, { old: sheet, now: undefined });
      return now;
    }
    if (old && arranged.after === before && arranged.before === after) {
      Object.assign(arranged, { old: undefined, now: sheet });
      return old;
    }
  }
  return undefined;
}

export function arrangedBetween(before: string, after: string): readonly [Part, Part] | undefined {
  for (const { before: old, after: now, difference } of recent) {
    if (old === before && now === after) return difference;
    if (old === after && now === before) return [difference[1], difference[0]];
  }
  return undefined;
}

/** The text that such a patch leads back to, or on to again. */
export function recalled(text: string, patch: Patch): string | undefined {
  const other = recent.flatMap(({ before, after }) => (after === text ? before : before === text ? after : []));
  const wanted = JSON.stringify(patch);
  return other.find((other) => {
    const difference = arrangedBetween(text, other);
    return difference && JSON.stringify(patchBetween(...difference, [], '', true)) === wanted;
  });
}

/** Cells go along with their lines: only those of deleted ones differ, and formulas whose ranges have become others. */
function differenceOf(before: Worksheet, after: Worksheet): readonly [Part, Part] {
  const [names, others] = [lineNames(before), lineNames(after)];
  const places = { rows: placesOf(others.rows), cols: placesOf(others.cols) };
  const [old, now]: [Record<string, unknown>, Record<string, unknown>] = [{}, {}];
  const goneIn = (axis: SheetAxis) => names[axis].flatMap((name, index) => (places[axis].has(name) ? [] : [index]));
  const noteGone = (row: number, col: number) => {
    const id = getCellId(row, col);
    for (const kind of ofCells) {
      const { [id]: value } = before[kind];
      const isOfFormula = kind === 'data' && id in before.formulas;
      if (value !== undefined)
        old[`${kind} ${names.rows[row]} ${names.cols[col]}`] = isOfFormula ? nameReferences(String(value), names) : value;
    }
  };
  for (const row of goneIn('rows')) for (let col = 0; col < before.cols; col++) noteGone(row, col);
  for (const col of goneIn('cols')) for (let row = 0; row < before.rows; row++) noteGone(row, col);
  for (const [id, formula] of Object.entries(before.formulas)) {
    const place = parseCellId(id);
    const [row = '', col = ''] = place ? [names.rows[place.row], names.cols[place.col]] : [];
    const [down, across] = [places.rows.get(row), places.cols.get(col)];
    if (down === undefined || across === undefined) continue;
    const [was, is] = [nameReferences(formula, names), nameReferences(after.formulas[getCellId(down, across)] ?? '', others)];
    const key = `data ${row} ${col}`;
    if (was !== is) Object.assign(old, { [key]: was }) && Object.assign(now, { [key]: is });
  }
  return [
    { ...linesOf(before), cells: old },
    { ...linesOf(after), cells: now },
  ];
}

const placesOf = (names: readonly string[]) => new Map(names.map((name, index) => [name, index]));
