import { latinDigits, parseNumber } from '#contract/numbers.ts';
import { getColumnName } from '#contract/powerups/spreadsheet/cells.ts';
import { mostLines } from '#contract/powerups/spreadsheet.ts';
import { settleCell } from '#contract/settle-cells.ts';

/** Parentheses, semicolons, and numbers with a comma, which are no part of a name. */
const sign = /[();]|(?<![\w$.])\d[\d.]*,\d[\d.,]*/g;

/** Whole columns or rows, such as C:C and 3:3. */
const lines = /(?<![\w$.:!])(?:\$?[A-Z]{1,3}:\$?[A-Z]{1,3}|\$?\d+:\$?\d+)(?![\w(:.!])/gi;

/** Of C:C and 3:3 the cells that a sheet here can have: they follow when somebody moves rows or columns. */
export function wholeLines(beam: string): string {
  const [first = '', last = first] = beam.toUpperCase().split(':');
  if (/\d/.test(first)) return `$A${first}:$${getColumnName(mostLines.cols - 1)}${last}`;
  return `${first}$1:${last}$${mostLines.rows}`;
}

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
    .map((part, index) =>
      index % 2 === 0
        ? latinDigits(part)
            .replace(lines, wholeLines)
            .replace(sign, (found, at: number, whole: string) => settled(found, whole.slice(0, at)))
        : part,
    )
    .join('');
}
