/*
 * Turns the text of a formula into a function that can be called again and again without parsing.
 * The text is split into tokens, then a recursive descent reads them from the loosest operators to
 * the tightest and returns closures nested like the expression. The readers share one position in
 * the tokens, and move it only past what they accept. Names are settled while compiling, so an
 * unknown one throws before any run; values and chance come in with each call.
 */
import { type Chance, constants, simulationFunctions } from './functions.ts';

export type FormulaToken =
  | { readonly kind: 'num'; readonly value: number }
  | { readonly kind: 'id'; readonly value: string }
  | { readonly kind: 'op'; readonly value: string };

/** What a formula reads when it is worked out: a number for each name, by its place, and chance. */
export interface FormulaScope {
  /**
   * Indexed by the numbers in the `places` that `compile` was given, so both must follow the same
   * order.
   */
  readonly values: Float64Array;
  readonly chance: Chance;
}

export type Formula = (scope: FormulaScope) => number;

const longest = 4000;
const blank = /[ \t\n\r]+/y;
/**
 * An `e` without digits after it stays outside: `2e3` is 2000, but `2e` is 2 and then the name
 * `e`.
 */
const number = /(?:\d|\.(?=\d))[\d.]*(?:[eE][+-]?\d+)?/y;
const name = /[A-Za-z_][A-Za-z0-9_]*/y;
/**
 * The two-character signs come first, or `<=` would be read as `<` and a stray `=`.
 */
const operator = /<=|>=|==|!=|&&|\|\||[-+*/%^()<>!?:,]/y;

/** The parts of a formula, in order. Throws at a character that begins none. */
export function tokenizeFormula(source: string): FormulaToken[] {
  const tokens: FormulaToken[] = [];
  let at = 0;
  const take = (pattern: RegExp) => {
    // The sticky patterns are shared, and a failed match resets `lastIndex` to 0, so it is set
    // each time.
    pattern.lastIndex = at;
    const text = pattern.exec(source)?.[0];
    at += text?.length ?? 0;
    return text;
  };
  while (at < source.length) {
    if (take(blank)) continue;
    const [digits, word, sign] = [take(number), take(name), take(operator)];
    // One at a time: what follows a number is a token of its own.
    if (digits !== undefined) tokens.push({ kind: 'num', value: readNumber(digits) });
    if (word !== undefined) tokens.push({ kind: 'id', value: word });
    if (sign !== undefined) tokens.push({ kind: 'op', value: sign });
    if (digits === undefined && word === undefined && sign === undefined)
      throw new SyntaxError(`Unexpected character '${String.fromCodePoint(source.codePointAt(at) as number)}' in expression`);
  }
  return tokens;
}

/** A second point ends the number, though the text goes on. */
const readNumber = (text: string) => Number.parseFloat(text);

/**
 * `||` and `&&` hand on a number as it is, so `3 || 0` is 3, and they skip the right side, with
 * any chance it draws, once the left decides.
 */
type Binary = (one: Formula, other: Formula) => Formula;

/** The operators from the loosest to the tightest; each row goes from left to right. */
const binaries: readonly Readonly<Record<string, Binary>>[] = [
  { '||': (one, other) => (scope) => one(scope) || other(scope) },
  { '&&': (one, other) => (scope) => one(scope) && other(scope) },
  {
    '==': (one, other) => (scope) => Number(one(scope) === other(scope)),
    '!=': (one, other) => (scope) => Number(one(scope) !== other(scope)),
  },
  {
    '<': (one, other) => (scope) => Number(one(scope) < other(scope)),
    '>': (one, other) => (scope) => Number(one(scope) > other(scope)),
    '<=': (one, other) => (scope) => Number(one(scope) <= other(scope)),
    '>=': (one, other) => (scope) => Number(one(scope) >= other(scope)),
  },
  { '+': (one, other) => (scope) => one(scope) + other(scope), '-': (one, other) => (scope) => one(scope) - other(scope) },
  {
    '*': (one, other) => (scope) => one(scope) * other(scope),
    '/': (one, other) => (scope) => one(scope) / other(scope),
    '%': (one, other) => (scope) => one(scope) % other(scope),
  },
];

/**
 * A function that works the formula out. Signs bind as in most languages: `^` is the tightest and goes from right to left, then come
 * the signs before a value. What is true is 1, what is false 0. Throws with a sentence about what is wrong.
 */
export function compile(source: string, places: ReadonlyMap<string, number> = new Map()): Formula {
  if (source.length > longest) throw new SyntaxError(`An expression may have up to ${longest} characters`);
  const tokens = tokenizeFormula(source);
  let [at, depth] = [0, 0];

  const take = (...signs: readonly string[]) => {
    const token = tokens[at];
    if (token?.kind !== 'op' || !signs.includes(token.value)) return undefined;
    at++;
    return token.value;
  };
  const expect = (sign: string) => {
    if (take(sign) === undefined) throw unexpected();
  };
  const unexpected = () => {
    const token = tokens[at];
    return new SyntaxError(token ? `Unexpected '${token.value}' in expression` : 'Unexpected end of expression');
  };

  const readChoice = (): Formula => {
    // Parentheses, arguments and the branches of a choice come back here, so this limits how deep
    // they nest. The whole expression counts as one level, which leaves 99 nested parentheses.
    if (++depth > 100) throw new SyntaxError('This expression has too many parentheses');
    // Kept apart from `formula`, which is reassigned below: a closure over that variable would
    // call itself without end.
    const test = readBinary(0);
    let formula = test;
    if (take('?')) {
      const yes = readChoice();
      expect(':');
      const no = readChoice();
      formula = (scope) => (test(scope) ? yes(scope) : no(scope));
    }
    depth--;
    return formula;
  };
  const readBinary = (level: number): Formula => {
    const row = binaries[level];
    if (!row) return readSigned();
    let formula = readBinary(level + 1);
    // Wrapping what has been read so far makes `8 - 3 - 2` come out as 3; the right side starts
    // one level tighter.
    for (let sign = take(...Object.keys(row)); sign; sign = take(...Object.keys(row)))
      formula = (row[sign] as Binary)(formula, readBinary(level + 1));
    return formula;
  };
  const readSigned = (): Formula => {
    const sign = take('-', '+', '!');
    if (!sign) return readPower();
    if (++depth > 100) throw new SyntaxError('This expression has too many signs');
    const value = readSigned();
    depth--;
    if (sign === '-') return (scope) => -value(scope);
    return sign === '!' ? (scope) => Number(!value(scope)) : value;
  };
  const readPower = (): Formula => {
    const base = readValue();
    if (!take('^')) return base;
    // Reading a signed value here allows `2 ^ -1` and makes `2 ^ 3 ^ 2` 512; `-2 ^ 2` is -4, as
    // the outer sign waits for the power.
    const power = readSigned();
    return (scope) => base(scope) ** power(scope);
  };
  const readValue = (): Formula => {
    const token = tokens[at];
    if (token?.kind === 'num') {
      at++;
      return () => token.value;
    }
    if (token?.kind === 'id') {
      at++;
      // Only a following parenthesis makes a call, so a parameter named `min` can stand beside the
      // function.
      return take('(') ? readCall(token.value) : nameOf(token.value, places);
    }
    expect('(');
    const inner = readChoice();
    expect(')');
    return inner;
  };
  const readCall = (called: string): Formula => {
    const known = Object.hasOwn(simulationFunctions, called) ? simulationFunctions[called] : undefined;
    if (!known) throw new SyntaxError(`Unknown function '${called}' in expression`);
    const given: Formula[] = [];
    if (!take(')')) {
      do given.push(readChoice());
      while (take(','));
      expect(')');
    }
    const [least, most] = known.takes;
    if (given.length < least || given.length > most) throw new SyntaxError(`Write ${known.form}: this one has ${given.length} values`);
    const { run } = known;
    return (scope) =>
      run(
        given.map((value) => value(scope)),
        scope.chance,
      );
  };

  const formula = readChoice();
  // Tokens left over are an error: `2(3)` stops at the parenthesis, as no multiplication is
  // implied.
  if (at < tokens.length) throw unexpected();
  return formula;
}

/**
 * The names in `places` win over the constants: with an `e` among them, Euler's number is out of
 * reach.
 */
function nameOf(name: string, places: ReadonlyMap<string, number>): Formula {
  const place = places.get(name);
  if (place !== undefined) return ({ values }) => values[place] as number;
  if (!Object.hasOwn(constants, name)) throw new SyntaxError(`Unknown name '${name}' in expression`);
  const value = constants[name] as number;
  return () => value;
}
