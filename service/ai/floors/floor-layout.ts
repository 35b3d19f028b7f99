import { type FloorPlan, openingOnWall, type PlanItem, type Room, snap, stampOf, type Wall } from '#contract/powerups/floor-plan.ts';

/** What is known of a room before it has a place. */
export interface WantedRoom extends Pick<Room, 'label' | 'type'> {
  readonly id?: string | undefined;
  /** In square metres. */
  readonly area: number;
}

/** Rooms that one walks through to all others, and those without a roof. */
const isPassage = ({ type }: Pick<Room, 'type'>) => type === 'hallway';
const isOutside = ({ type }: Pick<Room, 'type'>) => type === 'outdoor';
const isDark = ({ type }: Pick<Room, 'type'>) => ['storage', 'laundry', 'hallway'].includes(type);
/** Rooms in which people cook, eat and sit together: they lie side by side. */
const isShared = ({ type }: Pick<Room, 'type'>) => ['living', 'kitchen', 'dining', 'meeting'].includes(type);

/** How narrow a room can be, how deep a row, and how wide a way, in units of the plan. */
const [narrowest, shallowest, way] = [3, 5, 2.5];
/** How much longer than deep a house is. */
const stretch = 1.35;

/** Places rooms of these sizes in two rows, with the hall between them, and gives them doors and windows. */
export function layOutRooms(wishes: readonly WantedRoom[]): Pick<FloorPlan, 'rooms' | 'items'> {
  const [halls, outside] = [wishes.filter(isPassage), wishes.filter(isOutside)];
  const inside = wishes.filter((wish) => !isPassage(wish) && !isOutside(wish));
  if (inside.length === 0) return doorsAndWindows(placeRow(wishes, 0, 0, widthOf(wishes, wishes)));

  const rows = intoRows(inside);
  const width = Math.max(...rows.map((row) => widthOf(row, inside)));
  const [lower = [], upper = []] = rows.toReversed();
  const rooms = placeHouse(halls, upper, lower, width);
  const foot = footOf(rooms);
  // Each lies before a room of its own, the largest first.
  const fronts = rooms.filter((room) => room.y + room.h === foot).sort((one, other) => other.w - one.w);
  outside.forEach((wish, index) => {
    const front = fronts[index];
    if (front) rooms.push(...placeRow([wish], front.x, foot, front.w, depthOf([wish], front.w, way)));
  });
  return doorsAndWindows(rooms);
}

/** Adds a room beside the one that reaches farthest to the right, with a door between them. */
export function addRoom(plan: FloorPlan, wish: WantedRoom): Room {
  const beside = [...plan.rooms].sort((one, other) => other.x + other.w - one.x - one.w)[0];
  const h = beside?.h ?? snap(Math.sqrt(wish.area * 4));
  const w = Math.max(narrowest, snap((wish.area * 4) / h));
  const { label, type } = wish;
  const room = { id: crypto.randomUUID(), label, type, x: beside ? beside.x + beside.w : 0, y: beside?.y ?? 0, w, h };
  const wall = beside && sharedWall(beside, room);
  plan.rooms.push(room);
  if (wall) plan.items.push(opening('door-single', wall, room));
  return room;
}

const sum = (wishes: readonly WantedRoom[]) => wishes.reduce((total, { area }) => total + area * 4, 0);
const footOf = (rooms: readonly Room[]) => Math.max(0, ...rooms.map(({ y, h }) => y + h));
const widthOf = (row: readonly WantedRoom[], all: readonly WantedRoom[]) =>
  Math.max(snap(Math.sqrt(sum(all) * stretch)), row.length * narrowest);

/** The rooms for all in the lower row, towards the garden. Few rooms need but one. */
function intoRows(inside: readonly WantedRoom[]): WantedRoom[][] {
  const sorted = [...inside.filter((wish) => !isShared(wish)), ...inside.filter(isShared)];
  if (sorted.length < 3) return [sorted];
  const whole = sum(sorted);
  const unevenness = (count: number) => Math.abs(sum(sorted.slice(0, count)) - whole / 2);
  let best = 1;
  for (let count = 2; count < sorted.length; count++) if (unevenness(count) < unevenness(best)) best = count;
  const rows = [sorted.slice(0, best), sorted.slice(best)];
  const isFlat = rows.some((row) => sum(row) < 0.7 * shallowest * widthOf(row, inside));
  return isFlat ? [sorted] : rows;
}

/**
 * The hall lies between the rows. Some rooms of one of them may stand at its end, and are as much deeper: so it is about as large as it
 * was wished.
 */
function placeHouse(halls: readonly WantedRoom[], upper: readonly WantedRoom[], lower: readonly WantedRoom[], width: number): Room[] {
  const wished = sum(halls);
  // Before a single room it is no longer than it has to be.
  const porch = Math.min(width, Math.max(way, snap(wished / way)));
  const isAlone = upper.length + lower.length === 1;
  if (wished === 0 || isAlone) {
    const above = isAlone ? placeRow(halls, 0, 0, porch, depthOf(halls, porch, way)) : placeRow(upper, 0, 0, width);
    return [...above, ...placeRow(lower, 0, footOf(above), width)];
  }
  const ways = [upper, lower].flatMap((far) => {
    const row = far === upper ? lower : upper;
    return [row, row.toReversed()].flatMap((each) => each.map((_, count) => wayToPlace(halls, far, each, count, width)));
  });
  const { far = upper, near = lower, beside = [], length = width } = ways.sort((one, other) => one.cost - other.cost)[0] ?? {};
  const rooms = placeRow(far, 0, 0, width);
  const top = footOf(rooms);
  rooms.push(...placeRow(halls, 0, top, length, depthOf(halls, length, way)));
  rooms.push(...placeRow(near, 0, footOf(rooms), length));
  const foot = footOf(rooms);
  rooms.push(...placeRow(beside, length, top, width - length, foot - top));
  return far === upper ? rooms : rooms.map((room) => ({ ...room, y: foot - room.y - room.h }));
}

/** How the hall lies along a row of which so many rooms stand at its end, and how far that is from what was wished. */
function wayToPlace(halls: readonly WantedRoom[], far: readonly WantedRoom[], row: readonly WantedRoom[], count: number, width: number) {
  const [near, beside] = [row.slice(0, row.length - count), row.slice(row.length - count)];
  const length = snap((width * (sum(halls) + sum(near))) / (sum(halls) + sum(row)));
  const isTight = length < narrowest * near.length || width - length < narrowest * beside.length;
  const [hall, room] = [depthOf(halls, length, way), depthOf(near, length)];
  const misfit = (size: number, wishes: readonly WantedRoom[]) => (wishes.length > 0 ? Math.abs(size / sum(wishes) - 1) : 0);
  const worst = Math.max(misfit(length * hall, halls), misfit(length * room, near), misfit((width - length) * (hall + room), beside));
  // The longer it is, the more rooms are reached from it.
  return { far, near, beside, length, cost: worst + (width - length) / width + (isTight ? 10 : 0) };
}

const depthOf = (row: readonly WantedRoom[], width: number, least = shallowest) => Math.max(least, snap(sum(row) / width));

function placeRow(row: readonly WantedRoom[], x: number, y: number, width: number, h = depthOf(row, width)): Room[] {
  if (row.length === 0) return [];
  // What the narrow ones need more than their share, the others give.
  const shares = row.map(({ area }) => Math.max(narrowest, (area * 4) / h));
  const spare = shares.map((share) => share - Math.min(share, narrowest));
  const [over, whole] = [shares.reduce((total, share) => total + share, 0) - width, spare.reduce((total, share) => total + share, 0)];
  let reached = 0;
  return row.map(({ id = crypto.randomUUID(), label, type }, index) => {
    const given = (spare[index] ?? 0) - (whole ? ((spare[index] ?? 0) * over) / whole : over / row.length);
    const start = snap(reached);
    reached += Math.min(shares[index] ?? 0, narrowest) + given;
    const end = index === row.length - 1 ? width : snap(reached);
    return { id, label, type, x: x + start, y, w: end - start, h };
  });
}

/** Gives the plan doors, so that every room can be reached from the hall, or else the largest room, and windows. */
function doorsAndWindows(rooms: readonly Room[]): Pick<FloorPlan, 'rooms' | 'items'> {
  const size = ({ w, h }: Room) => w * h;
  const first = rooms.find(isPassage) ?? [...rooms].sort((one, other) => size(other) - size(one))[0];
  if (!first) return { rooms: [], items: [] };
  const items: PlanItem[] = [];
  const reached = [first];
  for (const room of reached)
    for (const next of rooms) {
      const wall = reached.includes(next) ? undefined : sharedWall(room, next);
      if (!wall) continue;
      reached.push(next);
      const isWide = isOutside(next) && wall.to - wall.from > 4;
      items.push(opening(isWide ? 'door-sliding' : 'door-single', wall, next, isWide));
    }
  const free = rooms.map((room) => ({ room, walls: outerWalls(room, rooms) }));
  const entrance = free.find(({ room }) => room === first)?.walls.sort((one, other) => one.to - one.from - (other.to - other.from))[0];
  if (entrance) items.push(opening('door-single', entrance, first));
  for (const { room, walls } of free) {
    if (isOutside(room) || isDark(room)) continue;
    const wall = walls.filter((wall) => wall !== entrance).sort((one, other) => other.to - other.from - (one.to - one.from))[0];
    if (wall) items.push(...windows(wall, room));
  }
  return { rooms: [...rooms], items };
}

/** One in each part of a long wall. */
function windows(wall: Wall, room: Room): PlanItem[] {
  const whole = wall.to - wall.from;
  const count = Math.max(1, Math.floor(whole / 8));
  const length = whole / count;
  const asset = length > 7 ? 'window-double' : length > 4 ? 'window-single' : 'window-small';
  const partOf = (index: number) => ({ ...wall, from: wall.from + index * length, to: wall.from + (index + 1) * length });
  return Array.from({ length: count }, (_, index) => opening(asset, partOf(index), room, true));
}

/** Long enough for a door. */
const doorWay = 2.3;

function sharedWall(one: Room, other: Room): Wall | undefined {
  const overlap = (start: 'x' | 'y', length: 'w' | 'h') => ({
    from: Math.max(one[start], other[start]),
    to: Math.min(one[start] + one[length], other[start] + other[length]),
  });
  const [across, down] = [overlap('x', 'w'), overlap('y', 'h')];
  if (across.to - across.from >= doorWay && down.to === down.from) return { axis: 'h', pos: down.to, ...across };
  return down.to - down.from >= doorWay && across.to === across.from ? { axis: 'v', pos: across.to, ...down } : undefined;
}

/** The walls with no room behind them. */
function outerWalls({ id, x, y, w, h }: Room, rooms: readonly Room[]): Wall[] {
  const sides: [Wall, number, number][] = [
    [{ axis: 'h', pos: y, from: x, to: x + w }, x + w / 2, y - 0.1],
    [{ axis: 'h', pos: y + h, from: x, to: x + w }, x + w / 2, y + h + 0.1],
    [{ axis: 'v', pos: x, from: y, to: y + h }, x - 0.1, y + h / 2],
    [{ axis: 'v', pos: x + w, from: y, to: y + h }, x + w + 0.1, y + h / 2],
  ];
  const isTaken = (left: number, top: number) =>
    rooms.some((room) => room.id !== id && left > room.x && left < room.x + room.w && top > room.y && top < room.y + room.h);
  return sides.flatMap(([wall, left, top]) => (isTaken(left, top) ? [] : wall));
}

/** An opening in the middle of the wall, or at its beginning; a door swings into the room. */
function opening(asset: string, wall: Wall, room: Room, isInMiddle = false): PlanItem {
  const { w = 2 } = stampOf({}, asset) ?? {};
  const middle = isInMiddle ? (wall.from + wall.to) / 2 : wall.from + w / 2 + 0.5;
  const place = openingOnWall(wall, wall.axis === 'h' ? { x: middle, y: wall.pos } : { x: wall.pos, y: middle }, w);
  // Unflipped it opens downwards, or to the left.
  const isFlipped = wall.axis === 'h' ? room.y < wall.pos : room.x >= wall.pos;
  return { id: crypto.randomUUID(), asset, ...place, ...(isFlipped && { flip: true }) };
}
