import { type FloorPlan, isOpening, itemSize, MIN_ROOM, type Room, snap } from '../../contract/powerups/floor-plan.ts';

/** Gives a room another size in the middle of a plan: all that lies beyond it moves along, so no wall comes apart. */
export function resizeRoom(plan: FloorPlan, room: Room, area: number): void {
  const growth = Math.sqrt((area * 4) / (room.w * room.h));
  stretch(plan, 'x', room.x + room.w, snap(Math.max(MIN_ROOM, room.w * growth)) - room.w);
  stretch(plan, 'y', room.y + room.h, snap(Math.max(MIN_ROOM, (area * 4) / room.w)) - room.h);
}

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
    const half = isOpening(item.asset) ? (isAcross ? w / 2 : 0) : (axis === 'x' ? w : h) / 2;
    if (beyond(item[axis] + half)) item[axis] += way;
  }
  for (const label of plan.labels) if (beyond(label[axis])) label[axis] += way;
}
