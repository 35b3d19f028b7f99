import { parseNumber } from '#contract/numbers.ts';
import { settleCell } from '#contract/settle-cells.ts';

/** Parentheses, semicolons, and numbers with a comma, which are no part of a name. */
const sign = /[();]|(?<![\w$.])\d[\d.]*,\d[\d.,]*/g;

/**
 * A formula as all sheets hold it, of one that is typed as in most countries: =ROUND(B2*1,19;2). Only what would mean nothing here is read so.
 */
export function settleFormula(formula: string): string {
  // Every other part stands between quotes.
  const parts = formula.split(/("[^"]*"|“[^”]*”|'[^']*')/);
  const hasSemicolons = parts.some((part, index) => index % 2 === 0 && part.includes(';'));
  /** Of each parenthesis that is open, whether a function's values stand in it. */
  const calls: boolean[] = [];
  const settled = (found: string, before: string) => {
    if (found === '(') calls.push(/\w$/.test(before));
    if (found === ')') calls.pop();
    if (found === ';') return ',';
    // Within a function, commas part its values.
    const isNumber = found.length > 1 && (hasSemicolons || !calls.at(-1));
    return isNumber ? String(parseNumber(settleCell(found)) ?? found) : found;
  };
  return parts
    .map((part, index) => (index % 2 === 0 ? part.replace(sign, (found, at: number) => settled(found, part.slice(0, at))) : part))
    .join('');
}
