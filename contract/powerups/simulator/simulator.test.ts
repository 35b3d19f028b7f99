/*
 * Checks formulas and the runs of models through their exported functions. Formulas are compared
 * with JavaScript's own results on random expressions, and with tables of tokens and error texts.
 * Models pass through `normalize` before they run, so a test names only the fields that it needs.
 * Tests of chance use fixed seeds, which makes their results repeatable.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { compile, tokenizeFormula } from './formulas.ts';
import { normalize } from './model.ts';
import { compileSpec, makeRandom, paramValues, replicates, run, sweep } from './runs.ts';

/**
 * A positive number, a negative fraction and zero, so that expressions also meet division by zero
 * and false conditions. The map and the array below must keep the same key order, as places are
 * indexes.
 */
const values = { a: 3, b: -0.5, c: 0 };
const places = new Map(Object.keys(values).map((name, place) => [name, place]));
const scope = { values: Float64Array.from(Object.values(values)), chance: makeRandom(1) };
const workOut = (source: string) => compile(source, places)(scope);

test('formulas give what JavaScript computes for them', () => {
  // Binary operators are joined without brackets, so precedence and grouping are tested too. The
  // base of a power is bracketed, since JavaScript refuses a sign directly before the base of
  // `**`.
  const { tree } = fc.letrec<{ tree: string; leaf: string; inner: string }>((tie) => ({
    leaf: fc.oneof(fc.constantFrom('a', 'b', 'c', '2', '.5', '1e1', '7.25'), fc.nat(99).map(String)),
    inner: fc.oneof(
      fc
        .tuple(tie('tree'), fc.constantFrom('+', '-', '*', '/', '%', '<', '>', '<=', '>=', '==', '!=', '&&', '||'), tie('tree'))
        .map(([one, sign, other]) => `${one} ${sign} ${other}`),
      fc.tuple(tie('tree'), tie('leaf')).map(([one, other]) => `(${one}) ^ ${other}`),
      fc.tuple(fc.constantFrom('-', '+', '!'), tie('tree')).map(([sign, one]) => `${sign}(${one})`),
      fc.tuple(tie('tree'), tie('tree'), tie('tree')).map(([test, yes, no]) => `(${test} ? ${yes} : ${no})`),
      tie('tree').map((inner) => `(${inner})`),
    ),
    tree: fc.oneof({ depthSize: 'small', withCrossShrink: true }, tie('leaf'), tie('inner')),
  }));
  fc.assert(
    fc.property(tree, (source) => {
      const judge = new Function(...Object.keys(values), `return Number(${source.replaceAll('^', '**')})`);
      // `toBe` tells -0 from 0 and takes NaN as equal to NaN, so both must come out as in
      // JavaScript.
      expect(workOut(source)).toBe(judge(...Object.values(values)));
    }),
    { numRuns: 2000 },
  );
});

// An e belongs to a number only when digits follow, so '1e+' falls into three parts. Number tokens
// hold their value, which is why '2.5e-3' shows as 0.0025.
test.each<[string, string]>([
  ['a >= 3 && b != 0 ? x : y', 'a >= 3 && b != 0 ? x : y'],
  ['2x', '2 x'],
  ['1e', '1 e'],
  ['1e+', '1 e +'],
  ['2.5e-3', '0.0025'],
  ['1.2.3', '1.2'],
  ['1.', '1'],
  ['.5\t*\n\r2', '0.5 * 2'],
])('%s falls into %s', (source, parts) => {
  expect(
    tokenizeFormula(source)
      .map(({ value }) => value)
      .join(' '),
  ).toBe(parts);
});

// `constructor` and `toString` exist on ordinary objects, so a plain property lookup would find
// them; here they must count as unknown.
test.each<[string, string]>([
  ['a = 1', "Unexpected character '=' in expression"],
  ['. + 1', "Unexpected character '.' in expression"],
  ['$a', "Unexpected character '$' in expression"],
  ['é', "Unexpected character 'é' in expression"],
  ['a +', 'Unexpected end of expression'],
  ['(a', 'Unexpected end of expression'],
  ['a b', "Unexpected 'b' in expression"],
  ['constructor', "Unknown name 'constructor' in expression"],
  ['toString(1)', "Unknown function 'toString' in expression"],
  ['clamp(1)', 'Write clamp(x, low, high): this one has 1 values'],
])('%s is refused', (source, message) => {
  expect(() => workOut(source)).toThrow(message);
});

const modelOf = (spec: object) => normalize(spec).spec;
const savings = modelOf({
  parameters: [{ id: 'rate', value: 0.04, min: 0, max: 0.1 }],
  state: [{ id: 'saved', init: 1000 }],
  rules: [{ target: 'saved', expr: 'saved * (1 + rate)' }],
  time: { steps: 30 },
});

test('savings grow as the formula for compound interest says', () => {
  const { series } = run(savings, compileSpec(savings));
  expect(series.saved?.[0]).toBe(1000);
  expect(series.saved?.at(-1)).toBeCloseTo(1000 * 1.04 ** 30, 6);
  const swept = sweep(savings, null, 'rate', 'saved', 3);
  expect(swept.paramValues).toEqual([0, 0.05, 0.1]);
  expect(swept.metricValues[2]).toBeCloseTo(1000 * 1.1 ** 30, 6);
});

test('a random walk ends as far away as it should, over a thousand seeds', () => {
  const walk = modelOf({ state: [{ id: 'x', init: 0 }], rules: [{ target: 'x', expr: 'x + normal(0, 2)' }], time: { steps: 100 } });
  // One call gives at most 500 values, hence two: seeds 1 to 500 and 501 to 1000, none used twice.
  // Seed 0 is avoided, as it would stand for 42.
  const ends = [0, 500].flatMap((seed) => replicates({ ...walk, seed: seed + 1 }, null, 'x', 500).values);
  const mean = ends.reduce((sum, end) => sum + end, 0) / ends.length;
  const deviation = Math.sqrt(ends.reduce((sum, end) => sum + (end - mean) ** 2, 0) / ends.length);
  expect(ends).toHaveLength(1000);
  // Both are 20 by the theory; these are four standard errors.
  expect(Math.abs(mean)).toBeLessThan((4 * 20) / Math.sqrt(1000));
  // 100 steps of variance 4 give a deviation of √400 = 20. Its standard error over n ends is 20 /
  // √(2n), hence 2000 for 1000 ends and a limit of about 1.79.
  expect(Math.abs(deviation - 20)).toBeLessThan((4 * 20) / Math.sqrt(2000));
});

test('all rules read the step before, and derived values follow in their order', () => {
  const model = modelOf({
    state: [
      { id: 'a', init: 1 },
      { id: 'b', init: 'a * 10' },
      { id: 'odd', init: true },
    ],
    rules: [
      { target: 'a', expr: 'b' },
      { target: 'b', expr: 'a' },
    ],
    derived: [
      { id: 'sum', expr: 'a + b' },
      { id: 'twice', expr: 'sum * 2 + t' },
    ],
    time: { steps: 2 },
  });
  const { series, labels } = run(model, compileSpec(model));
  // The rules swap a and b at each step. `twice` reads `sum` and the new time: 11 * 2 + 1 = 23 at
  // point 1.
  expect(series).toMatchObject({ a: [1, 10, 1], b: [10, 1, 10], odd: [0, 0, 0], twice: [22, 23, 24] });
  expect(labels).toEqual(['0', '1', '2']);
});

test.each<[object, Record<string, number> | null, number]>([
  [{ value: '12.5' }, null, 12.5],
  [{ value: 'abc' }, null, 0],
  [{ value: 7 }, { x: 0 }, 0],
  [{ value: 7 }, {}, 7],
])('%o with %o is %f', (parameter, overrides, value) => {
  expect(paramValues(modelOf({ parameters: [{ id: 'x', ...parameter }] }), overrides).x).toBe(value);
});

test('repeated runs and sweeps keep to their limits', () => {
  // No rule changes x, so each run ends with the first random number of its seed, which `first`
  // works out.
  const chance = modelOf({ seed: 0, state: [{ id: 'x', init: 'random()' }], parameters: [{ id: 'p', value: 0 }], time: { steps: 1 } });
  const first = (seed: number) => makeRandom(seed).rand();
  for (const [runs, count] of [
    [0, 50],
    ['many', 50],
    [2, 5],
    [1e9, 500],
  ])
    expect(replicates(chance, null, 'x', runs).values).toHaveLength(Number(count));
  expect(replicates(chance, null, 'x', 5).values).toEqual([42, 43, 44, 45, 46].map(first));
  expect(first(0)).toBe(first(42));
  expect(replicates(chance, null, 'missing', 5).values).toEqual([0, 0, 0, 0, 0]);
  // One sample is raised to three, and a value of 0 without a range is swept from 0 to 1.
  expect(sweep(chance, null, 'p', 'x', 1).paramValues).toEqual([0, 0.5, 1]);
  expect(sweep(chance, null, 'p', 'x', 0).paramValues).toHaveLength(15);
  expect(sweep(chance, null, 'q', 'x', 5)).toEqual({ paramValues: [], metricValues: [], error: "Unknown parameter 'q'" });
});
