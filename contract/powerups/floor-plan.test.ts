/*
 * Checks the changes that can be made to a floor plan, along with how a plan is read, stored,
 * copied and framed. Tests start from `flat`, a small plan built anew for each call, since the
 * changes write into the very plan that they are given. They then run functions of
 * `floorPlanChanges` by hand and compare the places that result, in grid units. Where a change
 * takes the pixels of a stage, the test multiplies by `U` first.
 */
import { expect, test } from 'vitest';
import {
  bounds,
  type FloorPlan,
  floorPlanChanges,
  floorPlanForm,
  fullWith,
  itemBox,
  keepPlanStyles,
  MAX_ROOMS,
  MIN_FRAME_W,
  magnet,
  nearestWall,
  planCopiesOf,
  readFloorPlan,
  readGivenPlan,
  settleFrame,
  storedFloorPlan,
  U,
} from './floor-plan.ts';

const door = { key: 'door-single', label: 'Door', cat: 'openings', w: 2, h: 2, file: 'door.svg' };
const pane = { key: 'window-wide', label: 'Window', cat: 'openings', w: 3, h: 0.5, file: 'window.svg' };
const bed = { key: 'bed', label: 'Bed', cat: 'bedroom', w: 3, h: 4, file: 'bed.svg' };
/**
 * The flat has no window in it, so the stored plan can show that an unused stamp is dropped.
 */
const assets = { [door.key]: door, [pane.key]: pane, [bed.key]: bed };

/** Two rooms side by side, with a door in the wall between them, one to the outside, and a bed in the left one. */
const flat = (more: object = {}): FloorPlan =>
  readFloorPlan({
    rooms: [
      { id: 'left', label: 'Left', type: 'bedroom', x: 0, y: 0, w: 8, h: 8 },
      { id: 'right', label: 'Right', type: 'kitchen', x: 8, y: 0, w: 6, h: 8 },
    ],
    items: [
      { id: 'between', asset: 'door-single', x: 8, y: 2, r: 90 },
      { id: 'outside', asset: 'door-single', x: 1, y: 8, r: 0 },
      { id: 'bed', asset: 'bed', x: 1, y: 1, r: 0 },
    ],
    labels: [{ id: 'note', text: 'Quiet', x: 2, y: 6 }],
    assets,
    ...more,
  });

const placeOf = ({ rooms, items, labels }: FloorPlan, wanted: string) => {
  // An id that is not found gives NaN, which equals none of the expected numbers, so a lost thing
  // fails the test instead of throwing.
  const { x, y } = [...rooms, ...items, ...labels].find(({ id }) => id === wanted) ?? { x: NaN, y: NaN };
  return [x, y];
};
/**
 * `reshape` divides by `U` again, so the tests can state their boxes in grid units.
 */
const inPixels = (id: string, x: number, y: number, width: number, height: number) => ({
  id,
  x: x * U,
  y: y * U,
  width: width * U,
  height: height * U,
});

test('what goes without saying is not stored, and what is no plan is not read as a blank one', () => {
  const plan = flat({ later: { kept: true } });
  // 450 degrees become 90. The width of 3 is the stamp's own and is left out, while the height of
  // 5 differs from its 4 and stays. A bed has no hinge to keep.
  Object.assign(plan.items[2] as object, { r: 450, w: 3, h: 5, hinge: true });
  Object.assign(plan.items[0] as object, { h: 3, hinge: true, flip: true });
  // Half a label position and an empty note say nothing, so neither is stored.
  Object.assign(plan.rooms[0] as object, { lx: 3, note: '' });
  const stored = storedFloorPlan(plan);
  expect(stored.items).toEqual([
    { id: 'between', asset: 'door-single', x: 8, y: 2, r: 90, flip: true, hinge: true },
    { id: 'outside', asset: 'door-single', x: 1, y: 8, r: 0 },
    { id: 'bed', asset: 'bed', x: 1, y: 1, r: 90, h: 5 },
  ]);
  expect(stored).toMatchObject({ version: 2, unit: 0.5, later: { kept: true } });
  expect(stored.rooms).toContainEqual({ id: 'left', label: 'Left', type: 'bedroom', x: 0, y: 0, w: 8, h: 8 });
  expect(Object.keys(stored.assets as object)).toEqual(['door-single', 'bed']);
  expect(readFloorPlan(floorPlanForm.read(floorPlanForm.write(plan)))).toEqual(readFloorPlan(stored));
  expect(readFloorPlan(floorPlanForm.read(''))).toMatchObject({ rooms: [], items: [], labels: [] });
  // Throwing matters here: if these were read as empty plans, the next change could store a blank
  // one over them.
  for (const other of [null, 7, [], { rooms: 'many' }, { items: [7] }]) expect(() => readFloorPlan(other)).toThrow();
});

test('a room takes along what stands in it; a shared door stays with the other room', () => {
  const plan = flat();
  // The size is the same, so this is a move by (-3, 1): the bed goes from (1, 1) to (-2, 2). The
  // door between is left out because the room on the right, which is not moving, has it too.
  floorPlanChanges.reshape(plan, { things: [inPixels('left', -3, 1, 8, 8)] });
  expect(['left', 'bed', 'outside', 'note', 'between', 'right'].map((id) => placeOf(plan, id))).toEqual([
    [-3, 1],
    [-2, 2],
    [-2, 9],
    [-1, 7],
    [8, 2],
    [8, 0],
  ]);
  const other = flat();
  floorPlanChanges.delete(other, { ids: ['left'] });
  expect([other.items.map(({ id }) => id), other.labels]).toEqual([['between'], []]);
  // With the second room gone no other shares the wall, so now the door goes too.
  floorPlanChanges.delete(other, { ids: ['right'] });
  expect(other.items).toEqual([]);
});

test('a door follows its wall when the room gets another size', () => {
  const plan = flat();
  // The width is not given and stays 8. The lower wall moves from 8 to 10 and takes its door
  // along; the bed stays, as a new size moves openings and not furniture.
  floorPlanChanges.setsize(plan, { id: 'left', h: 10 });
  // A width of 0 counts as not given, while 0.2 is above 0 and is raised to the least side, 1.
  floorPlanChanges.setsize(plan, { id: 'right', w: 0, h: 0.2 });
  expect(plan.rooms.map(({ w, h }) => [w, h])).toEqual([
    [8, 10],
    [6, 1],
  ]);
  expect([placeOf(plan, 'outside'), placeOf(plan, 'bed')]).toEqual([
    [1, 10],
    [1, 1],
  ]);
});

test('a door that is pushed ends where its wall does', () => {
  const plan = flat();
  floorPlanChanges.reshape(plan, { things: [inPixels('outside', -1, 8.2, 2, 2)] });
  expect(placeOf(plan, 'outside')).toEqual([0, 8]);
});

// Doors and windows are centred on the point and then kept within the wall: at 7.9 a door of 2
// would start at 6.9, but the wall ends at 8, so it starts at 6. The bed is centred too, and lands
// on the half-unit grid: 20.1 - 1.5 = 18.6 becomes 18.5.
test.each([
  ['near the middle of a wall', door, { x: 4, y: -1.9 }, { x: 3, y: 0, r: 0 }],
  ['near its end', door, { x: 7.9, y: 8.2 }, { x: 6, y: 8, r: 0 }],
  ['near an upright one', pane, { x: 14.5, y: 4 }, { x: 14, y: 2.5, r: 90 }],
  ['far from all', door, { x: 4, y: -2.5 }, undefined],
  ['anywhere, as it is furniture', bed, { x: 20.1, y: 20.1 }, { x: 18.5, y: 18, r: 0 }],
])('a stamp let go %s', (_where, stamp, at, place) => {
  const plan = flat();
  const id = floorPlanChanges.additem(plan, { stamp, ...at });
  const added = plan.items.find((item) => item.id === id);
  if (place) expect(added).toMatchObject({ asset: stamp.key, ...place });
  else expect([id, added]).toEqual(['', undefined]);
});

test('copies of a room stand right beside it with all that it holds, or about a point of another plan', () => {
  const plan = flat();
  // Unlike a move, a copy includes the shared door: everything shifts by the room's width of 8, so
  // that door goes from 8 to 16.
  const [id = ''] = floorPlanChanges.paste(plan, { copies: planCopiesOf(plan, ['left']) });
  expect(plan.rooms.at(-1)).toMatchObject({ id, label: 'Left copy', x: 8, y: 0 });
  expect(plan.items.slice(3).map(({ x, y }) => [x, y])).toEqual([
    [16, 2],
    [9, 8],
    [9, 1],
  ]);
  const blank = readFloorPlan({});
  // The copies survive being written as JSON, and bring their stamps to a plan that has none. The
  // point is the middle of what is pasted: 10 - 8 / 2 = 6.
  floorPlanChanges.paste(blank, { copies: JSON.parse(JSON.stringify(planCopiesOf(flat(), ['left']))), at: { x: 10 * U, y: 10 * U } });
  expect([blank.rooms[0], storedFloorPlan(blank).assets]).toMatchObject([{ label: 'Left', x: 6, y: 6 }, { bed }]);
  expect(floorPlanChanges.paste(blank, { copies: planCopiesOf(flat(), ['bed']) })).toHaveLength(1);
  expect(blank.items.at(-1)).toMatchObject({ x: 2, y: 2 });
  expect(floorPlanChanges.paste(plan, { copies: { kind: 'room', room: 'none' } })).toEqual([]);
});

test('a duplicated door stands further along its wall, or before the first one where that ends', () => {
  // The door is 2 long on a wall that ends at 8. From 2 the copy starts at 4; from 5 it would
  // reach 9, so it goes to 5 - 2 = 3.
  const plan = flat();
  for (const [y, copied] of [
    [2, 4],
    [5, 3],
  ]) {
    Object.assign(plan.items[0] ?? {}, { y });
    floorPlanChanges.paste(plan, { copies: planCopiesOf(plan, ['between']) });
    expect(plan.items.at(-1)).toMatchObject({ x: 8, y: copied, r: 90 });
  }
});

test('doors that are copied among other things stand in walls again', () => {
  const plan = flat();
  // The bed moves by (1, 1). The same step would put the door at x = 9, off the wall, so it is set
  // back to 8.
  floorPlanChanges.paste(plan, { copies: planCopiesOf(plan, ['bed', 'between']) });
  expect(plan.items.slice(-2)).toMatchObject([
    { x: 2, y: 2 },
    { x: 8, y: 4 },
  ]);
  floorPlanChanges.paste(plan, { copies: planCopiesOf(plan, ['bed', 'between']), at: { x: 6 * U, y: 4 * U } });
  expect(plan.items.at(-1)).toMatchObject({ asset: 'door-single', x: 8, r: 90 });
});

test('a full plan takes nothing more, however it comes', () => {
  const plan = flat();
  while (plan.rooms.length < MAX_ROOMS) floorPlanChanges.addroom(plan, { x: 0, y: 0, w: 2, h: 2 });
  const copies = planCopiesOf(plan, ['left']);
  expect([
    floorPlanChanges.addroom(plan, { x: 0, y: 0, w: 2, h: 2 }),
    floorPlanChanges.paste(plan, { copies }),
    fullWith(plan, copies),
  ]).toEqual(['', [], 'rooms']);
  // Pasting is all or nothing: the furniture of the refused room is not added either.
  expect([plan.rooms.length, plan.items.length]).toEqual([MAX_ROOMS, 3]);
});

test('a name stays without words, and a label goes', () => {
  const plan = flat();
  floorPlanChanges.write(plan, { id: 'left', text: '  ' });
  floorPlanChanges.write(plan, { id: 'note', text: ' ' });
  expect([plan.rooms[0]?.label, plan.labels]).toEqual(['Left', []]);
});

test('of two edges that are equally near the first attracts, and a wall is measured to its end', () => {
  const plan = flat();
  Object.assign(plan.rooms[1] as object, { x: 8.5 });
  // 8.25 is 0.25 away from both 8 and 8.5. Leaving out the room on the left removes the edge at 8,
  // so 8.5 wins.
  expect([magnet(plan, 8.25, 'x'), magnet(plan, 8.25, 'x', 'left'), magnet(plan, 7.5, 'x')]).toEqual([8, 8.5, 7.5]);
  // The point lies beyond the corner, so its distance is about 1.41 rather than 1. From (-2, -2)
  // it is about 2.83, which is too far.
  expect(nearestWall(plan, { x: -1, y: -1 })).toMatchObject({ axis: 'h', pos: 0 });
  expect(nearestWall(plan, { x: -2, y: -2 })).toBeUndefined();
});

test('the frame grows at once, and shrinks only where the plan has moved in', () => {
  const box = (x: number, w: number) => ({ x, y: 0, w, h: 20 });
  const least = MIN_FRAME_W / U;
  const new_ = settleFrame(undefined, box(0, 4));
  expect(new_).toMatchObject({ x: 2 - least / 2, w: least });
  const frame = { x: -2, y: -2, w: 44, h: 24 };
  // The left side moves out to -5 - 1.5 = -6.5. The right side stays at 42, although the plan now
  // ends at 35.
  expect(settleFrame(frame, box(-5, 40), box(0, 40))).toMatchObject({ x: -6.5, w: 48.5 });
  // Only the right side has moved in, from 40 to 30, so the frame ends at 31.5. Without the former
  // box, as in the next call, nothing shrinks.
  expect(settleFrame(frame, box(0, 30), box(0, 40))).toMatchObject({ x: -2, w: 33.5 });
  expect(settleFrame(frame, box(0, 30))).toMatchObject({ x: -2, w: 44 });
  expect(settleFrame(frame, box(-5, 35), box(0, 40))).toMatchObject({ x: -6.5, w: 48.5 });
  expect(settleFrame(frame, undefined)).toBeUndefined();
  // The rooms end at 8; the door to the outside is 2 deep and brings the height to 10.
  expect(bounds(flat())).toEqual({ x: 0, y: 0, w: 14, h: 10 });
});

test('a plan from elsewhere keeps to the limits, has each id once, and needs a list', () => {
  const rooms = Array.from({ length: MAX_ROOMS + 2 }, (_, index) => ({ id: `${index}`, w: 0 }));
  // The item has the id of a room, so it must get another: ids are unique across the whole plan,
  // as changes look things up by id alone.
  const given = readGivenPlan(JSON.stringify({ title: ' Home ', rooms, items: [{ id: '1', asset: 'bed' }, { id: 'x' }], theme: 3 }));
  expect(given).toMatchObject({ title: 'Home', theme: '', notes: [expect.stringContaining(': 1.'), expect.stringContaining(': 2 were')] });
  const { plan } = given ?? {};
  expect([plan?.rooms.length, plan?.rooms[0]?.w, plan?.items.length, plan?.items[0]?.id === '1']).toEqual([MAX_ROOMS, 1, 1, false]);
  // The answer is undefined rather than an error, and `replace` relies on this to leave a plan as
  // it was.
  expect(['no JSON', '[]', '{"nodes": []}', null].map(readGivenPlan)).toEqual([undefined, undefined, undefined, undefined]);
});

test('what an AI has changed keeps the looks of rooms, and of furniture that is still the same', () => {
  const before = flat();
  Object.assign(before.rooms[0] as object, { fill: '#112233', note: 'Sunny', lx: 2, ly: 3 });
  Object.assign(before.rooms[1] as object, { fill: '#112233' });
  Object.assign(before.items[2] as object, { w: 4, flip: true });
  const plan = flat();
  Object.assign(plan.rooms[1] as object, { fill: '#445566' });
  keepPlanStyles(plan, before);
  expect(plan.rooms).toMatchObject([{ fill: '#112233', note: 'Sunny', lx: 2, ly: 3 }, { fill: '#445566' }]);
  expect(plan.items[2]).toMatchObject({ w: 4, flip: true });
  // The id is the same but the stamp is not, so the old width must not pass to the door.
  const other = flat({ items: [{ id: 'bed', asset: 'door-single', x: 0, y: 0, r: 0 }] });
  keepPlanStyles(other, before);
  expect(other.items[0]).not.toHaveProperty('w');
});

test('what keeps its proportions grows from the side that is pulled, and the others stay', () => {
  const table = { key: 'table', label: 'Table', cat: 'dining', w: 4, h: 2, keepsRatio: true, file: 'table.svg' };
  const plan = flat({ items: [{ id: 'table', asset: 'table', x: 2, y: 2, r: 90 }], assets: { table } });
  const box = () => itemBox(plan, plan.items[0] as never);
  // A quarter turn is made about the middle, (4, 3), so the table of 4 by 2 covers 2 by 4 from (3,
  // 1).
  expect(box()).toEqual({ x: 3, y: 1, w: 2, h: 4 });
  // The height grows from 4 to 6, so the length becomes 4 * 6 / 4 = 6 and the other side follows
  // to 3. The lower edge stays at 5.
  floorPlanChanges.reshape(plan, { things: [{ id: 'table', x: 3 * U, y: -1 * U, width: 2 * U, height: 6 * U }] });
  expect(box()).toEqual({ x: 3, y: -1, w: 3, h: 6 });
  expect(storedFloorPlan(plan).items).toMatchObject([{ w: 6 }]);
});
