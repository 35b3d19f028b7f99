/*
 * Runs step-by-step models whose rules are formulas, once or many times. Formulas are compiled
 * against a map from names to places in one array of numbers; a run fills such an array with
 * parameters and starting values, then goes through the time points and records what stands at
 * each place. Repeated runs vary the seed and a sweep varies one parameter, and both keep the last
 * value of one series. Errors in a run come back as text instead of being thrown.
 */
import { clamp } from '../../clamp.ts';
import { compile, type Formula, type FormulaScope } from './formulas.ts';
import type { Chance } from './functions.ts';
import type { SimulationModel } from './model.ts';

export const MAX_REPLICATES = 500;
export const MAX_SWEEP_SAMPLES = 60;

/** Values that stand for those of the model, by the ids of parameters. */
export type Overrides = Readonly<Record<string, number>> | null;

/** What one run gives: a number for each time point, the first for the start. */
export interface SimulationRun {
  readonly series: Readonly<Record<string, readonly number[]>>;
  readonly labels: readonly string[];
  /** Why the run has failed; the rest then says nothing. */
  readonly error: string | null;
}

/**
 * Holds no values of a run, so one result serves many runs with other seeds or overrides. It fits
 * only a model with the same ids, since formulas find their values by these places.
 */
export interface Compiled {
  /** The index of each name's value. */
  readonly places: ReadonlyMap<string, number>;
  readonly inits: readonly { readonly id: string; readonly fn: Formula | null; readonly value?: number }[];
  readonly rules: readonly { readonly target: string; readonly fn: Formula }[];
  readonly derived: readonly { readonly id: string; readonly fn: Formula }[];
}

const firstSeed = 42;

/** Mulberry32: the same seed gives the same chance everywhere. */
export function makeRandom(seed: number): Chance {
  // Becomes an unsigned 32-bit integer, and 0 becomes 42. Both functions below draw from this one
  // state, so the order of calls decides which number each gets.
  let state = seed >>> 0 || firstSeed;
  const rand = () => {
    state = (state + 0x6d2b79f5) >>> 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
  const randn = () => {
    // Box-Muller: two even draws make one normal draw with mean 0 and deviation 1. The floor keeps
    // the logarithm finite when a draw is 0.
    const distance = Math.sqrt(-2 * Math.log(Math.max(rand(), 1e-12)));
    return distance * Math.cos(2 * Math.PI * rand());
  };
  return { rand, randn };
}

/** A number as it was written, or 0. */
export function numberOf(value: unknown): number {
  if (typeof value === 'number' && Number.isFinite(value)) return value;
  const read = Number.parseFloat(String(value));
  return Number.isFinite(read) ? read : 0;
}

/**
 * A result of 0 counts as missing, like a text without a number: both give `otherwise`.
 */
const integerOf = (value: unknown, otherwise: number) => Number.parseInt(String(value), 10) || otherwise;

export function paramValues({ parameters }: Pick<SimulationModel, 'parameters'>, overrides: Overrides): Record<string, number> {
  const values: Record<string, number> = Object.create(null);
  // Overrides for ids that are no parameters are passed over. An override of 0 holds, as its
  // presence is tested and not its value.
  for (const { id, value } of parameters) values[id] = numberOf(overrides && Object.hasOwn(overrides, id) ? overrides[id] : value);
  return values;
}

/** Compiles the formulas of a model. Throws where one cannot be read. */
export function compileSpec({ parameters, state, rules, derived }: SimulationModel): Compiled {
  // `t` goes in first and so has place 0, which `run` relies on. A name that occurs twice gets one
  // place.
  const names = new Set(['t', ...[...parameters, ...state, ...derived].map(({ id }) => id)]);
  const places = new Map(Array.from(names, (name, place) => [name, place]));
  return {
    places,
    inits: state.map(({ id, init }) => {
      if (typeof init === 'string') return { id, fn: compile(init, places) };
      return { id, fn: null, value: typeof init === 'number' && Number.isFinite(init) ? init : 0 };
    }),
    rules: rules.map(({ target, expr }) => ({ target, fn: compile(expr, places) })),
    derived: derived.map(({ id, expr }) => ({ id, fn: compile(expr, places) })),
  };
}

/**
 * Works a model out. At each step all rules read the values of the step before; then the derived values follow, in their order, and
 * may read those above them.
 */
export function run(spec: SimulationModel, compiled: Compiled, overrides: Overrides = null): SimulationRun {
  const count = spec.time.steps + 1;
  const { places, inits, rules, derived } = compiled;
  const scope: FormulaScope = { values: new Float64Array(places.size), chance: makeRandom(integerOf(spec.seed, firstSeed)) };
  const { values } = scope;
  const placeOf = (id: string) => places.get(id) as number;
  try {
    for (const [id, value] of Object.entries(paramValues(spec, overrides))) values[placeOf(id)] = value;
    // `t` is the time, unless the model has something else of that name.
    const isOwn = [...spec.parameters, ...spec.state, ...spec.derived].some(({ id }) => id === 't');
    const lists = Array.from(values, () => new Array<number>(count).fill(0));
    const places = { rules: rules.map(({ target }) => placeOf(target)), derived: derived.map(({ id }) => placeOf(id)) };
    // New values wait here until all rules are worked out. Written at once, a swap of a = 1 and b
    // = 10 would give 10 and 10 instead of 10 and 1.
    const next = new Float64Array(rules.length);
    // Goes in the order of the states: a start may use parameters and the states above it, while
    // states further down still read as 0.
    for (const { id, fn, value = 0 } of inits) values[placeOf(id)] = fn ? fn(scope) : value;
    for (let time = 0; time < count; time++) {
      if (time > 0) {
        // `t` still holds the time before: rules that lead to point 1 see 0, while the derived
        // values of point 1 see 1.
        for (let index = 0; index < rules.length; index++) next[index] = (rules[index] as (typeof rules)[0]).fn(scope);
        for (let index = 0; index < rules.length; index++) values[places.rules[index] as number] = next[index] as number;
      }
      if (!isOwn) values[0] = time;
      for (let index = 0; index < derived.length; index++)
        values[places.derived[index] as number] = (derived[index] as (typeof derived)[0]).fn(scope);
      for (let place = 0; place < lists.length; place++) (lists[place] as number[])[time] = values[place] as number;
    }
    const series: Record<string, number[]> = Object.create(null);
    // In this block `places` means the targets of rules and derived values, so the names come from
    // `compiled`.
    for (const [id, place] of compiled.places) if (id !== 't' || isOwn) series[id] = lists[place] as number[];
    return { series, labels: Array.from({ length: count }, (_, time) => String(time)), error: null };
  } catch (error) {
    return { series: {}, labels: [], error: messageOf(error) };
  }
}

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

const lastOf = ({ series }: SimulationRun, id: string) => (Object.hasOwn(series, id) ? (series[id]?.at(-1) ?? 0) : 0);

/** What a series ends with over many seeds. */
export function replicates(
  spec: SimulationModel,
  compiled: Compiled | null,
  metricId: string,
  runs: unknown,
  overrides: Overrides = null,
): { values: number[]; error: string | null } {
  try {
    const known = compiled ?? compileSpec(spec);
    // 0 or an unreadable text means 50 runs; 2 becomes 5, and 1000 becomes 500.
    const count = clamp(integerOf(runs, 50), 5, MAX_REPLICATES);
    const base = integerOf(spec.seed, firstSeed);
    const values: number[] = [];
    for (let index = 0; index < count; index++) {
      // Seeds follow one another, as 42, 43, 44, so the same call gives the same list again.
      const result = run({ ...spec, seed: base + index }, known, overrides);
      if (result.error) return { values: [], error: result.error };
      values.push(lastOf(result, metricId));
    }
    return { values, error: null };
  } catch (error) {
    return { values: [], error: messageOf(error) };
  }
}

export interface Sweep {
  readonly paramValues: readonly number[];
  readonly metricValues: readonly number[];
  readonly error: string | null;
}

/** What a series ends with over the range of a parameter. */
export function sweep(
  spec: SimulationModel,
  compiled: Compiled | null,
  paramId: string,
  metricId: string,
  samples: unknown,
  overrides: Overrides = null,
): Sweep {
  const failed = (error: string): Sweep => ({ paramValues: [], metricValues: [], error });
  try {
    const known = compiled ?? compileSpec(spec);
    const parameter = spec.parameters.find(({ id }) => id === paramId);
    if (!parameter) return failed(`Unknown parameter '${paramId}'`);
    const { min, max, value } = parameter;
    const low = typeof min === 'number' ? min : 0;
    // Without a maximum the range ends at twice the value, so 7 gives 14. A value of 0 gives 1, as
    // twice 0 would leave no range above 0.
    const high = typeof max === 'number' ? max : 2 * numberOf(value) || 1;
    const count = clamp(integerOf(samples, 15), 3, MAX_SWEEP_SAMPLES);
    // Both ends are tried. At least 3 samples keep the divisor above 0; from 0 to 0.1 they are 0,
    // 0.05 and 0.1.
    const tried = Array.from({ length: count }, (_, index) => low + ((high - low) * index) / (count - 1));
    const metricValues: number[] = [];
    for (const value of tried) {
      // The tried value comes last and so wins over an override of the same parameter. The seed
      // stays the same for all samples.
      const result = run(spec, known, { ...overrides, [paramId]: value });
      if (result.error) return failed(result.error);
      metricValues.push(lastOf(result, metricId));
    }
    return { paramValues: tried, metricValues, error: null };
  } catch (error) {
    return failed(messageOf(error));
  }
}
