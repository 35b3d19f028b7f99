import type { Catalogue } from './catalogue.ts';
import { modeOf } from './modes.ts';
import { listedRead, readDone } from './reads.ts';
import type { Automation } from './record.ts';
import { readApp } from './source.ts';

// Which field of an app's item goes into which part of what is placed. A mapping is a field's path, "=" and a fixed text, or "*" for what AI fills.

/** A field of one of the app's items. */
export interface ItemField {
  readonly path: string;
  readonly label: string;
}

export interface PlaceSlot {
  readonly key: string;
  readonly label: string;
  readonly required?: boolean;
  readonly type?: string;
  /** Texts that it can have every time. */
  readonly choices?: readonly string[];
}

/** What can be put where, as the service answers it for what is read and made. */
export interface PlaceOptions {
  readonly ok: boolean;
  /** Why not. */
  readonly reason?: string;
  /** A new table is made, whose columns the user names. */
  readonly columns?: boolean;
  /** AI fills the parts from each item. */
  readonly aiFills?: boolean;
  readonly fields?: readonly ItemField[];
  readonly slots?: readonly PlaceSlot[];
  /** A suggested mapping. */
  readonly defaults?: Readonly<Record<string, string>>;
}

type Mapping = Readonly<Record<string, string>>;
type Entries = readonly (readonly [key: string, value: string])[];

export const mappingOf = ({ make }: Pick<Automation, 'make'>): Mapping => make.place?.fields ?? {};

/** The parts or columns that something goes into, in their order. */
export function mappedKeys({ make }: Pick<Automation, 'make'>): string[] {
  const { fields = {}, order = [] } = make.place ?? {};
  return [...new Set([...order, ...Object.keys(fields)])].filter((key) => Object.hasOwn(fields, key));
}

const entriesOf = (automation: Automation): Entries =>
  mappedKeys(automation).map((key) => [key, mappingOf(automation)[key] ?? ''] as const);

/** An object puts keys that are whole numbers before all others: a column called "2024" keeps its place by the order beside them. */
function withMapping(automation: Automation, entries: Entries): Automation {
  const fields = Object.fromEntries(entries);
  const order = entries.map(([key]) => key);
  const isInOrder = Object.keys(fields).every((key, index) => key === order[index]);
  return { ...automation, make: { ...automation.make, place: { fields, ...(!isInOrder && { order }) } } };
}

/** Tells what the options were asked for. Nothing while that is not settled. */
export function placeKey(automation: Automation, catalogue: Catalogue): string | undefined {
  const { when, make, in: place } = automation;
  const app = readApp(automation, catalogue);
  if (make.build !== 'place' || !when || !make.type || !app) return undefined;
  const { query = '', value, text = '' } = make.read && 'query' in make.read ? make.read : {};
  const [event, watched] = when.kind === 'app' ? [when.event, when.watch?.id] : [];
  const component = place?.mode === 'item' && [place.boardId, place.itemId];
  return JSON.stringify([app.id, event, watched, query, value?.id, text, make.type, component, make.readBy]);
}

/** Items are copied from a list, which is yet to be picked. */
export const waitsForList = (automation: Automation, catalogue: Catalogue): boolean =>
  modeOf(automation) === 'copy' &&
  automation.when?.kind !== 'app' &&
  !(listedRead(automation, catalogue) && readDone(automation, catalogue));

/** Drops what no longer fits, and takes what is suggested where nothing is mapped. */
export function fitMapping(automation: Automation, options: PlaceOptions | undefined): Automation {
  if (!options?.ok || automation.make.build !== 'place' || (modeOf(automation) !== 'copy' && !options.columns)) return automation;
  const before = entriesOf(automation);
  const after = fitted(before, options);
  const isSame = automation.make.place && JSON.stringify(before) === JSON.stringify(after);
  return isSame ? automation : withMapping(automation, after);
}

function fitted(mapping: Entries, { columns, aiFills, fields = [], slots = [], defaults = {} }: PlaceOptions): Entries {
  if (columns && aiFills) return mapping.map(([name]) => [name, '*']);
  const placeOf = (value: string) => fields.findIndex(({ path }) => path === value);
  const hasValue = (value: string) => value.startsWith('=') || value === '*' || placeOf(value) >= 0;
  const hasPart = (key: string) => columns || slots.some((slot) => slot.key === key);
  const kept = mapping.filter(([key, value]) => hasValue(value) && hasPart(key));
  if (kept.length > 0) return kept;
  if (columns) return Object.entries(defaults).sort(([, one], [, other]) => placeOf(one) - placeOf(other));
  return slots.flatMap(({ key }) => (defaults[key] ? [[key, defaults[key]] as const] : []));
}

/** What keeps the items from being placed. */
export function placeTodo(automation: Automation, catalogue: Catalogue, options: PlaceOptions | undefined): string | undefined {
  if (automation.make.build !== 'place' || waitsForList(automation, catalogue) || !options) return undefined;
  if (!options.ok) return options.reason || 'This cannot be placed as it is.';
  const mapping = mappingOf(automation);
  if (options.columns) return Object.keys(mapping).length > 0 ? undefined : 'Add at least one column.';
  if (modeOf(automation) !== 'copy') return undefined;
  const open = (options.slots ?? []).filter(({ key, required }) => required && !mapping[key]);
  return open.length > 0 ? `Pick what goes in ${open.map(({ label }) => label.toLowerCase()).join(' and ')} so it can work.` : undefined;
}

/** A column keeps its place and what goes into it. Nothing changes where another one has that name. */
export function renameColumn(automation: Automation, from: string, to: string): Automation {
  const name = to.trim();
  if (!name || name === from || Object.hasOwn(mappingOf(automation), name)) return automation;
  return withMapping(
    automation,
    entriesOf(automation).map(([key, value]) => [key === from ? name : key, value]),
  );
}

/** Sets what goes into a part, or clears it. */
export function setMapping(automation: Automation, key: string, value: string): Automation {
  const entries = entriesOf(automation);
  if (!value)
    return withMapping(
      automation,
      entries.filter(([each]) => each !== key),
    );
  const isNew = !Object.hasOwn(mappingOf(automation), key);
  return withMapping(automation, isNew ? [...entries, [key, value]] : entries.map((each) => (each[0] === key ? [key, value] : each)));
}
