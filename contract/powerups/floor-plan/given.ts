import { isRecord, parsedJSON } from '../../plain-data.ts';
import { type FloorPlan, type PlanItem, type Room, readFloorPlan, UNIT } from './document.ts';
import { MAX_ITEMS, MAX_LABELS, MAX_ROOMS, MIN_ROOM } from './limits.ts';
import { stampOf } from './stamps.ts';

/** A whole plan from elsewhere: a template, a file, or an answer of the AI. Its other texts are empty where it has none. */
export interface GivenPlan {
  readonly plan: FloorPlan;
  readonly title: string;
  readonly planType: string;
  /** The name of a theme, which may be unknown here. */
  readonly theme: string;
  /** What was changed or left out, in sentences for the user. */
  readonly notes: readonly string[];
}

/** Reads a text or a value. Nothing for what is no plan. It keeps to the limits of a plan, and no two things in it have one id. */
export function readGivenPlan(given: unknown): GivenPlan | undefined {
  const value = typeof given === 'string' ? parsedJSON(given) : given;
  if (!isRecord(value) || !['rooms', 'items', 'labels'].some((name) => Array.isArray(value[name]))) return undefined;
  const { title, planType, floorTheme, theme = floorTheme } = value;
  const { rooms, items, labels, assets } = readFloorPlan(structuredClone(value));
  const notes: string[] = [];
  const cut = <Thing>(list: readonly Thing[], most: number, noun: string): Thing[] => {
    if (list.length > most) notes.push(`A plan holds ${most} ${noun}: ${list.length - most} were left out.`);
    return list.slice(0, most);
  };
  const stamps = items.filter(({ asset }) => asset);
  if (stamps.length < items.length) notes.push(`Things without a name were left out: ${items.length - stamps.length}.`);
  const plan: FloorPlan = {
    version: 2,
    unit: UNIT,
    ...(assets && { assets }),
    rooms: cut(rooms, MAX_ROOMS, 'rooms').map((room) => ({ ...room, w: Math.max(MIN_ROOM, room.w), h: Math.max(MIN_ROOM, room.h) })),
    items: cut(stamps, MAX_ITEMS, 'pieces of furniture'),
    labels: cut(labels, MAX_LABELS, 'labels'),
  };
  const taken = new Set<string>();
  for (const thing of [...plan.rooms, ...plan.items, ...plan.labels]) {
    if (taken.has(thing.id)) thing.id = crypto.randomUUID();
    taken.add(thing.id);
  }
  const words = (text: unknown) => (typeof text === 'string' ? text.trim() : '');
  return { plan, title: words(title), planType: words(planType), theme: words(theme), notes };
}

/** An AI that has changed a plan may have lost what the user gave to its rooms and furniture: that stays with what is still there. */
export function keepPlanStyles(plan: FloorPlan, before: FloorPlan): void {
  const rooms = new Map(before.rooms.map((room) => [room.id, room]));
  const items = new Map(before.items.map((item) => [item.id, item]));
  for (const room of plan.rooms) {
    const { fill, note, lx, ly }: Partial<Room> = rooms.get(room.id) ?? {};
    const hasPlace = room.lx !== undefined || lx === undefined || ly === undefined;
    Object.assign(room, { ...(fill && { fill }), ...(note && { note }), ...(!hasPlace && { lx, ly }), ...room });
  }
  for (const item of plan.items) {
    const old = items.get(item.id);
    if (old?.asset !== item.asset) continue;
    const { w, h, flip, hinge }: Partial<PlanItem> = old;
    Object.assign(item, { ...(w && { w }), ...(h && { h }), ...(flip && { flip }), ...(hinge && { hinge }), ...item });
  }
}

/** Keys of stamps that nobody here has an entry for, so that they show as outlines. */
export const unknownStamps = (plan: FloorPlan): string[] =>
  [...new Set(plan.items.map(({ asset }) => asset))].filter((key) => !stampOf(plan, key));
