import type { WireframeNode, WireframeSize } from '#contract/powerups/wireframe.ts';
import { containersOf, nodeMap } from '../drawing/tree.ts';

export type WireframeNodes = readonly WireframeNode[];

export interface Rect extends WireframeSize {
  x: number;
  y: number;
}

/** The widgets and all that lies in them, back to front. A container always comes before what it holds. */
export function blockOf(nodes: WireframeNodes, ids: Iterable<string>): WireframeNode[] {
  const taken = new Set(ids);
  return nodes.filter(({ id, parent }) => {
    const isIn = taken.has(id) || (parent !== undefined && taken.has(parent));
    if (isIn) taken.add(id);
    return isIn;
  });
}

/** The chosen widgets that do not lie in another chosen one. */
export function outermost(nodes: WireframeNodes, ids: Iterable<string>): WireframeNode[] {
  const chosen = new Set(ids);
  const byId = nodeMap(nodes);
  return nodes.filter((node) => chosen.has(node.id) && !containersOf(node, byId).some(({ id }) => chosen.has(id)));
}

/** A lock holds for all that lies in what has it. */
export function isWidgetLocked(nodes: WireframeNodes, node: WireframeNode): boolean {
  return [node, ...containersOf(node, nodeMap(nodes))].some(({ locked }) => locked);
}

export const childrenOf = (nodes: WireframeNodes, parent: string | undefined): WireframeNode[] =>
  nodes.filter((node) => node.parent === parent);

/** The smallest box around these. */
export function nodeBounds(nodes: WireframeNodes): Rect {
  const [x, y] = [Math.min(...nodes.map((node) => node.x)), Math.min(...nodes.map((node) => node.y))];
  const [right, bottom] = [Math.max(...nodes.map((node) => node.x + node.w)), Math.max(...nodes.map((node) => node.y + node.h))];
  return { x, y, w: right - x, h: bottom - y };
}

/** Puts widgets beside another one and all that lies in it, or without one at one end of the list. */
export function insertBlock(nodes: WireframeNode[], block: WireframeNodes, beside: WireframeNode | undefined, isAfter: boolean): void {
  const last = beside && isAfter ? (blockOf(nodes, [beside.id]).at(-1) as WireframeNode) : beside;
  const at = last ? nodes.indexOf(last) + (isAfter ? 1 : 0) : isAfter ? nodes.length : 0;
  nodes.splice(at, 0, ...block);
}

/** Takes widgets out of the list. */
export function takeOutBlock(nodes: WireframeNode[], block: WireframeNodes): void {
  const gone = new Set(block);
  nodes.splice(0, nodes.length, ...nodes.filter((node) => !gone.has(node)));
}
