import { modelKey, normalize, type Parameter, type SimulationModel } from '#contract/powerups/simulator/model.ts';
import { type Compiled, compileSpec, numberOf, run, type SimulationRun } from '#contract/powerups/simulator/runs.ts';
import { type Range, range } from './controls.ts';
import type { ShownSimulation } from './values.ts';

type Stored = Record<string, unknown> | null | undefined;

interface Turned {
  readonly value: number;
  /** What was stored then. Whoever only looks keeps an own value until somebody stores another one. */
  readonly over: number;
  readonly isHeld: boolean;
}

export interface Pinned {
  readonly values: Readonly<Record<string, number>>;
  readonly result: SimulationRun;
}

/** A model at work in this window: its latest run, what the user turns, the scenario that is pinned and the step that shows. */
export class Trial {
  spec: SimulationModel | undefined;
  compiled: Compiled | undefined;
  /** Why the model cannot run. */
  problem = '';
  step = 0;
  pinned: Pinned | undefined;
  private stored: Stored;
  private key = '';
  private readonly turned = new Map<string, Turned>();
  private readonly ranges = new Map<string, Range>();
  private latest: SimulationRun | undefined;
  private good: SimulationRun | undefined;

  /** Takes the stored model. Only another one starts afresh; answers whether it is. */
  follow(stored: Stored): boolean {
    if (stored === this.stored) return false;
    this.stored = stored;
    const key = modelKey(stored);
    const isOther = key !== this.key;
    this.key = key;
    if (isOther) this.begin(stored);
    else if (this.spec) this.spec = normalize(stored).spec;
    for (const [id, { over, isHeld }] of this.turned) if (!isHeld && this.storedValue(id) !== over) this.turned.delete(id);
    this.latest = undefined;
    return isOther;
  }

  private begin(stored: Stored): void {
    this.turned.clear();
    this.ranges.clear();
    this.spec = undefined;
    this.compiled = undefined;
    this.pinned = undefined;
    this.good = undefined;
    this.problem = '';
    if (!stored) return;
    const { spec, capped, errors } = normalize(stored);
    if (capped.length > 0) console.warn(`Simulation spec capped: ${capped.join('; ')}`);
    this.problem = errors.join('; ');
    if (this.problem) return;
    try {
      this.compiled = compileSpec(spec);
      const { error } = run(spec, this.compiled);
      this.problem = error ?? '';
    } catch (error) {
      this.problem = (error as Error).message;
    }
    if (this.problem) return;
    this.spec = spec;
    this.step = spec.time.steps;
  }

  private storedValue(id: string): number {
    return numberOf(this.spec?.parameters.find((parameter) => parameter.id === id)?.value);
  }

  /** The values that stand for stored ones. */
  get overrides(): Readonly<Record<string, number>> | null {
    if (this.turned.size === 0) return null;
    return Object.fromEntries(Array.from(this.turned, ([id, { value }]) => [id, value]));
  }

  valueFor(id: string): number {
    return this.turned.get(id)?.value ?? this.storedValue(id);
  }

  /** A range that follows from the value stays while the control moves within it: at 0 there would be no way back. */
  rangeOf(parameter: Parameter): Range {
    const value = numberOf(parameter.value);
    const known = this.ranges.get(parameter.id);
    if (known && value >= known.min && value <= known.max) return known;
    const found = range(parameter);
    this.ranges.set(parameter.id, found);
    return found;
  }

  turn(id: string, value: number, isHeld: boolean): void {
    this.turned.set(id, { value, over: this.storedValue(id), isHeld });
    this.latest = undefined;
  }

  isHeld(id: string): boolean {
    return this.turned.get(id)?.isHeld === true;
  }

  forget(id: string): void {
    this.turned.delete(id);
    this.latest = undefined;
  }

  /** The run with the present values. It may have failed. */
  get result(): SimulationRun | undefined {
    const { spec, compiled } = this;
    if (!spec || !compiled) return undefined;
    this.latest ??= run(spec, compiled, this.overrides);
    if (!this.latest.error) this.good = this.latest;
    return this.latest;
  }

  /** The simulation that shows: after a run that has failed, the last good one. */
  get shown(): ShownSimulation | undefined {
    const { spec, result, step, pinned } = this;
    const seen = result?.error ? this.good : result;
    return spec && seen ? { spec, result: seen, step: Math.min(step, spec.time.steps), baseline: pinned?.result } : undefined;
  }

  togglePin(): void {
    const { spec, result } = this;
    const values = Object.fromEntries((spec?.parameters ?? []).map(({ id }) => [id, this.valueFor(id)]));
    this.pinned = this.pinned || !result || result.error ? undefined : { values, result };
  }

  /** What a picture of this window shows as well. */
  get place(): object {
    return { step: this.step, overrides: this.overrides, pinned: this.pinned?.values };
  }

  set place(given: unknown) {
    const { step, overrides, pinned } = Object(given);
    const { spec, compiled } = this;
    if (!spec || !compiled) return;
    if (typeof step === 'number') this.step = step;
    for (const [id, value] of Object.entries(Object(overrides))) this.turn(id, numberOf(value), false);
    if (pinned) this.pinned = { values: pinned, result: run(spec, compiled, pinned) };
  }
}
