import type { Wireframe, WireframeNode, WireframeSize } from '#contract/powerups/wireframe.ts';
import { blockOf, nodeBounds, type WireframeNodes } from '../document/blocks.ts';
import { isStack } from '../document/containers.ts';
import { neededHeight } from '../document/refit.ts';
import { screenOf } from '../document/screen.ts';
import { deviceOr } from '../drawing/devices.ts';
import type { WireframeLook } from '../drawing/looks/themes.ts';
import { WIDGETS } from '../drawing/registry.ts';
import { containersOf, nodeMap } from '../drawing/tree.ts';
import { reflow } from './reflow/reflow.ts';
import { stackLayout } from './stacks.ts';

/** Lays a screen out anew for another device. `from` is the frame that it was made for, where that is not its present one. */
export function relayout(wireframe: Wireframe, device: string, look: WireframeLook, from?: WireframeSize): void {
  const { nodes, device: old = device, frame } = wireframe;
  const next = deviceOr(device);
  const [before, after] = [
    screenOf({ device: old, size: from ?? frame ?? deviceOr(old) }),
    screenOf({ device, size: { w: next.w, h: next.h } }),
  ];
  const docked = dockedIn(nodes);
  const riders = ridersOf(nodes, docked);
  reflowStacks(nodes, before.w, after.w, look);
  dockBottom(nodes, docked, riders, after.h);
  wireframe.device = device;
  if (next.fluid) wireframe.frame = { w: next.w, h: next.h };
  else delete wireframe.frame;
}

/** Lays out a screen for another width. What lies in a stack is placed by that. */
export function reflowStacks(nodes: WireframeNodes, fromW: number, toW: number, look: WireframeLook): void {
  const byId = nodeMap(nodes);
  const isFree = (node: WireframeNode) => !containersOf(node, byId).some(isStack);
  // Words that wrap need another height at another width; the room that their box had to spare stays.
  const spare = new Map(nodes.map((node) => [node.id, node.h - neededHeight(node, look)]));
  const measure = (node: WireframeNode) => {
    if (!isStack(node)) {
      const need = WIDGETS.get(node.type)?.wrap && !node.fixH ? neededHeight(node, look) : 0;
      return need > 0 ? need + Math.max(0, spare.get(node.id) ?? 0) : 0;
    }
    const block = blockOf(nodes, [node.id]).map((each) => ({ ...each }));
    stackLayout(block, look);
    return block[0]?.h ?? 0;
  };
  reflow(nodes.filter(isFree), fromW, toW, measure);
  stackLayout(nodes, look);
}

/** The bars at the foot come to the foot of the new screen, or right under what reaches lower, with all that lies on them. */
export function dockBottom(nodes: WireframeNodes, docked: WireframeNodes, riders: WireframeNodes, screenH: number): void {
  if (docked.length === 0) return;
  const dock = new Set(
    blockOf(
      nodes,
      [...docked, ...riders].map(({ id }) => id),
    ),
  );
  const { y, h } = nodeBounds(docked);
  const lowest = Math.max(0, ...nodes.flatMap((node) => (dock.has(node) ? [] : node.y + node.h)));
  const way = Math.round(Math.max(screenH - h, lowest) - y);
  for (const node of dock) node.y += way;
}

/** The bars at the foot of a screen. */
export const dockedIn = (nodes: WireframeNodes): WireframeNode[] =>
  nodes.filter((node) => node.parent === undefined && WIDGETS.get(node.type)?.shell === 'bottom');

/** The widgets that lie on docked ones. */
export function ridersOf(nodes: WireframeNodes, docked: WireframeNodes): WireframeNode[] {
  if (docked.length === 0) return [];
  const { x, y, w, h } = nodeBounds(docked);
  const liesOnIt = (node: WireframeNode) => node.x >= x && node.y >= y && node.x + node.w <= x + w && node.y + node.h <= y + h;
  return nodes.filter((node) => node.parent === undefined && !docked.includes(node) && liesOnIt(node));
}
