/*
 * Turns the layout properties of stack widgets into positions and sizes, writing them straight
 * into the given nodes. stackLayout starts at the outermost stacks, and layOut works down from
 * there: it settles widths, then heights, then positions, and calls itself for nested stacks. The
 * order matters, because a stack that hugs its content can only be sized once its children are. At
 * the end, what lies inside the children is brought along with them.
 */
import type { WireframeNode } from '#contract/powerups/wireframe.ts';
import { childrenOf, type WireframeNodes } from '../document/blocks.ts';
import { isStack } from '../document/containers.ts';
import { applyPins, GRID, moveInside } from '../document/pins.ts';
import { neededHeight } from '../document/refit.ts';
import type { WireframeLook } from '../drawing/looks/themes.ts';
import { drawnProps, WIDGETS } from '../drawing/registry.ts';

type Align = 'start' | 'center' | 'end' | 'stretch';

interface Stack {
  readonly layout: 'horizontal' | 'vertical' | 'wrap';
  readonly gap: number;
  readonly pad: number;
  readonly align: Align;
  readonly hugs: boolean;
  readonly minH: number;
  /** How high the head is above what it holds. */
  readonly head: number;
}

/**
 * Reads the drawn properties rather than the node's own. The head is 0 for a type without a
 * header.
 */
export function stackOf({ type, w, h, props: own }: WireframeNode): Stack {
  const props = drawnProps(type, own);
  const { layout, gap, pad, align, sizing, minH } = props as unknown as Omit<Stack, 'hugs' | 'head'> & { sizing: string };
  return { layout, gap, pad, align, minH, hugs: sizing === 'hug', head: WIDGETS.get(type)?.header?.({ w, h, props }) ?? 0 };
}

/** Gives all that lies in a stack its place, and a stack that hugs its content its size. Changes the nodes. */
export function stackLayout(nodes: WireframeNodes, look: WireframeLook): void {
  const inStack = new Set(nodes.filter(isStack).map(({ id }) => id));
  // Only outermost stacks start here, since layOut reaches the nested ones itself, with the room
  // that their parent leaves them.
  for (const node of nodes) if (inStack.has(node.id) && !inStack.has(node.parent ?? '')) layOut(nodes, node, look);
}

/** What is hidden holds no place. */
function layOut(nodes: WireframeNodes, holder: WireframeNode, look: WireframeLook): void {
  const stack = stackOf(holder);
  const { layout, hugs, gap, pad, head, minH } = stack;
  const shown = childrenOf(nodes, holder.id).filter(({ hidden }) => !hidden);
  // An empty one can still be found.
  if (shown.length === 0) return;
  // The children are changed in place below, so copies keep the old boxes that the last loop
  // compares with.
  const before = new Map(shown.map((child) => [child, { ...child }]));
  // A width of 320 with a pad of 16 leaves 288. Room never falls below one GRID, however large the
  // pad.
  const room = { w: Math.max(GRID, holder.w - 2 * pad), h: Math.max(GRID, holder.h - 2 * pad - head) };
  // What is as wide as its content leaves the others their room, so it comes first.
  if (layout !== 'vertical') for (const child of shown) if (isStack(child) && hugsWidth(stackOf(child))) layOut(nodes, child, look);
  const lines = layout === 'wrap' ? linesOf(shown, room.w, gap) : [shown];
  // Widths are shared out before the loop, so that the heights found there belong to the final
  // widths. A hugging stack has no spare width to share.
  if (layout === 'horizontal') shareRoom(shown, 'w', ({ fillW }) => fillW === true && !hugs, room.w, gap);
  for (const child of shown) {
    const isStretched = stack.align === 'stretch';
    if (layout === 'vertical') child.w = child.fillW || isStretched ? room.w : Math.min(child.w, room.w);
    // A hugging row takes its height from its children, so none of them can fill it.
    const isFilled = layout === 'horizontal' && !hugs && (child.fillH || isStretched);
    if (isFilled) child.h = room.h;
    if (isStack(child)) layOut(nodes, child, look);
    else if (!isFilled && !child.fillH && !child.fixH) child.h = neededHeight(child, look) || child.h;
  }
  if (layout === 'vertical' && !hugs) {
    shareRoom(shown, 'h', ({ fillH }) => fillH === true, room.h, gap);
    // Sharing has just changed the height of these stacks, so their content is laid out a second
    // time.
    for (const child of shown) if (child.fillH && isStack(child)) layOut(nodes, child, look);
  }
  const bottom = layout === 'vertical' ? placeDown(shown, holder, stack, room.w) : placeRows(lines, holder, stack, room.h);
  // The bottom is a position on the screen without the lower pad, hence the pad added and the
  // holder's own y taken off.
  if (hugs) holder.h = Math.max(GRID, bottom + pad - holder.y);
  else holder.h = Math.max(holder.h, minH);
  if (hugs && layout === 'horizontal') holder.w = Math.max(...shown.map(({ x, w }) => x + w)) + pad - holder.x;
  for (const [child, old] of before) {
    // A nested stack placed its content before it was itself moved, so the content has to follow
    // by the same way.
    if (isStack(child)) moveInside(nodes, child, child.x - old.x, child.y - old.y);
    else applyPins(nodes, child, old);
  }
}

const hugsWidth = ({ layout, hugs }: Stack) => hugs && layout === 'horizontal';

/** Shares the rest of a stack evenly among the children that fill it along its way. */
function shareRoom(children: WireframeNodes, size: 'w' | 'h', fills: (child: WireframeNode) => boolean, room: number, gap: number): void {
  const filling = children.filter(fills);
  const taken = children.reduce((sum, child) => sum + (filling.includes(child) ? 0 : child[size]), gap * (children.length - 1));
  for (const [index, child] of filling.entries()) {
    // Rounding the running edges instead of each share loses no pixel: 100 among three gives edges
    // at 33, 67 and 100, so sizes of 33, 34 and 33.
    const at = (place: number) => Math.round(((room - taken) * place) / filling.length);
    // When the others have used up the room, a filling child still gets one GRID, and the content
    // then runs past the edge.
    child[size] = Math.max(GRID, at(index + 1) - at(index));
  }
}

function placeDown(children: WireframeNodes, { x, y }: WireframeNode, { pad, gap, head, align }: Stack, room: number): number {
  let at = y + head + pad;
  for (const child of children) {
    child.x = x + pad + offset(align, child.w, room);
    child.y = at;
    at += child.h + gap;
  }
  // The last child added a gap that nothing follows.
  return children.length > 0 ? at - gap : at;
}

function placeRows(
  lines: readonly WireframeNodes[],
  { x, y }: WireframeNode,
  { layout, pad, gap, head, align, hugs }: Stack,
  room: number,
): number {
  let top = y + head + pad;
  for (const line of lines) {
    const high = Math.max(0, ...line.map(({ h }) => h));
    // Only a row of fixed height aligns within the whole room; wrapped or hugging rows align to
    // their highest child.
    const row = layout === 'wrap' || hugs ? high : room;
    let at = x + pad;
    for (const child of line) {
      child.x = at;
      child.y = top + offset(align, child.h, row);
      at += child.w + gap;
    }
    top += row + gap;
  }
  return lines.some(({ length }) => length > 0) ? top - gap : top;
}

/** A new row begins where the next one would pass the edge. */
function linesOf(children: WireframeNodes, room: number, gap: number): WireframeNode[][] {
  const lines: WireframeNode[][] = [[]];
  let end = 0;
  for (const child of children) {
    const line = lines.at(-1) as WireframeNode[];
    // A child wider than the room still gets a row, as an empty line takes anything. With room 100
    // and gap 10, widths 40 and 50 just fit, and a following 30 wraps.
    if (line.length > 0 && end + gap + child.w > room) {
      lines.push([child]);
      end = child.w;
      continue;
    }
    end += child.w + (line.length > 0 ? gap : 0);
    line.push(child);
  }
  return lines;
}

const offset = (align: Align, size: number, room: number): number =>
  align === 'center' ? Math.round((room - size) / 2) : align === 'end' ? room - size : 0;
