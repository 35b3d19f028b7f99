import type { Box, Point } from '#common/utils/geometry.ts';
import { boxAround, cornersOf, type TurnedBox } from './boxes.ts';
import type { ScreenPoint } from './run-gesture.ts';

/** Converts between the coordinates of the window and those of a drawing: the browser knows the zoom, angle and scrolling in between. */
export class View {
  constructor(
    /** The layer over the drawing, which has its units. */
    private readonly svg: SVGSVGElement,
    /** What of the window shows the canvas, in screen pixels. */
    readonly room: () => Readonly<Box>,
  ) {}

  toDrawing({ clientX, clientY }: ScreenPoint): Point {
    const { x, y } = new DOMPoint(clientX, clientY).matrixTransform(this.matrix.inverse());
    return { x, y };
  }

  toWindow({ x, y }: Point): Point {
    const place = new DOMPoint(x, y).matrixTransform(this.matrix);
    return { x: place.x, y: place.y };
  }

  /** The upright box around a turned one, in screen pixels. */
  boxInWindow(box: TurnedBox): Box {
    return boxAround(cornersOf(box).map((corner) => ({ ...this.toWindow(corner), width: 0, height: 0 })));
  }

  /** The length of so many screen pixels, in units of the drawing. */
  px(length: number): number {
    const { a, b } = this.matrix;
    return length / (Math.hypot(a, b) || 1);
  }

  /** Whether half a unit is at most half a screen pixel, across and down. */
  get hidesHalves(): boolean {
    const { a, b } = this.matrix;
    return Math.abs(a) + Math.abs(b) <= 1;
  }

  /** How far the drawing is turned in the window, in degrees. */
  get angle(): number {
    const { a, b } = this.matrix;
    return (Math.atan2(b, a) * 180) / Math.PI;
  }

  /** Whether a place in the drawing shows, with so many screen pixels around it. */
  isSeen(place: Point, margin: number): boolean {
    const { x, y } = this.toWindow(place);
    const room = this.room();
    const isBetween = (at: number, start: number, length: number) => at >= start + margin && at <= start + length - margin;
    return isBetween(x, room.x, room.width) && isBetween(y, room.y, room.height);
  }

  private get matrix(): DOMMatrix {
    return this.svg.getScreenCTM() ?? new DOMMatrix();
  }
}
