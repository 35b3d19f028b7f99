import type { Box, Point } from '#common/utils/geometry.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { Placeable } from '../../canvas/input/start-placing.ts';
import { boxAround } from '../../model/box-around.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { Frame } from './Frame.ts';

const step = 20;
const stepsBack = 8;

/** How many things have come into each frame by a click. */
const counts = new WeakMap<QZ_Component, number>();

/** Places components in a frame, centred at a point of the page, or else in the middle of the frame's visible part. */
export function placeInFrame(editor: EditorController, frame: Frame, { components, add }: Placeable, at?: Readonly<Point>): void {
  const { width, height } = boxAround(components);
  const { x, y } = at ?? nextDropPoint(frame, editor.areaAround(0));
  editor.clearSelection();
  add(Math.round(x - width / 2), Math.round(y - height / 2));
}

function nextDropPoint(frame: Frame, view: Readonly<Box>): Point {
  const count = ((counts.get(frame) ?? 0) + 1) % stepsBack;
  counts.set(frame, count);
  return dropPoint(frame.getClipRect(), view, count);
}

/** A point for new content, in the middle of a frame's visible part; each lies a little further than the one before. */
export function dropPoint(frame: Readonly<Box>, view: Readonly<Box>, count: number): Point {
  const middle = (start: 'x' | 'y', length: 'width' | 'height') => {
    const [from, to] = [Math.max(frame[start], view[start]), Math.min(frame[start] + frame[length], view[start] + view[length])];
    return (from < to ? (from + to) / 2 : frame[start] + frame[length] / 2) + count * step;
  };
  return { x: middle('x', 'width'), y: middle('y', 'height') };
}
