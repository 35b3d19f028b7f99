import { clamp } from '../../clamp.ts';
import { isRecord } from '../../plain-data.ts';

// A model as it is stored. Others write it too, so each field may be missing; `normalize` completes it.

export const controls = ['slider', 'knob', 'number', 'select', 'toggle', 'stepper', 'segmented'] as const;
export type ControlName = (typeof controls)[number];

export type InputOption = string | number | { readonly value: string | number; readonly label?: string };

/** What the user can turn. */
export interface Parameter {
  readonly id: string;
  readonly label?: string;
  value: number | string;
  readonly min?: number;
  readonly max?: number;
  readonly step?: number;
  readonly format?: string;
  readonly control?: string;
  readonly options?: readonly InputOption[];
  readonly group?: string;
}

/** A variable whose value goes on from step to step. */
export interface StateVariable {
  readonly id: string;
  readonly label?: string;
  readonly format?: string;
  /** A number, or a formula for the start. */
  readonly init?: unknown;
}

export interface Rule {
  readonly target: string;
  readonly expr: string;
}

/** Follows from the others at each step. */
export interface Derived {
  readonly id: string;
  readonly label?: string;
  readonly format?: string;
  readonly expr: string;
}

export const simulationViewTypes = [
  'metric',
  'gauge',
  'progress',
  'sparkline',
  'table',
  'funnel',
  'line',
  'area',
  'bar',
  'radar',
  'compare',
  'pie',
  'scatter',
  'sensitivity',
  'distribution',
  'mapregions',
  'mappoints',
] as const;

/** A card. Which of the fields count depends on its type. */
export interface SimulationView {
  readonly type: string;
  readonly title?: string;
  readonly span?: number;
  readonly size?: string;
  readonly format?: string;
  readonly value?: string;
  readonly target?: number | string;
  readonly min?: number | string;
  readonly max?: number | string;
  readonly columns?: readonly string[];
  readonly stages?: readonly (string | { readonly value: string; readonly label?: string })[];
  readonly series?: readonly (string | { readonly id: string; readonly as?: string })[];
  readonly stacked?: boolean;
  readonly x?: string;
  readonly y?: string;
  readonly parameter?: string;
  readonly metric?: string;
  readonly samples?: number;
  readonly runs?: number;
  readonly bins?: number;
  readonly regions?: readonly { readonly region?: string; readonly name?: string; readonly value: number | string }[];
  readonly level?: string;
  readonly ramp?: string;
  readonly points?: readonly { readonly lat: number; readonly lng: number; readonly label?: string; readonly value: number | string }[];
}

export interface SimulationModel {
  readonly title?: string;
  readonly description: string;
  readonly seed?: number | string;
  readonly parameters: readonly Parameter[];
  readonly state: readonly StateVariable[];
  readonly rules: readonly Rule[];
  readonly derived: readonly Derived[];
  readonly time: { readonly steps: number; readonly unit: string };
  readonly views: readonly SimulationView[];
  readonly layout: { readonly columns?: unknown; readonly controls?: unknown };
}

/** The largest numbers of a simulation's parts. They keep it fast enough to be drawn anew with each move of a control. */
export const most = { parameters: 60, state: 200, rules: 200, derived: 200, views: 40 } as const;
export const mostTimeSteps = 2000;
const firstSteps = 24;

export interface Normalized {
  readonly spec: SimulationModel;
  /** The limits that were applied. */
  readonly capped: readonly string[];
  /** Why it cannot run. */
  readonly errors: readonly string[];
}

/** Completes a model, and keeps it to what a window can work out. The stored one stays as it is. */
export function normalize(stored: unknown): Normalized {
  const given = isRecord(stored) ? stored : {};
  const errors: string[] = isRecord(stored) ? [] : ['This is no simulation'];
  const capped: string[] = [];
  const listOf = <Item>(field: keyof typeof most, name: string): Item[] => {
    const items = (Array.isArray(given[field]) ? given[field] : []).filter(isRecord);
    if (items.length > most[field]) capped.push(`${items.length} ${field} to ${most[field]}`);
    const kept = items.slice(0, most[field]);
    if (name && kept.some((item) => typeof item[name] !== 'string' || !item[name])) errors.push(`Each of the ${field} needs its "${name}"`);
    return kept as Item[];
  };
  const time = isRecord(given.time) ? given.time : {};
  const wanted = Math.round(Number(time.steps)) || firstSteps;
  const steps = clamp(wanted, 1, mostTimeSteps);
  if (wanted > steps) capped.push(`${wanted} steps to ${mostTimeSteps}`);
  const spec: SimulationModel = {
    ...given,
    description: typeof given.description === 'string' ? given.description : '',
    parameters: listOf<Parameter>('parameters', 'id'),
    state: listOf<StateVariable>('state', 'id'),
    rules: listOf<Rule>('rules', 'target').map((rule) => ({ ...rule, expr: textOf(rule.expr) })),
    derived: listOf<Derived>('derived', 'id').map((derived) => ({ ...derived, expr: textOf(derived.expr) })),
    time: { ...time, steps, unit: typeof time.unit === 'string' && time.unit ? time.unit : 'step' },
    views: listOf<SimulationView>('views', '').map(readView),
    layout: isRecord(given.layout) ? given.layout : {},
  };
  const states = new Set(spec.state.map(({ id }) => id));
  for (const { target } of spec.rules)
    if (typeof target === 'string' && target && !states.has(target)) errors.push(`A rule changes '${target}', which is no state variable`);
  return { spec, capped, errors };
}

const viewTexts = ['title', 'format', 'x', 'y', 'metric', 'parameter', 'level', 'ramp'] as const;
/** The lists of each view: whether an entry may be a name, and whether it may be a record. */
const viewLists = { columns: [true, false], stages: [true, true], regions: [false, true], points: [false, true] } as const;

/** A field that is no text, or no list, counts as missing, and so does an entry that says nothing. */
function readView(stored: SimulationView): SimulationView {
  const view: Record<string, unknown> = { ...stored };
  for (const field of viewTexts) view[field] = textOf(view[field]) || undefined;
  for (const [field, [hasNames, hasRecords]] of Object.entries(viewLists)) {
    const entries = Array.isArray(view[field]) ? view[field] : [];
    view[field] = entries.filter((item) => (typeof item === 'string' ? hasNames : hasRecords && isRecord(item)));
  }
  return view as unknown as SimulationView;
}

/** A number may stand where a formula is meant. */
const textOf = (value: unknown) => (typeof value === 'number' ? String(value) : typeof value === 'string' ? value : '');

type Series = Parameter | StateVariable | Derived;

/** What has a value at each step, in the order of the model. A name counts once. */
export const seriesOf = ({ parameters, state, derived }: SimulationModel): Series[] => {
  const all = new Map<string, Series>();
  for (const each of [...parameters, ...state, ...derived]) if (!all.has(each.id)) all.set(each.id, each);
  return [...all.values()];
};

/** What keeps its place when only the values of the parameters or the title change. */
export function modelKey(stored: unknown): string {
  if (!isRecord(stored)) return '';
  const parameters = Array.isArray(stored.parameters) ? stored.parameters : [];
  const bare = parameters.map((parameter) => (isRecord(parameter) ? { ...parameter, value: 0 } : parameter));
  return JSON.stringify({ ...stored, title: '', parameters: bare });
}
