import { clamp } from '../../clamp.ts';
import type { DocumentChanges } from '../document.ts';
import { takeOut } from '../lists.ts';
import type { PlanPoint, PlanRect } from './boxes.ts';
import { fullOf, paste } from './copies.ts';
import { type FloorPlan, isHex, type PlanItem, type Room } from './document.ts';
import { U } from './frame.ts';
import { belongings, itemBox, nearestWall, openingEdge, PLAN_GRID, snap, stampPlace, type Wall, wallsOf } from './geometry.ts';
import { readGivenPlan } from './given.ts';
import { MIN_ROOM } from './limits.ts';
import { roomType } from './rooms.ts';
import { isHinged, isOpening, itemSize, keepsRatio, type Stamp } from './stamps.ts';

/** The new position of a thing, as the stage gives it: the upright box that it covers, in pixels. */
interface Placement {
  readonly id: string;
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

interface One {
  readonly id: string;
}

interface Several {
  readonly ids: readonly string[];
}

/**
 * All that can be done to a plan. A thing that is gone by then is left alone. Places and sizes are in grid units, but for what a stage asks:
 * `reshape` and `paste` have its pixels, `U` to a unit.
 */
export const floorPlanChanges = {
  /** Answers the id of the room; nothing when the plan is full. */
  addroom(plan: FloorPlan, { x, y, w, h, type = 'other' }: PlanRect & { type?: string }): string {
    if (fullOf(plan, { rooms: 1 })) return '';
    const id = crypto.randomUUID();
    plan.rooms.push({ id, label: `Room ${plan.rooms.length + 1}`, type: roomType(type).id, x, y, w, h });
    return id;
  },

  /** Puts a stamp at a point: a door or window into the nearest wall. Nothing when there is none near, or the plan is full. */
  additem(plan: FloorPlan, { stamp, x, y }: { stamp: Stamp } & PlanPoint): string {
    const place = fullOf(plan, { items: 1 }) ? undefined : stampPlace(plan, stamp, { x, y });
    if (!place) return '';
    const id = crypto.randomUUID();
    plan.assets = { [stamp.key]: stamp, ...plan.assets };
    plan.items.push({ id, asset: stamp.key, ...place });
    return id;
  },

  addlabel(plan: FloorPlan, { x, y, text }: PlanPoint & { text?: string }): string {
    if (fullOf(plan, { labels: 1 })) return '';
    const id = crypto.randomUUID();
    plan.labels.push({ id, text: text || 'Label', x: snap(x, 0.25), y: snap(y, 0.25) });
    return id;
  },

  /** Another plan takes the place of all that there is. Nothing happens for what is none. */
  replace(plan: FloorPlan, { plan: given }: { plan: unknown }): void {
    const read = readGivenPlan(given)?.plan;
    if (read)
      Object.assign(plan, { rooms: read.rooms, items: read.items, labels: read.labels, assets: { ...plan.assets, ...read.assets } });
  },

  // A room

  settype(plan: FloorPlan, { id, type }: One & { type: string }): void {
    const room = roomOf(plan, id);
    if (!room) return;
    room.type = roomType(type).id;
    // The room then shows the colour of its type.
    delete room.fill;
  },
  /** A side that is missing, or not above 0, stays as it is. */
  setsize(plan: FloorPlan, { id, w = 0, h = 0 }: One & { w?: number; h?: number }): void {
    const room = roomOf(plan, id);
    const side = (given: number, old: number) => (given > 0 ? Math.max(MIN_ROOM, snap(given)) : old);
    if (room) putRoom(plan, room, { x: room.x, y: room.y, w: side(w, room.w), h: side(h, room.h) });
  },
  /** "#" and six digits; anything else gives it the colour of its type. */
  setfill(plan: FloorPlan, { id, fill }: One & { fill?: string }): void {
    const room = roomOf(plan, id);
    if (room && isHex(fill)) room.fill = fill;
    else delete room?.fill;
  },
  setnote(plan: FloorPlan, { id, note }: One & { note: string }): void {
    const room = roomOf(plan, id);
    if (room && note) room.note = note;
    else delete room?.note;
  },
  /** Puts the middle of its label there; without a place, it finds one by itself. */
  placelabel(plan: FloorPlan, { id, at }: One & { at?: PlanPoint }): void {
    const room = roomOf(plan, id);
    if (room && at) Object.assign(room, { lx: at.x, ly: at.y });
    else if (room) {
      delete room.lx;
      delete room.ly;
    }
  },

  // What stands in the plan

  /** Furniture, by quarter turns about its middle. */
  rotate(plan: FloorPlan, { ids, by = 90 }: Several & { by?: number }): void {
    for (const item of itemsOf(plan, ids)) if (!isOpening(item.asset)) item.r = (((item.r + by) % 360) + 360) % 360;
  },
  /** Mirrors furniture, and swings doors to the other side. */
  flip: (plan: FloorPlan, { ids }: Several): void => toggle(itemsOf(plan, ids), 'flip'),
  hinge: (plan: FloorPlan, { ids }: Several): void =>
    toggle(
      itemsOf(plan, ids).filter(({ asset }) => isHinged(asset)),
      'hinge',
    ),
  /** Makes the items as large as their stamps again. */
  resetsize(plan: FloorPlan, { ids }: Several): void {
    for (const item of itemsOf(plan, ids)) {
      delete item.w;
      delete item.h;
    }
  },
  /** Puts a door or window into the wall that is nearest to a point. Far from all walls it stays where it is. */
  putopening(plan: FloorPlan, { id, at }: One & { at: PlanPoint }): void {
    const [item] = itemsOf(plan, [id]);
    const place = item && stampPlace(plan, { key: item.asset, ...itemSize(plan, item) }, at);
    if (place) Object.assign(item, place);
  },

  // What a stage does

  /** A room takes along what stands in it. */
  reshape(plan: FloorPlan, { things }: { things: readonly Placement[] }): void {
    const boxes = new Map(things.map(({ id, x, y, width, height }) => [id, { x: x / U, y: y / U, w: width / U, h: height / U }]));
    const moving = plan.rooms.filter(({ id }) => boxes.has(id));
    for (const room of moving) putRoom(plan, room, boxes.get(room.id) as PlanRect, boxes);
    for (const item of plan.items) {
      const box = boxes.get(item.id);
      if (box) putItem(plan, item, box);
    }
    for (const label of plan.labels) {
      const box = boxes.get(label.id);
      if (box) Object.assign(label, { x: box.x, y: box.y + box.h / 2 });
    }
  },

  /** Deletes things. A room takes along what stands in it, but for doors in walls that others share. */
  delete(plan: FloorPlan, { ids }: Several): void {
    const gone = new Set(ids);
    const staying = plan.rooms.filter(({ id }) => !gone.has(id));
    for (const room of plan.rooms.filter(({ id }) => ids.includes(id))) {
      const { items, labels } = belongings(plan, room, staying);
      for (const { id } of [...items, ...labels]) gone.add(id);
    }
    const isLeft = ({ id }: One) => !gone.has(id);
    Object.assign(plan, { rooms: staying, items: plan.items.filter(isLeft), labels: plan.labels.filter(isLeft) });
  },

  /** The name of a room, which stays where there is none, or a label, which goes with its last word. */
  write(plan: FloorPlan, { id, text }: One & { text: string }): void {
    const [words, room, label] = [text.trim(), roomOf(plan, id), plan.labels.find((each) => each.id === id)];
    if (room && words) room.label = words;
    else if (label && words) label.text = words;
    else if (label) takeOut(plan.labels, id);
  },
  rename: (plan: FloorPlan, { id, name }: One & { name: string }): void => {
    if (name.trim()) floorPlanChanges.write(plan, { id, text: name });
  },

  /** Among the rooms, the things or the labels: these lie over one another. */
  order(plan: FloorPlan, { ids, how }: Several & { how: 'front' | 'back' | 'forward' | 'backward' }): void {
    for (const list of listsOf(plan)) {
      const moving = list.filter(({ id }) => ids.includes(id));
      const [first, last] = [list.indexOf(moving[0] as One), list.indexOf(moving.at(-1) as One)];
      const others = list.filter((each) => !moving.includes(each));
      const before = (index: number) => list.slice(0, index).filter((each) => !moving.includes(each)).length;
      const at = { front: others.length, back: 0, forward: before(last + 1) + 1, backward: before(first) - 1 }[how];
      if (moving.length > 0) list.splice(0, list.length, ...others.toSpliced(clamp(at, 0, others.length), 0, ...moving));
    }
  },
  /** Moves things in front of `ref` with `after`, else behind it. */
  move(plan: FloorPlan, { ids, ref, after = false }: Several & { ref?: string; after?: boolean }): void {
    for (const list of listsOf(plan)) {
      const moving = list.filter(({ id }) => ids.includes(id));
      const rest = list.filter((each) => !moving.includes(each));
      const at = rest.findIndex(({ id }) => id === ref);
      if (moving.length > 0 && at >= 0) list.splice(0, list.length, ...rest.toSpliced(at + Number(after), 0, ...moving));
    }
  },

  paste: (plan: FloorPlan, { copies, at }: { copies: unknown; at?: PlanPoint }): readonly string[] =>
    paste(plan, copies, at && { x: at.x / U, y: at.y / U }),
} satisfies DocumentChanges<FloorPlan>;

const roomOf = ({ rooms }: FloorPlan, id: string): Room | undefined => rooms.find((room) => room.id === id);
const itemsOf = ({ items }: FloorPlan, ids: readonly string[]): PlanItem[] => items.filter(({ id }) => ids.includes(id));
const listsOf = ({ rooms, items, labels }: FloorPlan): One[][] => [rooms, items, labels];

function toggle(items: readonly PlanItem[], name: 'flip' | 'hinge'): void {
  for (const item of items) {
    if (item[name]) delete item[name];
    else item[name] = true;
  }
}

/** What is placed by itself in the same change is left out. */
function putRoom(plan: FloorPlan, room: Room, to: Readonly<PlanRect>, placed: ReadonlyMap<string, unknown> = new Map()): void {
  const staying = plan.rooms.filter((other) => other !== room && !placed.has(other.id));
  const { items, labels } = belongings(plan, room, staying);
  const from = { ...room };
  const isResized = Math.abs(to.w - room.w) + Math.abs(to.h - room.h) > 1e-6;
  const way = { x: to.x - room.x, y: to.y - room.y };
  Object.assign(room, to);
  if (isResized) {
    for (const item of items) if (isOpening(item.asset) && !placed.has(item.id)) followWall(plan, item, from, room);
    return;
  }
  for (const each of [...items, ...labels]) if (!placed.has(each.id)) shift(each, way);
  if (room.lx !== undefined && room.ly !== undefined) Object.assign(room, { lx: room.lx + way.x, ly: room.ly + way.y });
}

function shift(thing: { x: number; y: number }, { x, y }: PlanPoint): void {
  thing.x += x;
  thing.y += y;
}

/** A door goes where its wall goes when the room gets another size, and never beyond the end of that. */
function followWall(plan: FloorPlan, item: PlanItem, from: Readonly<PlanRect>, to: Readonly<PlanRect>): void {
  const edge = openingEdge(plan, item, from);
  const wall = edge && wallsOf(to)[{ n: 0, s: 1, w: 2, e: 3 }[edge]];
  if (wall) putOnWall(item, wall, itemSize(plan, item).w);
}

/** Gives an item a new box. A door or window keeps its depth. */
function putItem(plan: FloorPlan, item: PlanItem, to: Readonly<PlanRect>): void {
  const from = itemBox(plan, item);
  const isAcross = item.r % 180 === 0;
  const [wider, deeper] = [to.w - from.w, to.h - from.h];
  const isRound = !isOpening(item.asset) && keepsRatio(plan, item.asset);
  if (Math.abs(wider) + Math.abs(deeper) > 1e-6) {
    if (isRound) item.w = itemSize(plan, item).w * (Math.abs(wider) > Math.abs(deeper) ? to.w / from.w : to.h / from.h);
    else item.w = isAcross ? to.w : to.h;
    if (!isOpening(item.asset) && !isRound) item.h = isAcross ? to.h : to.w;
  }
  const now = itemBox(plan, item);
  // The sides that were not pulled stay where they are.
  const startOf = (axis: 'x' | 'y', length: 'w' | 'h') =>
    isRound && Math.abs(to[axis] - from[axis]) > 1e-6 ? to[axis] + to[length] - now[length] : to[axis];
  shift(item, { x: startOf('x', 'w') - now.x, y: startOf('y', 'h') - now.y });
  if (isOpening(item.asset)) keepToWall(plan, item);
}

/** One that was pushed a little off its wall, or beyond the end of it, stands in it again. */
function keepToWall(plan: FloorPlan, item: PlanItem): void {
  const half = itemSize(plan, item).w / 2;
  const middle = item.r === 90 ? { x: item.x, y: item.y + half } : { x: item.x + half, y: item.y };
  const wall = nearestWall(plan, middle, half + PLAN_GRID);
  if (wall && (wall.axis === 'v') === (item.r === 90)) putOnWall(item, wall, 2 * half);
}

function putOnWall(item: PlanItem, wall: Wall, length: number): void {
  const [along, across] = wall.axis === 'h' ? (['x', 'y'] as const) : (['y', 'x'] as const);
  item[across] = wall.pos;
  item[along] = clamp(item[along], wall.from, Math.max(wall.from, wall.to - length));
}
