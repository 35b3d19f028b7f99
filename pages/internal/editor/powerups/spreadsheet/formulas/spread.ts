import type { CellPlace } from '#contract/powerups/spreadsheet/cells.ts';
import { getCellId } from '#contract/powerups/spreadsheet/cells.ts';
import type { FormulaTree } from './read-formula.ts';

type Range = Extract<FormulaTree, { type: 'range' }>;

/** Functions of one value each. All others take a range as a whole. */
const ofEach =
  /^(?:YEAR|MONTH|DAY|WEEKDAY|LEFT|RIGHT|MID|LEN|UPPER|LOWER|TRIM|ABS|ROUND|INT|SQRT|POWER|MOD|NOT|IF|ISNUMBER|ISTEXT|ISBLANK)$/;

export interface Spread {
  readonly from: CellPlace;
  readonly to: CellPlace;
  readonly cells: readonly (CellPlace & { readonly tree: FormulaTree })[];
}

/**
 * An operation on ranges, such as (A1:A9="x")*B1:B9, as one formula for each of their cells. Undefined where it names single cells alone.
 * Nothing lies below the row `filled`.
 */
export function spreadOver(tree: FormulaTree, filled: number): Spread | undefined {
  const ranges = rangesOf(tree);
  const size = (axis: 'row' | 'col') => Math.max(1, ...ranges.map(({ from, to }) => to[axis] - from[axis] + 1));
  const [rows, cols] = [size('row'), size('col')];
  if (rows * cols === 1) return undefined;
  const height = rows > 1000 ? Math.min(rows, Math.max(1, filled)) : rows;
  const cells = Array.from({ length: height * cols }, (_, index) => {
    const [row, col] = [Math.floor(index / cols), index % cols];
    return { row, col, tree: placed(tree, row, col) };
  });
  return { from: { row: 0, col: 0 }, to: { row: height - 1, col: cols - 1 }, cells };
}

const isOfEach = (tree: FormulaTree) => tree.type === 'operation' || (tree.type === 'call' && ofEach.test(tree.name));

function rangesOf(tree: FormulaTree): Range[] {
  if (tree.type === 'range') return [tree];
  return 'values' in tree && isOfEach(tree) ? tree.values.flatMap(rangesOf) : [];
}

/** The same for one cell of each range. A single row or column goes with all others. */
function placed(tree: FormulaTree, row: number, col: number): FormulaTree {
  if (tree.type === 'range') {
    const at = {
      row: tree.from.row + (tree.from.row === tree.to.row ? 0 : row),
      col: tree.from.col + (tree.from.col === tree.to.col ? 0 : col),
    };
    return { type: 'range', from: at, to: at, text: getCellId(at.row, at.col) };
  }
  return 'values' in tree && isOfEach(tree) ? { ...tree, values: tree.values.map((value) => placed(value, row, col)) } : tree;
}
