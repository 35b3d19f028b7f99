import type { WireframeNode } from '#contract/powerups/wireframe.ts';
import { childrenOf, nodeBounds, type Rect, type WireframeNodes } from '../../document/blocks.ts';
import { WIDGETS } from '../../drawing/registry.ts';

/** How a screen reads: bands and columns of widgets, and what floats over others. Each part knows the box that it had. */
export type ReflowTree = Leaf | Bands | ReflowColumns | Floating;

interface Part {
  readonly from: Rect;
}

export interface Leaf extends Part {
  readonly k: 'leaf';
  readonly node: WireframeNode;
  /** The tree of what lies in the widget. */
  readonly kids?: ReflowTree;
}

/** Parts of a screen from top to bottom. */
export interface Bands extends Part {
  readonly k: 'v';
  readonly items: readonly ReflowTree[];
}

/** Parts of a screen from left to right. */
export interface ReflowColumns extends Part {
  readonly k: 'h';
  readonly items: readonly ReflowTree[];
}

interface Floating extends Part {
  readonly k: 'o';
  readonly base: ReflowTree;
  readonly over: Leaf;
}

/** Neighbours may overlap by so much and still stand apart. */
const touch = 1;

/** `all` has what lies in containers, too. */
export function build(nodes: WireframeNodes, all: WireframeNodes): ReflowTree {
  const [only, other] = nodes;
  if (only && !other) return leaf(only, all);
  const from = nodeBounds(nodes);
  for (const [k, axis, size] of [
    ['v', 'y', 'h'],
    ['h', 'x', 'w'],
  ] as const) {
    const bands = cut(nodes, axis, size);
    if (bands.length > 1) return { k, from, items: bands.map((band) => build(band, all)) };
  }
  const over = nodes.findLast((node) => nodes.some((other) => other !== node && doOverlap(node, other)));
  if (!over) return { k: 'v', from, items: nodes.map((node) => leaf(node, all)) };
  return {
    k: 'o',
    from,
    over: leaf(over, all),
    base: build(
      nodes.filter((node) => node !== over),
      all,
    ),
  };
}

function leaf(node: WireframeNode, all: WireframeNodes): Leaf {
  const inside = childrenOf(all, node.id);
  return { k: 'leaf', node, from: nodeBounds([node]), ...(inside.length > 0 && { kids: build(inside, all) }) };
}

/** Cuts the nodes into bands, so that nothing crosses from one to the next. In each band they keep their order. */
function cut(nodes: WireframeNodes, axis: 'x' | 'y', size: 'w' | 'h'): WireframeNode[][] {
  const bands: WireframeNode[][] = [];
  let end = Number.NEGATIVE_INFINITY;
  for (const node of nodes.toSorted((one, other) => one[axis] - other[axis])) {
    if (node[axis] >= end - touch) bands.push([]);
    bands.at(-1)?.push(node);
    end = Math.max(end, node[axis] + node[size]);
  }
  return bands.map((band) => nodes.filter((node) => band.includes(node)));
}

const doOverlap = (one: Rect, other: Rect): boolean =>
  one.x < other.x + other.w && other.x < one.x + one.w && one.y < other.y + other.h && other.y < one.y + one.h;

const widgetOf = (tree: Leaf) => WIDGETS.get(tree.node.type);

export const isFixed = (tree: ReflowTree): boolean => tree.k === 'leaf' && widgetOf(tree)?.fixed === true;

/** Holds one of many like ones, which stand in a grid. */
export const hasTile = (tree: ReflowTree): boolean =>
  tree.k === 'leaf' ? widgetOf(tree)?.tile === true : tree.k === 'o' ? hasTile(tree.base) : tree.items.some(hasTile);

export const isTileOf = (tree: ReflowTree, type: string): tree is Leaf =>
  tree.k === 'leaf' && tree.node.type === type && widgetOf(tree)?.tile === true;

/** The widest that a part gains by. */
export function mostWidth(tree: ReflowTree): number {
  if (tree.k === 'o') return mostWidth(tree.base);
  if (tree.k === 'v') return Math.max(0, ...tree.items.map(mostWidth));
  if (tree.k === 'h') return sumOf(tree.items.map(mostWidth)) + sumOf(gapsOf(tree.items));
  const widget = widgetOf(tree);
  if (widget?.fixed) return tree.from.w;
  if (widget?.tile) return Number.POSITIVE_INFINITY;
  return widget?.maxW ?? Math.max(tree.from.w, 2 * (widget?.w ?? 0));
}

/** The narrowest at which a part still works. */
export function leastWidth(tree: ReflowTree): number {
  if (tree.k === 'o') return leastWidth(tree.base);
  if (tree.k === 'v') return Math.max(0, ...tree.items.map(leastWidth));
  if (tree.k === 'h') return sumOf(tree.items.map(leastWidth)) + sumOf(gapsOf(tree.items));
  const widget = widgetOf(tree);
  if (widget?.fixed) return tree.from.w;
  return Math.min(tree.from.w, widget?.minW ?? smallest);
}

/** The least width of a widget that names none. */
const smallest = 64;

export const gapsOf = (columns: readonly ReflowTree[]): number[] =>
  columns.slice(1).map(({ from }, index) => from.x - ((columns[index] as ReflowTree).from.x + (columns[index] as ReflowTree).from.w));

export const sumOf = (numbers: readonly number[]): number => numbers.reduce((sum, number) => sum + number, 0);
