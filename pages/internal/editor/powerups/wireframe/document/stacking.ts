import type { WireframeNode } from '#contract/powerups/wireframe.ts';
import { drawnProps } from '../drawing/registry.ts';
import { containersOf, nodeMap } from '../drawing/tree.ts';
import { blockOf, childrenOf, isWidgetLocked, nodeBounds, type Rect, takeOutBlock, type WireframeNodes } from './blocks.ts';
import { drawsNothing, isContainer, isStack, leaveStack } from './containers.ts';
import { dissolveEmpty, dropInto, movableWidgets } from './layers.ts';
import { GRID } from './pins.ts';
import type { WireframeScreen } from './screen.ts';

/** Turns containers into ones that place what they hold, and back. */
export const stackChanges = {
  /**
   * A free container places from now on what it holds and what lies on it. Several widgets get a new stack around them, unless one of
   * them is a container on which all others lie. Answers the id of the stack.
   */
  stack({ nodes }: WireframeScreen, { ids }: { ids: readonly string[] }): string | undefined {
    const chosen = movableWidgets(nodes, ids);
    const [first, other] = chosen;
    const laden = ladenBox(nodes, ids);
    const holder = other ? (laden?.left === 0 ? laden.box : undefined) : first;
    if (!first || (holder && (!isContainer(holder) || isStack(holder)))) return undefined;
    if (!holder) return stackAround(nodes, chosen);
    if (laden) dropInto(nodes, laden.ids, { parent: holder.id });
    const inside = [...childrenOf(nodes, holder.id), ...lyingOn(nodes, holder)];
    const layout = guessDirection(inside);
    const hugs = drawsNothing(holder) && inside.length > 0;
    holder.props = {
      ...holder.props,
      layout,
      ...(inside.length > 1 && { gap: usualGap(inside, layout) }),
      ...(hugs && { sizing: 'hug' }),
    };
    followLayout(nodes, holder, false);
    return holder.id;
  },

  /** What they hold stays where it is. Answers those that stay: a stack that draws nothing goes, unless a list holds it. */
  free({ nodes }: WireframeScreen, { ids }: { ids: readonly string[] }): readonly string[] {
    const stacks = nodes.filter((node) => ids.includes(node.id) && isStack(node) && !isWidgetLocked(nodes, node));
    return stacks.filter((stack) => freeStack(nodes, stack)).map(({ id }) => id);
  },

  /** The outer ones first: one that draws nothing then goes, as no list holds it any more. */
  freeall({ nodes }: WireframeScreen): void {
    for (const stack of nodes.filter(isStack)) freeStack(nodes, stack);
  },

  /** Puts widgets into the free container among them, if they lie on it. Answers the container, and how many do not lie on it. */
  putinside({ nodes }: WireframeScreen, { ids }: { ids: readonly string[] }): { readonly id: string; readonly left: number } | undefined {
    const laden = ladenBox(nodes, ids);
    if (!laden) return undefined;
    dropInto(nodes, laden.ids, { parent: laden.box.id });
    return { id: laden.box.id, left: laden.left };
  },
};

/** The lowest free container among these widgets on which others of them lie. */
export function ladenBox(nodes: WireframeNodes, ids: readonly string[]): { box: WireframeNode; ids: string[]; left: number } | undefined {
  const chosen = movableWidgets(nodes, ids);
  for (const box of chosen) {
    const on = isContainer(box) && !isStack(box) ? chosen.filter((node) => node !== box && liesOn(node, box)) : [];
    if (on.length > 0) return { box, ids: on.map(({ id }) => id), left: chosen.length - 1 - on.length };
  }
  return undefined;
}

/** Sorts out what lies in a container that has got another layout. A new stack takes what lies on it, behind what it holds already. */
export function followLayout(nodes: WireframeNode[], holder: WireframeNode, wasStack: boolean): void {
  const inside = childrenOf(nodes, holder.id);
  if (isStack(holder) === wasStack) return;
  if (wasStack) {
    for (const child of inside) leaveStack(child);
    return;
  }
  const isColumn = drawnProps(holder.type, holder.props).layout === 'vertical';
  const lying = lyingOn(nodes, holder);
  sortAlong(nodes, inside, isColumn);
  dropInto(
    nodes,
    lying.map(({ id }) => id),
    { parent: holder.id },
  );
  sortAlong(nodes, lying, isColumn);
}

/** The way along which the middles lie farther apart. */
export function guessDirection(nodes: WireframeNodes): 'horizontal' | 'vertical' {
  const spread = (middles: readonly number[]) => Math.max(...middles) - Math.min(...middles);
  const isWide = spread(nodes.map(({ x, w }) => x + w / 2)) > spread(nodes.map(({ y, h }) => y + h / 2));
  return nodes.length > 1 && isWide ? 'horizontal' : 'vertical';
}

function stackAround(nodes: WireframeNode[], chosen: WireframeNodes): string {
  const [first] = chosen as readonly [WireframeNode];
  const layout = guessDirection(chosen);
  const parent = chosen.every((node) => node.parent === first.parent) ? first.parent : undefined;
  const stack: WireframeNode = {
    id: crypto.randomUUID(),
    type: 'box',
    ...nodeBounds(chosen),
    ...(parent !== undefined && { parent }),
    props: { layout, border: 'none', fill: 'none', pad: 0, gap: usualGap(chosen, layout), sizing: 'hug' },
  };
  const at = nodes.indexOf(first);
  const block = blockOf(
    nodes,
    chosen.map(({ id }) => id),
  );
  const left = chosen.map((node) => ({ parent: node.parent }));
  for (const node of chosen) {
    leaveStack(node);
    node.parent = stack.id;
  }
  takeOutBlock(nodes, block);
  nodes.splice(at, 0, stack, ...block);
  sortAlong(nodes, chosen, layout === 'vertical');
  dissolveEmpty(nodes, left);
  return stack.id;
}

/** Answers whether the container stays. */
function freeStack(nodes: WireframeNode[], stack: WireframeNode): boolean {
  stack.props = { ...stack.props, layout: 'none' };
  followLayout(nodes, stack, true);
  const holder = nodes.find(({ id }) => id === stack.parent);
  if (stack.hidden || stack.locked || !drawsNothing(stack) || (holder && isStack(holder))) return true;
  for (const child of childrenOf(nodes, stack.id)) {
    if (stack.parent === undefined) delete child.parent;
    else child.parent = stack.parent;
  }
  takeOutBlock(nodes, [stack]);
  return false;
}

/** A pixel more or less is not seen. */
const liesOn = (node: Rect, { x, y, w, h }: Rect) =>
  node.x >= x - 1 && node.y >= y - 1 && node.x + node.w <= x + w + 1 && node.y + node.h <= y + h + 1;

/** What is drawn over a container, within it, and held by nothing that does not hold the container too. */
function lyingOn(nodes: WireframeNodes, holder: WireframeNode): WireframeNode[] {
  const around = new Set([...blockOf(nodes, [holder.id]), ...containersOf(holder, nodeMap(nodes))]);
  const isBeside = ({ parent }: WireframeNode) => parent === undefined || parent === holder.parent;
  const isLying = (node: WireframeNode) => !around.has(node) && isBeside(node) && liesOn(node, holder) && !node.locked;
  return nodes.slice(nodes.indexOf(holder) + 1).filter(isLying);
}

/** Puts the children in the list in the order that they have on the screen: from top to bottom, or as one reads. */
function sortAlong(nodes: WireframeNode[], children: WireframeNodes, isColumn: boolean): void {
  const isAbove = (one: Rect, other: Rect) => one.y + one.h <= other.y;
  const compare = (one: Rect, other: Rect) => {
    if (isColumn) return one.y - other.y;
    return isAbove(one, other) ? -1 : isAbove(other, one) ? 1 : one.x - other.x;
  };
  const blocks = children.toSorted(compare).flatMap(({ id }) => blockOf(nodes, [id]));
  if (blocks.length === 0) return;
  const at = Math.min(...blocks.map((node) => nodes.indexOf(node)));
  takeOutBlock(nodes, blocks);
  nodes.splice(at, 0, ...blocks);
}

function usualGap(nodes: WireframeNodes, layout: 'horizontal' | 'vertical'): number {
  const [axis, size] = layout === 'vertical' ? (['y', 'h'] as const) : (['x', 'w'] as const);
  const sorted = nodes.toSorted((one, other) => one[axis] - other[axis]);
  const gaps = sorted
    .slice(1)
    .map((node, index) => node[axis] - (sorted[index] as WireframeNode)[axis] - (sorted[index] as WireframeNode)[size]);
  return Math.max(0, Math.round(gaps.reduce((sum, gap) => sum + gap, 0) / gaps.length / (GRID / 2)) * (GRID / 2));
}
