/*
 * Compares inkSize with the boxes that the browser reports for the same widgets, at full size and
 * at 0.3 of it, where words may outgrow their box. The fonts must be there before either side
 * measures.
 */
import '#styles/index.css';
import { expect, test } from 'vitest';
import { inkSize } from './ink.ts';
import { WIDGETS } from './registry.ts';
import { nodesSvg } from './screen.ts';
import { loadFont } from './words/fonts.ts';

test('how far the words of each widget reach is known as the browser draws them, also beyond a small box', async () => {
  await Promise.all([
    loadFont('Inter Variable'),
    document.fonts.load('14px "Inter Variable"'),
    document.fonts.load('700 14px "Inter Variable"'),
  ]);
  const svg = document.body.appendChild(document.createElementNS('http://www.w3.org/2000/svg', 'svg'));
  const off: string[] = [];
  for (const [type, widget] of WIDGETS) {
    for (const share of [1, 0.3]) {
      const node = { id: 'a', type, x: 0, y: 0, w: widget.w * share, h: widget.h * share };
      svg.innerHTML = nodesSvg({ nodes: [node] }, 'outline');
      const boxes = [...svg.querySelectorAll('text')].map((text) => text.getBBox()).filter(({ width }) => width > 0);
      // The 0 stands for a widget without visible words; Math.max of nothing would be -Infinity.
      const [w, h] = [Math.max(0, ...boxes.map(({ x, width }) => x + width)), Math.max(0, ...boxes.map(({ y, height }) => y + height))];
      const ink = inkSize(node, 'outline');
      // Widths count only beyond the node: in one 100 wide, reaches of 40 and 60 both become 100
      // and agree.
      const isOff = Math.abs(Math.max(ink.w, node.w) - Math.max(w, node.w)) > 10 || Math.abs(ink.h - h) > 2;
      if (isOff) off.push(`${type} ${share}: ${[w, h, ink.w, ink.h].map(Math.round)}`);
    }
  }
  expect(off).toEqual([]);
  expect(inkSize({ type: 'divider', w: 100, h: 10 }, 'outline')).toEqual({ w: 0, h: 0 });
});
