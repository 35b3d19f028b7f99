/*
 * Turns free containers or loose widgets into stacks and stacks back into free containers. Both
 * edits change the list of nodes in place, where order matters: children of a stack are sorted
 * along its direction, and a node moves together with its block. The direction and the gap are
 * guessed from where the widgets lie, so that stacking changes the picture little.
 */
import type { WireframeNode } from '../../../../../../../contract/powerups/wireframe.ts';
import { blockOf, boundsOf, childrenOf, isLocked, type Nodes, outermost, takeOut } from './blocks.ts';
import { drawsNothing, isContainer, isStack, leaveStack } from './containers.ts';
import { GRID } from './pins.ts';
import type { Screen } from './screen.ts';

/** Turns containers into ones that place what they hold, and back. */
export const stackChanges = {
  /** A free container places what it holds from now on; several widgets get a new one around them. Answers its id. */
  stack({ nodes }: Screen, { ids }: { ids: readonly string[] }): string | undefined {
    const chosen = outermost(nodes, ids).filter((node) => !isLocked(nodes, node));
    const [first, other] = chosen;
    if (!first) return undefined;
    if (!other) {
      if (!isContainer(first) || isStack(first)) return undefined;
      const inside = childrenOf(nodes, first.id);
      // An empty container gets through this too: its direction is vertical, and there is nothing
      // to sort.
      sortAlong(nodes, inside, guessDirection(inside));
      first.props = { ...first.props, layout: guessDirection(inside) };
      return first.id;
    }
    const layout = guessDirection(chosen);
    // Widgets from different holders have no common parent, so their stack goes to the top level.
    const parent = chosen.every((node) => node.parent === first.parent) ? first.parent : undefined;
    const stack: WireframeNode = {
      ...{ id: crypto.randomUUID(), type: 'box', ...boundsOf(chosen) },
      ...(parent !== undefined && { parent }),
      props: { layout, border: 'none', fill: 'none', pad: 0, gap: usualGap(chosen, layout), sizing: 'hug' },
    };
    // Read while the first widget is still in the list; after takeOut it has no index.
    const at = nodes.indexOf(first);
    const block = blockOf(
      nodes,
      chosen.map(({ id }) => id),
    );
    for (const node of chosen) {
      // What a child kept for its former stack is dropped before it joins the new one.
      leaveStack(node);
      node.parent = stack.id;
    }
    takeOut(nodes, block);
    nodes.splice(at, 0, stack, ...block);
    sortAlong(nodes, chosen, layout);
    return stack.id;
  },

  /** What they hold stays where it is. A stack that draws nothing goes, unless a list holds it. */
  free({ nodes }: Screen, { ids }: { ids: readonly string[] }): void {
    // The filter makes its list before the loop starts, so taking a stack out of the nodes does
    // not upset the round.
    for (const stack of nodes.filter((node) => ids.includes(node.id) && isStack(node) && !isLocked(nodes, node))) {
      stack.props = { ...stack.props, layout: 'none' };
      const inside = childrenOf(nodes, stack.id);
      for (const child of inside) leaveStack(child);
      const holder = nodes.find(({ id }) => id === stack.parent);
      if (stack.hidden || !drawsNothing(stack) || (holder && isStack(holder))) continue;
      // Children move up to the stack's own holder before it is taken out, or they would name a
      // parent that is gone. At the top level the key is deleted and not set to undefined.
      for (const child of inside) {
        if (stack.parent === undefined) delete child.parent;
        else child.parent = stack.parent;
      }
      takeOut(nodes, [stack]);
    }
  },
};

/** The way along which the middles lie farther apart. */
export function guessDirection(nodes: Nodes): 'horizontal' | 'vertical' {
  // Two boxes of 100 by 40 at (0, 0) and (150, 10) have middles 150 apart across and 10 apart
  // down, so they are horizontal. A tie, a single node or none gives vertical.
  const spread = (middles: readonly number[]) => Math.max(...middles) - Math.min(...middles);
  const isWide = spread(nodes.map(({ x, w }) => x + w / 2)) > spread(nodes.map(({ y, h }) => y + h / 2));
  return nodes.length > 1 && isWide ? 'horizontal' : 'vertical';
}

/** They follow each other in the list as they do on the screen. */
function sortAlong(nodes: WireframeNode[], children: Nodes, layout: 'horizontal' | 'vertical'): void {
  const axis = layout === 'vertical' ? 'y' : 'x';
  const sorted = children.toSorted((one, other) => one[axis] - other[axis]);
  const blocks = sorted.flatMap(({ id }) => blockOf(nodes, [id]));
  // The smallest index among the moved nodes stays right after they are taken out, since none of
  // them stood before it. For no blocks it is Infinity, but the next line returns before it is
  // used.
  const at = Math.min(...blocks.map((node) => nodes.indexOf(node)));
  if (blocks.length === 0) return;
  takeOut(nodes, blocks);
  nodes.splice(at, 0, ...blocks);
}

/**
 * The mean space between neighbours, rounded to half steps of GRID. Were GRID 8, gaps of 10 and 13
 * would average 11.5 and give 12. Overlapping widgets count as negative gaps, and a negative mean
 * becomes 0. At least two nodes are needed, or the mean would divide by zero.
 */
function usualGap(nodes: Nodes, layout: 'horizontal' | 'vertical'): number {
  const [axis, size] = layout === 'vertical' ? (['y', 'h'] as const) : (['x', 'w'] as const);
  const sorted = nodes.toSorted((one, other) => one[axis] - other[axis]);
  const gaps = sorted
    .slice(1)
    .map((node, index) => node[axis] - (sorted[index] as WireframeNode)[axis] - (sorted[index] as WireframeNode)[size]);
  return Math.max(0, Math.round(gaps.reduce((sum, gap) => sum + gap, 0) / gaps.length / (GRID / 2)) * (GRID / 2));
}
