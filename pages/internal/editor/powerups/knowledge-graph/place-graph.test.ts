/*
 * Tests the placing of topics as plain geometry, without drawing a graph. `place` measures labels,
 * derives the room of each topic and runs `placeGraph`; `randomGraph` supplies varied input from a
 * seed. The larger tests check properties of the result, such as no overlap and little movement,
 * instead of fixed coordinates. The smaller ones pin down single helpers and the ruler.
 */
import { Box, circle, point, segment } from '@flatten-js/core';
import { expect, test } from 'vitest';
import type { KnowledgeTopic, Relationship } from '#contract/powerups/knowledge-graph.ts';
import { randomNumbers } from '#editor/testing/random-edits.ts';
import {
  buildAdjacency,
  edgeLabelWidth,
  type LabelLayout,
  labelLayout,
  placeGraph,
  radius,
  reachOf,
  relaxPositions,
} from './place-graph.ts';
import { Ruler } from './Ruler.ts';

const ruler = new Ruler('Arial');
const labelsOf = (nodes: readonly KnowledgeTopic[]) => new Map(nodes.map((node) => [node.id, labelLayout(node, 14, ruler)]));

/**
 * Returns the labels with the places, since a check for overlap needs the size of the words too.
 */
function place(nodes: readonly KnowledgeTopic[], edges: readonly Relationship[]) {
  const labels = labelsOf(nodes);
  const reach = (node: KnowledgeTopic) => reachOf(node, labels.get(node.id) as LabelLayout);
  return { labels, places: placeGraph(nodes, edges, reach, (edge) => edgeLabelWidth(edge, ruler)) };
}

/**
 * The same seed gives the same graph, so a failure can be repeated. Both ends are picked freely,
 * so loops and repeated pairs occur.
 */
function randomGraph(seed: number) {
  const { next, pick } = randomNumbers(seed);
  const words = () => Array.from({ length: 1 + next(6) }, () => pick(['Bee', 'flowers', 'of', 'pollination', 'the', 'honey'])).join(' ');
  const nodes = Array.from({ length: 1 + next(40) }, (_, index) => ({ id: `n${index}`, label: words(), weight: 1 + next(8) }));
  const edges = Array.from({ length: next(60) }, (_, index) => ({
    id: `e${index}`,
    from: pick(nodes).id,
    to: pick(nodes).id,
    label: pick(['', words()]),
  }));
  return { nodes, edges };
}

test('on random graphs no topic covers another, nor its label', () => {
  for (let seed = 1; seed <= 60; seed++) {
    const { nodes, edges } = randomGraph(seed);
    const { labels, places } = place(nodes, edges);
    const shapes = nodes.map(({ id, weight }) => {
      const [{ x, y } = { x: 0, y: 0 }, label] = [places.get(id), labels.get(id)];
      // Follows the geometry of `reachOf`: at y 0 and weight 3, a label below begins at 34 + 4 =
      // 38. A label inside the bubble needs no box of its own.
      const top = y + radius(weight) + (label?.gap ?? 0);
      const half = (label?.width ?? 0) / 2;
      return {
        id,
        bubble: circle(point(x, y), radius(weight)),
        words: label?.below ? new Box(x - half, top, x + half, top + label.height) : undefined,
      };
    });
    const covers = shapes.flatMap((one, index) =>
      shapes.slice(index + 1).flatMap((other) => {
        // `distanceTo` answers with the distance and a segment, hence the `[0]`. Against words a
        // bubble counts as its bounding box, which is stricter than the circle.
        const isCovered =
          one.bubble.center.distanceTo(other.bubble.center)[0] < one.bubble.r + other.bubble.r ||
          (one.words && (other.words?.intersect(one.words) || other.bubble.box.intersect(one.words))) ||
          (other.words && one.bubble.box.intersect(other.words));
        return isCovered ? [`${one.id} ${other.id}`] : [];
      }),
    );
    // The seed is part of the comparison, so a failure names the graph that caused it.
    expect([seed, covers]).toEqual([seed, []]);
  }
});

test('a new topic moves the others hardly at all', () => {
  const moves: number[] = [];
  for (let seed = 1; seed <= 40; seed++) {
    const { nodes, edges } = randomGraph(seed);
    const before = place(nodes, edges).places;
    const added = { id: 'new', label: 'New Topic', weight: 3 };
    // The new topic has to come last: places are found in document order, so the earlier ones get
    // their first places without it.
    const after = place([...nodes, added], [...edges, { id: 'link', from: 'n0', to: 'new', label: '' }]).places;
    moves.push(...Array.from(before, ([id, { x, y }]) => Math.hypot(x - (after.get(id)?.x ?? 0), y - (after.get(id)?.y ?? 0))));
  }
  // Counted over the topics of all 40 graphs together: fewer than one in ten may move by more than
  // 30.
  const far = moves.filter((way) => way > 30).length / moves.length;
  expect(far).toBeLessThan(0.1);
});

test('a topic with many around it has no line through one of them', () => {
  const names = Array.from({ length: 15 }, (_, index) => `n${index}`);
  const nodes = names.map((id) => ({ id, label: 'Pollination', weight: 3 }));
  const { places } = place(
    nodes,
    names.slice(1).map((to, index) => ({ id: to, from: 'n0', to, label: index % 2 ? 'is part of' : '' })),
  );
  // The map keeps the order of the nodes, so the first place is that of `n0`, the centre of all 14
  // links.
  const [centre = point(), ...others] = Array.from(places.values(), ({ x, y }) => point(x, y));
  const isRunThrough = (end: typeof centre) =>
    others.some((other) => other !== end && circle(other, radius(3)).intersect(segment(centre, end)).length > 0);
  expect(others.filter(isRunThrough)).toEqual([]);
});

test('several relationships between two topics are one link, and those that lead nowhere are none', () => {
  const edge = (from: string, to: string) => ({ id: from + to, from, to, label: '' });
  const nodes = [{ id: 'a' }, { id: 'b' }, { id: 'c' }];
  // The reversed pair adds nothing, and the loop and the unknown "x" are skipped; "c" still has an
  // entry, though an empty one.
  expect([...buildAdjacency(nodes, [edge('a', 'b'), edge('b', 'a'), edge('c', 'c'), edge('a', 'x')])]).toEqual([
    ['a', ['b']],
    ['b', ['a']],
    ['c', []],
  ]);
});

test('of two topics on one point the earlier one goes left', () => {
  // Makes new objects each time, because `relaxPositions` moves `at` in place and a shared point
  // would move twice.
  const body = () => ({ at: { x: 0, y: 0 }, reach: { x: -10, y: -10, width: 20, height: 20 } });
  const [one, other] = [body(), body()];
  // With no distance there is no direction, so (i - j, 1) = (-1, 1) is used. The overlap is 20 +
  // 26 = 46, and each body is first pushed by 46 / 2 + 1 = 24.
  expect(relaxPositions([one, other])).toBe(true);
  expect(one.at.x).toBeLessThan(other.at.x);
});

// An empty text still gives one line, extra blanks vanish, and a word wider than the limit stays
// whole.
test.each<[string, number, string[]]>([
  ['', 100, ['']],
  ['one two', 1000, ['one two']],
  ['  unbreakable   words ', 10, ['unbreakable', 'words']],
])('"%s" wraps between words only', (text, width, lines) => {
  expect(ruler.wrapText(text, 14, width).lines).toEqual(lines);
});

test('a text is never cut to less than a letter', () => {
  // Even a width of 1 keeps the first letter before the ellipsis.
  expect([ruler.ellipsize('Bees', 14, 1), ruler.ellipsize('Bees', 14, 1000)]).toEqual(['B…', 'Bees']);
});
