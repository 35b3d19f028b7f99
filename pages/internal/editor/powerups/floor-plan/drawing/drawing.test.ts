/*
 * Tests the drawing of a plan from plain geometry up to what a browser shows. The first tests give
 * bare rectangles to the search for a label's place, the next ones lay out whole plans and drag
 * things in them. The last two draw: one reads the markup as text, the other measures the elements
 * on the page against the boxes by which things are taken. Sizes are in grid units, which U turns
 * into lengths of the drawing.
 */
import { expect, test } from 'vitest';
import { OPENINGS } from '#contract/powerups/floor-plan/library.ts';
import { itemBox, readFloorPlan, U } from '#contract/powerups/floor-plan.ts';
import { PlanCanvas } from '../PlanCanvas.ts';
import { drawPlan } from './draw-plan.ts';
import { followRooms, insideSpot, layoutLabels, leaderFor, outsideSpot } from './labels.ts';
import { type FloorPlanLook, themeOf } from './look.ts';

const look: FloorPlanLook = { theme: 'soft', showDims: false, units: 'm', fontScale: 'm' };
const room = { x: 0, y: 0, w: 10, h: 8 };
const middle = { x: 5, y: 4 };

test('a label stands in the middle of its room, or where it covers the least', () => {
  // The label reaches from y 3.5 to 4.5 and the box ends at 3, so the middle is free.
  expect(insideSpot(room, 4, 1, [{ x: 0, y: 0, w: 10, h: 3 }])).toEqual({ ...middle, overlap: 0 });
  // With margins of 0.3 the middle of the label would have to lie right of 2.3 and left of 2.2, so
  // it does not fit at all.
  expect(insideSpot({ ...room, w: 4.5 }, 4, 1, [])).toMatchObject({ x: 2.25, overlap: Infinity });
  const beside = insideSpot(room, 4, 1, [{ x: 3, y: 2, w: 4, h: 4 }]);
  expect([beside.overlap, beside.x]).toEqual([0, 5]);
  // The nearest free place is right above or below the box: 2 - 0.5 - 0.02 = 1.48, which is 2.52
  // from the middle. Beside it there is no room for a width of 4.
  expect(Math.abs(beside.y - 4)).toBeCloseTo(2.52);
});

test('beside a room the first free side is taken, with a line that leads back', () => {
  const wall = (x: number, y: number) => ({ x, y, w: 10, h: 8 });
  const around = [wall(0, -8), wall(0, 8), wall(-10, 0), wall(10, 0)];
  // Above and below are taken, so the left side is next: 0 - 0.6 - 4 / 2 = -2.6.
  expect(outsideSpot(room, 4, 1, around.slice(0, 2))).toEqual({ x: -2.6, y: 4 });
  expect(outsideSpot(room, 4, 1, around)).toBeUndefined();
  // The line starts at the lower edge of the label, half its height below -1.5, and ends at the
  // wall.
  expect(leaderFor(room, { x: 5, y: -1.5 }, 4, 1)).toEqual([
    { x: 5, y: -1 },
    { x: 5, y: 0 },
  ]);
  // The label sticks out over the wall at 10, but its middle lies inside, and only that counts.
  expect(leaderFor(room, { x: 9.9, y: 4 }, 4, 1)).toBeUndefined();
});

test('names cover neither each other nor what was placed by hand', () => {
  const rooms = [
    { id: 'one', label: 'One', ...room },
    { id: 'two', label: 'Two', ...room, lx: 5, ly: 4 },
    { id: 'bath', label: 'Guest bathroom', x: 10, y: 0, w: 2, h: 2 },
  ];
  // Rooms one and two lie on the same spot. The name of two is placed by hand and goes first,
  // though its room comes second, so the name of one has to give way. The plates still come back
  // in the order of the rooms.
  const [one, two, bath] = layoutLabels(readFloorPlan({ rooms }), look);
  expect(two).toMatchObject({ ...middle, isOutside: false });
  expect(Math.abs((one?.y ?? 0) - 4)).toBeGreaterThan(0.5);
  expect(bath).toMatchObject({ isOutside: true, x: 11, leader: [{ x: 11 }, { x: 11, y: 0 }] });
});

test('a name goes with its room while that is dragged, and waits while furniture is', () => {
  const items = [{ id: 'table', asset: 'table', x: 1, y: 1 }];
  const before = readFloorPlan({ rooms: [{ id: 'one', label: 'One', ...room }], items });
  const plates = layoutLabels(before, look);
  const [plate] = plates;
  const moved = readFloorPlan({ rooms: [{ id: 'one', label: 'One', ...room, x: room.x + 3 }], items });
  expect(followRooms(plates, before, moved)).toEqual([{ ...plate, x: (plate?.x ?? 0) + 3 }]);
  // The table now stands where the name is, yet the name stays until the plan is laid out anew.
  const covered = readFloorPlan({ rooms: before.rooms, items: [{ ...items[0], ...middle }] });
  expect(followRooms(plates, before, covered)).toEqual(plates);
  // A room of another width may need another place for its name, so the old plates are given up as
  // a whole.
  expect(followRooms(plates, before, readFloorPlan({ rooms: [{ ...before.rooms[0], w: 20 }] }))).toBeUndefined();
});

test('what a plan says is never markup, and a stamp that nobody has is drawn with its key', () => {
  const evil = '<image onerror="x">';
  // The same text comes in as a name, a label and the key of a stamp, and a fill tries to break
  // out of its attribute.
  const plan = readFloorPlan({
    rooms: [{ id: 'r', label: evil, ...room, fill: '"><script>' }],
    labels: [{ id: 'l', text: evil, x: 1, y: 1 }],
    items: [{ id: 'none', asset: evil, x: 1, y: 1 }, ...OPENINGS.map(({ key }) => ({ id: key, asset: key, x: 1, y: 0, hinge: true }))],
  });
  const drawing = drawPlan(plan, look, {
    plates: layoutLabels(plan, look),
    // Both ways in which artwork names a colour are in here, and neither may be left once the
    // theme has been applied.
    artwork: (key) => (key === evil ? 'missing' : { viewBox: '', inner: '<path fill="var(--fp-glass, #fff)" stroke="currentColor"/>' }),
  });
  const markup = Object.values(drawing).flat();
  expect(markup.map(([, each]) => each).join()).not.toMatch(/<image|<script|var\(|currentColor/);
  expect(drawing.items[0]?.[1]).toContain('stroke-dasharray="4 3"');
  // Only a leaf can hang at the other end.
  const mirrored = drawing.openings.filter(([, each]) => each.includes('scale(-1 1)')).map(([id]) => id);
  // Every opening asks to be hung at the other end, but only those with a leaf are mirrored.
  expect(mirrored).toEqual(['door-single', 'door-double']);
});

test('a thing is drawn where it is taken, however it is turned, mirrored and hung', () => {
  // Three by one, so that a mix-up of width and height shows when it is turned.
  const chair = { key: 'chair', label: 'Chair', cat: 'living', w: 3, h: 1, file: 'stamps/chair.svg' };
  const turned = [0, 90].flatMap((r) => [true, false].flatMap((flip) => [true, false].map((hinge) => ({ r, flip, hinge }))));
  const plan = readFloorPlan({
    items: [
      ...OPENINGS.flatMap(({ key }) => turned.map((turn) => ({ asset: key, x: 10, y: 8, ...turn }))),
      ...[0, 90, 180, 270].flatMap((r) => [true, false].map((flip) => ({ asset: 'chair', x: 10, y: 8, r, flip }))),
    ],
    assets: { chair },
  });
  const canvas = new PlanCanvas();
  document.body.replaceChildren(canvas.svg);
  // In the corner of the page, and with 720 pixels for 30 units, so that the measured pixels need
  // only be divided by U.
  canvas.svg.style.cssText = 'position: absolute; left: 0; top: 0; width: 720px; height: 480px';
  // The artwork fills its view box, so its rectangle on the page is the extent of the whole stamp.
  const filled = { viewBox: '0 0 10 10', inner: '<rect width="10" height="10"/>' };
  canvas.draw(drawPlan(plan, look, { plates: [], artwork: () => filled }), { x: 0, y: 0, w: 30, h: 20 }, themeOf('soft'), false);
  for (const item of plan.items) {
    // An opening also has a gap in the wall; the stamp comes last. The child selector passes over
    // the transparent rectangle for the pointer, which lies outside the svg. A stamp that is not
    // found measures zero and fails.
    const { x, y, width, height } =
      canvas.elementsOf(item.id).at(-1)?.querySelector('svg > rect')?.getBoundingClientRect() ?? new DOMRect();
    const drawn = [x, y, width, height].map((length) => Math.round((length / U) * 100) / 100);
    const { x: left, y: top, w, h } = itemBox(plan, item);
    expect(drawn, JSON.stringify(item)).toEqual([left, top, w, h].map((length) => Math.round(length * 100) / 100));
  }
});
