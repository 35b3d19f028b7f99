import { appEventOf, type Catalogue, contentTypeOf, type PickedItem, queryOf } from './catalogue.ts';
import { inMode, type MakeMode, modeCan, modeOf } from './modes.ts';
import { fixIn } from './places.ts';
import { listedRead } from './reads.ts';
import type { Automation, Make, ReadStep, ResultPlace, Trigger } from './record.ts';
import { type AutomationSource, fromOf, readApp } from './source.ts';

// What the user can choose. Each answers a changed copy, whose other parts follow: what no longer fits is left to the user.

export function setWhen(automation: Automation, when: Trigger, catalogue: Catalogue): Automation {
  const sourceApp = when.kind === 'app' ? when.app : when.kind === 'quazel' ? null : automation.sourceApp;
  const make = { ...automation.make, ...(readsEvent(automation, when, catalogue) && fromEvent) };
  return follow(automation, { ...automation, when, sourceApp, make, fromNone: false, fromQuazel: false }, catalogue);
}

/** What the event watches, or nothing. The settings that it fills are the item's. */
export function setWatch(automation: Automation, item: PickedItem | null, catalogue: Catalogue): Automation {
  const { when } = automation;
  const watch = appEventOf(catalogue, when)?.watch;
  if (when?.kind !== 'app' || !watch) return automation;
  const fills = typeof watch.set === 'object' ? watch.set : watch.key ? { [watch.key]: watch.set ?? 'id' } : {};
  const values: PickedItem['fields'] = item ? { ...item.fields, id: item.id, name: item.name } : {};
  const config = { ...when.config };
  for (const [setting, field] of Object.entries(fills)) {
    const value = values[field];
    if (value === undefined) delete config[setting];
    else config[setting] = value;
  }
  const { only: _, ...rest } = when;
  return follow(automation, { ...automation, when: { ...rest, config, watch: item && { id: item.id, name: item.name } } }, catalogue);
}

export function pickFrom(automation: Automation, source: AutomationSource, catalogue: Catalogue): Automation {
  const picked = { ...automation, fromNone: source.kind === 'none', fromQuazel: source.kind === 'quazel' };
  if (isSame(fromOf(automation), source)) return picked;
  // Quazel starts an automation only by its events.
  const keepsTime = source.kind !== 'quazel' && (automation.when?.kind === 'schedule' || automation.when?.kind === 'manual');
  const sourceApp = source.kind === 'app' ? source.app : null;
  return follow(automation, { ...picked, sourceApp, when: keepsTime ? automation.when : null }, catalogue);
}

/** One of the app's queries, what its event passes on, or the user's own words. */
export const setRead = (automation: Automation, read: ReadStep | string, catalogue: Catalogue): Automation =>
  follow(
    automation,
    { ...automation, make: { ...automation.make, ...(typeof read === 'string' ? { read: null, source: read } : { read, source: '' }) } },
    catalogue,
  );

export const setType = (automation: Automation, type: string, catalogue: Catalogue): Automation =>
  follow(automation, { ...automation, make: { ...automation.make, type } }, catalogue);

/** The user's own agent makes it, or the AI of Quazel. What is placed as it is, and types that an agent cannot make, stay with the latter. */
export const setAgent = (automation: Automation, agent: 'local' | undefined, catalogue: Catalogue): Automation =>
  follow(automation, { ...automation, make: { ...automation.make, agent } }, catalogue);

/** Sets how the automation works. One that cannot work in this way stays as it is. */
export const setMode = (automation: Automation, mode: MakeMode, catalogue: Catalogue): Automation =>
  modeCan(automation, mode, catalogue).can ? follow(automation, inMode(automation, mode), catalogue) : automation;

export const setPlace = (automation: Automation, place: ResultPlace, catalogue: Catalogue): Automation =>
  follow(automation, { ...automation, in: place }, catalogue);

const nothing = { read: null, source: '' };
const fromEvent = { read: { fromEvent: true as const }, source: '' };

/** A new event brings what it reads; the one that was there before leaves what the user picked or described since. */
function readsEvent({ when: before, make }: Automation, when: Trigger, catalogue: Catalogue): boolean {
  if (when.kind !== 'app' || !appEventOf(catalogue, when)?.reads) return false;
  const isNew = before?.kind !== 'app' || before.app !== when.app || before.event !== when.event;
  return isNew || (!make.read && !make.source.trim());
}

function follow(before: Automation, chosen: Automation, catalogue: Catalogue): Automation {
  const isOtherSource = !isSame(fromOf(before), fromOf(chosen));
  const isOtherType = before.make.type !== chosen.make.type;
  let make: Make = chosen.make;
  if (isOtherSource && !(make.read && 'fromEvent' in make.read)) make = { ...make, ...nothing };
  if (isOtherSource || isOtherType || before.when !== chosen.when) make = without(make, 'noun');
  if (make.build || !contentTypeOf(catalogue, chosen)?.agent) make = without(make, 'agent');
  // The parts of one type are none of another.
  if (isOtherType && make.place) make = { ...make, place: { fields: {} } };
  // A component has the type that was chosen with it.
  const place = isOtherType && chosen.in?.mode === 'item' ? null : chosen.in;
  const working = fitMode({ ...chosen, make, in: place }, catalogue);
  const reading = readFits(working, catalogue) ? working : { ...working, make: { ...working.make, ...nothing } };
  return fixIn(reading, catalogue);
}

/** Takes the nearest mode that is open and keeps what is read, if the chosen one is closed. What can only be placed waits for an app. */
function fitMode(automation: Automation, catalogue: Catalogue): Automation {
  if (modeCan(automation, modeOf(automation), catalogue).can) return automation;
  const ways = automation.make.build ? (['pick', 'ai'] as const) : (['ai', 'copy', 'pick'] as const);
  const takesRead = (mode: MakeMode) => mode !== 'copy' || readFits(inMode(automation, mode), catalogue);
  return inMode(automation, ways.find((mode) => modeCan(automation, mode, catalogue).can && takesRead(mode)) ?? 'copy');
}

/** Whether the source has the read, and the way of working can take it: exact items come from an event or from a list. */
function readFits(automation: Automation, catalogue: Catalogue): boolean {
  const { when, make } = automation;
  const { read, source } = make;
  const app = readApp(automation, catalogue);
  if (!app || (!read && !source)) return !read && !source;
  if (read && 'fromEvent' in read) return appEventOf(catalogue, when)?.reads !== undefined;
  if (read && !queryOf(app, read.query)) return false;
  const isExact = modeOf(automation) === 'copy' || modeOf(automation) === 'listed';
  return !isExact || when?.kind === 'app' || listedRead(automation, catalogue);
}

function without(make: Make, field: 'noun' | 'agent'): Make {
  const { [field]: _, ...rest } = make;
  return rest;
}

const isSame = (one: AutomationSource | undefined, other: AutomationSource | undefined): boolean =>
  one?.kind === other?.kind && (one?.kind !== 'app' || other?.kind !== 'app' || one.app === other.app);
