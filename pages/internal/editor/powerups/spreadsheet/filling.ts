import { encodedJSON } from '#contract/powerups/document.ts';
import { parseCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { isFormula } from '#contract/powerups/spreadsheet/formats.ts';
import { lineNames, linesOf, type ofCells } from '#contract/powerups/spreadsheet/lines.ts';
import { nameReferences } from '#contract/powerups/spreadsheet/references.ts';
import { formulasIn, type Worksheet } from '#contract/powerups/spreadsheet.ts';
import type { InSteps } from '#editor/model/sharing/in-steps.ts';
import { isSame } from '#editor/model/values.ts';
import { noteArranged } from './arranging.ts';
import { type Extent, type Section, SheetText, type Sizes } from './SheetText.ts';
import { asWritten, copyOf, noteStrayed, writeCell } from './text-order.ts';

type CellKind = (typeof ofCells)[number];

/** What one cell holds before a change and after it; nothing where it is empty. */
export interface FilledCell {
  readonly kind: CellKind;
  readonly id: string;
  readonly before: unknown;
  readonly after: unknown;
}

/** All of a sheet but its cells. */
export type Frame = Extent & Sizes;

interface Filled {
  readonly before: string;
  readonly after: string;
  readonly cells: readonly FilledCell[];
  readonly frames: readonly [before: Frame, after: Frame];
}

/** The last ones: the same are shown, sent and taken back. */
const recent: Filled[] = [];

/**
 * The text of a sheet after a change of very many cells, or of the sizes of its lines: only whole sections of it are written anew, and what that
 * has changed is known then. Lines come at the end alone. An undefined value empties its cell.
 */
export function* filling(
  values: ReadonlyMap<CellKind, ReadonlyMap<string, unknown>>,
  frame: Frame,
  shown: Worksheet,
  text: string,
): InSteps<string> {
  const sheet = asWritten(shown, text);
  const sections: Partial<Record<Section, Record<string, unknown>>> = {};
  const cells: FilledCell[] = [];
  let hasFormulas = false;
  const write = (section: Section, id: string, value: unknown) => {
    const written = sections[section] ?? copyOf(sheet[section]);
    sections[section] = written;
    if (value === undefined) delete written[id];
    else written[id] = value;
  };
  for (const [kind, ofKind] of values) {
    const present: Readonly<Record<string, unknown>> = sheet[kind];
    for (const [id, after] of ofKind) {
      const before = present[id];
      if (isSame(before, after)) continue;
      cells.push({ kind, id, before, after });
      write(kind, id, after);
      hasFormulas ||= kind === 'data' && (isFormula(before) || isFormula(after));
    }
  }
  // In the order of their cells, whatever was written first here: all windows store the same letters.
  if (hasFormulas) sections.formulas = formulasIn((sections.data ?? {}) as Worksheet['data']);
  const frames = [frameOf(sheet), frame] as const;
  const isSized = !isSame(sizesOf(sheet), sizesOf(frame));
  const stored = SheetText.of(text);
  const after = stored
    ? yield* stored.withSections(sections, extentOf(frame), isSized ? frame : undefined)
    : encodedJSON.write({ ...sheet, ...frame, formulas: formulasIn(sheet.data), ...sections });
  noteArranged(text, after, () => differenceOf(cells, frames, isSized));
  recent.unshift({ before: text, after, cells, frames });
  recent.splice(3);
  return after;
}

/** Makes the sheet of one text that of the other, if it was filled between the two. Answers what it holds then, and the cells. */
export function exchangeFilled(sheet: Worksheet, before: string, after: string): readonly [Worksheet, readonly FilledCell[]] | undefined {
  const found = recent.find((each) => (each.before === before && each.after === after) || (each.before === after && each.after === before));
  if (!found) return undefined;
  const isBack = found.before !== before;
  const cells = isBack ? found.cells.map((cell) => ({ ...cell, before: cell.after, after: cell.before })) : found.cells;
  for (const { kind, id, after } of cells) writeCell(sheet, kind, id, after);
  // In the text, what comes back stands where it stood.
  if (isBack) noteStrayed(sheet, new Set(cells.flatMap(({ kind, before }) => (before === undefined ? kind : []))));
  const { lines: _, ...others } = sheet;
  return [{ ...others, ...found.frames[isBack ? 0 : 1] }, cells];
}

/** By the lasting names of lines. */
function differenceOf(
  cells: readonly FilledCell[],
  [frame, next]: Filled['frames'],
  isSized: boolean,
): ReturnType<Parameters<typeof noteArranged>[2]> {
  const [names, others] = [lineNames(frame), lineNames(next)];
  const [old, now]: [Record<string, unknown>, Record<string, unknown>] = [{}, {}];
  const named = (value: unknown, lines: typeof names) => (isFormula(value) ? nameReferences(value, lines) : value);
  for (const { kind, id, before, after } of cells) {
    const { row = -1, col = -1 } = parseCellId(id) ?? {};
    const [down, across] = [others.rows[row], others.cols[col]];
    if (!down || !across) continue;
    const key = `${kind} ${down} ${across}`;
    if (before !== undefined) old[key] = named(before, names);
    if (after !== undefined) now[key] = named(after, others);
  }
  const areSame = names.rows === others.rows && names.cols === others.cols && !isSized;
  return [
    { ...(!areSame && linesOf(frame)), cells: old },
    { ...(!areSame && linesOf(next)), cells: now },
  ];
}

const extentOf = ({ rows, cols, lines }: Frame): Extent => ({ rows, cols, ...(lines && { lines }) });
const sizesOf = ({ columnWidths, rowHeights }: Sizes): Sizes => ({ columnWidths, rowHeights });
const frameOf = (sheet: Frame): Frame => ({ ...extentOf(sheet), ...sizesOf(sheet) });
