import { clamp } from '../../clamp.ts';
import { middleOfRect, type PlanPoint, type PlanRect, rectAround, rectHolds } from './boxes.ts';
import type { FloorPlan, PlanItem, PlanLabel, Room } from './document.ts';
import { isCentred, isOpening, itemSize, type Stamp } from './stamps.ts';

/** What is placed comes to lie on multiples of this. */
export const PLAN_GRID = 0.5;
/** How near the edge of another room must be to attract. */
export const MAGNET = 0.4;
/** How far from a wall a door or window may be let go. */
export const WALL_REACH = 2;

export const snap = (at: number, step = PLAN_GRID): number => Math.round(at / step) * step + 0;

const isUpright = (r: number) => ((r % 180) + 180) % 180 === 90;

/** A wall: "h" runs across at y = `pos`, "v" down at x = `pos`. */
export interface Wall {
  readonly axis: 'h' | 'v';
  readonly pos: number;
  readonly from: number;
  readonly to: number;
}

export const wallsOf = ({ x, y, w, h }: Readonly<PlanRect>): readonly Wall[] => [
  { axis: 'h', pos: y, from: x, to: x + w },
  { axis: 'h', pos: y + h, from: x, to: x + w },
  { axis: 'v', pos: x, from: y, to: y + h },
  { axis: 'v', pos: x + w, from: y, to: y + h },
];

/** The walls of all rooms. A wall that two rooms share is there twice. */
export const walls = ({ rooms }: Pick<FloorPlan, 'rooms'>): readonly Wall[] => rooms.flatMap(wallsOf);

/** Finds the wall that is nearest to a point, within a limit. Of equally near ones it is the first. */
export function nearestWall(plan: Pick<FloorPlan, 'rooms'>, { x, y }: PlanPoint, limit = WALL_REACH): Wall | undefined {
  let [nearest, least]: [Wall | undefined, number] = [undefined, limit];
  for (const wall of walls(plan)) {
    const [along, across] = wall.axis === 'h' ? [x, y] : [y, x];
    const distance = Math.hypot(along - clamp(along, wall.from, wall.to), across - wall.pos);
    if (distance < least || (!nearest && distance <= limit)) [nearest, least] = [wall, distance];
  }
  return nearest;
}

/** An opening of this length with its middle near a point; what is longer than the wall begins where that does. */
export function openingOnWall(wall: Wall, { x, y }: PlanPoint, length: number): Pick<PlanItem, 'x' | 'y' | 'r'> {
  const along = snap((wall.axis === 'h' ? x : y) - length / 2);
  const start = clamp(along, wall.from, Math.max(wall.from, wall.to - length));
  return wall.axis === 'h' ? { x: start, y: wall.pos, r: 0 } : { x: wall.pos, y: start, r: 90 };
}

/** The position of a stamp that is dropped at this point. Undefined for a door or window that is far from all walls. */
export function stampPlace(plan: Pick<FloorPlan, 'rooms'>, { key, w, h }: Pick<Stamp, 'key' | 'w' | 'h'>, at: PlanPoint) {
  if (!isOpening(key)) return { x: snap(at.x - w / 2), y: snap(at.y - h / 2), r: 0 };
  const wall = nearestWall(plan, at);
  return wall && openingOnWall(wall, at, w);
}

/** Draws a coordinate to the nearest edge of another room, where one is near. */
export function magnet({ rooms }: Pick<FloorPlan, 'rooms'>, at: number, axis: 'x' | 'y', ignoredId?: string): number {
  let [nearest, least] = [at, MAGNET];
  for (const room of rooms) {
    if (room.id === ignoredId) continue;
    const length = axis === 'x' ? room.w : room.h;
    for (const edge of [room[axis], room[axis] + length]) {
      const distance = Math.abs(edge - at);
      if (distance < least) [nearest, least] = [edge, distance];
    }
  }
  return nearest;
}

/** The upright box that a thing covers, on its side of the wall. */
export function itemBox(plan: Pick<FloorPlan, 'assets'>, item: PlanItem): PlanRect {
  const { x, y, r, asset, flip } = item;
  const { w, h } = itemSize(plan, item);
  if (!isOpening(asset)) return isUpright(r) ? { x: x + (w - h) / 2, y: y + (h - w) / 2, w: h, h: w } : { x, y, w, h };
  const low = isCentred(asset) ? -h / 2 : flip ? -h : 0;
  return isUpright(r) ? { x: x - low - h, y, w: h, h: w } : { x, y: y + low, w, h };
}

export const planLabelBox = ({ x, y, text }: Pick<PlanLabel, 'x' | 'y' | 'text'>): PlanRect => ({
  x,
  y: y - 0.5,
  w: Math.max(2, 0.3 * text.length),
  h: 1,
});

/** The box around all that the plan holds, and around labels which stand outside of their rooms. */
export const bounds = (plan: FloorPlan, outside: readonly PlanRect[] = []): PlanRect | undefined =>
  rectAround([...plan.rooms, ...plan.items.map((item) => itemBox(plan, item)), ...plan.labels.map(planLabelBox), ...outside]);

/** The topmost room under a point. */
export const roomAt = ({ rooms }: Pick<FloorPlan, 'rooms'>, at: PlanPoint): Room | undefined =>
  rooms.findLast((room) => rectHolds(room, at));

const slack = 0.01;

/** The side of the room on which a door or window stands. */
export function openingEdge(plan: Pick<FloorPlan, 'assets'>, item: PlanItem, room: Readonly<PlanRect>): 'n' | 's' | 'w' | 'e' | undefined {
  const half = itemSize(plan, item).w / 2;
  const isIn = (at: number, from: number, length: number) => at >= from - slack && at <= from + length + slack;
  const isAt = (one: number, other: number) => Math.abs(one - other) < slack;
  if (isUpright(item.r)) {
    if (!isIn(item.y + half, room.y, room.h)) return undefined;
    return isAt(item.x, room.x) ? 'w' : isAt(item.x, room.x + room.w) ? 'e' : undefined;
  }
  if (!isIn(item.x + half, room.x, room.w)) return undefined;
  return isAt(item.y, room.y) ? 'n' : isAt(item.y, room.y + room.h) ? 's' : undefined;
}

/** What stands in a room: the furniture whose middle lies in it, and the doors and windows of its walls. */
export const roomContents = (plan: FloorPlan, room: Room): PlanItem[] =>
  plan.items.filter((item) =>
    isOpening(item.asset) ? openingEdge(plan, item, room) !== undefined : rectHolds(room, middleOfRect(itemBox(plan, item))),
  );

export const roomLabels = ({ labels }: Pick<FloorPlan, 'labels'>, room: Room): PlanLabel[] =>
  labels.filter((label) => rectHolds(room, middleOfRect(planLabelBox(label))));

/** What goes where the room goes. A door in a wall that it shares with one of the `others` belongs to that too, and stays. */
export function belongings(plan: FloorPlan, room: Room, others: readonly Room[]): { items: PlanItem[]; labels: PlanLabel[] } {
  const isShared = (item: PlanItem) => isOpening(item.asset) && others.some((other) => openingEdge(plan, item, other) !== undefined);
  return { items: roomContents(plan, room).filter((item) => !isShared(item)), labels: roomLabels(plan, room) };
}
