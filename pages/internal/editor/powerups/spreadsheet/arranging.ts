import { encodedJSON } from '#contract/powerups/document.ts';
import { getCellId, parseCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { isFormula } from '#contract/powerups/spreadsheet/formats.ts';
import { lineNames, linesOf, type NamedSheet, ofCells, placeKeys, type SheetAxis } from '#contract/powerups/spreadsheet/lines.ts';
import { nameReferences, reachesBeyond } from '#contract/powerups/spreadsheet/references.ts';
import { readSheet, type Worksheet } from '#contract/powerups/spreadsheet.ts';
import { finish, type InSteps } from '#editor/model/sharing/in-steps.ts';
import { writePatch } from '#editor/model/sharing/patch.ts';
import { isSame } from '#editor/model/values.ts';
import { asWritten, sheetNear } from './text-order.ts';

/** What a sheet has by the lasting names of its lines, as far as it matters. */
type Part = Pick<NamedSheet, 'cells'> & Partial<Pick<NamedSheet, 'rows' | 'cols'>>;

interface Arranged {
  readonly before: string;
  readonly after: string;
  /** Found when it is first asked for. */
  readonly differences: () => Differences;
}

type Difference = readonly [before: Part, after: Part];
type Differences = readonly [forward: Difference, back: Difference];

/** A text beyond this is gone through in a task of its own. */
export const longText = 300_000;

/** The last ones. Their texts are compared and read by several others in the same moment, and mostly these are what is undone. */
const recent: Arranged[] = [];

/** The last sheets that no component holds, with their texts. Whoever takes one may change it, and so leaves none here. */
const free: { readonly text: string; readonly sheet: Worksheet }[] = [];

function leave(text: string, sheet: Worksheet): void {
  free.unshift({ text, sheet });
  free.splice(4);
}

/**
 * The text of a sheet after lines of it were inserted, deleted or moved. What that has changed is known then, and nobody goes through all
 * cells. `seen` are the cells that the change has written in besides, by the lasting names of their lines.
 */
export const arrangedBy = (
  change: (sheet: Worksheet) => unknown,
  sheet: Worksheet,
  text: string,
  seen: readonly string[] = [],
  write: (sheet: Worksheet) => string = encodedJSON.write,
): string => {
  const atOnce = (draft: Worksheet) => {
    change(draft);
    return undefined;
  };
  return finish(arranging(atOnce, () => sheet, text, seen, write));
};

/** A text with what it holds. */
export interface Shown {
  readonly text: string;
  readonly sheet: Worksheet;
}

/**
 * Answers the sheet of a text, also when that is shown no more, as the text before an undo. Where only some cells of the one that `shown`
 * answers differ, the others are shared with it; else it is read once.
 */
export function sheetsOf(text: string, shown: (text: string) => Shown | undefined) {
  let own: { readonly of?: Worksheet; readonly sheet: Worksheet } | undefined;
  const find = (): Worksheet | undefined => {
    const present = shown(text);
    if (present?.text === text) return asWritten(present.sheet, text);
    // What is shared may have changed since.
    if (own?.of && own.of !== present?.sheet) own = undefined;
    const near = own || !present ? undefined : sheetNear(asWritten(present.sheet, present.text), present.text, text);
    if (present && near) own = { of: present.sheet, sheet: near };
    return own?.sheet;
  };
  return {
    sheetOf(): Worksheet {
      const found = find();
      if (found) return found;
      const sheet = readSheet(encodedJSON.read(text));
      own = { sheet };
      return sheet;
    },
    /** Reads it in steps of its own, where it has to be read. */
    *reading(): InSteps<void> {
      if (find()) return;
      yield;
      const value = encodedJSON.read(text);
      yield;
      own = { sheet: readSheet(value) };
      yield;
    },
  };
}

/** `sheetOf` is asked anew after each rest: whoever shows the sheet may have changed it, and it is another one then. */
export function* arranging(
  change: (sheet: Worksheet) => InSteps<void> | undefined,
  sheetOf: () => Worksheet,
  text: string,
  seen: readonly string[] = [],
  write: (sheet: Worksheet) => string = encodedJSON.write,
): InSteps<string> {
  let [sheet, arranged]: (Worksheet | undefined)[] = [];
  while (!sheet || !arranged || sheet !== sheetOf()) {
    sheet = sheetOf();
    arranged = { ...sheet };
    yield* change(arranged) ?? [];
  }
  yield;
  const after = write(arranged);
  yield;
  const difference = differenceOf(sheetOf(), arranged, seen);
  noteArranged(text, after, () => difference, arranged);
  return after;
}

/** A change by which all who have the text before it come to the one after it. */
export function noteArranged(before: string, after: string, find: () => Difference, now?: Worksheet): void {
  let found: Differences | undefined;
  const differences = () => {
    const [old, next] = found?.[0] ?? find();
    found ??= [
      [old, next],
      [next, old],
    ];
    return found;
  };
  recent.unshift({ before, after, differences });
  recent.splice(3);
  if (now) leave(after, now);
}

/** Gives the sheet of one text for that of the other, if somebody has worked that out or left it. */
export function exchangeArranged(sheet: Worksheet, before: string, after: string): Worksheet | undefined {
  const place = free.findIndex(({ text }) => text === after);
  const [found] = place < 0 ? [] : free.splice(place, 1);
  if (found) leave(before, sheet);
  return found?.sheet;
}

/** Whether so much has changed between two texts that those who compare them had better do so in a task of their own. */
export const isLongStep = (before: string, after: string): boolean =>
  Math.max(before.length, after.length) > longText &&
  recent.some(({ before: old, after: now }) => (old === before && now === after) || (old === after && now === before));

/** The last long steps, forward and back. */
export const longSteps = (): readonly (readonly [from: string, to: string])[] =>
  recent.flatMap(({ before, after }) => [[before, after] as const, [after, before] as const]).filter(([, to]) => to.length > longText);

export function arrangedBetween(before: string, after: string): Difference | undefined {
  for (const { before: old, after: now, differences } of recent) {
    if (old === before && now === after) return differences()[0];
    if (old === after && now === before) return differences()[1];
  }
  return undefined;
}

/** The text that such a patch leads back to, or on to again. */
export const recalled = (text: string, patch: string): string | undefined =>
  followed(text, patch, true, ({ before, after }) => (after === text ? before : before === text ? after : undefined));

/** The text that a change of this window has made, whose patch this is. Others come to the same. */
export const arrangedTo = (text: string, patch: string): string | undefined =>
  followed(text, patch, false, ({ before, after }) => (before === text ? after : undefined));

function followed(text: string, patch: string, isUndo: boolean, other: (arranged: Arranged) => string | undefined): string | undefined {
  return recent
    .flatMap((arranged) => other(arranged) ?? [])
    .find((other) => {
      const difference = arrangedBetween(text, other);
      return difference && writePatch(difference, undefined, isUndo) === patch;
    });
}

/** Cells go along with their lines: only those of deleted ones differ, formulas whose ranges have become others, and what was `seen`. */
function differenceOf(before: Worksheet, after: Worksheet, seen: readonly string[]): Difference {
  const [names, others] = [lineNames(before), lineNames(after)];
  const places = { rows: placesOf(others.rows), cols: placesOf(others.cols) };
  const [old, now]: [Record<string, unknown>, Record<string, unknown>] = [{}, {}];
  const goneIn = (axis: SheetAxis) => names[axis].flatMap((name, index) => (places[axis].has(name) ? [] : [index]));
  const named = (value: unknown, lines: typeof names) => (isFormula(value) ? nameReferences(value, lines) : value);
  const noteGone = (row: number, col: number) => {
    const id = getCellId(row, col);
    for (const kind of ofCells) {
      const { [id]: value } = before[kind];
      if (value !== undefined) old[`${kind} ${names.rows[row]} ${names.cols[col]}`] = named(value, names);
    }
  };
  for (const row of goneIn('rows')) for (let col = 0; col < before.cols; col++) noteGone(row, col);
  for (const col of goneIn('cols')) for (let row = 0; row < before.rows; row++) noteGone(row, col);
  const note = (key: string, was: unknown, is: unknown) => {
    if (isSame(was, is)) return;
    if (was !== undefined) old[key] = was;
    if (is !== undefined) now[key] = is;
  };
  const areMoved = names.rows !== others.rows || names.cols !== others.cols;
  for (const id of areMoved ? Object.keys(before.formulas) : []) {
    const { [id]: formula = '' } = before.formulas;
    const place = parseCellId(id);
    const [row = '', col = ''] = place ? [names.rows[place.row], names.cols[place.col]] : [];
    const [down, across] = [places.rows.get(row), places.cols.get(col)];
    if (down === undefined || across === undefined) continue;
    const { [getCellId(down, across)]: next = '' } = after.formulas;
    // A cell that a formula names alone is the same one elsewhere.
    if (formula.includes(':') || next.includes('#REF!') || reachesBeyond(formula, before))
      note(`data ${row} ${col}`, named(formula, names), named(next, others));
  }
  const was = new Map(placeKeys(before, seen).map(([kind, id, key]) => [key, named(before[kind][id], names)]));
  for (const [kind, id, key] of placeKeys(after, seen)) note(key, was.get(key), named(after[kind][id], others));
  return [
    { ...linesOf(before), cells: old },
    { ...linesOf(after), cells: now },
  ];
}

const placesOf = (names: readonly string[]) => new Map(names.map((name, index) => [name, index]));
