import { z } from 'zod';
import { clamp } from '../clamp.ts';
import { isRecord, recordsIn } from '../plain-data.ts';
import { fillCardRows } from '../powerups/simulator/cards.ts';
import { type ControlName, controls, most, mostTimeSteps, type SimulationView, simulationViewTypes } from '../powerups/simulator/model.ts';
import { numberOf } from '../powerups/simulator/runs.ts';
import { problemOf } from '../powerups/simulator.ts';
import { name } from './limits.ts';

/** A model as the AI writes it: each thing with its formula, and cards that show them by their names. */
const id = z.string().regex(/^[A-Za-z_][A-Za-z0-9_]*$/);
const formula = name;
/** How a number is shown; empty for as it is. */
const shown = z.string();

/** A value that a control offers, with its label. */
const choice = z.object({ label: name, value: z.number() });

const sides = ['right', 'left', 'bottom'] as const;

const shape = z.object({
  title: name,
  about: name,
  unit: name,
  steps: z.int().min(1).max(mostTimeSteps),
  knobs: z
    .array(
      z.object({
        ...{ id, label: name, value: z.number(), min: z.number(), max: z.number(), shown },
        control: z.enum(controls).default('slider'),
        /** The heading above it; empty for none. */
        group: z.string().default(''),
        choices: z.array(choice).default([]),
      }),
    )
    .max(most.parameters),
  quantities: z.array(z.object({ id, label: name, start: formula, next: formula, shown })).max(most.state),
  results: z.array(z.object({ id, label: name, formula, shown })).max(most.derived),
  cards: z
    .array(z.object({ type: z.enum(simulationViewTypes), title: name, shows: z.array(id).min(1), places: z.array(name) }))
    .min(1)
    .max(most.views),
  /** The side on which the controls stand, and how many cards lie side by side. */
  layout: z.object({ controls: z.enum(sides), columns: z.int().min(2).max(6) }).default({ controls: 'right', columns: 4 }),
});

/** Agents may leave out how it is controlled and arranged. */
export type SimulationAnswer = z.input<typeof shape>;

/** One that does not run is asked for again, with the reason. */
export const simulation = shape.superRefine((answer, { addIssue }) => {
  const ids = [...answer.knobs, ...answer.quantities, ...answer.results].map(({ id }) => id);
  const twice = ids.find((id, index) => ids.indexOf(id) < index);
  const empty = answer.knobs.find(({ control, choices }) => (control === 'select' || control === 'segmented') && choices.length === 0);
  const problem =
    (twice && `Two things have the id '${twice}'.`) ?? (empty && `The knob '${empty.id}' has no choices.`) ?? problemOf(modelOf(answer));
  if (problem) addIssue({ code: 'custom', message: problem });
});

type Stored = Record<string, unknown>;

/** The stored model. What the AI does not know of a thing, such as its control, stays with its name. */
export function modelOf(answer: SimulationAnswer, present?: unknown): Stored {
  const before = isRecord(present) ? present : {};
  const taken = new Set<Stored>();
  /** Several things may have one name. */
  const take = (list: string, isMeant: (item: Stored) => boolean) => {
    const found = recordsIn(before[list]).find((item) => !taken.has(item) && isMeant(item));
    if (found) taken.add(found);
    return found;
  };
  const known = (list: string, id: string) => take(list, (item) => item.id === id);
  const { title, about, unit, steps, knobs, quantities, results, cards, layout } = answer;
  const arranged = layout && changedFields(layoutOf(before), layout);
  const was = isRecord(present) ? answerOf(present) : undefined;
  const time = said(was && { steps: was.steps, unit: was.unit }, { steps, unit });
  return {
    ...before,
    ...said(was && { title: was.title, description: was.about }, { title, description: about }),
    ...(Object.keys(time).length > 0 && { time: { ...Object(before.time), ...time } }),
    ...(arranged && { layout: { ...Object(before.layout), ...arranged } }),
    parameters: knobs.map(({ shown, control, group, choices = [], ...knob }) => {
      const parameter = known('parameters', knob.id);
      const changed = changedFields(controlOf(parameter), { control, group, choices });
      const { choices: options, ...rest } = changed ?? {};
      const own = said(parameter && knobOf(parameter), knob);
      return { ...parameter, ...own, ...(shown && { format: shown }), ...rest, ...(options && { options }) };
    }),
    state: quantities.map(({ id, label, start, shown }) => {
      const state = known('state', id);
      const own = said(state && { ...labelled(state), init: text(state.init, 0) }, { id, label, init: start });
      return { ...state, ...own, ...(shown && { format: shown }) };
    }),
    rules: quantities.flatMap(({ id, next }) => {
      const rule = take('rules', ({ target }) => target === id);
      // What had no rule stays as it is from step to step.
      if (!rule && was && next === id) return [];
      return { ...rule, ...said(rule && { target: id, expr: text(rule.expr, id) }, { target: id, expr: next }) };
    }),
    derived: results.map(({ id, label, formula, shown }) => {
      const derived = known('derived', id);
      const own = said(derived && { ...labelled(derived), expr: text(derived.expr) }, { id, label, expr: formula });
      return { ...derived, ...own, ...(shown && { format: shown }) };
    }),
    views: isRecord(present)
      ? cards.map((card) => {
          const view = take('views', ({ type, title = type }) => type === card.type && title === card.title);
          return view ? keepEntries(view, viewOf(card)) : viewOf(card);
        })
      : fillCardRows(cards.map(viewOf), 4),
  };
}

/** How the user turns a parameter, also where it does not say so. */
function controlOf({ control, group, options }: Stored = {}) {
  const choices = (Array.isArray(options) ? options : []).map((option) => {
    const { value, label } = isRecord(option) ? option : { value: option, label: undefined };
    return { label: String(label ?? value), value: numberOf(value as string) };
  });
  const known = controls.find((name) => name === control);
  return { control: known ?? ('slider' satisfies ControlName), group: typeof group === 'string' ? group : '', choices };
}

function layoutOf({ layout }: Stored) {
  const { columns, controls: side } = Object(layout);
  return { controls: sides.find((name) => name === side) ?? sides[0], columns: clamp(Number.parseInt(columns, 10) || 4, 2, 6) };
}

/** The fields to store: of something new all, and otherwise only those that differ from what the model was told. */
const said = <Fields extends object>(told: Fields | undefined, now: Fields): Partial<Fields> =>
  told ? (changedFields(told, now) ?? {}) : now;

/** Only what is said otherwise than it was; nothing where all is the same. */
function changedFields<Fields extends object>(before: Fields, now: Partial<Fields>): Partial<Fields> | undefined {
  const changed = Object.entries(now).filter(
    ([name, value]) => value !== undefined && JSON.stringify(value) !== JSON.stringify(Reflect.get(before, name)),
  );
  return changed.length > 0 ? (Object.fromEntries(changed) as Partial<Fields>) : undefined;
}

/** An entry of a list may say more than its name, such as how it is drawn or where it lies. */
function keepEntries(view: Stored, written: Stored): Stored {
  const nameOf = (entry: unknown) => (isRecord(entry) ? (entry.label ?? entry.region ?? entry.name ?? entry.id ?? entry.value) : entry);
  const kept = Object.entries(written).map(([field, value]) => {
    const before = view[field];
    if (!Array.isArray(value) || !Array.isArray(before)) return [field, value];
    const find = (entry: unknown) => before.find((each) => isRecord(each) && [nameOf(each), each.id, each.value].includes(nameOf(entry)));
    return [field, value.map((entry) => (isRecord(entry) ? { ...find(entry), ...entry } : (find(entry) ?? entry)))];
  });
  return { ...view, ...Object.fromEntries(kept) };
}

type Card = SimulationAnswer['cards'][number];

/** Each type has fields of its own. */
function viewOf({ type, title, shows, places }: Card): SimulationView & Stored {
  const [first, second] = shows;
  const placed = shows.map((value, index) => ({ value, place: places[index] ?? '' }));
  const fields: Readonly<Partial<Record<Card['type'], Stored>>> = {
    metric: { value: first },
    gauge: { value: first },
    sparkline: { value: first },
    progress: { value: first, ...(second && { target: second }) },
    table: { columns: shows },
    funnel: { stages: shows },
    scatter: { x: first, y: second ?? first },
    sensitivity: { parameter: first, metric: second ?? first },
    distribution: { metric: first },
    mapregions: { regions: placed.map(({ value, place }) => ({ region: place, value })) },
    mappoints: { points: placed.map(({ value, place }) => ({ label: place, value })) },
  };
  return { type, title, ...(fields[type] ?? { series: shows }) };
}

const text = (value: unknown, otherwise: unknown = '') => String(value ?? otherwise);

const labelled = ({ id, label }: Stored) => ({ id: text(id), label: text(label, id) });

/** A parameter as the model is told of it, with the range of its control. */
function knobOf(parameter: Stored) {
  const value = numberOf(parameter.value);
  const [min, max] = [Number(parameter.min ?? Math.min(0, value)), Number(parameter.max ?? (2 * value || 1))];
  return { ...labelled(parameter), value, min, max };
}

/** The model that is there, as the AI would have written it. */
export function answerOf(present: unknown): z.output<typeof shape> {
  const spec = isRecord(present) ? present : {};
  const rules = recordsIn(spec.rules);
  const time = Object(spec.time);
  const named = (item: Stored) => ({ ...labelled(item), shown: text(item.format) });
  return {
    title: text(spec.title, 'Simulation'),
    about: text(spec.description) || text(spec.title, 'A simulation'),
    unit: text(time.unit, 'step'),
    steps: Number(time.steps) || 24,
    knobs: recordsIn(spec.parameters).map((parameter) => ({ ...named(parameter), ...knobOf(parameter), ...controlOf(parameter) })),
    quantities: recordsIn(spec.state).map((state) => ({
      ...named(state),
      start: text(state.init, 0),
      next: text(rules.find(({ target }) => target === state.id)?.expr, state.id),
    })),
    results: recordsIn(spec.derived).map((derived) => ({ ...named(derived), formula: text(derived.expr) })),
    cards: recordsIn(spec.views).map(cardOf),
    layout: layoutOf(spec),
  };
}

function cardOf(view: Stored): Card {
  const names = (list: unknown) =>
    (Array.isArray(list) ? list : []).map((entry) => (isRecord(entry) ? String(entry.id ?? entry.value) : String(entry)));
  const rows = [...recordsIn(view.regions), ...recordsIn(view.points)];
  const single = [view.x, view.y, view.parameter, view.value, view.target, view.metric].filter((name) => typeof name === 'string');
  const shows = [...names(view.columns), ...names(view.stages), ...names(view.series), ...names(rows), ...single];
  const places = rows.map(({ region, name, label }) => String(region ?? name ?? label ?? ''));
  return { type: view.type as Card['type'], title: String(view.title ?? view.type), shows, places };
}
