import type { WireframeNode } from '#contract/powerups/wireframe.ts';
import { drawableSize } from './drawn.ts';
import { drawnProps, WIDGETS } from './registry.ts';

export type NodeMap = ReadonlyMap<string, WireframeNode>;

export const nodeMap = (nodes: readonly WireframeNode[]): NodeMap => new Map(nodes.map((node) => [node.id, node]));

/** The containers of a node, from the inside to the outside. */
export function containersOf(node: WireframeNode, byId: NodeMap): WireframeNode[] {
  const above: WireframeNode[] = [];
  for (let next = byId.get(node.parent ?? ''); next && next !== node && !above.includes(next); next = byId.get(next.parent ?? ''))
    above.push(next);
  return above;
}

/** What is not drawn: a hidden container hides what it holds. */
export const hiddenIds = (nodes: readonly WireframeNode[], byId = nodeMap(nodes)): Set<string> => flagged(nodes, byId, 'hidden');

/** A lock holds for all that lies in what has it. */
export const lockedIds = (nodes: readonly WireframeNode[], byId = nodeMap(nodes)): Set<string> => flagged(nodes, byId, 'locked');

function flagged(nodes: readonly WireframeNode[], byId: NodeMap, flag: 'hidden' | 'locked'): Set<string> {
  if (!nodes.some((node) => node[flag])) return new Set();
  const isIn = (node: WireframeNode) => node[flag] || containersOf(node, byId).some((container) => container[flag]);
  return new Set(nodes.filter(isIn).map(({ id }) => id));
}

/** The containers that cut a node, from the inside to the outside. */
export const clipChain = (node: WireframeNode, byId: NodeMap): WireframeNode[] =>
  node.parent === undefined ? [] : containersOf(node, byId).filter(isClipping);

const isClipping = ({ type, props }: WireframeNode) => WIDGETS.get(type)?.stack === true && drawnProps(type, props).clip === true;

export interface Corners {
  readonly x0: number;
  readonly y0: number;
  readonly x1: number;
  readonly y1: number;
}

/** The part of a node's box that its containers leave to be seen; nothing where they hide all of it. */
export function visibleBox(node: WireframeNode, byId: NodeMap): Corners | undefined {
  const [x0, y0, x1, y1] = [node, ...clipChain(node, byId)]
    .map(cornersOf)
    .reduce((one, other) => [
      Math.max(one[0], other[0]),
      Math.max(one[1], other[1]),
      Math.min(one[2], other[2]),
      Math.min(one[3], other[3]),
    ]);
  return x1 > x0 && y1 > y0 ? { x0, y0, x1, y1 } : undefined;
}

function cornersOf(node: WireframeNode): readonly [number, number, number, number] {
  const [w, h] = drawableSize(node);
  return [node.x, node.y, node.x + w, node.y + h];
}
