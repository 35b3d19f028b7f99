import { cutText } from '../cut-text.ts';
import { type ActionField, actionOf, appEventOf, appOf, type Catalogue } from './catalogue.ts';
import { longest } from './limits.ts';
import type { PlaceOptions } from './mapping.ts';
import { modeOf } from './modes.ts';
import type { Automation, Make, SavedAutomation } from './record.ts';
import { readsSomething } from './source.ts';

/** What a save sends. While something is missing, the service refuses it. */
export function payload(automation: Automation, timezone: string): Unfinished {
  const { id = null, templateId, name, when, sourceApp, make, in: place, then, monthlyCap } = automation;
  const { mode = '', spaceid = '', boardId = '', itemId = '', how = '' } = place ?? {};
  return {
    id,
    templateId,
    name: nameToSave(name),
    when,
    sourceApp: when?.kind === 'app' ? when.app : sourceApp,
    make,
    in: { mode, spaceid, boardId, itemId, how },
    then,
    monthlyCap,
    timezone,
  };
}

interface Unfinished extends Omit<SavedAutomation, 'when' | 'make' | 'in'> {
  readonly when: SavedAutomation['when'] | null;
  readonly make: Make;
  readonly in: Omit<SavedAutomation['in'], 'mode'> & { readonly mode: SavedAutomation['in']['mode'] | '' };
}

const nameToSave = (name: string): string => cutText(name.replace(/\s+/g, ' ').trim(), longest.name).trim().toWellFormed();

/** Tells a changed copy from the saved one. It is the same before and after a new automation gets its id. */
export function automationKey(automation: Automation): string {
  const { id: _, templateId: __, name: ___, timezone: ____, ...parts } = payload(automation, '');
  return JSON.stringify([automation.name, parts]);
}

/** The key of the same copy under another name. */
export const renamedKey = (key: string, name: string): string => JSON.stringify([name, ...JSON.parse(key).slice(1)]);

/** What keeps a copy from being saved, and where the user mends it. */
export interface Problem {
  readonly at: 'then' | 'place' | 'prompt';
  /** The key of the field, where the part has several. */
  readonly key?: string;
  readonly text: string;
}

export function problemBeforeSaving(automation: Automation, catalogue: Catalogue, options?: PlaceOptions): Problem | undefined {
  const sent = missingThenField(automation, catalogue);
  if (sent) return { at: 'then', key: sent.key, text: `Add ${sent.label.toLowerCase()} for the last step.` };
  const placed = missingPlaceField(automation, options);
  if (placed) return { at: 'place', key: placed.key, text: `Pick a field for ${placed.label.toLowerCase()}.` };
  if (readsSomething(automation) || automation.make.prompt.trim()) return undefined;
  return { at: 'prompt', text: 'Tell Quazel AI what to put on the board.' };
}

/** The first field that the last step cannot do without. */
export const missingThenField = (automation: Automation, catalogue: Catalogue): ActionField | undefined =>
  actionOf(catalogue, automation)?.fields.find(({ key, required }) => required && isBlank(automation.then?.config[key]));

function missingPlaceField(automation: Automation, options?: PlaceOptions): { readonly key: string; readonly label: string } | undefined {
  const { build, place } = automation.make;
  if (build !== 'place' || !options?.ok) return undefined;
  if (options.columns && Object.keys(place?.fields ?? {}).length === 0) return { key: '', label: 'a column' };
  if (modeOf(automation) !== 'copy') return undefined;
  return options.slots?.find(({ key, required }) => required && !place?.fields[key]);
}

/** Asks for the thing that the event must watch before the automation can be turned on; nothing where none is missing. */
export function missingWatch({ when }: Pick<Automation, 'when'>, catalogue: Catalogue): string | undefined {
  const watch = appEventOf(catalogue, when)?.watch;
  if (when?.kind !== 'app' || !watch || watch.any || when.watch) return undefined;
  const app = appOf(catalogue, when.app);
  const picker = app?.pickers.find(({ id }) => id === watch.picker);
  return `Pick the ${app?.name} ${picker?.name ?? 'place'} it watches first.`;
}

/** What a paused automation watched, where that is gone and the reason says so. */
export function goneWatch({ when, pausedReason }: Pick<Automation, 'when' | 'pausedReason'>): { readonly id: string } | undefined {
  const watch = when?.kind === 'app' ? when.watch : undefined;
  return watch && [watch.id, watch.name].some((name) => pausedReason?.includes(`“${name}”`)) ? watch : undefined;
}

const isBlank = (value: unknown): boolean => value === undefined || String(value).trim() === '';
