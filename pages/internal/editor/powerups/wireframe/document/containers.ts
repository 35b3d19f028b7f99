import type { WireframeNode } from '#contract/powerups/wireframe.ts';
import { drawnProps, WIDGETS } from '../drawing/registry.ts';
import { childrenOf, outermost, type WireframeNodes } from './blocks.ts';

/** Whether a widget can hold others. */
export const isContainer = ({ type }: Pick<WireframeNode, 'type'>): boolean => WIDGETS.get(type)?.stack === true;

/** Whether a widget places what it holds. */
export const isStack = ({ type, props }: Pick<WireframeNode, 'type' | 'props'>): boolean =>
  isContainer({ type }) && drawnProps(type, props).layout !== 'none';

/** The ids of all widgets that place what they hold. What lies in none has no parent among them. */
export const stacksOf = (nodes: WireframeNodes): ReadonlySet<string | undefined> =>
  new Set(nodes.flatMap((node) => (isStack(node) ? node.id : [])));

/** Whether nothing of a widget shows but what it holds. */
export function drawsNothing({ type, props, style }: WireframeNode): boolean {
  const { border, fill } = drawnProps(type, props);
  return type === 'box' && border === 'none' && fill === 'none' && !style?.surface;
}

/** Whether a widget binds others together and is nothing else. */
export const isGroup = (node: WireframeNode): boolean =>
  drawsNothing(node) && !isStack(node) && drawnProps(node.type, node.props).pad === 0;

export const groupProps = { layout: 'none', border: 'none', fill: 'none', pad: 0 } as const;

/** Takes from a widget what only a stack gives it. */
export function leaveStack(node: WireframeNode): void {
  delete node.fillW;
  delete node.fillH;
}

/** What moves when these widgets do: in the place of all members of a group stands the group. */
export function heldWhole(nodes: WireframeNodes, ids: readonly string[]): WireframeNode[] {
  const held = new Set(ids);
  // The innermost groups come last.
  for (const node of nodes.toReversed()) {
    const members = isGroup(node) ? childrenOf(nodes, node.id) : [];
    if (members.length > 0 && members.every(({ id }) => held.has(id))) held.add(node.id);
  }
  return outermost(nodes, held);
}
