import {
  type FloorPlan,
  floorPlanChanges,
  isOpening,
  openingEdge,
  type Room,
  roomContents,
  roomLabels,
} from '#contract/powerups/floor-plan.ts';
import type { WantedRoom } from './floor-layout.ts';
import { resizeRoom } from './floor-resize.ts';

/** Takes rooms away with the doors to them: nobody wants to step out where one was. Only the last door of a room stays. */
export function removeRooms(plan: FloorPlan, gone: readonly Room[]): void {
  const doorsOf = (room: Room) => roomContents(plan, room).filter(({ asset }) => asset.startsWith('door-'));
  floorPlanChanges.delete(plan, { ids: gone.map(({ id }) => id) });
  for (const door of gone.flatMap(doorsOf)) {
    const others = plan.rooms.filter((room) => openingEdge(plan, door, room));
    if (others.every((room) => doorsOf(room).length > 1)) floorPlanChanges.delete(plan, { ids: [door.id] });
  }
}

/** A new room takes the place of one that goes, with its doors and windows. What stood in there goes. */
export function replaceRoom(plan: FloorPlan, { id }: Room, { label, type, area }: WantedRoom): Room {
  const room = plan.rooms.find((each) => each.id === id) as Room;
  const things = [...roomContents(plan, room).filter(({ asset }) => !isOpening(asset)), ...roomLabels(plan, room)];
  floorPlanChanges.delete(plan, { ids: things.map((thing) => thing.id) });
  const { x, y, w, h } = room;
  const fresh = { id: crypto.randomUUID(), label, type, x, y, w, h };
  plan.rooms.splice(plan.rooms.indexOf(room), 1, fresh);
  if (Math.round((w * h) / 4) !== area) resizeRoom(plan, fresh, area);
  return fresh;
}
