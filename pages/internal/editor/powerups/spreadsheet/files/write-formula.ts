import { type FormulaTree, nothing, readFormula, strength } from '../formulas/read-formula.ts';

/** What other programs want where ours may leave it out. */
const lacking: Readonly<Record<string, readonly string[]>> = {
  ROUND: ['0', '0'],
  CEILING: ['0', '1'],
  FLOOR: ['0', '1'],
  POWER: ['0', '1'],
  MID: ['""', '1', '0'],
};

/** Files name functions that came after 2007 with a sign. */
const later =
  /^(?:A?COTH?|ARABIC|BASE|BIT\w+|CONCAT|COMBINA|CSCH?|DAYS|DECIMAL|GAMMA|GAUSS|IFNA|IFS|ISOWEEKNUM|MAXIFS|MINIFS|NUMBERVALUE|PDURATION|PERMUTATIONA|PHI|RRI|SECH?|SWITCH|TEXTJOIN|UNICHAR|UNICODE|XLOOKUP|XOR|(?!NETWORKDAYS|WORKDAY|ERROR)\w+\.\w+(?:\.\w+)?)$/;

/** The formula as other spreadsheets read it, without its "="; nothing for one that is wrong. */
export function writeFormula(formula: string): string | undefined {
  try {
    return writeTree(readFormula(formula));
  } catch {
    return undefined;
  }
}

/** Writes it so that it means the same here and in other programs. */
export function writeTree(tree: FormulaTree): string {
  if (tree.type === 'range') return tree.text;
  if (tree.type === 'error') return tree.code;
  if (tree.type === 'call') return callOf(tree.name, tree.values);
  if (tree.type === 'operation') return operationOf(tree.operator, tree.values);
  const { value } = tree;
  return typeof value === 'string' ? `"${value.replaceAll('"', '""')}"` : String(value).toUpperCase();
}

function callOf(name: string, values: readonly FormulaTree[]): string {
  const given = values.map((value) => (value === nothing ? '' : writeTree(value)));
  return `${later.test(name) ? '_xlfn.' : ''}${name}(${[...given, ...(lacking[name] ?? []).slice(given.length)].join()})`;
}

/**
 * Writes an operation for other programs. Their signs bind tighter than a power, powers group from the left, and there "%" is no remainder.
 */
function operationOf(operator: string, [left, right]: readonly FormulaTree[]): string {
  if (!left) return '';
  if (!right) return `${operator}${within(left, 9)}`;
  if (operator === '%') return `(${within(left, 4)}-${within(right, 5)}*TRUNC(${within(left, 4)}/${within(right, 5)}))`;
  const force = strength[operator] ?? 0;
  const isSigned = left.type === 'operation' && left.values.length === 1 && force < 6;
  return (isSigned ? writeTree(left) : within(left, force)) + (operator === '**' ? '^' : operator) + within(right, force + 0.5);
}

/** Writes a part of a formula, in parentheses if it binds less than it has to. */
function within(tree: FormulaTree, least: number): string {
  const force = tree.type !== 'operation' ? 10 : tree.values.length === 1 || tree.operator === '%' ? 0 : (strength[tree.operator] ?? 0);
  return force < least ? `(${writeTree(tree)})` : writeTree(tree);
}
