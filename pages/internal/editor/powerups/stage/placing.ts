import { getCanvasBottomLimit, getCanvasRightLimit, getLeftStackRight, getTopBarInset } from '#common/utils/canvas-layout.ts';
import type { Box, Point } from '#common/utils/geometry.ts';
import { areOverlapping } from '#common/utils/geometry.ts';
import { clamp } from '#contract/clamp.ts';
import type { ScreenPoint } from '#stage/run-gesture.ts';

/** The margin that is kept free at the edges of the canvas, in pixels. */
export const canvasMargin = 8;
/** The distance between a panel and what it belongs to. */
const gap = 12;
/** The distance between a strip and the toolbar. */
const stripGap = 10;

/** What of the window panels may cover: between the bars and the sides. */
export function popupBand(canvas: Readonly<Box>): Box {
  const x = Math.max(getLeftStackRight(), canvas.x);
  const y = Math.max(getTopBarInset(), canvas.y);
  const right = Math.min(getCanvasRightLimit(), canvas.x + canvas.width);
  const bottom = Math.min(getCanvasBottomLimit(), canvas.y + canvas.height);
  return { x, y, width: right - x, height: bottom - y };
}

/** A strip above the toolbar: in the middle of the band, and no higher than leaves most of the drawing in sight. */
export function placeOfStrip(band: Readonly<Box>): { left: number; bottom: number; width: number; mostHeight: number } {
  const width = Math.round(clamp(band.width - 48, 420, 1040));
  const bottom = band.y + band.height - stripGap;
  const mostHeight = Math.round(clamp((bottom - band.y) * 0.38, 150, 360));
  return { left: Math.round(band.x + (band.width - width) / 2), bottom, width, mostHeight };
}

/** How far a component has to move up until all of it lies above the foot of the band, or its beginning at the top of it. */
export const wayAbove = ({ y, height }: Readonly<Box>, band: Readonly<Box>): number =>
  Math.round(Math.max(0, Math.min(y + height - (band.y + band.height - canvasMargin), y - band.y - canvasMargin)));

/** The nearest place at which all of it lies in the band; where it is too large, its beginning does. */
export function clampSpot({ x, y }: Point, { width, height }: Readonly<Box>, band: Readonly<Box>): Point {
  const within = (at: number, length: number, from: number, room: number) =>
    Math.round(clamp(at, from + canvasMargin, from + room - length - canvasMargin));
  return { x: within(x, width, band.x, band.width), y: within(y, height, band.y, band.height) };
}

/** The place of the layers panel: to the left of the component, else to its right, else over it near its left edge. */
export function spotForLayers(component: Readonly<Box>, panel: Readonly<Box>, band: Readonly<Box>): Point {
  const [left, right] = [component.x - gap - panel.width, component.x + component.width + gap];
  const fitsLeft = left >= band.x + canvasMargin;
  const fitsRight = right + panel.width <= band.x + band.width - canvasMargin;
  const x = fitsLeft ? left : fitsRight ? right : component.x + canvasMargin;
  return clampSpot({ x, y: component.y }, panel, band);
}

/** The place of the properties panel: beside the component, or over it, where it covers none of what shall stay in sight. */
export function spotForProperties(component: Readonly<Box>, panel: Readonly<Box>, band: Readonly<Box>, kept: readonly Box[]): Point {
  const [left, right] = [component.x, component.x + component.width];
  const [bandEnd, bandFoot] = [band.x + band.width, band.y + band.height];
  const across = [
    right + gap,
    left - gap - panel.width,
    bandEnd,
    band.x,
    ...kept.flatMap((box) => [box.x + box.width + gap, box.x - gap - panel.width]),
  ];
  const down = [component.y, ...kept.flatMap((box) => [box.y + box.height + gap, box.y - gap - panel.height]), bandFoot, band.y];
  const places = down.flatMap((y) => across.map((x) => clampSpot({ x, y }, panel, band)));
  const isFree = (place: Point) => !kept.some((box) => areOverlapping({ ...panel, ...place }, box));
  return places.find(isFree) ?? (places[0] as Point);
}

/** The place of a panel to the right of a box, else to its left, level with its upper edge. */
export function spotBeside(box: Readonly<Box>, panel: Readonly<Box>, band: Readonly<Box>): Point {
  const right = box.x + box.width + gap;
  const fits = right + panel.width <= band.x + band.width - canvasMargin;
  return clampSpot({ x: fits ? right : box.x - gap - panel.width, y: box.y }, panel, band);
}

/** A point of the window in the units of a drawing, however it is turned or enlarged. Nothing while it does not show. */
export function pointIn(drawing: SVGSVGElement, { clientX, clientY }: ScreenPoint): Point | undefined {
  const matrix = drawing.isConnected ? drawing.getScreenCTM()?.inverse() : undefined;
  return matrix && new DOMPoint(clientX, clientY).matrixTransform(matrix);
}

/** In pixels: what shows less of a drawing shows no place to put something. */
const leastVisible = 24;

/** What the window shows of a drawing. Nothing when that is all of it, or next to nothing. */
export function visiblePart(drawing: Readonly<DOMRect>, canvas: Readonly<Box>): Box | undefined {
  const band = popupBand(canvas);
  const [left, top] = [Math.max(drawing.left, band.x), Math.max(drawing.top, band.y)];
  const [right, bottom] = [Math.min(drawing.right, band.x + band.width), Math.min(drawing.bottom, band.y + band.height)];
  const isWhole = left === drawing.left && top === drawing.top && right === drawing.right && bottom === drawing.bottom;
  if (isWhole || right - left < leastVisible || bottom - top < leastVisible) return undefined;
  return { x: left, y: top, width: right - left, height: bottom - top };
}

/** The middle of what the window shows of a drawing. Nothing where its own middle will do. */
export function visibleMiddle(drawing: Readonly<DOMRect>, canvas: Readonly<Box>): ScreenPoint | undefined {
  const part = visiblePart(drawing, canvas);
  return part && { clientX: part.x + part.width / 2, clientY: part.y + part.height / 2 };
}
