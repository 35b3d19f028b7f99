import { areOverlapping, type Box } from '#common/utils/geometry.ts';
import { boxAround, outerBox } from '../../model/box-around.ts';
import { isLocked, type Owner } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { carriedWith, rootGroupOf } from '../../model/riding.ts';
import type { Frame } from './Frame.ts';

export type RoomAxis = 'x' | 'y';
type Size = Readonly<Pick<Box, 'width' | 'height'>>;

interface Room {
  /** Components that belong to what grows, and so do not move. */
  readonly own?: readonly QZ_Component[];
  /** What it took until now. */
  readonly before?: Readonly<Box>;
  /** Only these move. */
  readonly among?: readonly QZ_Component[];
}

/**
 * Moves what something larger would cover to the right or down: in a frame it would otherwise become its content. Call it inside an edit.
 */
export function makeRoom(page: QZ_Page, grown: QZ_Component, size: Size, { own = [], before = outerBox(grown), among }: Room = {}): void {
  const beside = (among ?? page.childComponents.data).filter((each) => !each.CONNECTOR && each !== grown && !own.includes(each));
  const all = new Set(beside.map((each) => rootGroupOf(each) ?? each));
  const others = [...all].filter((item) => !isLocked(item) && !areOverlapping(outerBox(item), before));
  for (const [axis, length] of [['x', 'width'] as const, ['y', 'height'] as const]) {
    const end = before[axis] + before[length];
    const further = size[length] - before[length];
    const band = { ...before, ...size, [length]: Number.POSITIVE_INFINITY };
    const beyond = others.filter((item) => outerBox(item)[axis] >= end && areOverlapping(outerBox(item), band));
    if (beyond.some((item) => outerBox(item)[axis] < end + further))
      moveWithContents(page, withNext(beyond, others, axis, further), axis, further);
  }
}

/** What moves takes along whatever it would come to cover, such as a wide title the section beneath it. */
function withNext(moved: readonly Owner[], others: readonly Owner[], axis: RoomAxis, distance: number): Owner[] {
  const length = axis === 'x' ? 'width' : 'height';
  const all = new Set(moved);
  for (const item of all) {
    const box = outerBox(item);
    const end = box[axis] + box[length];
    const way = { ...box, [axis]: end, [length]: distance };
    for (const other of others) if (outerBox(other)[axis] >= end && areOverlapping(outerBox(other), way)) all.add(other);
  }
  return [...all];
}

/** Makes room for a component that has grown with its content: its neighbours move away, and the frame around it grows with them. */
export function followGrowth(page: QZ_Page, grown: QZ_Component, before: Readonly<Box>, own: readonly QZ_Component[] = []): void {
  const frame = page.frames?.ownerOf(grown);
  const inside = frame?.contents;
  makeRoom(page, grown, grown, { own, before, ...(inside && { among: inside }) });
  if (frame && inside) growAround(page, frame, [grown, ...inside]);
}

/** Gives a frame the room that it needs for all that lies in it from now on, also for what only comes to a place. Call it inside an edit. */
export function growAround(page: QZ_Page, frame: Frame, inside: readonly QZ_Component[], coming: readonly Box[] = []): void {
  // One that stacks what lies in it finds its size by that.
  if (frame.stackType !== 'none') return;
  const old = outerBox(frame);
  const { x, y, width, height } = boxAround([...inside, ...coming]);
  const end = (from: number, length: number) => Math.max(length, from + frame.bufferSpace);
  const size = { width: end(x + width - frame.x, frame.width), height: end(y + height - frame.y, frame.height) };
  if (size.width === frame.width && size.height === frame.height) return;
  frame.esize = size;
  followGrowth(page, frame, old, inside);
}

/** Moves items along an axis, with everything that lies on them. */
export function moveWithContents(page: QZ_Page, items: readonly Owner[], axis: RoomAxis, distance: number): void {
  for (const component of carriedWith(page, items)) component.moveBy(axis === 'x' ? distance : 0, axis === 'y' ? distance : 0);
}
