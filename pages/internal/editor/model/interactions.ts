import { guidGenerator } from '#common/utils/ids.ts';
import { isGroup, type Owner } from './PropertyStore.ts';
import type { QZ_Page } from './QZ_Page.ts';

export const eventIds = ['qz_event_mouseclick', 'qz_event_mousehover', 'qz_event_mouseout'] as const;
export type EventId = (typeof eventIds)[number];

export type ActionType = 'pagelink' | 'weblink' | 'complink' | 'showcomp' | 'hidecomp' | 'togglecomp' | 'replacecomp';

export interface Action {
  readonly id: string;
  readonly type: ActionType;
  readonly pageid?: string;
  readonly weburl?: string;
  /** The `lid` of the component to scroll to. */
  readonly compid?: string;
  /** What is shown, hidden, toggled or replaced: a component by its `cid`, or a group. */
  readonly targetcid?: string;
  readonly targetgid?: string;
  /** What takes its place. */
  readonly replacecid?: string;
  readonly replacegid?: string;
  readonly effects?: readonly Effect[];
}

export type EffectType = 'fadein' | 'fadeout' | 'slidein' | 'slideout' | 'zoomin' | 'zoomout';

export interface Effect {
  readonly id: string;
  readonly type: EffectType;
  /** In milliseconds: a number at first, a text once it was edited. */
  readonly delay: number | string;
  readonly duration: number | string;
  readonly direction?: 'left' | 'right' | 'top' | 'bottom';
  /** How far from its place a slide begins, or ends. */
  readonly initialPos?: number;
  /** In percent, where a zoom begins or ends. */
  readonly scale?: number;
}

/** The source of actions: a component or group, or one item of a list. */
export interface ActionSource {
  readonly owner: Owner;
  readonly item?: string | undefined;
}

/** Lists of actions by event, or for a list by item and then by event, beside `allactions` with the ids of all. */
type Stored = Readonly<Record<string, unknown>>;

const parsed = new WeakMap<Owner, { readonly json: string; readonly stored: Stored }>();

/** Parses `interactJson`, with the action that an old link stands for. A broken text counts as none. */
export function interactObj(owner: Owner): Stored {
  const { interactJson: json, link } = owner;
  if (!json && !link) return {};
  const known = parsed.get(owner);
  const stored = known?.json === json ? known.stored : parse(json);
  parsed.set(owner, { json, stored });
  const old = createMigrateAction(link, 'link');
  return old ? withAction(stored, old) : stored;
}

export function hasInteractions(owner: Owner): boolean {
  const { allactions } = interactObj(owner);
  return Array.isArray(allactions) && allactions.length > 0;
}

export function actionsOf({ owner, item }: ActionSource, event: EventId): Action[] {
  const stored = interactObj(owner);
  return listOf(recordOf(item === undefined ? stored : stored[item])[event]);
}

/** The actions of a component or group, over all its items and events. */
export const allActions = (owner: Owner): Action[] => actionsIn(interactObj(owner));

/** The same, of these events. */
export const actionsOn = (owner: Owner, ...events: EventId[]): Action[] => actionsIn(interactObj(owner), events);

/** Whether it shows, hides or replaces something on the page. */
export const isChange = ({ type }: Action): boolean => /^(?:show|hide|toggle|replace)comp$/.test(type);

/** Sets the actions of an event; inside an edit it can be undone. `allactions` leaves out those whose target is gone. */
export function setActions({ owner, item }: ActionSource, event: EventId, actions: Action[], isAvailable = (_: Action) => true): void {
  const stored = interactObj(owner);
  const next = item === undefined ? put(stored, event, actions) : put(stored, item, put(recordOf(stored[item]), event, actions));
  const ids = actionsIn(next).flatMap((action) => (isAvailable(action) ? action.id : []));
  owner.interactJson = JSON.stringify({ ...next, allactions: ids });
  if (owner.link) owner.link = '';
}

/** The action that a link of the older form stands for: event, type and target, joined by ":--:". */
export function createMigrateAction(link: unknown, id = guidGenerator()): Action | undefined {
  const [, type, target, more] = typeof link === 'string' ? link.split(':--:') : [];
  if (!target || more !== undefined) return undefined;
  if (type === 'page') return { id, type: 'pagelink', pageid: target };
  if (type === 'internal') return { id, type: 'complink', compid: target.split('|--::--|')[0] as string };
  if (type === 'web') return { id, type: 'weblink', weburl: /https?:/.test(target) ? target : `https://${target}` };
  return undefined;
}

/** Turns the old link of something that was just read into an action. It is no edit: the page stays unchanged. */
export function migrateOldLink(owner: Owner): void {
  const action = owner.link && createMigrateAction(owner.link);
  if (!action) return;
  owner.e2xml.setProperty('interactJson', JSON.stringify(withAction(parse(owner.interactJson), action)));
  owner.e2xml.setProperty('link', '');
}

/** The target that an action shows, hides, toggles or replaces, or with "replace" what takes its place; null when it is gone. */
export function actionTarget(action: Action, pages: readonly QZ_Page[], role: 'target' | 'replace' = 'target'): Owner | null {
  const [cid = '', gid = ''] = [action[`${role}cid`], action[`${role}gid`]];
  return pages.map((page) => page.groupManager.getGroupByID(gid) ?? page.getComponentByCID(cid)).find(Boolean) ?? null;
}

/** The fields by which an action names it. */
export const targetFields = (target: Owner, role: 'target' | 'replace' = 'target'): Partial<Action> =>
  isGroup(target) ? { [`${role}gid`]: target.GROUPID } : { [`${role}cid`]: target.cid };

/** A page that was saved with both the link and its action gets no second one. */
function withAction(stored: Stored, action: Action): Stored {
  const clicks = listOf(stored.qz_event_mouseclick);
  const aim = ({ type, pageid, weburl, compid }: Action) => [type, pageid, weburl, compid].join();
  if (clicks.some((other) => aim(other) === aim(action))) return stored;
  const ids = Array.isArray(stored.allactions) ? stored.allactions : [];
  return { ...stored, qz_event_mouseclick: [...clicks, action], allactions: [...ids, action.id] };
}

function actionsIn(stored: Stored, events: readonly EventId[] = eventIds): Action[] {
  const lists = [stored, ...Object.values(stored).map(recordOf)];
  return lists.flatMap((byEvent) => events.flatMap((event) => listOf(byEvent[event])));
}

/** What is empty has no key. */
function put(record: Stored, key: string, value: object): Stored {
  const { [key]: _, ...others } = record;
  return Object.keys(value).length > 0 ? { ...record, [key]: value } : others;
}

function parse(json: string): Stored {
  try {
    return recordOf(JSON.parse(json));
  } catch {
    return {};
  }
}

const recordOf = (value: unknown): Stored => (typeof value === 'object' && value && !Array.isArray(value) ? (value as Stored) : {});

const listOf = (value: unknown): Action[] => (Array.isArray(value) ? value.filter((action) => recordOf(action).type) : []);

/** Stored pages come from anywhere. */
export const effectsOf = ({ effects }: Action): Effect[] => (Array.isArray(effects) ? effects.filter((each) => recordOf(each).type) : []);
