/*
 * Tests the layout code with generated screens and one fixed example. The first property builds
 * the same nested stacks as flex elements and compares their boxes with what `stackLayout` writes
 * into the nodes, so it needs a DOM that really computes layout. The second sends rows of widgets
 * through `relayout` and looks for overlaps.
 */
import { array, assert, boolean, constantFrom, integer, property, record } from 'fast-check';
import { expect, test } from 'vitest';
import type { WireframeNode } from '#contract/powerups/wireframe.ts';
import { drawnProps } from '../drawing/registry.ts';
import { relayout } from './relayout.ts';
import { stackLayout } from './stacks.ts';

const side = integer({ min: 10, max: 90 });
const leaf = record({ w: side, h: side, fillW: boolean(), hidden: boolean() });
const look = record({
  layout: constantFrom('horizontal', 'vertical', 'wrap'),
  align: constantFrom('start', 'center', 'end'),
  sizing: constantFrom('hug', 'fixed'),
  gap: integer({ min: 0, max: 20 }),
  pad: integer({ min: 0, max: 20 }),
});
const stacks = record({
  props: look,
  children: array(leaf, { maxLength: 6 }),
  inner: record({ props: look, children: array(leaf, { minLength: 1, maxLength: 4 }) }),
});

/** A stack in the browser's own words. */
function flex(node: WireframeNode, nodes: readonly WireframeNode[], holder?: WireframeNode): HTMLElement {
  const element = document.createElement('div');
  element.dataset.id = node.id;
  const { layout, align, sizing, gap, pad } = drawnProps(node.type, node.props);
  const around = holder && drawnProps(holder.type, holder.props);
  const isStack = node.type === 'box';
  // Filling has no effect in a wrapping stack, nor in a horizontal one that hugs its content,
  // where there is no spare width to share out.
  const fills = node.fillW && around?.layout !== 'wrap' && !(around?.layout === 'horizontal' && around.sizing === 'hug');
  // A hugging row is as wide as its content, so its stored width must not reach the browser.
  const width = isStack && layout === 'horizontal' && sizing === 'hug' ? 'max-content' : `${node.w}px`;
  element.style.cssText = `box-sizing: border-box; flex: ${fills && around?.layout === 'horizontal' ? '1 1 0' : '0 0 auto'};
    width: ${fills && around?.layout === 'vertical' ? '100%' : width}; ${around?.layout === 'vertical' && !(isStack && layout === 'horizontal') ? 'max-width: 100%;' : ''} min-width: 8px;
    height: ${isStack && sizing === 'hug' ? 'auto' : `${node.h}px`}; ${node.hidden ? 'display: none' : ''}`;
  if (!isStack) return element;
  element.style.cssText += `display: flex; flex-flow: ${layout === 'vertical' ? 'column' : 'row'} ${layout === 'wrap' ? 'wrap' : 'nowrap'};
    gap: ${gap}px; padding: ${pad}px; align-items: ${align}; align-content: start`;
  element.append(...nodes.filter(({ parent }) => parent === node.id).map((child) => flex(child, nodes, node)));
  return element;
}

test("stacks in stacks come out as the browser's own layout has them", () => {
  const check = property(stacks, ({ props, children, inner }) => {
    // The first child is never hidden, so the inner stack, which has at least one child, always
    // shows something.
    const leaves = (parent: string, all: typeof children) =>
      all.map(
        ({ hidden, fillW, ...size }, index): WireframeNode => ({
          id: `${parent}${index}`,
          type: 'image',
          x: 0,
          y: 0,
          ...size,
          parent,
          ...(hidden && index > 0 && { hidden }),
          ...(fillW && { fillW }),
        }),
      );
    const nodes: WireframeNode[] = [
      { id: 'a', type: 'box', x: 0, y: 0, w: 420, h: 300, props },
      ...leaves('a', children),
      { id: 'b', type: 'box', x: 0, y: 0, w: 150, h: 130, parent: 'a', props: inner.props },
      ...leaves('b', inner.children),
    ];
    // Placed at the corner of the page, so that the browser's boxes can be compared with `x` and
    // `y` as they are.
    const holder = document.createElement('div');
    holder.style.cssText = 'position: absolute; left: 0; top: 0; width: 2000px';
    holder.append(flex(nodes[0] as WireframeNode, nodes));
    document.body.replaceChildren(holder);
    stackLayout(nodes, 'outline');
    const once = structuredClone(nodes);
    for (const { id, x, y, w, h, hidden } of nodes) {
      // An element that is not displayed has an empty box, which would say nothing about the node.
      if (hidden) continue;
      const box = (holder.querySelector(`[data-id="${id}"]`) as Element).getBoundingClientRect();
      // The browser can share out a row in fractions of a pixel, so a difference of one is let
      // through.
      for (const [ours, theirs] of [
        [x, box.x],
        [y, box.y],
        [w, box.width],
        [h, box.height],
      ] as const)
        expect(Math.abs(ours - theirs), id).toBeLessThanOrEqual(1);
    }
    // A second run on its own result must change nothing, or a screen would drift each time it is
    // laid out.
    stackLayout(nodes, 'outline');
    expect(nodes).toEqual(once);
  });
  // The fixed seed gives the same 300 cases in every run, so a failure can be repeated.
  assert(check, { numRuns: 300, seed: 1 });
});

test('no device makes widgets overlap that did not, and the bar at the foot stays there', () => {
  const row = record({ h: integer({ min: 20, max: 120 }), gap: integer({ min: 0, max: 40 }), columns: integer({ min: 1, max: 3 }) });
  const types = constantFrom('button', 'input', 'image', 'card', 'checkbox');
  const check = property(
    array(record({ row, type: types }), { minLength: 1, maxLength: 6 }),
    constantFrom('desktop', 'tablet', 'watch'),
    (rows, device) => {
      let y = 0;
      const nodes = rows.flatMap(({ row: { h, gap, columns }, type }, index): WireframeNode[] => {
        y += gap;
        // The 358 is the bar's width of 390 less 16 on each side. Three columns come to 108 each,
        // at 16, 140 and 264, and end at 372.
        const w = Math.floor((358 - 16 * (columns - 1)) / columns);
        const all = Array.from({ length: columns }, (_, column) => ({
          id: `${index}-${column}`,
          type,
          x: 16 + column * (w + 16),
          y,
          w,
          h,
        }));
        y += h;
        return all;
      });
      // The bar stands at 716 or under the rows if they reach lower, so the screen has no overlap
      // to begin with.
      nodes.push({ id: 'bar', type: 'tabbar', x: 0, y: Math.max(y, 716), w: 390, h: 64 });
      relayout({ nodes, device: 'phone' }, device, 'outline');
      for (const one of nodes)
        for (const other of nodes) {
          if (one === other) continue;
          // Two boxes are apart if they clear each other on at least one side; an overlap of one
          // pixel is allowed for rounding.
          const isApart =
            one.x + one.w <= other.x + 1 ||
            other.x + other.w <= one.x + 1 ||
            one.y + one.h <= other.y + 1 ||
            other.y + other.h <= one.y + 1;
          expect(isApart, `${device}: ${JSON.stringify([one, other])}`).toBe(true);
        }
      // The bar is the last node, so this holds only if nothing reaches below its foot.
      expect(Math.max(...nodes.map((node) => node.y + node.h))).toBe((nodes.at(-1)?.y ?? 0) + 64);
    },
  );
  assert(check, { numRuns: 300, seed: 1 });
});

test('a row that is wider than the next screen keeps clear of both its edges', () => {
  const button = (id: string, x: number): WireframeNode => ({ id, type: 'button', x, y: 100, w: 260, h: 40 });
  // The first two form a row from 321 to 865, which is 544 wide, while the expected edges leave
  // only 358. The third lies lower, so the row is placed as one band among others and not as the
  // whole tree.
  const nodes = [button('a', 321), button('b', 605), { ...button('c', 321), y: 200, w: 639 }];
  relayout({ nodes, device: 'desktop' }, 'phone', 'outline');
  expect([nodes[0]?.x, (nodes[1]?.x ?? 0) + (nodes[1]?.w ?? 0)]).toEqual([16, 374]);
});
