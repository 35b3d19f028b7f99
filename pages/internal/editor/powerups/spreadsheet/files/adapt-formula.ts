import { type Token, tokenize } from '@borgar/fx';
import { wholeLines } from '../formulas/settle-formula.ts';
import { type BookTable, cellsOfTable } from './book-tables.ts';

/** What a formula of a workbook may name besides cells. */
export interface Surroundings {
  readonly sheet: string;
  /** What names stand for, by the names in small letters. */
  readonly names: ReadonlyMap<string, string>;
  /** Those of this sheet, by their names in small letters. */
  readonly tables?: ReadonlyMap<string, BookTable>;
  /** The row in which the formula stands. */
  readonly row?: number;
}

/** The formula as it is written here, without its "="; nothing for one that reads other sheets. */
export function adaptFormula(formula: string, surroundings: Surroundings, depth = 0): string | undefined {
  const tokens = tokenize(formula.replaceAll(/_xl(?:fn|ws|udf)\./gi, ''), { mergeRefs: true, negativeNumbers: false });
  const adapted: Token[] = [];
  for (const token of tokens) {
    const value = meaningIn(token, surroundings, depth);
    if (value === undefined) return undefined;
    adapted.push({ ...token, value });
  }
  return signedPowers(adapted);
}

function meaningIn({ type, value }: Token, surroundings: Surroundings, depth: number): string | undefined {
  if (type === 'structured') return cellsOfTable(value, surroundings.tables ?? new Map(), surroundings.row ?? 0);
  if (type === 'range' || type === 'range_beam' || type === 'range_named') {
    const [, quoted, bare, cells = ''] = /^(?:'((?:[^']|'')*)'!|([^!]*)!)?(.*)$/s.exec(value) ?? [];
    const sheet = quoted?.replaceAll("''", "'") ?? bare;
    if (sheet !== undefined && sheet.toLowerCase() !== surroundings.sheet.toLowerCase()) return undefined;
    if (type === 'range') return cells;
    return type === 'range_beam' ? wholeLines(cells) : meaningOf(cells, surroundings, depth);
  }
  return value;
}

/** A name that nobody knows stays: where it has no result, the cell keeps that of the file. */
function meaningOf(name: string, surroundings: Surroundings, depth: number): string | undefined {
  const meaning = surroundings.names.get(name.toLowerCase());
  if (meaning === undefined || depth > 9) return name;
  const adapted = adaptFormula(meaning, surroundings, depth + 1);
  return adapted === undefined || /^[$\w.:]+$/.test(adapted) ? adapted : `(${adapted})`;
}

/** In workbooks -3^2 is 9. */
function signedPowers(tokens: readonly Token[]): string {
  const texts = tokens.map(({ value }) => value);
  const isOperand = (at: number) => at >= 0 && (tokens[at]?.type !== 'operator' || /^[)%}]$/.test(texts[at] ?? ''));
  const solid = (at: number, by: number) => {
    let next = at + by;
    while (tokens[next]?.type === 'whitespace') next += by;
    return next;
  };
  for (const [at, { type, value }] of tokens.entries()) {
    if (type !== 'operator' || value !== '-' || isOperand(solid(at, -1))) continue;
    const end = endOfOperand(tokens, solid(at, 1));
    if (tokens[solid(end, 1)]?.value !== '^') continue;
    texts[at] = `(${texts[at]}`;
    texts[end] += ')';
  }
  return texts.join('');
}

/** The last part of a value, of a call or of what stands in parentheses. */
function endOfOperand(tokens: readonly Token[], start: number): number {
  let end = tokens[start]?.type === 'func' ? start + 1 : start;
  if (tokens[end]?.value !== '(') return end;
  for (let depth = 1; depth > 0 && end < tokens.length - 1; ) {
    end++;
    depth += tokens[end]?.value === '(' ? 1 : tokens[end]?.value === ')' ? -1 : 0;
  }
  return end;
}
