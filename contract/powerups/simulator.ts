import type { LngLat } from '../maps.ts';
import { isRecord } from '../plain-data.ts';
import { type DocumentChanges, type DocumentForm, encodedJSON } from './document.ts';
import { normalize, type Parameter, type SimulationModel, type SimulationView, seriesOf } from './simulator/model.ts';
import { compileSpec, run } from './simulator/runs.ts';

/** A model with the cards that show it, as it is stored. */
export interface Simulation {
  /** The model, which others may have written, too; null if there is none yet. */
  spec: Record<string, unknown> | null;
  settings: { theme?: string };
}

/** A text that cannot be read counts as no simulation. */
export const simulationForm: DocumentForm = {
  ...encodedJSON,
  read(text) {
    try {
      return encodedJSON.read(text);
    } catch (error) {
      console.warn('Error parsing simulator data:', error);
      return {};
    }
  },
};

export function readSimulation(value: unknown): Simulation {
  const { spec, settings, ...rest } = isRecord(value) ? value : {};
  return { ...rest, spec: isRecord(spec) ? spec : null, settings: isRecord(settings) ? settings : {} };
}

const parametersOf = ({ spec }: Simulation): Record<string, unknown>[] =>
  Array.isArray(spec?.parameters) ? spec.parameters.filter(isRecord) : [];

/** All that can be done to a simulation. */
export const simulationChanges = {
  /** Only the value: the rest of the model stays as it was written. */
  setvalue(simulation: Simulation, { id, value }: { id: string; value: number }): void {
    for (const parameter of parametersOf(simulation)) if (parameter.id === id) parameter.value = value;
  },
  /** How the user turns a parameter, and under which heading. Only the fields that are named change. */
  setcontrol(simulation: Simulation, { id, ...fields }: { id: string } & Partial<Pick<Parameter, 'control' | 'group' | 'options'>>): void {
    for (const parameter of parametersOf(simulation)) if (parameter.id === id) Object.assign(parameter, fields);
  },
  /** Sets the side on which the controls stand, and how many cards lie side by side. */
  setlayout({ spec }: Simulation, fields: { controls?: string; columns?: number }): void {
    if (spec) spec.layout = { ...Object(spec.layout), ...fields };
  },
  settitle({ spec }: Simulation, { title }: { title: string }): void {
    if (spec) spec.title = title;
  },
  /** Puts another model in the place of this one. */
  loaddata(simulation: Simulation, { spec }: { spec: object }): void {
    simulation.spec = structuredClone(spec) as Record<string, unknown>;
  },
  settheme(simulation: Simulation, { theme }: { theme: string }): void {
    simulation.settings.theme = theme;
  },
} satisfies DocumentChanges<Simulation>;

/** Maps need to know where the places are that an answer only names. */
export async function findPoints(
  spec: Readonly<Record<string, unknown>>,
  find: (name: string) => Promise<readonly { readonly coordinates: LngLat }[]>,
): Promise<void> {
  const views = Array.isArray(spec.views) ? spec.views : [];
  const points = views.flatMap(({ points }) => (Array.isArray(points) ? points : [])).filter(({ lat }) => typeof lat !== 'number');
  const places = await Promise.all(points.map(({ label }) => find(String(label)).catch(() => [])));
  for (const [index, [place]] of places.entries()) if (place) [points[index].lng, points[index].lat] = place.coordinates;
}

/** What is wrong with a model, in a sentence for whoever wrote it; nothing when it runs and shows only what it has. */
export function problemOf(stored: unknown): string | undefined {
  const { spec, errors } = normalize(stored);
  if (errors[0]) return errors[0];
  try {
    const { error, series } = run(spec, compileSpec(spec));
    if (error) return error;
    const known = new Set(seriesOf(spec).map(({ id }) => id));
    const missing = spec.views.flatMap(namesIn).find((name) => !known.has(name));
    if (missing) return `A view shows '${missing}', which the model does not have`;
    const broken = Object.keys(series).find((id) => !Number.isFinite(series[id]?.at(-1)));
    return broken && `'${broken}' ends as no number`;
  } catch (error) {
    const id = unreadableIn(spec);
    return `${id ? `The formula of '${id}': ` : ''}${(error as Error).message}`;
  }
}

/** What has the first formula that cannot be read. */
function unreadableIn(spec: SimulationModel): string | undefined {
  const { state, rules, derived } = spec;
  const others = { ...spec, state: state.map((each) => ({ ...each, init: 0 })), derived: derived.map((each) => ({ ...each, expr: '0' })) };
  const isReadable = (expr: unknown) => {
    try {
      return typeof expr !== 'string' || compileSpec({ ...others, rules: [{ target: '', expr }] }) !== undefined;
    } catch {
      return false;
    }
  };
  const formulas = [
    ...state.map(({ id, init }) => ({ id, expr: init })),
    ...rules.map(({ target: id, expr }) => ({ id, expr })),
    ...derived,
  ];
  return formulas.find(({ expr }) => !isReadable(expr))?.id;
}

/** The series that a card names. */
function namesIn(view: SimulationView): string[] {
  const { value, target, columns = [], stages = [], series = [], x, y, metric, parameter, regions = [], points = [] } = view;
  const entries = [...stages.map((stage) => (typeof stage === 'string' ? stage : stage.value))];
  const listed = series.map((entry) => (typeof entry === 'string' ? entry : entry.id));
  const placed = [...regions, ...points].map((row) => row.value);
  return [value, target, ...columns, ...entries, ...listed, x, y, metric, parameter, ...placed].filter((name) => typeof name === 'string');
}

export type { SimulationModel };
