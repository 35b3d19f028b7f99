import { isRecord } from '../../plain-data.ts';
import { middleOfRect, type PlanPoint, rectAround } from './boxes.ts';
import { type FloorPlan, type PlanItem, type PlanLabel, type Room, readFloorPlan } from './document.ts';
import { itemBox, nearestWall, openingOnWall, planLabelBox, roomContents, roomLabels, snap, stampPlace, walls } from './geometry.ts';
import { MAX_ITEMS, MAX_LABELS, MAX_ROOMS } from './limits.ts';
import { isOpening, itemSize, type Stamp, stampOf } from './stamps.ts';

/** What the clipboard holds of a plan. A room brings along what stands in it. */
export interface PlanCopies {
  readonly kind: 'room' | 'item' | 'label' | 'group';
  readonly room?: Room;
  readonly item?: PlanItem;
  readonly label?: PlanLabel;
  readonly items?: readonly PlanItem[];
  readonly labels?: readonly PlanLabel[];
  /** The stamps of all copied items, so that another plan can draw them. */
  readonly assets: Readonly<Record<string, Stamp>>;
}

/** Copies things of a plan. Several are a group, in the order of `ids`, and contain no room. Undefined when all of them are gone. */
export function planCopiesOf(plan: FloorPlan, ids: readonly string[]): PlanCopies | undefined {
  const [first, other] = ids;
  const room = other === undefined && plan.rooms.find(({ id }) => id === first);
  const items = room ? roomContents(plan, room) : ids.flatMap((id) => plan.items.find((item) => item.id === id) ?? []);
  const labels = room ? roomLabels(plan, room) : ids.flatMap((id) => plan.labels.find((label) => label.id === id) ?? []);
  const assets = Object.fromEntries(items.flatMap(({ asset }) => [[asset, stampOf(plan, asset)]]).filter(([, stamp]) => stamp));
  const [item, label] = [items[0], labels[0]];
  const copy = room
    ? { kind: 'room' as const, room, items, labels, assets }
    : items.length + labels.length > 1
      ? { kind: 'group' as const, items, labels, assets }
      : item
        ? { kind: 'item' as const, item, assets }
        : label && { kind: 'label' as const, label, assets };
  return copy && structuredClone(copy);
}

/** The plan that copies from outside make; nothing for what holds none. */
function read(copies: unknown): FloorPlan | undefined {
  if (!isRecord(copies)) return undefined;
  const listOf = (one: unknown, several: unknown) => [...(one ? [one] : []), ...(Array.isArray(several) ? several : [])];
  try {
    const plan = readFloorPlan({
      rooms: listOf(copies.room, undefined),
      items: listOf(copies.item, copies.items),
      labels: listOf(copies.label, copies.labels),
      assets: copies.assets,
    });
    return plan.rooms.length + plan.items.length + plan.labels.length > 0 ? plan : undefined;
  } catch {
    return undefined;
  }
}

/** Which of its limits a plan would pass with as many things more. */
export function fullOf(
  plan: FloorPlan,
  more: { readonly rooms?: number; readonly items?: number; readonly labels?: number },
): 'rooms' | 'items' | 'labels' | undefined {
  const most = { rooms: MAX_ROOMS, items: MAX_ITEMS, labels: MAX_LABELS };
  return (['rooms', 'items', 'labels'] as const).find((name) => more[name] && plan[name].length + more[name] > most[name]);
}

/** Which of its limits a plan would pass with these copies. */
export function fullWith(plan: FloorPlan, copies: unknown): 'rooms' | 'items' | 'labels' | undefined {
  const added = read(copies);
  return added && fullOf(plan, { rooms: added.rooms.length, items: added.items.length, labels: added.labels.length });
}

/**
 * Adds copies and answers the ids of what is to be selected; none where the plan is full, or a door has no wall near. With their middle
 * `at` a point; else a room stands right beside the one that it was made of, a door further along its wall, and all else near by.
 */
export function paste(plan: FloorPlan, copies: unknown, at?: PlanPoint): readonly string[] {
  const added = read(copies);
  if (!added || fullWith(plan, copies)) return [];
  const { rooms, items, labels } = added;
  const [[room], [item]] = [rooms, items];
  const boxes = rooms.length > 0 ? rooms : [...items.map((each) => itemBox(added, each)), ...labels.map(planLabelBox)];
  const isLoneOpening = item !== undefined && !room && items.length + labels.length === 1 && isOpening(item.asset);
  if (isLoneOpening && at) {
    const wall = nearestWall(plan, at);
    if (!wall) return [];
    Object.assign(item, openingOnWall(wall, at, itemSize(added, item).w));
  } else {
    const way = at ? wayTo(at, boxes) : room ? { x: room.w, y: 0 } : { x: 1, y: 1 };
    for (const each of [...rooms, ...items, ...labels]) {
      const isFreeOpening = !room && 'asset' in each && isOpening(each.asset);
      const { x, y } = isFreeOpening && !at ? wayAlongWall(plan, each) : way;
      each.x += x;
      each.y += y;
      if (isFreeOpening && at) putInWall(plan, each, itemSize(added, each));
    }
    if (room?.lx !== undefined && room.ly !== undefined) Object.assign(room, { lx: room.lx + way.x, ly: room.ly + way.y });
  }
  if (room && !at) room.label += ' copy';
  for (const each of [...rooms, ...items, ...labels]) each.id = crypto.randomUUID();
  plan.assets = { ...added.assets, ...plan.assets };
  plan.rooms.push(...rooms);
  plan.items.push(...items);
  plan.labels.push(...labels);
  return (room ? rooms : [...items, ...labels]).map(({ id }) => id);
}

/** A door that comes among other things stands in a wall again, if one is near. */
function putInWall(plan: FloorPlan, item: PlanItem, { w, h }: Readonly<Record<'w' | 'h', number>>): void {
  const middle = item.r === 90 ? { x: item.x, y: item.y + w / 2 } : { x: item.x + w / 2, y: item.y };
  Object.assign(item, stampPlace(plan, { key: item.asset, w, h }, middle));
}

/** Two units down or to the right, or back where the wall ends before that. */
function wayAlongWall(plan: FloorPlan, item: PlanItem): PlanPoint {
  const [along, across] = item.r === 90 ? (['y', 'x'] as const) : (['x', 'y'] as const);
  const { w } = itemSize(plan, item);
  const isOnWall = (way: number) =>
    walls(plan).some(
      ({ axis, pos, from, to }) =>
        (axis === 'v') === (item.r === 90) &&
        Math.abs(pos - item[across]) < 0.01 &&
        item[along] + way >= from &&
        item[along] + way + w <= to,
    );
  const way = !isOnWall(2) && isOnWall(-2) ? -2 : 2;
  return along === 'x' ? { x: way, y: 0 } : { x: 0, y: way };
}

/** What lay on the grid lies there again. */
function wayTo(at: PlanPoint, boxes: Parameters<typeof rectAround>[0]): PlanPoint {
  const middle = middleOfRect(rectAround(boxes) ?? { ...at, w: 0, h: 0 });
  return { x: snap(at.x - middle.x), y: snap(at.y - middle.y) };
}
