/*
 * Changes percentage cells from fractions to whole percents and rewrites the formulas that hold or
 * read them. The set of shares is first narrowed to those that all formulas can follow, and only
 * then are values and formats changed. `scaledFormulas` works on the set it is given, so the
 * caller sees in it afterwards which cells may be scaled.
 */
import { type CellPlace, getCellId, getCellRange, parseCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { type FormulaTree, rangesIn, readFormula } from '../formulas/read-formula.ts';
import type { BookSheet } from './bring-sheet.ts';
import type { Look } from './read-looks.ts';
import { MixedShares, rescale, type ShareCells } from './shares.ts';
import { writeTree } from './write-formula.ts';

type Range = MixedShares['range'];

/** A share that must stay as small as formulas take it shows as a number. */
const asNumber: Look['format'] = { kind: 'number', options: { decimals: 4 } };

/** Makes 19 of the 0.19 that a file has for 19 %, and adapts the formulas. Where one cannot be, its shares stay as they are. */
export function bringShares({ values, looks, formulas }: BookSheet): void {
  // The empty text is ruled out first, because `Number('')` is 0.
  const isNumber = (id: string) => (values[id] ?? '') !== '' && Number.isFinite(Number(values[id]));
  const percents = Object.keys(looks).filter((id) => looks[id]?.format.kind === 'percentage');
  const shares = new Set(percents.filter((id) => isNumber(id)));
  // Must come before the values change: the call takes cells out of `shares`, and the next lines
  // rely on what is left.
  const written = scaledFormulas(formulas, shares, -1, Object.keys(values).filter(isNumber));
  for (const [id, formula] of written) formulas.set(id, formula);
  // Fifteen digits cut off the noise of the multiplication: 0.07 * 100 is 7.000000000000001 and
  // becomes "7".
  for (const id of shares) values[id] = String(Number((Number(values[id]) * 100).toPrecision(15)));
  for (const id of percents) if (!shares.has(id)) looks[id] = { style: looks[id]?.style, format: asNumber };
}

/**
 * The formulas that change when these cells count a hundred times as much, or a hundredth. Takes out of `shares` what cannot. `numbers` are all
 * cells that hold one.
 */
export function scaledFormulas(
  formulas: Iterable<readonly [string, string | undefined]>,
  shares: Set<string>,
  direction: ShareCells['direction'],
  numbers: readonly string[],
): Map<string, string> {
  const written = new Map<string, string>();
  if (shares.size === 0) return written;
  const trees = [...formulas].flatMap(([id, formula]) => {
    const tree = formula && treeOf(formula);
    return tree ? [{ id, tree }] : [];
  });
  const filled = new Set(numbers);
  const places = numbers.flatMap((id) => ({ id, ...(parseCellId(id) as CellPlace) }));
  // Takes the shorter way: with 500 numbers, A1:A3 is listed cell by cell, while A1:Z1000 is
  // answered by going through the 500.
  const cellsIn = ({ from, to }: Range) => {
    const isSmall = (to.row - from.row + 1) * (to.col - from.col + 1) < places.length;
    if (isSmall) return getCellRange(from, to).filter((id) => filled.has(id));
    const inside = places.filter(({ row, col }) => row >= from.row && row <= to.row && col >= from.col && col <= to.col);
    return inside.map(({ id }) => id);
  };
  // True if all numbers in the range are shares, false if none is, undefined for a mixture. Empty
  // cells do not count: two shares and a blank give true, two shares and a plain 5 undefined.
  const areShares = (range: Range) => {
    const { from, to } = range;
    if (from.row === to.row && from.col === to.col) return shares.has(getCellId(from.row, from.col));
    const cells = cellsIn(range);
    const count = cells.filter((id) => shares.has(id)).length;
    return count === 0 ? false : count === cells.length || undefined;
  };
  // Each round takes the shares of mixed ranges out and starts over, since formulas written with
  // the larger set no longer hold. It ends because the set shrinks each time; the first entry only
  // lets the loop begin.
  for (let mixed: string[] = ['']; mixed.length > 0; ) {
    mixed = [];
    written.clear();
    for (const { id, tree } of trees) {
      if (!shares.has(id) && rangesIn(tree).every((range) => areShares(range) === false)) continue;
      try {
        // Both sides are written from trees, so that a mere difference in notation does not count
        // as a change.
        const [before, after] = [writeTree(tree), writeTree(rescale(tree, shares.has(id), { direction, areShares }))];
        if (before !== after) written.set(id, `=${after}`);
      } catch (error) {
        if (!(error instanceof MixedShares)) throw error;
        mixed.push(...cellsIn(error.range).filter((each) => shares.has(each)));
      }
    }
    for (const id of mixed) shares.delete(id);
  }
  return written;
}

function treeOf(formula: string): FormulaTree | undefined {
  try {
    return readFormula(formula);
  } catch {
    return undefined;
  }
}
