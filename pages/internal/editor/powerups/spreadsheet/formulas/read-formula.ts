/*
 * Turns the text of a formula into a tree of values, ranges, errors, calls and operations, or
 * throws a SyntaxError. The quotes are made alike first, then the text is cut into tokens, blanks
 * are dropped, and a reader goes through the rest once, from left to right. Its methods share one
 * position and call each other: an expression asks for operands, and an operand with a sign, a
 * parenthesis or a call asks for expressions again. Operators group by the numbers in `strength`.
 */
import { type Token, tokenize } from '@borgar/fx';
import { type CellPlace, getCellId, parseCellId } from '#contract/powerups/spreadsheet/cells.ts';

/**
 * Calls and operations have `values`, the other kinds have not: `rangesIn` goes down the tree by
 * that key.
 */
export type FormulaTree =
  | { readonly type: 'value'; readonly value: string | number | boolean }
  /** A range from its first to its last cell, whichever corners the text names. */
  | { readonly type: 'range'; readonly from: CellPlace; readonly to: CellPlace; readonly text: string }
  | { readonly type: 'error'; readonly code: string }
  | { readonly type: 'call'; readonly name: string; readonly values: readonly FormulaTree[] }
  /** An operator before a single value is a unary one. */
  | { readonly type: 'operation'; readonly operator: string; readonly values: readonly FormulaTree[] };

type Range = Extract<FormulaTree, { type: 'range' }>;

/** All ranges that a formula names. */
export const rangesIn = (tree: FormulaTree): Range[] =>
  'values' in tree ? tree.values.flatMap(rangesIn) : tree.type === 'range' ? [tree] : [];

/** How tightly each operator binds. Only the power groups from the right. */
export const strength: Readonly<Record<string, number>> = {
  '=': 1,
  '<>': 1,
  '<': 1,
  '>': 1,
  '<=': 1,
  '>=': 1,
  '&': 2,
  '+': 3,
  '-': 3,
  '*': 4,
  '/': 4,
  '%': 4,
  '^': 6,
  '**': 6,
};
/**
 * Between the products and the powers, so -2^2 is -(2^2), while -2*3 is (-2)*3.
 */
const ofSign = 5;
/** A value that is left out, which other programs take for 0. */
export const nothing: FormulaTree = { type: 'value', value: '' };

/** Reads a formula, and throws for what is none. Closing parentheses that are missing stand at the end. */
export function readFormula(formula: string): FormulaTree {
  const plain = formula.replaceAll(/[\u201c\u201d]/g, '"').replaceAll(/[\u2018\u2019]/g, "'");
  // Texts may stand between either kind of quotes.
  const quoted = plain.replace(/"[^"]*"|'([^'"]*)'/g, (text, inner?: string) => (inner === undefined ? text : `"${inner}"`));
  // A1:B2 has to come as one token, since `operand` takes a range whole. A minus has to stay apart
  // from its number, or the power in -2^2 would take -2.
  const reader = new Reader(joinPowers(tokenize(quoted, { mergeRefs: true, negativeNumbers: false })));
  return reader.whole();
}

/** Two stars are one operator. */
function joinPowers(tokens: readonly Token[]): Token[] {
  const joined: Token[] = [];
  for (const token of tokens) {
    // Blanks are never pushed, so two stars with a blank between them join as well. The star that
    // changes here is a copy, not the token that was given.
    const last = joined.at(-1);
    if (token.value === '*' && last?.value === '*') last.value = '**';
    else if (token.type !== 'whitespace' && token.type !== 'newline' && token.type !== 'fx_prefix') joined.push({ ...token });
  }
  return joined;
}

class Reader {
  private next = 0;

  constructor(private readonly tokens: readonly Token[]) {}

  whole(): FormulaTree {
    const tree = this.expression(0);
    // An expression ends at the first token that continues nothing, such as the 2 in "1 2" or a
    // parenthesis too many.
    if (this.next < this.tokens.length) throw new SyntaxError('Two values stand in a row');
    return tree;
  }

  /**
   * Takes operators that bind more tightly than `least` and leaves the others to its caller. In
   * 1+2*3 the right side of + is read with 3, and * has 4, so 2*3 stays together. In 1-2-3 the
   * second minus is not above 3, so 1-2 comes first.
   */
  private expression(least: number): FormulaTree {
    let left = this.operand();
    for (let operator = this.peek(); (strength[operator] ?? 0) > least; operator = this.peek()) {
      this.next++;
      // The right side of a power is read with 5.5, so that a further power belongs to it: 2^3^2
      // is 2^(3^2).
      const force = strength[operator] as number;
      // 50% is 50/100, but in 7%3 a value follows and the operator stays.
      const isPercent = operator === '%' && !this.beginsOperand();
      if (isPercent) left = { type: 'operation', operator: '/', values: [left, { type: 'value', value: 100 }] };
      else left = { type: 'operation', operator, values: [left, this.expression(force === 6 ? force - 0.5 : force)] };
    }
    return left;
  }

  private operand(): FormulaTree {
    const token = this.tokens[this.next++];
    if (!token) throw new SyntaxError('A value is missing');
    const { type, value } = token;
    if (value === '-' || value === '+') return { type: 'operation', operator: value, values: [this.expression(ofSign - 0.5)] };
    if (value === '(') {
      const inner = this.expression(0);
      this.close();
      return inner;
    }
    if (type === 'number') return { type: 'value', value: Number(value) };
    // The outer quotes go first: """" becomes "" and then a single quote.
    if (type === 'string') return { type: 'value', value: value.replace(/^"|"$/g, '').replaceAll('""', '"') };
    if (type === 'bool') return { type: 'value', value: value.toUpperCase() === 'TRUE' };
    if (type === 'error') return { type: 'error', code: value };
    if (type === 'func') return this.call(value.toUpperCase());
    if (type === 'range') return rangeOf(value);
    throw new SyntaxError(`“${value}” means nothing here`);
  }

  private call(name: string): FormulaTree {
    // Passes the opening parenthesis.
    this.next++;
    const values: FormulaTree[] = [];
    // IF(A1,,2) has three values, the middle one `nothing`. A comma right before the end adds
    // none.
    while (this.next < this.tokens.length && this.peek() !== ')') {
      values.push(this.peek() === ',' ? nothing : this.argument());
      if (this.peek() === ',') this.next++;
      else break;
    }
    this.close();
    return { type: 'call', name, values: name === 'SUMIF' ? withEqualRanges(values) : values };
  }

  /** Criteria such as >5 and single words may come without quotes. */
  private argument(): FormulaTree {
    const { type, value = '' } = this.tokens[this.next] ?? {};
    // A word counts as text when a comma, a parenthesis or the end follows it.
    const isWord = type === 'range_named' && /^[,)]?$/.test(this.tokens[this.next + 1]?.value ?? '');
    if (!isWord && !/^([<>=]|<>|<=|>=)$/.test(value)) return this.expression(0);
    const from = this.next;
    while (this.next < this.tokens.length && !/^[,)]$/.test(this.peek())) this.next++;
    const text = this.tokens.slice(from, this.next).map((token) => token.value.replaceAll('"', ''));
    return { type: 'value', value: text.join('') };
  }

  private close(): void {
    // Past the last token nothing is asked for, so SUM(A1 reads like SUM(A1).
    if (this.next >= this.tokens.length) return;
    if (this.tokens[this.next++]?.value !== ')') throw new SyntaxError('A parenthesis does not close');
  }

  private peek(): string {
    return this.tokens[this.next]?.value ?? '';
  }

  private beginsOperand(): boolean {
    // In 5%-2 the minus is an operator, so the percent ends there and 2 is taken off.
    const { type = '', value = '' } = this.tokens[this.next] ?? {};
    return value === '(' || (type !== 'operator' && value !== '');
  }
}

/** What is added up begins where the formula says, and is as large as the cells that are compared. */
function withEqualRanges(values: readonly FormulaTree[]): readonly FormulaTree[] {
  const [range, , sums] = values;
  if (range?.type !== 'range' || sums?.type !== 'range') return values;
  // With A1:A3 compared and C1 added up, the sums become C1:C3.
  const to = { row: sums.from.row + range.to.row - range.from.row, col: sums.from.col + range.to.col - range.from.col };
  const isEqual = to.row === sums.to.row && to.col === sums.to.col;
  const text = `${getCellId(sums.from.row, sums.from.col)}:${getCellId(to.row, to.col)}`;
  return isEqual ? values : values.with(2, { ...sums, to, text });
}

/**
 * B2:A1 goes from A1 to B2, while `text` keeps the order and the dollar signs as written.
 */
function rangeOf(text: string): FormulaTree {
  const [first = '', last = first] = text.replaceAll('$', '').toUpperCase().split(':');
  const [one, other] = [parseCellId(first), parseCellId(last)];
  if (!one || !other) throw new SyntaxError(`“${text}” names no cells`);
  const from = { row: Math.min(one.row, other.row), col: Math.min(one.col, other.col) };
  const to = { row: Math.max(one.row, other.row), col: Math.max(one.col, other.col) };
  return { type: 'range', from, to, text: text.toUpperCase() };
}
