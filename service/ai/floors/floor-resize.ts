import {
  type FloorPlan,
  isOpening,
  itemBox,
  itemSize,
  MIN_ROOM,
  openingEdge,
  type PlanItem,
  type Room,
  rectAround,
  roomContents,
  roomLabels,
  snap,
} from '#contract/powerups/floor-plan.ts';

/**
 * Gives a room another size in the middle of a plan: what lies beside it moves along, so no wall comes apart. It grows to the side
 * where the other rooms stay most as they are.
 */
export function resizeRoom(plan: FloorPlan, { id }: Room, area: number): void {
  const costs = ways.map((way) => {
    const tried = structuredClone(plan);
    grow(tried, id, area, way);
    const { w = 1, h = 1 } = tried.rooms.find((room) => room.id === id) ?? {};
    const changes = tried.rooms.map((room, index) =>
      Math.abs(sizeOf(room) - (room.id === id ? area * 4 : sizeOf(plan.rooms[index] ?? room))),
    );
    const outline = rectAround(tried.rooms);
    // Nobody wants a corridor, nor a corner in the outline where there is another way.
    const looks = (Math.max(w / h, h / w) > 2.5 ? 1000 : 0) + (outline ? (outline.w * outline.h) / 1e5 : 0);
    return changes.reduce((total, change) => total + change, looks);
  });
  grow(plan, id, area, ways[costs.indexOf(Math.min(...costs))] ?? 'both');
}

const ways = ['x', 'y', 'both'] as const;
const sizeOf = ({ w, h }: Room) => w * h;

function grow(plan: FloorPlan, id: string, area: number, way: (typeof ways)[number]): void {
  const room = plan.rooms.find((each) => each.id === id);
  if (!room) return;
  const growth = (area * 4) / sizeOf(room);
  const wider = way === 'x' ? growth : Math.sqrt(growth);
  if (way !== 'y') stretch(plan, 'x', room, snap(Math.max(MIN_ROOM, room.w * wider)) - room.w);
  if (way !== 'x') stretch(plan, 'y', room, snap(Math.max(MIN_ROOM, (area * 4) / room.w)) - room.h);
}

type Axis = 'x' | 'y';
const lengths = { x: 'w', y: 'h' } as const;
const across = { x: 'y', y: 'x' } as const;
const endOf = (room: Room, axis: Axis) => room[axis] + room[lengths[axis]];

const slack = 1e-6;
/** How near to the middle of a wall furniture counts as leaning on it. */
const leaning = 0.5;

/** A door or window with the rooms in whose walls it stands. */
interface Opening {
  readonly item: PlanItem;
  readonly sides: readonly Room[];
}

/** Moves the far wall of a room, with all that leans on it and lies behind it. */
function stretch(plan: FloorPlan, axis: Axis, room: Room, by: number): void {
  const length = lengths[axis];
  const openings = plan.items
    .filter(({ asset }) => isOpening(asset))
    .map((item) => ({ item, sides: plan.rooms.filter((each) => openingEdge(plan, item, each)) }));
  const { reaching, moving } = following(plan, axis, room, by, openings);
  const growing = [...reaching].filter((each) => !moving.has(each));
  const way = Math.max(by, ...growing.map((each) => MIN_ROOM - each[length]));

  const carried = new Set<{ x: number; y: number }>(moving);
  for (const each of moving) for (const label of roomLabels(plan, each)) carried.add(label);
  for (const each of reaching)
    for (const item of roomContents(plan, each)) {
      const box = itemBox(plan, item);
      const isAtEnd = isOpening(item.asset)
        ? isInEndWall(item, axis) && item[axis] > endOf(each, axis) - slack
        : box[axis] + box[length] + leaning > endOf(each, axis) - slack;
      if (moving.has(each) || isAtEnd) carried.add(item);
    }
  for (const each of growing) each[length] += way;
  for (const each of carried) each[axis] += way;
  for (const each of moving) {
    if (each.lx !== undefined && axis === 'x') each.lx += way;
    if (each.ly !== undefined && axis === 'y') each.ly += way;
  }
  // A door between a room that has moved and one that has not still leads from one to the other.
  for (const { item, sides } of openings) {
    if (isInEndWall(item, axis) || !sides.some((each) => reaching.has(each))) continue;
    const last = Math.min(...sides.map((each) => endOf(each, axis))) - itemSize(plan, item).w;
    item[axis] = Math.max(Math.min(item[axis], last), ...sides.map((each) => each[axis]));
  }
}

/** Whether a door or window stands in a wall that runs across this axis. */
const isInEndWall = ({ r }: PlanItem, axis: Axis) => (r % 180 === 0) === (axis === 'y');

/** Which rooms reach as much farther when the far wall of one does, and which of them move as a whole. All others stay as they are. */
function following(plan: FloorPlan, axis: Axis, first: Room, by: number, openings: readonly Opening[]) {
  const { rooms } = plan;
  const [reaching, moving] = [new Set([first]), new Set<Room>()];
  const isPushed = (room: Room) => [...reaching].some((each) => isBehind(axis, each, room, by));
  const isAtMoving = (room: Room) => [...moving].some((each) => isBehind(axis, room, each, -by));
  /** Whether a room has no neighbours but those that move, as a balcony does. */
  const isTakenAlong = (room: Room) => {
    const beside = rooms.filter((each) => (['x', 'y'] as const).some((way) => isBehind(way, each, room) || isBehind(way, room, each)));
    return beside.length > 0 && beside.every((each) => moving.has(each));
  };
  const losesDoor = (room: Room) =>
    openings.some(({ item, sides }) => {
      const other = sides.find((each) => each !== room && moving.has(each));
      if (!other || !sides.includes(room) || isInEndWall(item, axis)) return false;
      return Math.min(endOf(other, axis) + by, endOf(room, axis)) - Math.max(other[axis] + by, room[axis]) < itemSize(plan, item).w;
    });
  for (let known = 0; known < reaching.size + moving.size; ) {
    known = reaching.size + moving.size;
    for (const room of rooms) {
      if (isPushed(room) || (!reaching.has(room) && isTakenAlong(room))) moving.add(room);
      if (moving.has(room) || isAtMoving(room) || losesDoor(room)) reaching.add(room);
    }
  }
  return { reaching, moving };
}

/** Whether a room begins where another one ends, or less than `gap` behind that. */
function isBehind(axis: Axis, one: Room, next: Room, gap = 0): boolean {
  const [distance, side] = [next[axis] - endOf(one, axis), across[axis]];
  const common = Math.min(endOf(one, side), endOf(next, side)) - Math.max(one[side], next[side]);
  return common > slack && distance > -slack && distance < Math.max(gap, slack);
}
