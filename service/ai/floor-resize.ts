import { type FloorPlan, isOpening, itemSize, MIN_ROOM, type Room, snap } from '#contract/powerups/floor-plan.ts';

/**
 * Gives a room another size in the middle of a plan: all that lies beyond it moves along, so no wall comes apart. It grows to the side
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
    // Nobody wants a corridor.
    return changes.reduce((total, change) => total + change, 0) + (Math.max(w / h, h / w) > 2.5 ? 1000 : 0);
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
  if (way !== 'y') stretch(plan, 'x', room.x + room.w, snap(Math.max(MIN_ROOM, room.w * wider)) - room.w);
  if (way !== 'x') stretch(plan, 'y', room.y + room.h, snap(Math.max(MIN_ROOM, (area * 4) / room.w)) - room.h);
}

/** So near to the middle of a wall furniture leans on it. */
const leaning = 0.5;

/** What reaches over the line grows or shrinks with it. */
function stretch(plan: FloorPlan, axis: 'x' | 'y', line: number, by: number): void {
  const length = axis === 'x' ? 'w' : 'h';
  const beyond = (at: number) => at >= line - 1e-6;
  const beside = plan.rooms.filter((room) => !beyond(room[axis]) && beyond(room[axis] + room[length]));
  const way = Math.max(by, ...beside.map((room) => MIN_ROOM - room[length]));
  for (const room of plan.rooms) {
    if (beside.includes(room)) room[length] += way;
    else if (beyond(room[axis])) room[axis] += way;
  }
  for (const item of plan.items) {
    const { w, h } = itemSize(plan, item);
    const isAcross = (item.r % 180 === 0) === (axis === 'x');
    // A door in the wall itself goes with that wall.
    const isInWall = isOpening(item.asset);
    const half = isInWall ? (isAcross ? w / 2 : 0) : (axis === 'x' ? w : h) / 2;
    // What leans on the wall goes along with it.
    const reach = isInWall ? 0 : (isAcross ? w : h) / 2 + leaning;
    if (beyond(item[axis] + half + reach)) item[axis] += way;
  }
  for (const label of plan.labels) if (beyond(label[axis])) label[axis] += way;
}
