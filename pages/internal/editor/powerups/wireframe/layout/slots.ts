/*
 * Finds where dragged widgets land when they are let go at a point. Stacks are asked first, and a
 * stack that answers also gives an index and a line to draw; failing that, a free container is
 * sought, and failing that the result is empty, which means the top level. The dragged widgets and
 * all that lies in them are left out throughout, so that nothing can be dropped into itself.
 */
import type { Point } from '#common/utils/geometry.ts';
import type { WireframeNode } from '#contract/powerups/wireframe.ts';
import type { Host } from '#stage/Scene.ts';
import { blockOf, childrenOf, type WireframeNodes } from '../document/blocks.ts';
import { heldWhole, isContainer, isGroup, isStack } from '../document/containers.ts';
import { hiddenIds, lockedIds, nodeMap, visibleBox } from '../drawing/tree.ts';
import { stackOf } from './stacks.ts';

/** The place of widgets that are dropped at a point: at the top level, in a free container, or between others in a stack. */
export function hostAt(nodes: WireframeNodes, { x, y }: Point, ids: readonly string[]): Host {
  const tops = heldWhole(nodes, ids);
  const held = new Set(
    blockOf(
      nodes,
      tops.map(({ id }) => id),
    ).map(({ id }) => id),
  );
  const stack = stackAt(nodes, x, y, held, tops);
  if (stack) return { parent: stack.id, ...stackSlot(nodes, stack, x, y, held) };
  const area = Math.max(...tops.map(({ w, h }) => w * h));
  const holder = freeHolderAt(nodes, x, y, held, area, new Set(tops.map(({ parent }) => parent)));
  return holder ? { parent: holder.id } : {};
}

const isOver = ({ x, y, w, h }: WireframeNode, atX: number, atY: number) => atX >= x && atX <= x + w && atY >= y && atY <= y + h;

/** A row that is dragged over another row of its list is put beside it, and never into it. */
function stackAt(nodes: WireframeNodes, x: number, y: number, held: ReadonlySet<string>, tops: WireframeNodes): WireframeNode | undefined {
  const byId = nodeMap(nodes);
  const closed = new Set([...hiddenIds(nodes, byId), ...lockedIds(nodes, byId)]);
  const over = nodes.findLast((node) => !held.has(node.id) && !closed.has(node.id) && isContainer(node) && isOver(node, x, y));
  if (!over) return undefined;
  const around = byId.get(over.parent ?? '');
  const isSibling = tops.some(({ parent }) => parent !== undefined && parent === over.parent);
  // A container that is no stack hands over to the stack around it if it is a group or a sibling
  // of what is dragged. Otherwise there is no host here, and the search for a free container
  // follows.
  const host = isStack(over) ? over : around && isStack(around) && (isGroup(over) || isSibling) ? around : undefined;
  // Where the host stands in the same stack as a dragged widget, that stack is the answer, so the
  // drag reorders its children.
  const shared = tops.find(({ parent }) => parent !== undefined && parent === host?.parent);
  const list = shared && byId.get(shared.parent ?? '');
  return list && isStack(list) ? list : host;
}

/** The container that shows there. One that is no larger than what is held lies beneath it by chance. */
function freeHolderAt(
  nodes: WireframeNodes,
  x: number,
  y: number,
  held: ReadonlySet<string>,
  area: number,
  own: ReadonlySet<string | undefined>,
): WireframeNode | undefined {
  const byId = nodeMap(nodes);
  const [hidden, locked] = [hiddenIds(nodes, byId), lockedIds(nodes, byId)];
  const under = nodes.toReversed().filter((node) => {
    if (held.has(node.id) || hidden.has(node.id) || locked.has(node.id) || !isContainer(node)) return false;
    const box = visibleBox(node, byId);
    return box !== undefined && x >= box.x0 && x <= box.x1 && y >= box.y0 && y <= box.y1;
  });
  // Goes from the last node to the first and ends at a stack, which `stackAt` has already judged.
  // A container that holds a dragged widget already is accepted whatever its size, so moving
  // within it keeps the parent.
  for (const node of under) {
    if (isStack(node)) return undefined;
    if (own.has(node.id) || (!isGroup(node) && node.w * node.h > area)) return node;
  }
  return undefined;
}

/** The place among the children of a stack, hidden ones counted, and the line that shows it. */
export function stackSlot(
  nodes: WireframeNodes,
  stack: WireframeNode,
  x: number,
  y: number,
  held: ReadonlySet<string>,
): Required<Pick<Host, 'index' | 'line'>> {
  const { layout, pad, head } = stackOf(stack);
  const children = childrenOf(nodes, stack.id).filter(({ id }) => !held.has(id));
  const shown = children.filter(({ hidden }) => !hidden);
  const isBefore = (child: WireframeNode) => {
    if (layout === 'vertical') return y < child.y + child.h / 2;
    const isLeft = x < child.x + child.w / 2;
    // In a wrapping stack a child also comes after the point when its whole row lies lower,
    // wherever the point is from left to right.
    return layout === 'wrap' ? (isLeft && y < child.y + child.h) || y < child.y : isLeft;
  };
  const next = shown.find(isBefore);
  const beside = next ?? shown.at(-1);
  const [top, bottom] = [stack.y + head + pad, stack.y + stack.h - pad];
  const [left, right] = [stack.x + pad, stack.x + stack.w - pad];
  const away = next ? -3 : 3;
  // The index counts hidden children but not dragged ones. With A, a hidden B and C, a point
  // before C gives 2, although C is the second one shown.
  const index = next ? children.indexOf(next) : children.length;
  if (layout === 'vertical') {
    const at = beside ? (next ? beside.y : beside.y + beside.h) + away : top;
    return { index, line: { x1: left, y1: at, x2: right, y2: at } };
  }
  // The line stands 3 before the next child or 3 after the last shown one. In a stack that shows
  // none it stands at the inner edge and runs the full inner height.
  const at = beside ? (next ? beside.x : beside.x + beside.w) + away : left;
  const [from, to] = beside ? [beside.y, beside.y + beside.h] : [top, bottom];
  return { index, line: { x1: at, y1: from, x2: at, y2: to } };
}
