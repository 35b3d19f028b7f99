import { type FloorPlan, isOpening, type PlanItem, readFloorPlan, type Stamp, storedFloorPlan } from '#contract/powerups/floor-plan.ts';

/** A room with its place and size in grid units, of half a metre. */
type Room = readonly [label: string, type: string, x: number, y: number, w: number, h: number];

/**
 * Furniture by the corner of the box that it covers, a door or window by its start in the wall. `turn` is in degrees: what leans on a wall
 * has it above, and after a quarter turn to the right. A door or window in an upright wall has 90.
 */
type Thing = readonly [key: string, x: number, y: number, turn?: number, more?: Partial<Pick<PlanItem, 'w' | 'h' | 'flip' | 'hinge'>>];

export interface PlanDraft {
  readonly id: string;
  readonly label: string;
  readonly rooms: readonly Room[];
  readonly things: readonly Thing[];
}

/** The options of a door that swings the other way. */
export const other = { flip: true } as const;

/**
 * The plan as it is stored, with the entries of its stamps: it shows without the library. Its ids are its own. When two people choose at the
 * same moment, the same template comes once, and of two different ones each can be undone.
 */
export function planOf({ id, rooms, things }: PlanDraft, stamps: ReadonlyMap<string, Stamp>): Record<string, unknown> {
  const items = things.map(([asset, x, y, r = 0, more = {}], index) => {
    const stamp = stamps.get(asset);
    if (!stamp) throw new Error(`There is no stamp "${asset}".`);
    const { w = stamp.w, h = stamp.h } = more;
    const isAcross = r % 180 !== 0 && !isOpening(asset);
    const place = isAcross ? { x: x + (h - w) / 2, y: y + (w - h) / 2 } : { x, y };
    return { id: `${id}-item-${index + 1}`, asset, ...place, r, ...more };
  });
  const plan: FloorPlan = readFloorPlan({
    rooms: rooms.map(([label, type, x, y, w, h], index) => ({ id: `${id}-room-${index + 1}`, label, type, x, y, w, h })),
    items,
    assets: Object.fromEntries(stamps),
  });
  return storedFloorPlan(plan);
}
