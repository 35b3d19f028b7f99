import { type SimulationModel, type SimulationView, seriesOf } from '#contract/powerups/simulator/model.ts';
import type { SimulationRun } from '#contract/powerups/simulator/runs.ts';

/** What the cards show: a run of the model, as far as the shown step, beside the one that is pinned. */
export interface ShownSimulation {
  readonly spec: SimulationModel;
  readonly result: SimulationRun;
  readonly step: number;
  readonly baseline: SimulationRun | undefined;
}

const known = new WeakMap<SimulationModel, ReadonlyMap<string, { readonly label?: string; readonly format?: string }>>();

function findSeries(spec: SimulationModel, id: string) {
  const all = known.get(spec) ?? new Map(seriesOf(spec).map((series) => [series.id, series]));
  known.set(spec, all);
  return all.get(id);
}

export const seriesLabel = (spec: SimulationModel, id = ''): string => findSeries(spec, id)?.label || id;

export const formatOf = (spec: SimulationModel, id = '', view?: SimulationView): string =>
  view?.format || findSeries(spec, id)?.format || 'number';

/** The value of a series at a step. Past its end a series stays at its last value; one that is missing is 0. */
export function valueAt({ series }: SimulationRun, id: string | undefined, step: number): number {
  const values = id !== undefined && Object.hasOwn(series, id) ? series[id] : undefined;
  return values?.[Math.min(step, values.length - 1)] ?? 0;
}

/** A fixed number, or the series of that name. */
export const boundValue = (result: SimulationRun, binding: unknown, step: number): number =>
  typeof binding === 'number' ? binding : valueAt(result, String(binding), step);

const numbers = new Map<string, Intl.NumberFormat>();

/** A rounded 0 has no sign. */
function write(value: number, most: number, least = 0, isShare = false): string {
  const isLarge = !isShare && Math.abs(value) >= 1e6;
  const key = `${most} ${least} ${isShare} ${isLarge}`;
  let format = numbers.get(key);
  if (!format) {
    const look = { ...(isShare && { style: 'percent' as const }), ...(isLarge && { notation: 'compact' as const }) };
    format = new Intl.NumberFormat('en', { ...look, maximumFractionDigits: most, minimumFractionDigits: least, signDisplay: 'negative' });
    numbers.set(key, format);
  }
  return format.format(value);
}

const currencies: Readonly<Record<string, string>> = { $: '$', usd: '$', currency: '$', '€': '€', eur: '€', '£': '£', gbp: '£', '¥': '¥' };

/** "number", "integer", "percent" for a share of 1, the sign of a currency, or else a unit, which stands after the number. */
export function formatValue(value: number, given?: unknown): string {
  if (!Number.isFinite(value)) return '–';
  const format = typeof given === 'string' && given ? given : 'number';
  const size = Math.abs(value);
  const isLarge = size >= 1e6;
  const digits = isLarge ? 2 : size >= 100 ? 0 : size >= 10 ? 1 : 2;
  const name = format.toLowerCase();
  if (name === 'number') return write(value, digits);
  if (name === 'integer') return write(value, isLarge ? 2 : 0);
  if (name === 'percent' || name === '%') return write(value, size < 0.1 ? 1 : 0, 0, true);
  const currency = Object.hasOwn(currencies, name) ? currencies[name] : undefined;
  if (!currency) return `${write(value, digits)} ${format}`;
  const hasCents = size < 100 && !Number.isInteger(value);
  const amount = write(value, hasCents ? 2 : digits, hasCents ? 2 : 0);
  return amount.startsWith('-') ? `-${currency}${amount.slice(1)}` : `${currency}${amount}`;
}

export interface ListedSeries {
  readonly id: string;
  readonly as?: string | undefined;
}

/** The series of a chart, each by its name or with the form that it is drawn in. */
export const normalizeSeries = ({ series, value }: SimulationView): ListedSeries[] =>
  (Array.isArray(series) ? series : [series ?? value ?? []].flat()).flatMap((entry: unknown) => {
    if (typeof entry === 'string') return entry ? [{ id: entry }] : [];
    const { id, value, as } = Object(entry);
    const name = id ?? value;
    return typeof name === 'string' ? [{ id: name, as: typeof as === 'string' ? as : undefined }] : [];
  });
