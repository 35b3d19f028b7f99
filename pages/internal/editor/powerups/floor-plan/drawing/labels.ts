import { lettersWide } from '#common/utils/letters-wide.ts';
import { clamp } from '#contract/clamp.ts';
import { fmtDims, unitOf } from '#contract/powerups/floor-plan/units.ts';
import {
  type FloorPlan,
  itemBox,
  middleOfRect,
  type PlanPoint,
  type PlanRect,
  planLabelBox,
  type Room,
  U,
} from '#contract/powerups/floor-plan.ts';
import { type FloorPlanLook, fontSizeOf, themeOf } from './look.ts';

/** The name of a room as it is drawn: a plate about `x` and `y`, in grid units. */
export interface Plate extends PlanPoint {
  readonly id: string;
  readonly w: number;
  readonly h: number;
  readonly text: string;
  /** The size of the room. */
  readonly dims?: string;
  /** The plate stands beside the room. */
  readonly isOutside: boolean;
  /** A line from the plate to the room that it belongs to. */
  readonly leader?: readonly [from: PlanPoint, to: PlanPoint];
}

/** The distance between a label and the walls. */
const margin = 0.3;
/** The distance between a room and a label beside it. */
const gap = 0.6;
const touching = 0.01;

/**
 * Places the name of each room so that it covers neither what stands there nor another name. All windows find the same places, whatever
 * fonts they have.
 */
export function layoutLabels(plan: FloorPlan, look: FloorPlanLook): Plate[] {
  const { upper } = themeOf(look.theme);
  const size = fontSizeOf(look) / U;
  const taken = [...plan.items.map((item) => itemBox(plan, item)), ...plan.labels.map(planLabelBox)];
  const plates = new Map<Room, Plate>();
  const spread = look.isNarrow ? 0.88 : 1;
  const put = (room: Room, find: (w: number, h: number) => PlanPoint) => {
    const text = upper ? room.label.toUpperCase() : room.label;
    const dims = look.showDims ? fmtDims(room.w, room.h, unitOf(look.units)) : undefined;
    const letters = lettersWide(text) * spread * size + (upper ? text.length / U : 0);
    const [w, h] = [Math.max(letters, dims ? lettersWide(dims) * spread * size * 0.8 : 0) + 0.5, size * (dims ? 2.6 : 1.6)];
    const at = find(w, h);
    const leader = leaderFor(room, at, w, h);
    const isOutside = !isWithin(at, room);
    plates.set(room, { id: room.id, text, w, h, x: at.x, y: at.y, isOutside, ...(dims && { dims }), ...(leader && { leader }) });
    taken.push({ x: at.x - w / 2, y: at.y - h / 2, w, h });
  };
  // Names that somebody has placed come first, so that the others keep out of their way.
  for (const room of plan.rooms) if (room.lx !== undefined) put(room, () => ({ x: room.lx as number, y: room.ly as number }));
  for (const room of plan.rooms) {
    if (room.lx !== undefined) continue;
    put(room, (w, h) => {
      const spot = insideSpot(room, w, h, taken);
      if (spot.overlap <= touching) return spot;
      return outsideSpot(room, w, h, [...plan.rooms, ...taken]) ?? spot;
    });
  }
  return plan.rooms.flatMap((room) => plates.get(room) ?? []);
}

/**
 * Keeps the names where they are while something is dragged, or moves them with their rooms: looking for a free place in each frame would
 * make them jump about. Nothing once a room has another size or name.
 */
export function followRooms(plates: readonly Plate[], before: FloorPlan, now: FloorPlan): Plate[] | undefined {
  const rooms = new Map(before.rooms.map((room) => [room.id, room]));
  const moved = now.rooms.flatMap((room) => {
    const old = rooms.get(room.id);
    const plate = plates.find(({ id }) => id === room.id);
    if (!old || !plate || room.w !== old.w || room.h !== old.h || room.label !== old.label) return [];
    const [x, y] = [room.x - old.x, room.y - old.y];
    if (room.lx !== (old.lx === undefined ? undefined : old.lx + x) || room.ly !== (old.ly === undefined ? undefined : old.ly + y))
      return [];
    const shift = (place: PlanPoint) => ({ x: place.x + x, y: place.y + y });
    return { ...plate, ...shift(plate), ...(plate.leader && { leader: [shift(plate.leader[0]), shift(plate.leader[1])] as const }) };
  });
  return moved.length === now.rooms.length ? moved : undefined;
}

/** What the labels beside their rooms cover. */
export const outsideBoxes = (plates: readonly Plate[]): PlanRect[] =>
  plates.filter(({ isOutside }) => isOutside).map(({ x, y, w, h }) => ({ x: x - w / 2, y: y - h / 2, w, h }));

const isWithin = ({ x, y }: PlanPoint, room: Readonly<PlanRect>) =>
  x >= room.x && x <= room.x + room.w && y >= room.y && y <= room.y + room.h;

/** The area that a label about this place covers of the boxes. */
export function overlapArea(at: PlanPoint, w: number, h: number, boxes: readonly Readonly<PlanRect>[]): number {
  let area = 0;
  for (const box of boxes) {
    const across = Math.min(at.x + w / 2, box.x + box.w) - Math.max(at.x - w / 2, box.x);
    const down = Math.min(at.y + h / 2, box.y + box.h) - Math.max(at.y - h / 2, box.y);
    if (across > 0 && down > 0) area += across * down;
  }
  return area;
}

/** The place in a room where a label covers the least, and of several the one that is nearest to the middle. */
export function insideSpot(
  room: Readonly<PlanRect>,
  w: number,
  h: number,
  boxes: readonly Readonly<PlanRect>[],
): PlanPoint & { overlap: number } {
  const middle = middleOfRect(room);
  const [left, right] = [room.x + margin + w / 2, room.x + room.w - margin - w / 2];
  const [top, bottom] = [room.y + margin + h / 2, room.y + room.h - margin - h / 2];
  if (left > right || top > bottom) return { ...middle, overlap: Infinity };
  const near = boxes.filter((box) => overlapArea(middle, room.w, room.h, [box]) > 0);
  let best = { ...middle, overlap: overlapArea(middle, w, h, near) };
  if (best.overlap <= 1e-4) return { ...middle, overlap: 0 };
  let distance = 0;
  const across = near.map((box) => [box.x, box.x + box.w] as const);
  const down = near.map((box) => [box.y, box.y + box.h] as const);
  const xs = places(left, right, middle.x, w, across);
  for (const y of places(top, bottom, middle.y, h, down)) {
    // A furnished hall has thousands of places to try, and few things at the height of each.
    const beside = near.filter((box) => box.y < y + h / 2 && box.y + box.h > y - h / 2);
    for (const x of xs) {
      const away = Math.hypot(x - middle.x, y - middle.y);
      if (best.overlap === 0 && away >= distance) continue;
      const overlap = overlapArea({ x, y }, w, h, beside);
      if (overlap > best.overlap || (overlap === best.overlap && away >= distance)) continue;
      [best, distance] = [{ x, y, overlap }, away];
    }
  }
  return best;
}

/**
 * The places to try along one axis: the ends, the middle, steps between them, and right beside whatever stands there; each once, as things
 * stand in rows.
 */
function places(low: number, high: number, middle: number, length: number, boxes: readonly (readonly number[])[]): number[] {
  const step = Math.max(0.5, (high - low) / 8);
  const steps = Array.from({ length: Math.floor((high - low) / step) + 1 }, (_, index) => low + index * step);
  const beside = boxes.flatMap(([from = 0, to = 0]) => [from - length / 2 - 0.02, to + length / 2 + 0.02]);
  return [...new Set([low, high, middle, ...steps, ...beside])].filter((at) => at >= low && at <= high);
}

/** The first free place for a label above, below, left or right of a room. */
export function outsideSpot(room: Readonly<PlanRect>, w: number, h: number, boxes: readonly Readonly<PlanRect>[]): PlanPoint | undefined {
  const { x, y } = middleOfRect(room);
  const spots = [
    { x, y: room.y - gap - h / 2 },
    { x, y: room.y + room.h + gap + h / 2 },
    { x: room.x - gap - w / 2, y },
    { x: room.x + room.w + gap + w / 2, y },
  ];
  return spots.find((spot) => overlapArea(spot, w, h, boxes) <= touching);
}

/** The line from the edge of a label to the nearest point of its room; nothing while the middle of the label lies in there. */
export function leaderFor(room: Readonly<PlanRect>, at: PlanPoint, w: number, h: number): readonly [PlanPoint, PlanPoint] | undefined {
  const to = { x: clamp(at.x, room.x, room.x + room.w), y: clamp(at.y, room.y, room.y + room.h) };
  const [across, down] = [to.x - at.x, to.y - at.y];
  if (Math.abs(across) < 1e-6 && Math.abs(down) < 1e-6) return undefined;
  const share = Math.min(1, w / 2 / Math.abs(across), h / 2 / Math.abs(down));
  return [{ x: at.x + across * share, y: at.y + down * share }, to];
}
