import type { Point } from '#common/utils/geometry.ts';
import { clamp } from '#contract/clamp.ts';
import { cutText } from '#contract/cut-text.ts';
import { readWireframe, type WireframeNode } from '#contract/powerups/wireframe.ts';
import type { Flag, Host, OrderStep, Placement } from '#stage/Scene.ts';
import { containersOf, nodeMap } from '../drawing/tree.ts';
import { hostAt } from '../layout/slots.ts';
import { blockOf, childrenOf, insertBlock, isWidgetLocked, nodeBounds, outermost, takeOutBlock } from './blocks.ts';
import { groupProps, heldWhole, isContainer, isGroup, isStack, leaveStack } from './containers.ts';
import { applyPins, GRID, moveInside } from './pins.ts';
import { screenOf, type WireframeScreen } from './screen.ts';

const longestName = 120;

/** What is done to widgets as layers: where they lie, what lies over what, and what holds them. A locked one stays as it is. */
export const widgetLayerChanges = {
  /** What lies in a container goes along with it. */
  reshape({ nodes }: WireframeScreen, { things, host }: { things: readonly Placement[]; host?: Host }): void {
    for (const { id, x, y, width, height } of things) {
      const node = nodes.find((each) => each.id === id);
      if (!node || isWidgetLocked(nodes, node)) continue;
      const old = { x: node.x, y: node.y, w: node.w, h: node.h };
      const [w, h] = [Math.max(GRID / 2, Math.round(width)), Math.max(GRID / 2, Math.round(height))];
      const [isWide, isTall] = [w !== Math.round(old.w), h !== Math.round(old.h)];
      if (isWide || isTall) sizeByHand(nodes, node, isWide, isTall);
      Object.assign(node, { x: tenths(x), y: tenths(y), w: isWide ? w : old.w, h: isTall ? h : old.h });
      if (isStack(node) || !(isWide || isTall)) moveInside(nodes, node, node.x - old.x, node.y - old.y);
      else applyPins(nodes, node, old);
    }
    if (host)
      dropInto(
        nodes,
        things.map(({ id }) => id),
        host,
      );
  },

  delete({ nodes }: WireframeScreen, { ids }: { ids: readonly string[] }): void {
    const chosen = movableWidgets(nodes, ids);
    takeOutBlock(nodes, blockOf(nodes, idsOf(chosen)));
    dissolveEmpty(nodes, chosen);
  },

  /**
   * Changes the order. To the front means over all of the screen, also out of a card; to the back, behind all that lies in the same
   * container.
   */
  order({ nodes }: WireframeScreen, { ids, how }: { ids: readonly string[]; how: OrderStep }): void {
    const isInStack = ({ parent }: WireframeNode) => nodes.some((node) => node.id === parent && isStack(node));
    const moving = movableWidgets(nodes, ids).filter((node) => !isInStack(node));
    const isUp = how === 'front' || how === 'forward';
    const isLast = how === 'back' || how === 'forward';
    for (const node of isLast ? moving.toReversed() : moving) {
      const block = blockOf(nodes, [node.id]);
      const at = nodes.indexOf(node);
      if (how === 'front' || how === 'back') {
        takeOutBlock(nodes, block);
        const parent = how === 'back' ? nodes.find(({ id }) => id === node.parent) : undefined;
        if (parent) nodes.splice(nodes.indexOf(parent) + 1, 0, ...block);
        else insertBlock(nodes, block, undefined, isUp);
        continue;
      }
      const isNeighbour = (other: WireframeNode) => other.parent === node.parent && !moving.includes(other);
      const next = isUp ? nodes.slice(at + 1).find(isNeighbour) : nodes.slice(0, at).findLast(isNeighbour);
      if (!next) continue;
      takeOutBlock(nodes, block);
      insertBlock(nodes, block, next, isUp);
    }
  },

  /** An empty name gives the widget that of its kind again. */
  rename({ nodes }: WireframeScreen, { id, name }: { id: string; name: string }): void {
    const node = nodes.find((each) => each.id === id);
    if (!node) return;
    node.name = cutText(name.trim(), longestName);
    if (!node.name) delete node.name;
  },

  /** What lies in a locked or hidden container gets free with that. */
  flag({ nodes }: WireframeScreen, { ids, flag, on }: { ids: readonly string[]; flag: Flag; on: boolean }): void {
    const byId = nodeMap(nodes);
    const chosen = nodes.filter(({ id }) => ids.includes(id));
    for (const node of on ? chosen : [...chosen, ...chosen.flatMap((each) => containersOf(each, byId))]) {
      if (on) node[flag] = true;
      else delete node[flag];
    }
  },

  /** Into a container, or to the top level; beside `ref`, or else in front of all there. A stack then places them, and a free container leaves them where they are. */
  move(
    { nodes }: WireframeScreen,
    { ids, parent, ref, after = false }: { ids: readonly string[]; parent?: string; ref?: string; after?: boolean },
  ): void {
    const moving = movableWidgets(nodes, ids);
    const block = blockOf(nodes, idsOf(moving));
    const [holder, beside] = [parent, ref].map((id) => nodes.find((node) => node.id === id));
    const isRefused =
      (parent !== undefined && !(holder && isContainer(holder))) || [holder, beside].some((node) => node && block.includes(node));
    if (moving.length === 0 || isRefused) return;
    const left = moving.map(({ parent }) => parent);
    for (const node of moving) {
      if (node.parent === parent) continue;
      leaveStack(node);
      if (parent === undefined) delete node.parent;
      else node.parent = parent;
    }
    takeOutBlock(nodes, block);
    insertBlock(nodes, block, beside ?? holder, beside ? after : true);
    dissolveEmpty(
      nodes,
      left.map((id) => ({ parent: id })),
    );
  },

  /**
   * Adds copies with ids of their own and answers those of the outermost. They lie beside what they were made of and in the same
   * container, or with their middle `at` a place and in what lies there. In an open group they stay within that.
   */
  paste(screen: WireframeScreen, { copies, group, at }: { copies: unknown; group?: string; at?: Readonly<Point> }): readonly string[] {
    const { nodes } = screen;
    const read = readCopies(copies);
    const tops = read.filter(({ parent }) => parent === undefined || !read.some(({ id }) => id === parent));
    if (tops.length === 0) return [];
    const { x, y, w, h } = nodeBounds(tops);
    const room = screenOf(screen);
    const way = at
      ? { x: Math.round(at.x - x - w / 2), y: Math.round(at.y - y - h / 2) }
      : { x: ontoScreen(x + 2 * GRID, w, room.w) - x, y: ontoScreen(y + 2 * GRID, h, room.h) - y };
    const ids = new Map(read.map(({ id }) => [id, crypto.randomUUID()]));
    for (const top of tops) {
      const source = nodes.find(({ id }) => id === top.id);
      const block = blockOf(read, [top.id]).map((node) => ({ ...node, x: node.x + way.x, y: node.y + way.y }));
      const [first] = block as [WireframeNode];
      const own = at ? undefined : source?.parent;
      const isInGroup = group === undefined || blockOf(nodes, [group]).some(({ id }) => id === own);
      const holder = nodes.find((node) => node.id === (isInGroup ? own : group) && !isWidgetLocked(nodes, node));
      if (holder && isContainer(holder)) first.parent = holder.id;
      else delete first.parent;
      for (const node of block) {
        if (node !== first) node.parent = ids.get(node.parent ?? '') as string;
        node.id = ids.get(node.id) as string;
      }
      if (!holder) nodes.push(...block);
      else insertBlock(nodes, block, source?.parent === holder.id ? source : holder, true);
    }
    const added = tops.map(({ id }) => ids.get(id) as string);
    if (at && group === undefined) dropInto(nodes, added, hostAt(nodes, at, added));
    return added;
  },

  /** Moves a widget on by one place in the stack that holds it. */
  step({ nodes }: WireframeScreen, { id, by }: { id: string; by: 1 | -1 }): void {
    const node = nodes.find((each) => each.id === id);
    const siblings = childrenOf(nodes, node?.parent);
    const index = siblings.findIndex((each) => each.id === id) + by;
    if (node?.parent !== undefined && index >= 0 && index < siblings.length) dropInto(nodes, [id], { parent: node.parent, index });
  },

  /** What binds them lies where the lowest of them did. */
  group({ nodes }: WireframeScreen, { ids }: { ids: readonly string[] }): void {
    const members = movableWidgets(nodes, ids);
    const [first] = members;
    if (!first || members.length < 2) return;
    const parent = members.every((node) => node.parent === first.parent) ? first.parent : undefined;
    const left = members.map((node) => ({ parent: node.parent }));
    const group: WireframeNode = {
      id: crypto.randomUUID(),
      type: 'box',
      name: 'Group',
      ...nodeBounds(members),
      props: { ...groupProps },
      ...(parent !== undefined && { parent }),
    };
    const at = nodes.indexOf(first);
    const block = blockOf(nodes, idsOf(members));
    for (const member of members) {
      leaveStack(member);
      member.parent = group.id;
    }
    takeOutBlock(nodes, block);
    nodes.splice(at, 0, group, ...block);
    dissolveEmpty(nodes, left);
  },

  /** The members stay where they are. */
  ungroup({ nodes }: WireframeScreen, { ids }: { ids: readonly string[] }): void {
    for (const group of movableWidgets(nodes, ids).filter(isGroup)) {
      for (const member of childrenOf(nodes, group.id)) {
        delete member.pinX;
        delete member.pinY;
        if (group.parent === undefined) delete member.parent;
        else member.parent = group.parent;
      }
      takeOutBlock(nodes, [group]);
    }
  },
};

/** Puts widgets into the container that they are over, and among what that holds. Members of a group that moves as one stay in it. */
export function dropInto(nodes: WireframeNode[], ids: readonly string[], { parent, index }: Host): void {
  const tops = heldWhole(nodes, idsOf(movableWidgets(nodes, ids)));
  const holder = nodes.find(({ id }) => id === parent);
  const block = blockOf(nodes, idsOf(tops));
  const isSame = index === undefined && tops.every((node) => node.parent === parent);
  if (tops.length === 0 || isSame || (holder && block.includes(holder)) || (parent !== undefined && !holder)) return;
  const left = tops.map((node) => ({ parent: node.parent }));
  for (const node of tops) {
    if (node.parent === parent) continue;
    leaveStack(node);
    if (parent === undefined) delete node.parent;
    else node.parent = parent;
  }
  takeOutBlock(nodes, block);
  const others = holder ? childrenOf(nodes, holder.id) : [];
  const next = index === undefined ? undefined : others[index];
  insertBlock(nodes, block, next ?? others.at(-1) ?? holder, !next);
  dissolveEmpty(nodes, left);
}

/** A place on one axis. What comes from a larger screen, and would lie beside this one, comes to its edge. */
const ontoScreen = (at: number, length: number, room: number) =>
  at < room && at + length > 0 ? at : clamp(at, 0, Math.max(0, room - length));

const tenths = (place: number) => Math.round(place * 10) / 10;

const idsOf = (nodes: readonly WireframeNode[]) => nodes.map(({ id }) => id);

export const movableWidgets = (nodes: readonly WireframeNode[], ids: readonly string[]) =>
  outermost(nodes, ids).filter((node) => !isWidgetLocked(nodes, node));

/** A group goes with its last member, and so does the group around that. */
export function dissolveEmpty(nodes: WireframeNode[], left: readonly Pick<WireframeNode, 'parent'>[]): void {
  for (const { parent } of left) {
    const group = nodes.find(({ id }) => id === parent);
    if (!group || !isGroup(group) || childrenOf(nodes, group.id).length > 0) continue;
    takeOutBlock(nodes, [group]);
    dissolveEmpty(nodes, [group]);
  }
}

/** Lets the user say how long a side is that was pulled: what followed from a stack or from its content does so no more. */
export function sizeByHand(nodes: readonly WireframeNode[], node: WireframeNode, isWide: boolean, isTall: boolean): void {
  const { layout, sizing } = node.props ?? {};
  if (isStack(node) && sizing === 'hug' && (isTall || (isWide && layout === 'horizontal'))) node.props = { ...node.props, sizing: 'fixed' };
  if (!nodes.some((holder) => holder.id === node.parent && isStack(holder))) return;
  if (isWide) delete node.fillW;
  if (!isTall) return;
  delete node.fillH;
  node.fixH = true;
}

function readCopies(copies: unknown): WireframeNode[] {
  try {
    return readWireframe(copies).nodes;
  } catch {
    return [];
  }
}
