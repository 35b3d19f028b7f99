import { getCorner, type Point } from '#common/utils/geometry.ts';
import { clamp } from '#contract/clamp.ts';
import { boxAround, type TurnedBox, uprightBox } from '../../model/box-around.ts';
import { isGroup, type Owner } from '../../model/PropertyStore.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { toFormOf } from '../../model/values.ts';
import type { End } from './route.ts';

/** The item to which an end of a connector is attached. While it is being pulled it may be free: `temp`, at `x` and `y`. */
export interface ConnectorAttachment extends Partial<Point> {
  /** The `cid` of a component, or the id of a group. */
  compid: string;
  GROUP: boolean;
  /** A side of the shape itself, which turns with it; "left_25%" also says where along it. */
  side: string;
  temp?: boolean;
  /** The box of the component when it left the page, or where co-editors have moved it since. */
  left?: TurnedBox;
}

export const unattached: ConnectorAttachment = { compid: '', GROUP: false, side: '' };

const normals = { top: { x: 0, y: -1 }, bottom: { x: 0, y: 1 }, left: { x: -1, y: 0 }, right: { x: 1, y: 0 } };
export type ShapeSide = keyof typeof normals;
export const shapeSides = Object.keys(normals) as ShapeSide[];

export const attachTo = (shape: Owner, side: string): ConnectorAttachment => ({
  compid: isGroup(shape) ? shape.GROUPID : shape.cid,
  GROUP: isGroup(shape),
  side,
});

export function shapeOf({ compid }: ConnectorAttachment, page: QZ_Page): Owner | null {
  return compid ? (page.getComponentByCID(compid) ?? page.groupManager.getGroupByID(compid)) : null;
}

/** The box that connectors meet; nothing for a line, which has no sides. A group's own connectors do not count. */
export function joinableBox(shape: Owner): TurnedBox | undefined {
  if (!isGroup(shape)) return shape.TRANSFORM ? undefined : shape;
  const members = shape.components.filter(({ CONNECTOR }) => !CONNECTOR);
  return members.length > 0 ? { ...boxAround(members.map(uprightBox)), angle: 0 } : undefined;
}

/** The end of a connector where it meets its shape; undefined when that is not on the page. */
export function endOf(attachment: ConnectorAttachment, page: QZ_Page): End | undefined {
  const shape = shapeOf(attachment, page);
  const box = shape && joinableBox(shape);
  return box ? endAt(attachment, box, shape) : undefined;
}

/** The point where a connector has met a shape that is gone. */
export function lastPlace(attachment: ConnectorAttachment): Point | undefined {
  const box = toFormOf(nowhere, attachment.left) as TurnedBox | undefined;
  return box && endAt(attachment, box).point;
}

const nowhere: TurnedBox = { x: 0, y: 0, width: 0, height: 0, angle: 0 };

function endAt(attachment: ConnectorAttachment, box: TurnedBox, shape?: Owner): End {
  const normal = normals[shapeSides.find((word) => attachment.side.includes(word)) ?? 'right'];
  const percent = Number.parseFloat(attachment.side.split('_')[1] ?? '');
  const along = Number.isNaN(percent) ? 0 : clamp(percent / 100, 0, 1) - 0.5;
  const offset = turned({ x: (normal.x / 2 || along) * box.width, y: (normal.y / 2 || along) * box.height }, box.angle);
  const edge = { x: box.x + box.width / 2 + offset.x, y: box.y + box.height / 2 + offset.y };
  const out = turned(normal, box.angle);
  const { x, y } = shape ? visibleEdge(shape, box, edge, out) : edge;
  // Fine enough for any zoom, and ends that lie in line are then exactly so.
  return { point: { x: Math.round(x * 100) / 100, y: Math.round(y * 100) / 100 }, ...headingOf(out), box: uprightBox(box) };
}

/** An end that is joined to nothing faces the other one. */
export function freeEnd(point: Point, other: Point): End {
  return { point, ...headingOf({ x: other.x - point.x, y: other.y - point.y }), box: { ...point, width: 0, height: 0 } };
}

/** A point of the page from the middle of a box, as if that were not turned. */
export function seenFrom(box: TurnedBox, { x, y }: Point): Point {
  return turned({ x: x - box.x - box.width / 2, y: y - box.y - box.height / 2 }, -box.angle);
}

/** The side that a point lies farthest beyond, or from within nearest to, with that distance: negative inside the box. */
export function sideTowards(box: TurnedBox, point: Point): { side: ShapeSide; beyond: number } {
  const { x, y } = seenFrom(box, point);
  const [level, upright] = [Math.abs(x) - box.width / 2, Math.abs(y) - box.height / 2];
  return level >= upright ? { side: x < 0 ? 'left' : 'right', beyond: level } : { side: y < 0 ? 'top' : 'bottom', beyond: upright };
}

const turned = (vector: Point, angle: number): Point => (angle ? getCorner(0, 0, vector.x, vector.y, (angle * Math.PI) / 180) : vector);

function headingOf(vector: Point): Pick<End, 'axis' | 'way'> {
  const axis = Math.abs(vector.x) >= Math.abs(vector.y) ? 'x' : 'y';
  return { axis, way: vector[axis] < 0 ? -1 : 1 };
}

/** The first point, from the edge inwards, at which a shape or a picture with empty parts shows something. */
function visibleEdge(shape: Owner, box: TurnedBox, edge: Point, out: Point): Point {
  if (isGroup(shape)) return edge;
  const outline = shape.outlinePath?.();
  const shows = (point: Point) => (outline ? isWithin(outline, box, point) : shape.hasInkAt?.(point, 0) !== false);
  const limit = Math.max(250, Math.min(box.width, box.height) / 4);
  for (let depth = 0; depth <= limit; depth++) {
    const point = { x: edge.x - out.x * depth, y: edge.y - out.y * depth };
    if (shows(point)) return point;
  }
  return edge;
}

const pen = new OffscreenCanvas(1, 1).getContext('2d') as OffscreenCanvasRenderingContext2D;

/** Whether the point lies in the outline, or on its line. */
function isWithin(outline: Path2D, box: TurnedBox, point: Point): boolean {
  const { x, y } = seenFrom(box, point);
  const place = [x + box.width / 2, y + box.height / 2] as const;
  return pen.isPointInPath(outline, ...place) || pen.isPointInStroke(outline, ...place);
}
