import { clamp } from '../../clamp.ts';

/** The source of random numbers for formulas: `rand` is even from 0 to 1, `randn` normal around 0. */
export interface Chance {
  rand(): number;
  randn(): number;
}

export interface FormulaFunction {
  /** The function with its arguments, as it is written. */
  readonly form: string;
  readonly says: string;
  /** How many arguments it takes. */
  readonly takes: readonly [least: number, most: number];
  readonly run: (values: readonly number[], chance: Chance) => number;
}

const of = (form: string, says: string, takes: number | readonly [number, number], run: FormulaFunction['run']): FormulaFunction => ({
  form,
  says,
  run,
  takes: typeof takes === 'number' ? [takes, takes] : takes,
});

const simple = (form: string, says: string, work: (value: number) => number) => of(form, says, 1, ([value = 0]) => work(value));

/** The functions that a formula can call. */
export const simulationFunctions: Readonly<Record<string, FormulaFunction>> = {
  min: of('min(a, b, …)', 'the smallest', [1, 50], (values) => Math.min(...values)),
  max: of('max(a, b, …)', 'the largest', [1, 50], (values) => Math.max(...values)),
  clamp: of('clamp(x, low, high)', 'x held between the two', 3, ([value = 0, low = 0, high = 0]) => clamp(value, low, high)),
  abs: simple('abs(x)', 'without its sign', Math.abs),
  sign: simple('sign(x)', '-1, 0 or 1', Math.sign),
  floor: simple('floor(x)', 'rounded down', Math.floor),
  ceil: simple('ceil(x)', 'rounded up', Math.ceil),
  round: of('round(x, digits)', 'rounded, to whole numbers without digits', [1, 2], ([value = 0, digits = 0]) => {
    const scale = 10 ** Math.round(digits);
    return Math.round(value * scale) / scale;
  }),
  sqrt: simple('sqrt(x)', 'the square root', Math.sqrt),
  pow: of('pow(x, y)', 'the same as x ^ y', 2, ([value = 0, power = 0]) => value ** power),
  exp: simple('exp(x)', 'e to that power', Math.exp),
  log: simple('log(x)', 'the natural logarithm', Math.log),
  log10: simple('log10(x)', 'the logarithm to base 10', Math.log10),
  sin: simple('sin(x)', 'the sine of an angle in radians', Math.sin),
  cos: simple('cos(x)', 'the cosine of an angle in radians', Math.cos),
  random: of('random(low, high)', 'even chance between the two, from 0 to 1 without them', [0, 2], ([low = 0, high = 1], chance) => {
    return low + (high - low) * chance.rand();
  }),
  normal: of('normal(mean, deviation)', 'normal chance, around 0 without them', [0, 2], ([mean = 0, deviation = 1], chance) => {
    return mean + deviation * chance.randn();
  }),
  poisson: of('poisson(mean)', 'how many arrive by chance', 1, ([mean = 0], chance) => poisson(mean, chance)),
  chance: of('chance(p)', '1 with this probability, else 0', 1, ([probability = 0], { rand }) => Number(rand() < probability)),
};

/** All functions with their descriptions, for people and models that write formulas. */
export const functionList: string = Object.values(simulationFunctions)
  .map(({ form, says }) => `${form} ${says}`)
  .join('; ');

/** Names that stand for a number. `t` is the step, and comes from the run. */
export const constants: Readonly<Record<string, number>> = { pi: Math.PI, e: Math.E };

function poisson(mean: number, { rand, randn }: Chance): number {
  if (!(mean > 0)) return 0;
  // From here on they look the same.
  if (mean > 60) return Math.max(0, Math.round(mean + Math.sqrt(mean) * randn()));
  const limit = Math.exp(-mean);
  let [count, product] = [0, rand()];
  while (product > limit) {
    count++;
    product *= rand();
  }
  return count;
}
