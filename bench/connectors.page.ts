/*
 * Sets shapes on a ring around a hub, ties each to it by a connector and times the frames of a
 * drag. The bare side hides the page and redraws as many plain paths from the same places.
 */
import { attachTo } from '#editor/components/paths/attachment.ts';
import type { QZ_ConnectorPath } from '#editor/components/paths/QZ_ConnectorPath.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import type { Benchmark } from './benchmark.ts';
import { dragInEditor, openCanvas, slowFrame } from './support/dragging.ts';

const count = 50;
const { editor } = await openCanvas(count + 1);
const [hub, ...others] = (editor.page?.childComponents.data ?? []) as [QZ_Component, ...QZ_Component[]];
Object.assign(hub, { x: 300, y: 250 });
for (const [index, other] of others.entries()) {
  // Spreads the shapes evenly over an ellipse: index 0 lies at (720, 310), index 25 across from it
  // at (40, 310).
  const angle = (index / count) * 2 * Math.PI;
  Object.assign(other, { x: Math.round(380 + 340 * Math.cos(angle)), y: Math.round(310 + 280 * Math.sin(angle)) });
  // Sixteen indices in a row give each pair of sides once: index 0 joins right to right, index 4
  // right to bottom.
  const side = (turn: number) => ['right', 'bottom', 'left', 'top'][(index + turn) % 4] as string;
  const connector = (await editor.newComponent('QZ_ConnectorPath')) as QZ_ConnectorPath;
  editor.page?.addComponent(Object.assign(connector, { startComp: attachTo(hub, side(0)), endComp: attachTo(other, side(index >> 2)) }));
}

/** Dragging a shape with 50 connectors, against rewriting 50 bare SVG paths: the slowest frames of each. */
export default { limit: 1.45, ours: () => dragInEditor(editor, 1), bare: rewritePaths } satisfies Benchmark;

async function rewritePaths(): Promise<number> {
  const { pages } = editor.canvas;
  const layer = editor.page?.element as HTMLElement;
  layer.style.visibility = 'hidden';
  const drawing = '<path />'.repeat(count);
  pages.insertAdjacentHTML(
    'beforeend',
    `<svg width="1000" height="700" style="position: absolute" fill="none" stroke="#333" stroke-width="2">${drawing}</svg>`,
  );
  const svg = pages.lastElementChild as Element;
  const time = await slowFrame((step) => {
    requestAnimationFrame(() => {
      // At step 10 the path starts at (330, 270); for a shape at (720, 310) it runs across to 525,
      // down to 310 and on to 720.
      const [x, y] = [300 + step * 3, 250 + step * 2];
      for (const [index, other] of others.entries())
        svg.children[index]?.setAttribute('d', `M${x} ${y}H${(x + other.x) / 2}V${other.y}H${other.x}`);
    });
  });
  svg.remove();
  layer.style.visibility = '';
  return time;
}
