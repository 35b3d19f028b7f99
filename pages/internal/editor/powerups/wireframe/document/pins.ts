import type { NodePin, WireframeNode } from '#contract/powerups/wireframe.ts';
import { num } from '../drawing/values.ts';
import { blockOf, childrenOf, type Rect } from './blocks.ts';
import { isGroup, isStack } from './containers.ts';

/** What places and sizes are multiples of where nobody says otherwise. */
export const GRID = 8;
/** The gap between neighbours that have no other. */
export const GAP = 16;

const sizes = { x: 'w', y: 'h' } as const;
const fields = { x: 'pinX', y: 'pinY' } as const;

/** A child's place and size on one axis after its container went from one start and length to others. */
export function pinAxis(
  pin: NodePin | undefined,
  at: number,
  size: number,
  [from, before]: readonly [start: number, length: number],
  [to, after]: readonly [start: number, length: number],
): [at: number, size: number] {
  const inset = at - from;
  switch (pin) {
    case 'end':
      return [to + after - (from + before - at), size];
    case 'center':
      return [to + after / 2 + (at - from - before / 2), size];
    case 'stretch':
      return [to + inset, Math.max(GRID, size + after - before)];
    case 'scale': {
      const factor = before === 0 ? 1 : after / before;
      return [to + inset * factor, Math.max(GRID, size * factor)];
    }
    default:
      return [to + inset, size];
  }
}

/** How a widget follows its container: as it says itself, or else as its place in it suggests. */
export function pinOf(node: WireframeNode, holder: WireframeNode, axis: 'x' | 'y'): NodePin {
  const own = node[fields[axis]];
  if (own) return own;
  if (isGroup(holder)) return 'scale';
  const [size, room] = [node[sizes[axis]], holder[sizes[axis]]];
  const before = node[axis] - holder[axis];
  const after = room - before - size;
  if (axis === 'x' && size >= 0.75 * room) return 'stretch';
  if (axis === 'y') return after < before && after <= GAP ? 'end' : 'start';
  if (Math.abs(before - after) <= GRID) return 'center';
  return after < before ? 'end' : 'start';
}

/** Lets what lies in a free container follow it from its old box, by its pins. */
export function applyPins(nodes: readonly WireframeNode[], holder: WireframeNode, from: Rect): void {
  if (isStack(holder) || (['x', 'y', 'w', 'h'] as const).every((key) => holder[key] === from[key])) return;
  const before = { ...holder, ...from };
  for (const child of childrenOf(nodes, holder.id)) {
    const old = { x: child.x, y: child.y, w: child.w, h: child.h };
    for (const axis of ['x', 'y'] as const) {
      const size = sizes[axis];
      const [at, length] = pinAxis(
        pinOf({ ...child, ...old }, before, axis),
        old[axis],
        old[size],
        [from[axis], from[size]],
        [holder[axis], holder[size]],
      );
      child[axis] = Math.round(at);
      child[size] = Math.round(length);
    }
    if (!isStack(child)) {
      applyPins(nodes, child, old);
      continue;
    }
    if (child.h !== old.h && child.props?.sizing !== 'hug') child.props = { ...child.props, minH: child.h };
    moveInside(nodes, child, child.x - old.x, child.y - old.y);
  }
}

/** Moves all that lies in a container along with it. */
export function moveInside(nodes: readonly WireframeNode[], { id }: WireframeNode, dx: number, dy: number): void {
  for (const node of blockOf(nodes, [id])) {
    if (node.id === id) continue;
    node.x = num(node.x, 0) + dx;
    node.y = num(node.y, 0) + dy;
  }
}
