import type { LookSpec, WireframeNode } from '#contract/powerups/wireframe.ts';
import { blockOf, nodeBounds, type Rect, type WireframeNodes } from '../document/blocks.ts';
import { isStack, stacksOf } from '../document/containers.ts';
import { GAP } from '../document/pins.ts';
import { neededHeight } from '../document/refit.ts';
import { screenOf, type WireframeScreen } from '../document/screen.ts';
import { build, type Leaf, type ReflowTree } from './reflow/tree.ts';
import { dockedIn, ridersOf } from './relayout.ts';
import { stackLayout } from './stacks.ts';
import { widenLines } from './wider-lines.ts';

/** Where widgets stand now and how large they are, by their ids. */
export type Places = Readonly<Record<string, Partial<Rect>>>;

/**
 * The places that widgets get when their screen has had the look `before`: texts are as high as they are in their new letters, and what stands
 * below them keeps its distance. Single lines get the width that they need. What lies in a stack is placed by that. The size of the screen is that which it has without long content.
 */
export function placesInLook(screen: WireframeScreen, before: LookSpec): Places {
  const nodes = screen.nodes.map((node) => ({ ...node }));
  stackLayout(nodes, before);
  settle(screen, nodes, (node) => heightInLook(node, nodes, before, screen.look));
  widenLines(nodes, screenOf(screen), before, screen.look);
  return changedPlaces(screen.nodes, nodes);
}

/** The places that widgets get when some have grown: what stands below them keeps its distance. */
export function placesBelow(screen: WireframeScreen, grown: Places): Places {
  if (Object.keys(grown).length === 0) return grown;
  const nodes = screen.nodes.map((node) => ({ ...node }));
  settle(screen, nodes, ({ id, h }) => grown[id]?.h ?? h);
  return changedPlaces(screen.nodes, nodes);
}

function settle(screen: WireframeScreen, nodes: WireframeNode[], heightOf: (node: WireframeNode) => number): void {
  const ids = new Set(idsOf(nodes));
  const docked = dockedIn(nodes);
  const bars = [...docked, ...ridersOf(nodes, docked)];
  const content = nodes.filter((node) => !ids.has(node.parent ?? '') && !bars.includes(node));
  const grown = content.length > 0 ? new Settling(heightOf).settle(build(content, nodes), 0) : 0;
  if (docked.length === 0) return;
  const { y, h } = nodeBounds(docked);
  const foot = screenOf(screen).h - h;
  const lowest = Math.max(...content.map((node) => node.y + node.h));
  // The bars stay at the foot of the screen. Those that long content has pushed further down go with its end.
  const next = y > foot ? Math.max(foot, y + grown) : Math.max(y, lowest);
  for (const node of blockOf(nodes, idsOf(bars))) node.y += next - y;
}

function changedPlaces(old: WireframeNodes, now: WireframeNodes): Places {
  const stacks = stacksOf(now);
  const places = now.flatMap(({ id, parent, x, y, w, h }, index) => {
    const before = old[index] as WireframeNode;
    const place = { ...((y !== before.y || h !== before.h) && { y, h }), ...(w !== before.w && { x, w }) };
    return stacks.has(parent) || Object.keys(place).length === 0 ? [] : [[id, place] as const];
  });
  return Object.fromEntries(places);
}

const idsOf = (nodes: WireframeNodes) => nodes.map(({ id }) => id);

/** One as high as its words follows them. One that somebody has made higher only grows, and one that was too small for its words stays so. */
function heightInLook(node: WireframeNode, nodes: WireframeNodes, before: LookSpec, now: LookSpec): number {
  if (isStack(node)) {
    const block = blockOf(nodes, [node.id]).map((each) => ({ ...each }));
    stackLayout(block, now);
    return block[0]?.h ?? node.h;
  }
  const [then, need] = node.fixH ? [0, 0] : [neededHeight(node, before), neededHeight(node, now)];
  if (then === 0 || need === 0 || need === then || node.h < then) return node.h;
  return node.h < then + 1 ? need : Math.max(node.h, need);
}

/** What stands further below than this keeps its place as long as it can. */
const far = 4 * GAP;

class Settling {
  constructor(private readonly heightOf: (node: WireframeNode) => number) {}

  /** Moves a part down, and answers by how much its foot comes lower still. */
  settle(tree: ReflowTree, way: number): number {
    if (tree.k === 'leaf') return this.settleLeaf(tree, way);
    if (tree.k === 'v') return this.settleBands(tree.items, way);
    if (tree.k === 'h') return Math.max(...tree.items.map((column) => footOf(column) + this.settle(column, way))) - footOf(tree);
    const { base, over } = tree;
    const grown = this.settle(base, way);
    // What hangs at the foot of the others still does.
    const down = over.from.y + over.from.h / 2 > base.from.y + base.from.h / 2 ? grown : 0;
    return Math.max(footOf(base) + grown, footOf(over) + down + this.settleLeaf(over, way + down)) - footOf(tree);
  }

  private settleBands(bands: readonly ReflowTree[], way: number): number {
    let grown = 0;
    for (const [index, band] of bands.entries()) {
      const above = bands[index - 1];
      const spare = above ? band.from.y - footOf(above) - far : 0;
      if (spare > 0) grown = Math.max(0, grown - spare);
      grown += this.settle(band, way + grown);
    }
    return grown;
  }

  /** What holds others grows with them, once it has no more room below than above them. */
  private settleLeaf({ node, from, kids }: Leaf, way: number): number {
    let height = this.heightOf(node);
    if (kids && !isStack(node)) {
      const grown = this.settle(kids, way);
      const spare = from.y + from.h - footOf(kids) - (kids.from.y - from.y);
      height += spare > 0 ? Math.max(0, grown - spare) : grown;
    }
    Object.assign(node, { y: node.y + way, h: height });
    return height - from.h;
  }
}

const footOf = ({ from }: ReflowTree): number => from.y + from.h;
