/*
 * Checks how described items become placed nodes: the width of a button, the height of a stack,
 * the gaps of a section and a whole screen. The first three drive a Flow directly and read its
 * node list, while the last goes through flowScreen and looks for overlaps, lost data and repeated
 * ids.
 */
import { expect, test } from 'vitest';
import { readWireframe } from '#contract/powerups/wireframe.ts';
import { look } from '../drawing/looks/themes.ts';
import { textWidth } from '../drawing/words/measure.ts';
import { Flow, flowScreen } from './flow.ts';
import { stackLayout } from './stacks.ts';

const run = () => new Flow('outline', 390);
const long = 'Continue with what I have put into my basket';

test.each([
  ['as wide as its words need', { text: long }, 600, textWidth(long, 14, look('outline')) + 40],
  ['with room for its icon', { text: long, icon: 'star' }, 600, textWidth(long, 14, look('outline')) + 64],
  ['never cut by the width that was asked for', { text: long, w: 30 }, 600, textWidth(long, 14, look('outline')) + 40],
  ['no wider than its column', { text: long }, 200, 200],
])('a button is %s', (_, { w, ...props }: { text: string; w?: number; icon?: string }, room, expected) => {
  // Closeness is enough here, since naturalW does not round the measured text. The 40 is the room
  // beside the label, and an icon adds 24 to that.
  expect(run().naturalW({ type: 'button', ...(w && { w }) }, props, room)).toBeCloseTo(expected);
});

// The contents need more than 60 pixels, since the image alone takes 100, so that height gives way
// and the stack hugs. At 400 there is height to spare, which has to be stored as minH.
test.each([
  [60, { sizing: 'hug' }],
  [400, { sizing: 'fixed', minH: 400 }],
])('a stack that should be %i high', (h, expected) => {
  const page = run();
  const items = [{ type: 'button' }, { type: 'image', h: 100 }];
  const height = page.placeWidget({ type: 'box', h, items }, 0, 0, 300, 'left');
  const [stack, ...inside] = page.nodes;
  expect(stack?.props).toMatchObject({ layout: 'vertical', gap: 16, ...expected });
  expect(inside).toMatchObject([
    { parent: 'f1', x: 16, y: 16, w: 268, fillW: true },
    { parent: 'f1', w: 268, h: 100 },
  ]);
  // stackLayout changes the nodes in place, so they are copied first. It must find nothing to
  // move, or else a stack would jump when it is laid out again.
  const before = structuredClone(page.nodes);
  stackLayout(page.nodes, 'outline');
  expect([page.nodes.map(({ x, y, w, h }) => [x, y, w, h]), height]).toEqual([before.map(({ x, y, w, h }) => [x, y, w, h]), before[0]?.h]);
});

test('a row without height takes no gap', () => {
  const page = run();
  const rows = [{ type: 'image', h: 40 }, { items: [] }, { type: 'image', h: 60 }];
  // The empty group places no node, so the sum is 40 + 24 + 60 = 124, and the second image starts
  // at 10 + 40 + 24 = 74.
  expect(page.placeSection({ rows, gap: 24 }, 10, 0, 390)).toBe(124);
  expect(page.nodes.map(({ x, y, w }) => [x, y, w])).toEqual([
    [16, 10, 358],
    [16, 74, 358],
  ]);
});

test('a described screen has its bars at the edges, and widgets that do not overlap, each with an id of its own', () => {
  const field = (label: string) => ({ type: 'input', id: 'field', label });
  const card = {
    type: 'box',
    items: [
      { type: 'heading', text: 'Pay' },
      { type: 'row', items: [{ type: 'button' }, { type: 'button' }] },
    ],
  };
  const sections = [
    { rows: [{ type: 'appbar', title: 'Basket' }] },
    { rows: [[field('Name'), field('Town')], 'nothing', { type: 'no such widget' }, card], align: 'center' },
    { rows: [{ type: 'tabbar' }] },
  ];
  // The id "f1" is handed over as taken and "field" is described twice, so both ways to a clash of
  // ids are tried.
  const { nodes, title } = flowScreen({ title: 'Shop', device: 'phone', sections }, 'outline', ['f1']);
  expect([title, new Set(nodes.map(({ id }) => id)).size, nodes.some(({ id }) => id === 'f1')]).toEqual(['Shop', nodes.length, false]);
  expect(nodes.at(0)).toMatchObject({ type: 'appbar', x: 0, y: 0, w: 390, props: { title: 'Basket' } });
  expect(nodes.at(-1)).toMatchObject({ type: 'tabbar', x: 0, y: 716, w: 390 });
  expect(readWireframe({ nodes }).nodes).toEqual(nodes);
  // Only nodes with the same parent are compared, because a stack does overlap what it holds.
  for (const one of nodes)
    for (const other of nodes.filter(({ id, parent }) => id !== one.id && parent === one.parent))
      expect(
        one.x + one.w <= other.x || other.x + other.w <= one.x || one.y + one.h <= other.y || other.y + other.h <= one.y,
        `${one.type} ${other.type}`,
      ).toBe(true);
});
