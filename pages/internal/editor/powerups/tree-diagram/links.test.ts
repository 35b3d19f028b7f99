/*
 * Checks by tables of examples how a node's address becomes a link, where a dragged branch lands,
 * and where a panel stands beside its node.
 */
import { expect, test } from 'vitest';
import { normalizeNode } from '#contract/powerups/tree-diagram.ts';
import { flavours } from '#contract/powerups/tree-flavours.ts';
import { placePanelBeside } from '../base/BesidePanel.ts';
import { dropZone } from '../tree/drag-branch.ts';
import { nodeLink, siteOrigin } from './links.ts';

// Only the origin of the root counts, so its /en is gone from the link.
test.each([
  ['example.com', '/about', 'https://example.com/about'],
  ['example.com', '/', 'https://example.com'],
  ['', '/about', ''],
  ['HTTP://a.org/en', '/about', 'HTTP://a.org/about'],
  ['', 'a.org/shop', 'https://a.org/shop'],
  ['a.org', 'index.html', ''],
  ['a.org', 'javascript:alert(1)', ''],
])('with %j at the root, %j leads to %j', (rootUrl, url, link) => {
  const root = normalizeNode({ url: rootUrl, children: [{ url }] }, flavours.sitemap);
  expect(nodeLink({ url }, siteOrigin(root))).toBe(link);
});

// Both bounds, 0.3 and 0.7, still belong to the middle.
test.each([
  [0.29, 'before'],
  [0.3, 'child'],
  [0.7, 'child'],
  [0.71, 'after'],
])('a drop at %d of a node lands %s', (across, zone) => {
  expect([dropZone(across, false), dropZone(across, true)]).toEqual([zone, 'child']);
});

// On the right, left is 100 + 100 + 12 = 212. From 900 the panel would end at 1312, beyond 1200,
// so it flips: 900 - 300 - 12 = 588. Low down, top stops at 800 - 400 - 8 = 392.
test.each([
  [100, 50, { left: 212, top: 50 }],
  [900, 50, { left: 588, top: 50 }],
  [100, 700, { left: 212, top: 392 }],
])('the panel of a node at %i, %i', (x, y, place) => {
  expect(placePanelBeside(new DOMRect(x, y, 100, 40), { width: 300, height: 400 }, { width: 1200, height: 800 })).toEqual(place);
});
