/*
 * Checks the geometry of `placeMap` on random trees, and which branches a summary takes in when
 * the main branches have sides. The trees come from seeded numbers, so a failing map can be made
 * again from its seed.
 */
import { Box } from '@flatten-js/core';
import { expect, test } from 'vitest';
import { mindMapChanges, readMap, sidesOfBranches, type TopicSeed } from '#contract/powerups/mind-map.ts';
import { nodesOf } from '#contract/powerups/tree.ts';
import { randomNumbers } from '#editor/testing/random-edits.ts';
import { type Direction, placeMap } from './place-map.ts';

const topic = (id: string, ...children: TopicSeed[]): TopicSeed => ({ id, topic: id, children });

test.each<Direction>(['right', 'left', 'top', 'center'])(
  'on random maps no topic covers another, nor the label of a summary: %s',
  (direction) => {
    for (let seed = 1; seed <= 60; seed++) {
      const { next, pick } = randomNumbers(seed);
      // Topics at depth 4 get no children, which bounds the tree. An id such as "r.0.2" tells the
      // path from the root.
      const grow = (id: string, depth: number): TopicSeed =>
        topic(id, ...Array.from({ length: depth < 4 ? next(6 - depth) : 0 }, (_, index) => grow(`${id}.${index}`, depth + 1)));
      const map = readMap({ nodeData: structuredClone(grow('r', 0)) });
      for (let count = next(6); count > 0; count--) {
        const { children } = pick(nodesOf(map.nodeData));
        // A summary runs from a random child to the last one.
        if (children.length > 0) mindMapChanges.addsummary(map, { ids: children.slice(next(children.length)).map(({ id }) => id) });
      }
      const sizes = new Map<string, { width: number; height: number }>();
      // `placeMap` asks for the same size several times, so the first answer is kept; otherwise
      // the width and the height could come from different draws.
      const sizeOf = (id: string) => {
        const size = sizes.get(id) ?? { width: 20 + next(200), height: 16 + next(120) };
        sizes.set(id, size);
        return size;
      };
      const folded = new Set(nodesOf(map.nodeData).flatMap(({ id }) => (next(9) === 0 ? [id] : [])));
      const { topics, summaries } = placeMap({
        root: map.nodeData,
        folded,
        direction,
        sides: sidesOfBranches(map.nodeData),
        ...map,
        sizeOf,
      });
      const labels = Array.from(summaries, ([id, { label }]) => [id, label] as const);
      const boxes = [...topics, ...labels].map(([id, { x, y, width, height }]) => ({ id, box: new Box(x, y, x + width, y + height) }));
      // Each pair is compared once, as a box meets only those after it.
      const covers = boxes.flatMap((one, index) =>
        boxes.slice(index + 1).flatMap((other) => (one.box.intersect(other.box) ? [`${one.id} ${other.id}`] : [])),
      );
      // The seed stands on both sides so that a failure names it.
      expect([seed, covers]).toEqual([seed, []]);
    }
  },
);

test('a summary of main branches leaves out those on the other side', () => {
  const map = readMap({ nodeData: structuredClone(topic('r', topic('a'), topic('b'), topic('c'), topic('d'))) });
  for (const [id, side] of sidesOfBranches(map.nodeData))
    Object.assign(map.nodeData.children.find((each) => each.id === id) ?? {}, { direction: side });
  mindMapChanges.addsummary(map, { ids: ['a', 'c'], hasSides: true });
  const { start = 0, end = 0 } = map.summaries[0] ?? {};
  // A summary stores only its first and last index, so a and c must stand next to each other by
  // now, without b between them.
  expect(map.nodeData.children.slice(start, end + 1).map(({ id }) => id)).toEqual(['a', 'c']);
});
