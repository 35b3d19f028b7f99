import type { FormulaTree } from '../formulas/read-formula.ts';

type Range = Extract<FormulaTree, { type: 'range' }>;

/** What a formula comes to is its tree times this power of 100. */
interface Scaled {
  readonly tree: FormulaTree;
  readonly power: number;
  /** Of a number that may have any power, as 0 and empty cells. */
  readonly isFree?: boolean;
}

/** A formula takes cells with percents and cells without them for one thing. */
export class MixedShares extends Error {
  constructor(readonly range: Range) {
    super(`${range.text} holds percents and other numbers`);
  }
}

export interface ShareCells {
  /** 1 on the way out: cells of percents hold a hundred times what the file will say. -1 on the way in. */
  readonly direction: 1 | -1;
  /** Whether the numbers of a range are all percents; undefined where some are. */
  areShares(range: Range): boolean | undefined;
}

/**
 * 19 % is 19 here, and 0.19 in files. Writes a formula so that it comes to the same when the percents that it names change from one to the
 * other, and so does its own cell if that `isShare`. Throws `MixedShares` where there is no such formula.
 */
export function rescale(formula: FormulaTree, isShare: boolean, cells: ShareCells): FormulaTree {
  const { tree, power } = scaledOf(formula, cells);
  return withPower(tree, power - (isShare ? cells.direction : 0));
}

function scaledOf(tree: FormulaTree, cells: ShareCells): Scaled {
  if (tree.type === 'range') {
    const areShares = cells.areShares(tree);
    if (areShares === undefined) throw new MixedShares(tree);
    return { tree, power: areShares ? cells.direction : 0 };
  }
  if (tree.type === 'operation') return ofOperation(tree, cells);
  if (tree.type === 'call') return ofCall(tree, cells);
  return { tree, power: 0, isFree: tree.type === 'value' && (tree.value === 0 || tree.value === '') };
}

function ofOperation(tree: Extract<FormulaTree, { type: 'operation' }>, cells: ShareCells): Scaled {
  const { operator } = tree;
  const given = tree.values.map((value) => scaledOf(value, cells));
  const [left, right] = given as [Scaled, Scaled | undefined];
  const join = (values: readonly FormulaTree[], power: number): Scaled => ({ tree: { ...tree, values }, power });
  if (!right) return join([left.tree], left.power);
  if (operator === '*' || operator === '/') {
    const sign = operator === '*' ? 1 : -1;
    // A hundred that the formula has may take back what would be added.
    if (isHundred(right.tree)) return { tree: left.tree, power: left.power + sign };
    return join([left.tree, right.tree], left.power + sign * right.power);
  }
  if (operator === '+' || operator === '-') {
    const { trees, power } = alike(given);
    return join(trees, power);
  }
  return join(/^[=<>]/.test(operator) ? alike(given).trees : given.map(plainTree), 0);
}

/** Functions whose result is as many times as large as all that they are given. */
const proportional = /^(?:SUM|AVERAGE|MAX|MIN|ABS|MEDIAN|LARGE|SMALL|STDEV(?:\.[SP])?|IFERROR|IFNA|SUBTOTAL)$/;
/** Those that only count, whatever the size. */
const counting = /^(?:COUNT|COUNTA|COUNTBLANK|ROWS|COLUMNS|ROW|COLUMN|ISBLANK|ISNUMBER|ISTEXT|ISERROR|RANK(?:\.EQ)?)$/;
/** The place of the cells that are added up, beside those that are compared. */
const added: Readonly<Record<string, number>> = { SUMIFS: 0, AVERAGEIFS: 0, MAXIFS: 0, MINIFS: 0, SUMIF: 2, AVERAGEIF: 2, INDEX: 0 };

/** Where the first cells stand that are compared. A criterion follows them, and then others. */
const firstCompared: Readonly<Record<string, number>> = {
  COUNTIF: 0,
  SUMIF: 0,
  AVERAGEIF: 0,
  COUNTIFS: 0,
  SUMIFS: 1,
  AVERAGEIFS: 1,
  MAXIFS: 1,
  MINIFS: 1,
};

const withCriteria = (given: readonly Scaled[], first: number) =>
  given.map((each, index) => (index > first && (index - first) % 2 === 1 ? criterionFor(given[index - 1] as Scaled, each) : each.tree));

/** A criterion that finds the same cells: of percents, 0.19 and ">0.1" change with them. */
function criterionFor(cells: Scaled, { tree, power }: Scaled): FormulaTree {
  if (power === cells.power) return tree;
  if (cells.power === 0) return withPower(tree, power);
  if (tree.type !== 'value') throw new MixedShares(cells.tree as Range);
  if (typeof tree.value !== 'string') return withPower(tree, power - cells.power);
  const [, sign = '', number] = /^([<>=]*)(-?\d+(?:\.\d+)?)$/.exec(tree.value) ?? [];
  return number ? { type: 'value', value: sign + Number((Number(number) * 100 ** -cells.power).toPrecision(15)) } : tree;
}

/** Of the cells that VLOOKUP is given, only the first column and that of the results matter: prices may stand beside percents. */
function ofLookup(tree: Extract<FormulaTree, { type: 'call' }>, cells: ShareCells): Scaled | undefined {
  const [wanted, range, column] = tree.values;
  if (!wanted || range?.type !== 'range' || column?.type !== 'value') return undefined;
  const inColumn = (place: number) => {
    const col = range.from.col + place - 1;
    return scaledOf({ ...range, from: { ...range.from, col }, to: { ...range.to, col } }, cells);
  };
  const sought = criterionFor(inColumn(1), scaledOf(wanted, cells));
  return { tree: { ...tree, values: tree.values.with(0, sought) }, power: inColumn(Number(column.value)).power };
}

function ofCall(tree: Extract<FormulaTree, { type: 'call' }>, cells: ShareCells): Scaled {
  const { name, values } = tree;
  if (counting.test(name)) return { tree, power: 0 };
  const looked = name === 'VLOOKUP' ? ofLookup(tree, cells) : undefined;
  if (looked) return looked;
  const given = values.map((value) => scaledOf(value, cells));
  const join = (trees: readonly FormulaTree[], power: number): Scaled => ({ tree: { ...tree, values: trees }, power });
  if (name === 'SUMPRODUCT')
    return join(
      given.map((each) => each.tree),
      given.reduce((sum, { power }) => sum + power, 0),
    );
  if (name === 'IF') {
    const [condition, ...results] = given;
    const { trees, power } = alike(results);
    return join([...(condition ? [plainTree(condition)] : []), ...trees], power);
  }
  if (proportional.test(name) && !/^(?:LARGE|SMALL|SUBTOTAL)$/.test(name)) {
    const { trees, power } = alike(given);
    return join(trees, power);
  }
  if (Object.hasOwn(firstCompared, name)) {
    const results = given[name.startsWith('COUNT') ? -1 : (added[name] ?? 0)] ?? given[0];
    return join(withCriteria(given, firstCompared[name] ?? 0), name.startsWith('COUNT') ? 0 : (results?.power ?? 0));
  }
  const counted = name === 'SUBTOTAL' ? 1 : /^(?:LARGE|SMALL)$/.test(name) ? 0 : added[name];
  const power = counted === undefined ? 0 : (given[counted]?.power ?? 0);
  return join(
    given.map((each, index) => (index === counted ? each.tree : plainTree(each))),
    power,
  );
}

/** Brings values that are added or chosen from to one power: a number that is written there changes, cells are multiplied. */
function alike(given: readonly Scaled[]): { readonly trees: readonly FormulaTree[]; readonly power: number } {
  const bound = given.filter(({ isFree }) => !isFree);
  const powers = new Set(bound.map(({ power }) => power));
  const [power = 0] = powers;
  if (powers.size < 2) return { trees: given.map(({ tree }) => tree), power };
  const common = bound.find((each) => each.power !== 0)?.power ?? 0;
  const canFollow = bound.every((each) => each.power === common || (each.power === 0 && isNumber(each.tree)));
  if (canFollow)
    return { trees: given.map((each) => (each.isFree ? each.tree : withPower(each.tree, each.power - common))), power: common };
  return { trees: given.map(plainTree), power: 0 };
}

const isNumber = (tree: FormulaTree) => tree.type === 'value' && typeof tree.value === 'number';
const isHundred = (tree: FormulaTree) => tree.type === 'value' && tree.value === 100;
const plainTree = ({ tree, power }: Scaled) => withPower(tree, power);

function withPower(tree: FormulaTree, power: number): FormulaTree {
  if (power === 0) return tree;
  if (tree.type === 'range' && (tree.from.row !== tree.to.row || tree.from.col !== tree.to.col)) throw new MixedShares(tree);
  if (tree.type === 'value' && typeof tree.value === 'number')
    return { type: 'value', value: Number((tree.value * 100 ** power).toPrecision(15)) };
  const factor: FormulaTree = { type: 'value', value: 100 ** Math.abs(power) };
  return { type: 'operation', operator: power > 0 ? '*' : '/', values: [tree, factor] };
}
