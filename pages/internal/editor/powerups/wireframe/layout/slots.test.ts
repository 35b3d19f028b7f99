/*
 * Checks which parent `hostAt` names for a widget dropped at a point, in a small tree of nested
 * stacks and a locked card.
 */
import { expect, test } from 'vitest';
import type { WireframeNode } from '#contract/powerups/wireframe.ts';
import { hostAt } from './slots.ts';

const node = (id: string, parent: string | undefined, y: number, rest: object = {}): WireframeNode => ({
  id,
  type: 'button',
  x: 0,
  y,
  w: 200,
  h: 40,
  ...rest,
  ...(parent && { parent }),
});
const box = (layout: string, rest: object = {}) => ({ type: 'box', props: { layout, border: 'none', fill: 'none', pad: 0 }, ...rest });

/** A list of a row, and of one that holds a group; below it a locked card, which holds another. */
const nodes = [
  node('list', undefined, 0, box('vertical', { h: 200 })),
  node('first', 'list', 0),
  node('second', 'list', 40, box('horizontal', { h: 100 })),
  node('group', 'second', 40, box('none', { h: 100 })),
  node('member', 'group', 60),
  node('card', undefined, 300, { type: 'box', h: 200, locked: true, props: { layout: 'none' } }),
  node('inner', 'card', 320, { type: 'box', h: 150, props: { layout: 'none' } }),
  node('free', undefined, 700),
];

// In the first case the point lies in the group, whose row is the first host. As that row shares a
// parent with the dragged one, the list takes over, and 130 is past the middle of `second` at 90,
// so the index is 1.
test.each([
  ['a row over what another row holds goes beside that row', 'first', 130, { parent: 'list', index: 1 }],
  ['what comes from elsewhere goes into the row', 'free', 130, { parent: 'second' }],
  ['nothing goes into what a locked card holds', 'free', 400, {}],
])('%s', (_, id, y, expected) => {
  const host = hostAt(nodes, { x: 100, y }, [id]);
  expect(host).toMatchObject(expected);
  // An empty expected object matches anything, so a missing parent has to be checked by itself.
  expect('parent' in host).toBe('parent' in expected);
});
