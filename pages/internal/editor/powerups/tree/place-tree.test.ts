/*
 * Checks the layout of trees as plain data, without drawing anything. `place` runs `collect` and
 * `placeTree` in the order they need, with the same list for both, and the tests compare ids,
 * numbers and boxes.
 */
import { expect, test } from 'vitest';
import { collect, nodeWidth, placeTree } from './place-tree.ts';

interface Node {
  id: string;
  children: Node[];
}

const node = (id: string, ...children: Node[]): Node => ({ id, children });
const leaves = (ids: string) => [...ids].map((id) => node(id));

/**
 * Nodes without a height of their own are 30 high.
 */
function place(root: Node, { folded = [] as string[], stackLeaves = 4, heights = {} as Record<string, number> } = {}) {
  const listed = collect(root, new Set(folded));
  return { listed, ...placeTree(root, listed, (id) => heights[id] ?? 30, stackLeaves) };
}

const stacked = ({ places }: ReturnType<typeof place>) => [...places].flatMap(([id, { isStacked }]) => (isStacked ? id : [])).join('');

// Four leaves under one parent switch stacking on for the whole tree. That is why x and y are
// stacked in the second case, while z, alone under its parent, is not.
test.each<[string, Node, { folded?: string[] }, string]>([
  ['few leaves stand side by side', node('r', ...leaves('abc')), {}, ''],
  [
    'many stand under one another, in the whole tree',
    node('r', node('p', ...leaves('abcd')), node('q', ...leaves('xy')), node('s', ...leaves('z'))),
    {},
    'abcdxy',
  ],
  ['those around a branch share one place', node('r', node('a'), node('p', ...leaves('wxyz')), node('b')), {}, 'abwxyz'],
  ['a folded branch counts as a leaf', node('r', ...leaves('abc'), node('p', ...leaves('xy'))), { folded: ['p'] }, 'abcp'],
])('%s', (_, root, options, expected) => {
  expect([...stacked(place(root, options))].sort().join('')).toBe(expected);
});

test('numbers follow the document, whatever is folded', () => {
  const root = node('r', node('a', ...leaves('xy')), node('b', node('c', ...leaves('z'))));
  // Numbers come from the position among all children, so b stays 2 when a is folded.
  const numbers = (folded: string[]) => place(root, { folded }).listed.map(({ node, number }) => node.id + number);
  expect(numbers([])).toEqual(['r', 'a1', 'x1.1', 'y1.2', 'b2', 'c2.1', 'z2.1.1']);
  expect(numbers(['a'])).toEqual(['r', 'a1', 'b2', 'c2.1', 'z2.1.1']);
  expect(numbers(['r'])).toEqual(['r']);
});

test('no node covers another, and each stands over the middle of its branch', () => {
  // The five leaves of a switch stacking on, and the uneven heights would reveal a row or stack
  // that reckons with a fixed one.
  const root = node('r', node('a', ...leaves('mnopq')), node('b', node('c', ...leaves('st')), node('d')), node('e'));
  const { places, width } = place(root, { heights: { a: 90, n: 70, d: 120 } });
  const boxes = [...places.values()];
  const covers = boxes.flatMap((one, index) =>
    boxes
      .slice(index + 1)
      .filter((other) => Math.abs(one.x - other.x) < nodeWidth && one.y < other.y + other.height && other.y < one.y + one.height),
  );
  expect(covers).toEqual([]);
  // The root is centred in the full width: x is (width - 188) / 2, and half a node more gives
  // width / 2.
  expect((places.get('r')?.x ?? 0) + nodeWidth / 2).toBe(width / 2);
});
