import { expect, test } from 'vitest';
import { bounds, type FloorPlan, isOpening, itemBox, openingEdge, type Room, readFloorPlan } from '#contract/powerups/floor-plan.ts';
import { writers } from '../writers.ts';

const kind = writers.get('floorplan');
const room = (name: string, type: string, area: number) => ({ name, type, area });

function planOf(reply: Record<string, unknown> | undefined): FloorPlan {
  return readFloorPlan(JSON.parse(String(reply?.generatedfloorplan)));
}
const write = (...rooms: ReturnType<typeof room>[]) => planOf(kind?.reply({ title: 'Home', rooms }, { asked: '', data: {} }));

const overlap = (one: Room, other: Room) =>
  Math.min(one.x + one.w, other.x + other.w) - Math.max(one.x, other.x) > 0.01 &&
  Math.min(one.y + one.h, other.y + other.h) - Math.max(one.y, other.y) > 0.01;

function expectWhole(plan: FloorPlan): void {
  const { rooms, items } = plan;
  for (const one of rooms)
    for (const other of rooms) if (one !== other) expect([one.label, other.label, overlap(one, other)]).toContain(false);
  const doors = items.filter(({ asset }) => asset.startsWith('door-'));
  const sides = doors.map((door) => rooms.filter((each) => openingEdge(plan, door, each)));
  const reached = new Set(sides.find((both) => both.length === 1));
  for (const _ of rooms) for (const both of sides) if (both.some((each) => reached.has(each))) for (const each of both) reached.add(each);
  expect(reached.size).toBe(rooms.length);
}

const flat = [
  room('Living', 'living', 24),
  room('Kitchen', 'kitchen', 10),
  room('Bed', 'bedroom', 14),
  room('Bath', 'bathroom', 5),
  room('Hall', 'hallway', 8),
  room('Balcony', 'outdoor', 5),
];

test.each([
  ['a studio', [room('Studio', 'living', 30)]],
  ['two rooms', [room('Living', 'living', 20), room('Bath', 'bathroom', 5)]],
  ['a studio with a hall', [room('Studio', 'living', 20), room('Hall', 'hallway', 4)]],
  ['two small rooms with a hall', [room('Room', 'living', 12), room('Bath', 'bathroom', 5), room('Hall', 'hallway', 3)]],
  ['a small flat', [room('Living', 'living', 20), room('Bed', 'bedroom', 12), room('Bath', 'bathroom', 5), room('Hall', 'hallway', 4)]],
  ['a flat', flat],
  ['a flat without a hall', flat.filter(({ type }) => type !== 'hallway')],
  ['an office', [...Array.from({ length: 12 }, (_, at) => room(`Office ${at}`, 'office', 12 + at)), room('Hall', 'hallway', 40)]],
])('the rooms of %s lie beside each other, with about their sizes, and one can walk from the entrance to each', (_name, rooms) => {
  const plan = write(...rooms);
  expectWhole(plan);
  for (const { name, area } of rooms.filter(({ type }) => type !== 'outdoor')) {
    const { w = 0, h = 0 } = plan.rooms.find(({ label }) => label === name) ?? {};
    expect((w * h) / 4 / area).toBeGreaterThan(0.75);
    expect((w * h) / 4 / area).toBeLessThan(rooms.length > 2 ? 1.65 : 1.4);
  }
});

test('furniture stands in its room, clear of doors and of each other; a change adds and removes by name, and moves nothing else', () => {
  const furnished = [
    { ...room('Bed', 'bedroom', 15), furniture: ['king bed', 'Desk', 'Wardrobe', 'Nightstand', 'Nightstand'] },
    { ...room('Kitchen', 'kitchen', 14), furniture: ['Kitchen island', 'Stove', 'Fridge', 'Table for 4'] },
    ...[room('Bath', 'bathroom', 6), room('Hall', 'hallway', 8)],
  ];
  const plan = write(...furnished);
  const things = (from: FloorPlan) => from.items.filter(({ asset }) => !isOpening(asset));
  const boxes = things(plan).map((item) => ({ ...item, ...itemBox(plan, item), label: item.asset }) as unknown as Room);
  expect(boxes).toHaveLength(9);
  for (const one of boxes)
    for (const other of boxes) if (one !== other) expect([one.label, other.label, overlap(one, other)]).toContain(false);
  if (kind?.changes?.as !== 'lines') throw new Error('Its changes are lines');
  const present = { title: 'Home', ...plan };
  const { lines } = kind.changes.read(present);
  const bed = lines.find(({ text }) => text.startsWith('Bed'));
  const [words = '', before = ''] = bed?.text.split('furniture: ') ?? [];
  expect(before).toBe('King-size bed, Desk, Wardrobe, Nightstand, Nightstand');
  const written = (furniture: string) =>
    planOf(
      kind.changes?.as === 'lines'
        ? kind.changes.write(
            {
              title: 'Home',
              lines: lines.map((line) => (line === bed ? { ...line, text: `${words}furniture: ${furniture}` } : line)),
            },
            present,
          )
        : {},
    );
  const changed = written('King-size bed, Nightstand, Crib, Wardrobe');
  const stayed = things(changed).filter(({ id }) => plan.items.some((item) => item.id === id));
  expect(stayed).toHaveLength(7);
  expect(plan.items).toEqual(expect.arrayContaining(stayed));
  expect(things(changed).map(({ asset }) => asset)).toContain('crib');
  expect(() => written('Pool')).toThrow('“Pool” does not fit into “Bed”');
  expect(() => written('Qwxyz')).toThrow('There is no “Qwxyz”');
});

test('a change makes a room larger where it lies, takes another away and adds one, and all else keeps its look', () => {
  const present = { title: 'Home', ...write(...flat) };
  const kitchen = present.rooms.find(({ label }) => label === 'Kitchen');
  Object.assign(kitchen ?? {}, { note: 'Gas', fill: '#123456' });
  if (kind?.changes?.as !== 'lines') throw new Error('Its changes are lines');
  const { lines } = kind.changes.read(present);
  expect(lines.map(({ text }) => text)).toContain('Kitchen | kitchen | 10 m² | note: Gas | colour: #123456');
  const changed = lines.flatMap((line) =>
    line.text.startsWith('Balcony') ? [] : { ...line, text: line.text.replace('kitchen | 10', 'kitchen | 16') },
  );
  const plan = planOf(
    kind.changes.write(
      { title: 'Home', lines: [...changed, { text: 'Study | office | 9 m²' }, { text: 'Bath | bathroom | 5 m²' }] },
      present,
    ),
  );
  expectWhole(plan);
  const after = plan.rooms.find(({ label }) => label === 'Kitchen');
  expect(after).toMatchObject({ id: kitchen?.id, note: 'Gas', fill: '#123456' });
  expect(((after?.w ?? 0) * (after?.h ?? 0)) / 4).toBeCloseTo(16, 0);
  expect(plan.rooms.find(({ label }) => label === 'Study')?.type).toBe('office');
  expect(plan.rooms.map(({ label }) => label).sort()).toEqual(['Bath', 'Bath', 'Bed', 'Hall', 'Kitchen', 'Living', 'Study']);
  expect(bounds(plan)?.w).toBeGreaterThan(bounds(present)?.w ?? 0);
});

test.each(['Living', 'Kitchen', 'Bed', 'Bath', 'Balcony'])('when the room %s grows, those in other rows stay as they are', (name) => {
  const present = { title: 'Home', ...write(...flat) };
  if (kind?.changes?.as !== 'lines') throw new Error('Its changes are lines');
  const larger = (text: string) => text.replace(/\d+/, (area) => String(Math.round(Number(area) * 1.4)));
  const { lines: before } = kind.changes.read(present);
  const lines = before.map((line) => (line.text.startsWith(name) ? { ...line, text: larger(line.text) } : line));
  const plan = planOf(kind.changes.write({ title: 'Home', lines }, present));
  expectWhole(plan);
  const row = present.rooms.find(({ label }) => label === name)?.y;
  const isElsewhere = ({ label, y }: Room) => label !== 'Hall' && y !== row;
  const sizes = ({ rooms }: FloorPlan) => rooms.flatMap(({ w, h }, at) => (isElsewhere(present.rooms[at] as Room) ? [[w, h]] : []));
  expect(sizes(plan)).toEqual(sizes(present));
});

test('a new room takes the place and the doors of one that goes, and no door leads to where a room was', () => {
  const present = { title: 'Home', ...write(...flat) };
  if (kind?.changes?.as !== 'lines') throw new Error('Its changes are lines');
  const { lines } = kind.changes.read(present);
  const without = lines.filter(({ text }) => !text.startsWith('Bath'));
  const after = (more: typeof lines) =>
    planOf(kind.changes?.as === 'lines' ? kind.changes.write({ title: 'Home', lines: more }, present) : {});
  const bath = present.rooms.find(({ label }) => label === 'Bath');
  const replaced = after([...without, { text: 'Study | office | 5 m²' }]);
  expectWhole(replaced);
  expect(replaced.rooms.find(({ label }) => label === 'Study')).toMatchObject({
    type: 'office',
    x: bath?.x,
    y: bath?.y,
    w: bath?.w,
    h: bath?.h,
  });
  expect(replaced.items).toEqual(present.items);
  const doors = ({ items }: FloorPlan) => items.filter(({ asset }) => asset.startsWith('door-')).length;
  const smaller = after(without);
  expectWhole(smaller);
  expect(doors(smaller)).toBe(doors(present) - 1);
});
