/*
 * Checks that `readWireframe` mends whatever list it gets into one with unique ids and containers
 * first, using random lists for the structure and one odd widget for the values.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { readWireframe, type WireframeNode } from './wireframe.ts';

/**
 * So few ids make duplicates, missing containers and loops frequent.
 */
const ids = fc.constantFrom('a', 'b', 'c', 'd', 'e');
const records = fc.array(fc.record({ id: fc.option(ids, { nil: undefined }), type: fc.constant('box'), parent: fc.option(ids) }));

test('whatever two people leave together, each container comes once, before what it holds, and nothing is lost', () => {
  const check = fc.property(records, (nodes) => {
    // Cloned because reading gives ids to the records themselves.
    const read = readWireframe({ nodes: structuredClone(nodes) }).nodes;
    expect(read).toHaveLength(nodes.length);
    expect(new Set(read.map(({ id }) => id)).size).toBe(nodes.length);
    // Widgets without a container pass through `undefined`. An id is added only after its parent
    // is checked, so a widget inside itself would fail.
    const seen = new Set<string | undefined>([undefined]);
    for (const { id, parent } of read) {
      expect(seen).toContain(parent);
      seen.add(id);
    }
    expect(readWireframe({ nodes: structuredClone(read) }).nodes).toEqual(read);
  });
  fc.assert(check, { numRuns: 500 });
});

test('values of the wrong kind give way to those that a widget has without them', () => {
  const odd = {
    id: 7,
    type: 'box',
    x: '12',
    y: null,
    w: Number.POSITIVE_INFINITY,
    hidden: 'yes',
    pinX: 'left',
    pinY: 7,
    props: [],
    own: 1,
  };
  const [node] = readWireframe({ nodes: [odd], device: 3 }).nodes as [WireframeNode];
  // Infinity is clamped to the furthest coordinate, unknown pin text becomes `start`, and the
  // unknown key `own` is kept.
  expect(node).toEqual({ id: '7', type: 'box', x: 0, y: 0, w: 100_000, h: 24, pinX: 'start', own: 1 });
  expect(() => readWireframe([])).toThrow();
  expect(() => readWireframe({ nodes: 'none' })).toThrow();
});
