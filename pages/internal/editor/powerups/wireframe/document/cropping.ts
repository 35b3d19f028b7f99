import { clamp } from '#contract/clamp.ts';
import type { WireframeNode } from '#contract/powerups/wireframe.ts';
import { directionOf, type Side } from '#stage/sides.ts';
import type { WireframeLook } from '../drawing/looks/themes.ts';
import { picBox } from '../drawing/parts.ts';
import type { NoteBox } from '../drawing/pen/notes.ts';
import { cropFrame } from '../drawing/pen/svg.ts';
import { cropProp, picProp } from '../drawing/registry.ts';
import { numsOf } from '../drawing/values.ts';
import { isWidgetLocked } from './blocks.ts';
import { sizeByHand } from './layers.ts';
import type { WireframeScreen } from './screen.ts';

/** What shows of a picture is no smaller. */
const CROP_MIN = 16;
/** What shows of a picture is at least this share of the whole, which is as much as a drawing can cut off. */
const leastShare = 0.02;

export interface Cropped {
  /** The part of the picture that shows. */
  readonly shown: NoteBox;
  /** The box of the whole picture. */
  readonly frame: NoteBox;
}

/** How a widget shows its picture; nothing for one that has none, or cannot crop it. */
export function croppedIn(node: WireframeNode, look: WireframeLook): Cropped | undefined {
  const key = cropProp(node.type);
  const shown = picBox(node, look);
  const hasPicture = Boolean(node.props?.[picProp(node.type) ?? '']);
  return key && shown && hasPicture ? { shown, frame: cropFrame(shown, numsOf(node.props?.[key])) } : undefined;
}

export const cropChanges = {
  /** A side of the box of a picture is pulled so far over the whole picture, which stays where it is. Without a side, that is slid beneath its box. */
  crop(screen: WireframeScreen, { id, side, x, y }: { id: string; side?: Side; x: number; y: number }): void {
    const { nodes, look } = screen;
    const node = nodes.find((each) => each.id === id);
    const cropped = node && !isWidgetLocked(nodes, node) && croppedIn(node, look);
    if (!node || !cropped) return;
    const { shown, frame } = cropped;
    if (!side) {
      const slid = (at: number, way: number, from: number, room: number, length: number) => clamp(at + way, from + room - length, from);
      const [left, top] = [slid(frame.x, x, shown.x, shown.w, frame.w), slid(frame.y, y, shown.y, shown.h, frame.h)];
      store(node, shown, { ...frame, x: left, y: top });
      return;
    }
    const { across, down } = directionOf(side);
    const [left, w] = pulled(across, x, [node.x, node.w], [shown.x, shown.w], [frame.x, frame.w]);
    const [top, h] = pulled(down, y, [node.y, node.h], [shown.y, shown.h], [frame.y, frame.h]);
    place(nodes, node, { x: left, y: top, w, h });
    store(node, picBox(node, look) ?? shown, frame);
  },

  /** The whole picture shows, where it lay. */
  uncrop({ nodes, look }: WireframeScreen, { id }: { id: string }): void {
    const node = nodes.find((each) => each.id === id);
    const cropped = node && !isWidgetLocked(nodes, node) && croppedIn(node, look);
    if (!node || !cropped) return;
    const { shown, frame } = cropped;
    const { x, y, w, h } = node;
    place(nodes, node, { x: x + frame.x - shown.x, y: y + frame.y - shown.y, w: w + frame.w - shown.w, h: h + frame.h - shown.h });
    node.props = { ...node.props, [cropProp(node.type) as string]: undefined };
  },
};

type Stretch = readonly [start: number, length: number];

/** A box after one of its ends was pulled. Its picture leaves the whole one at neither end. */
function pulled(end: number, way: number, [at, length]: Stretch, [shownAt, shown]: Stretch, [from, whole]: Stretch): Stretch {
  const [before, after] = [shownAt - at, at + length - shownAt - shown];
  const least = before + after + Math.max(CROP_MIN, leastShare * whole);
  if (end < 0) {
    const start = Math.max(Math.min(at + way, at + length - least), from - before);
    return [start, at + length - start];
  }
  return end === 0 ? [at, length] : [at, Math.min(Math.max(length + way, least), from + whole + after - at)];
}

function place(nodes: readonly WireframeNode[], node: WireframeNode, { x, y, w, h }: NoteBox): void {
  const [left, top] = [Math.round(x), Math.round(y)];
  const size = { w: Math.round(x + w) - left, h: Math.round(y + h) - top };
  if (size.w !== node.w || size.h !== node.h) sizeByHand(nodes, node, size.w !== node.w, size.h !== node.h);
  Object.assign(node, { x: left, y: top, ...size });
}

/** The shares that are cut off at the left, top, right and bottom of the whole picture. */
function store(node: WireframeNode, shown: NoteBox, frame: NoteBox): void {
  const cut = [
    (shown.x - frame.x) / frame.w,
    (shown.y - frame.y) / frame.h,
    (frame.x + frame.w - shown.x - shown.w) / frame.w,
    (frame.y + frame.h - shown.y - shown.h) / frame.h,
  ].map((share) => Math.max(0, Math.round(share * 1e5) / 1e5));
  node.props = { ...node.props, [cropProp(node.type) as string]: cut };
}
