import { clamp } from '../../clamp.ts';
import { isRecord } from '../../plain-data.ts';
import { readNumber, rounded } from '../design/fields.ts';
import { type DocumentForm, encodedJSON } from '../document.ts';
import { giveIds, recordsOf } from '../planning.ts';
import type { PlanRect } from './boxes.ts';
import { isHinged, isOpening, type Stamp, stampOf } from './stamps.ts';

/** Metres in a grid unit, which all places and sizes of a plan are in. */
export const UNIT = 0.5;

export interface Room extends PlanRect {
  id: string;
  label: string;
  /** One of `ROOM_TYPES`. */
  type: string;
  /** "#rrggbb", in the place of the colour that the theme has for its type. */
  fill?: string;
  note?: string;
  /** The middle of the label, where it was moved by hand. */
  lx?: number;
  ly?: number;
}

/** A stamp in the plan. Furniture is placed by the corner of its unturned footprint, a door or window by its start on the wall. */
export interface PlanItem {
  id: string;
  /** The key of its stamp. */
  asset: string;
  x: number;
  y: number;
  /** In degrees. A door or window in an upright wall has 90. */
  r: number;
  /** Only where they differ from those of the stamp. */
  w?: number;
  h?: number;
  /** Furniture is mirrored, a door swings to the other side of its wall. */
  flip?: true;
  /** A door hangs at the other end of its opening. */
  hinge?: true;
}

/** A free text: its left end and the middle of its height. */
export interface PlanLabel {
  id: string;
  text: string;
  x: number;
  y: number;
}

export interface FloorPlan {
  version: 2;
  unit: number;
  /** The rooms in the order in which they are drawn, like all lists here. */
  rooms: Room[];
  items: PlanItem[];
  labels: PlanLabel[];
  /** What of the plane the component shows; nothing for a blank plan. */
  frame?: PlanRect;
  /** All stamps in use, by key: the plan shows without the library. */
  assets?: Record<string, Stamp>;
}

/** Throws when the value is no plan. What this version does not know stays in it. */
export function readFloorPlan(value: unknown): FloorPlan {
  if (!isRecord(value)) throw new TypeError('This is no floor plan');
  const { rooms, items, labels, frame, assets, ...rest } = value;
  const plan = {
    ...rest,
    version: 2 as const,
    unit: UNIT,
    rooms: named(rooms, 'room').map(readRoom),
    items: named(items, 'item').map(readItem),
    labels: named(labels, 'label').map(readLabel),
  };
  const stamps = Object.entries(isRecord(assets) ? assets : {}).flatMap(([key, entry]) => {
    const stamp = readStamp(key, entry);
    return stamp ? [[key, stamp] as const] : [];
  });
  const area = isRecord(frame) && readFrame(frame);
  return { ...plan, ...(area && { frame: area }), ...(stamps.length > 0 && { assets: Object.fromEntries(stamps) }) };
}

/** The stored form of a plan: without defaults, and with the stamps that are in use. */
export function storedFloorPlan(plan: FloorPlan): Record<string, unknown> {
  const { rooms, items, labels, frame, assets: _assets, ...rest } = plan;
  const used = [...new Set(items.map(({ asset }) => asset))].flatMap((key) => stampOf(plan, key) ?? []);
  return {
    ...rest,
    rooms: rooms.map(({ fill, note, lx, ly, ...room }) => ({
      ...room,
      ...roundedRect(room),
      ...(fill && { fill }),
      ...(note && { note }),
      ...(lx !== undefined && ly !== undefined && { lx: place(lx), ly: place(ly) }),
    })),
    items: items.map(({ w, h, flip, hinge, ...item }) => {
      const stamp = stampOf(plan, item.asset);
      return {
        ...item,
        x: place(item.x),
        y: place(item.y),
        r: Math.round(item.r) % 360,
        ...(w !== undefined && w !== stamp?.w && { w }),
        ...(h !== undefined && h !== stamp?.h && !isOpening(item.asset) && !stamp?.keepsRatio && { h }),
        ...(flip && { flip }),
        ...(hinge && isHinged(item.asset) && { hinge }),
      };
    }),
    labels: labels.map((label) => ({ ...label, x: place(label.x), y: place(label.y) })),
    ...(frame && { frame: roundedRect(frame) }),
    ...(used.length > 0 && { assets: Object.fromEntries(used.map((stamp) => [stamp.key, stamp])) }),
  };
}

export const floorPlanForm: DocumentForm = {
  ...encodedJSON,
  write: (document) => encodedJSON.write(storedFloorPlan(document as FloorPlan)),
};

/** Whether every stamp in use has its entry, so that the plan can be drawn without the library. */
export const isSelfContained = (plan: FloorPlan): boolean => plan.items.every(({ asset }) => stampOf(plan, asset) !== undefined);

/** Whether a plan is empty. */
export const isBlank = ({ rooms, items, labels }: FloorPlan): boolean => rooms.length + items.length + labels.length === 0;

/**
 * A stored plan as it is while changes are merged: one that has not begun has its lists, all that they hold has an id, and rooms are known
 * by their edges. So two people who each pull a side of one have both.
 */
export function withEdges(value: unknown): unknown {
  if (value !== undefined && !isRecord(value)) return value;
  const lists = { rooms: 'room', items: 'item', labels: 'label' };
  const named = Object.entries(lists).map(([name, prefix]) => {
    const list = value?.[name] ?? [];
    if (!Array.isArray(list) || !list.every(isRecord)) return [name, list];
    const copies = list.map((each) => (name === 'rooms' ? edgesOf(each) : { ...each }));
    giveIds(copies, prefix);
    return [name, copies];
  });
  return { ...value, ...Object.fromEntries(named), ...(isRecord(value?.frame) && { frame: edgesOf(value.frame) }) };
}

/** What is stored of that. */
export function withoutEdges(value: unknown): unknown {
  if (!isRecord(value)) return value;
  const { rooms, frame } = value;
  try {
    const plan = { ...value, rooms: recordsOf(rooms).map(sizeOf), ...(isRecord(frame) && { frame: sizeOf(frame) }) };
    return storedFloorPlan(readFloorPlan(plan));
  } catch {
    return value;
  }
}

function edgesOf({ w, h, ...box }: Record<string, unknown>): Record<string, unknown> {
  return { ...box, right: place(number(box.x) + size(w)), bottom: place(number(box.y) + size(h)) };
}

function sizeOf({ right, bottom, ...box }: Record<string, unknown>): Record<string, unknown> {
  return { ...box, w: number(right) - number(box.x), h: number(bottom) - number(box.y) };
}

/** Fine enough for quarters of a unit, and for what is a millimetre off. */
const place = (at: number) => rounded(at, 3);
const roundedRect = ({ x, y, w, h }: PlanRect): PlanRect => ({ x: place(x), y: place(y), w: place(w), h: place(h) });

/** Farther from its origin no plan reaches, in grid units: that is half a kilometre. */
const farthest = 1000;

const number = (value: unknown) => clamp(readNumber(value) ?? 0, -farthest, farthest);
const size = (value: unknown) => Math.max(0, number(value));

function named(list: unknown, prefix: string): Record<string, unknown>[] {
  const records = recordsOf(list).map((record) => ({ ...record }));
  giveIds(records, prefix);
  return records;
}

function readFrame({ x, y, w, h }: Record<string, unknown>): PlanRect | undefined {
  const area = { x: number(x), y: number(y), w: size(w), h: size(h) };
  return area.w > 0 && area.h > 0 && readNumber(x) !== undefined && readNumber(y) !== undefined ? area : undefined;
}

function readRoom({ label, type, x, y, w, h, fill, note, lx, ly, ...rest }: Record<string, unknown>): Room {
  const [across, down] = [readNumber(lx), readNumber(ly)];
  return {
    ...(rest as { id: string }),
    label: String(label ?? ''),
    type: String(type || 'other'),
    x: number(x),
    y: number(y),
    w: size(w),
    h: size(h),
    ...(isHex(fill) && { fill }),
    ...(typeof note === 'string' && note && { note }),
    ...(across !== undefined && down !== undefined && { lx: across, ly: down }),
  };
}

/** "#" and six digits. */
export const isHex = (color: unknown): color is string => typeof color === 'string' && /^#[\da-f]{6}$/i.test(color);

function readItem({ asset, x, y, r, w, h, flip, hinge, ...rest }: Record<string, unknown>): PlanItem {
  const [across, down] = [readNumber(w), readNumber(h)];
  return {
    ...(rest as { id: string }),
    asset: String(asset ?? ''),
    x: number(x),
    y: number(y),
    r: ((number(r) % 360) + 360) % 360,
    ...(across !== undefined && across > 0 && { w: Math.min(across, farthest) }),
    ...(down !== undefined && down > 0 && { h: Math.min(down, farthest) }),
    ...(flip === true && { flip }),
    ...(hinge === true && { hinge }),
  };
}

const readLabel = ({ text, x, y, ...rest }: Record<string, unknown>): PlanLabel => ({
  ...(rest as { id: string }),
  text: String(text ?? ''),
  x: number(x),
  y: number(y),
});

function readStamp(key: string, entry: unknown): Stamp | undefined {
  if (!isRecord(entry) || typeof entry.file !== 'string') return undefined;
  const [w, h] = [size(entry.w), size(entry.h)];
  return w > 0 && h > 0 ? ({ ...entry, key, label: String(entry.label ?? key), cat: String(entry.cat ?? ''), w, h } as Stamp) : undefined;
}
