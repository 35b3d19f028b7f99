import { matchArtwork } from '#contract/match-artwork.ts';
import {
  type FloorPlan,
  isOpening,
  itemBox,
  itemSize,
  type PlanItem,
  type PlanRect,
  type Room,
  roomContents,
  type Stamp,
  stampOf,
} from '#contract/powerups/floor-plan.ts';
import { stampCatalogue } from '../../managers/stamps/library.ts';
import { WrongForm } from '../lines/lines.ts';

const library = stampCatalogue.assets
  .filter(({ key }) => !isOpening(key))
  .map((stamp) => ({ l: stamp.label, tags: stamp.aliases?.join(', '), stamp }));

/** All that can stand in a room, as its line names it. */
export const furnitureNames = library.map(({ l }) => l).join(', ');

const furnitureIn = (plan: FloorPlan, room: Room) => roomContents(plan, room).filter(({ asset }) => !isOpening(asset));
const nameOf = (plan: FloorPlan, { asset }: PlanItem) => stampOf(plan, asset)?.label ?? asset;

export const furnitureInWords = (plan: FloorPlan, room: Room): string =>
  furnitureIn(plan, room)
    .map((item) => nameOf(plan, item))
    .join(', ');

/** Puts what is new in a room where it has space, and takes out what is named no more. All else stays where somebody has put it. */
export function furnishRoom(plan: FloorPlan, room: Room, names: readonly string[]): void {
  const wanted = [...names];
  const gone = furnitureIn(plan, room).filter((item) => {
    const at = wanted.indexOf(nameOf(plan, item));
    if (at >= 0) wanted.splice(at, 1);
    return at < 0;
  });
  plan.items = plan.items.filter((item) => !gone.includes(item));
  const stamps = wanted.map((name) => {
    const found = library.find(({ l }) => l === name) ?? matchArtwork(name, library);
    if (!found) throw new WrongForm(`There is no “${name}”, but: ${furnitureNames}.`);
    return found.stamp;
  });
  // What is large finds its place first.
  for (const stamp of stamps.toSorted((one, other) => other.w * other.h - one.w * one.h)) {
    const place = placeFor(plan, room, stamp);
    if (!place) throw new WrongForm(`“${stamp.label}” does not fit into “${room.label}” beside all else there.`);
    const item = { id: crypto.randomUUID(), asset: stamp.key, ...place };
    if (isFlat(stamp)) plan.items.unshift(item);
    else plan.items.push(item);
  }
}

/** Others stand on it. */
const isFlat = ({ key }: Pick<Stamp, 'key'>) => key.startsWith('rug');
/** One goes around it; all else leans on a wall. */
const isFree = ({ key }: Stamp) =>
  /^(?:rug|dining|meeting|cafe|coffee-table|kitchen-island|desks|garden-table|parasol|pool|pond|fire-pit|trampoline|tree)/.test(key);

/** The distance from the middle of a wall to its side, and the one between two places that are tried. */
const [wallDepth, step] = [0.2, 0.25];

function placeFor(plan: FloorPlan, room: Room, stamp: Stamp): Pick<PlanItem, 'x' | 'y' | 'r'> | undefined {
  const taken = roomContents(plan, room).flatMap((item) => {
    if (item.asset.startsWith('door-')) return wayThrough(plan, item);
    return isOpening(item.asset) || isFlat({ key: item.asset }) ? [] : itemBox(plan, item);
  });
  const isClear = (box: PlanRect) => isFlat(stamp) || !taken.some((other) => areOverlapping(box, other));
  const found = (isFree(stamp) ? inTheMiddle : atTheWalls)(room, stamp).find(({ box }) => isClear(box));
  if (!found) return undefined;
  const { box, r } = found;
  // A thing is placed by its corner before it was turned.
  return { x: box.x + (box.w - stamp.w) / 2, y: box.y + (box.h - stamp.h) / 2, r };
}

interface Spot {
  readonly box: PlanRect;
  readonly r: number;
}

const turned = ({ w, h }: Pick<PlanRect, 'w' | 'h'>, r: number) => (r % 180 === 0 ? { w, h } : { w: h, h: w });

const steps = (from: number, to: number): number[] =>
  to < from ? [] : [...Array.from({ length: Math.floor((to - from) / step) + 1 }, (_, index) => from + index * step), to];

/**
 * The places for a piece with its back to a wall: from the corners on, along the longer walls first. Unturned, it has the wall above it.
 */
function atTheWalls({ x, y, w, h }: Room, stamp: Stamp): Spot[] {
  const [left, top, right, bottom] = [x + wallDepth, y + wallDepth, x + w - wallDepth, y + h - wallDepth];
  return (w >= h ? [0, 180, 270, 90] : [270, 90, 0, 180]).flatMap((r) => {
    const { w: across, h: down } = turned(stamp, r);
    const isFitting = across <= right - left && down <= bottom - top;
    const along = r % 180 === 0 ? steps(left, right - across) : steps(top, bottom - down);
    const boxAt = (at: number): PlanRect => {
      if (r % 180 === 0) return { x: at, y: r === 0 ? top : bottom - down, w: across, h: down };
      return { x: r === 270 ? left : right - across, y: at, w: across, h: down };
    };
    return isFitting ? along.map((at) => ({ box: boxAt(at), r })) : [];
  });
}

function inTheMiddle({ x, y, w, h }: Room, stamp: Stamp): Spot[] {
  const spots = [0, 90].flatMap((r) => {
    const { w: across, h: down } = turned(stamp, r);
    const columns = steps(x + wallDepth, x + w - wallDepth - across);
    return steps(y + wallDepth, y + h - wallDepth - down).flatMap((top) =>
      columns.map((left) => ({ box: { x: left, y: top, w: across, h: down }, r })),
    );
  });
  const distance = ({ box }: Spot) => Math.hypot(box.x + box.w / 2 - x - w / 2, box.y + box.h / 2 - y - h / 2);
  return spots.sort((one, other) => distance(one) - distance(other));
}

/** The way through a door: on both sides of it, as deep as it is wide. */
function wayThrough(plan: FloorPlan, door: PlanItem): PlanRect {
  const { w } = itemSize(plan, door);
  const { x, y, r } = door;
  return r % 180 === 0 ? { x, y: y - w, w, h: 2 * w } : { x: x - w, y, w: 2 * w, h: w };
}

const areOverlapping = (one: PlanRect, other: PlanRect) =>
  Math.min(one.x + one.w, other.x + other.w) - Math.max(one.x, other.x) > 0.01 &&
  Math.min(one.y + one.h, other.y + other.h) - Math.max(one.y, other.y) > 0.01;
