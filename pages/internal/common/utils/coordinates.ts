import type { Point } from './geometry.ts';

/** Edges in pixels from the top left of the page. */
export interface PageRectangle {
  top: number;
  left: number;
  bottom: number;
  right: number;
}

/** Turns the element of that id on the screen; `angle` in degrees. */
export function rotate(id: string, angle: number): void {
  const element = document.getElementById(id);
  if (element) element.style.transform = `rotate(${angle}deg)`;
}

/** Where the element lies on the page as if nothing around it were scrolled. */
export function localToGlobal(element: HTMLElement): PageRectangle {
  let [left, top] = [0, 0];
  for (let parent: Element | null = element; parent instanceof HTMLElement; parent = parent.offsetParent) {
    left += parent.offsetLeft;
    top += parent.offsetTop;
  }
  return { top, left, bottom: top + element.offsetHeight, right: left + element.offsetWidth };
}

/** The event's place inside the element of that id; (0, 0) without one. */
export function globalToLocalPoint(event: Pick<MouseEvent, 'pageX' | 'pageY'>, id: string): Point {
  return globalToLocalPoint2(event.pageX, event.pageY, id);
}

export function globalToLocalPoint2(pageX: number, pageY: number, id: string): Point {
  const origin = pageOrigin(id);
  return origin ? { x: Math.floor(pageX - origin.x), y: Math.floor(pageY - origin.y) } : { x: 0, y: 0 };
}

export function localToGlobalPoint(x: number, y: number, id: string): Point {
  const origin = pageOrigin(id);
  return origin ? { x: Math.floor(x + origin.x), y: Math.floor(y + origin.y) } : { x: 0, y: 0 };
}

/** The point of the path that lies nearest, to within half a pixel along the path. */
export function getClosestPoint(
  path: SVGGeometryElement,
  [x, y]: readonly [x: number, y: number],
): [x: number, y: number] & { distance: number } {
  const total = path.getTotalLength();
  const sample = (length: number) => {
    const point = path.getPointAtLength(length);
    return { length, point, squared: (point.x - x) ** 2 + (point.y - y) ** 2 };
  };

  let best = sample(0);
  for (let length = 8; length <= total; length += 8) {
    const next = sample(length);
    if (next.squared < best.squared) best = next;
  }
  for (let step = 4; step > 0.5; ) {
    const around = [best.length - step, best.length + step].filter((length) => length >= 0 && length <= total);
    const nearer = around.map(sample).find(({ squared }) => squared < best.squared);
    if (nearer) best = nearer;
    else step /= 2;
  }
  return Object.assign([best.point.x, best.point.y] as [number, number], { distance: Math.sqrt(best.squared) });
}

/** Strokes the outline; nothing is filled. */
export function roundedRect(context: CanvasRenderingContext2D, x: number, y: number, width: number, height: number, radius: number): void {
  const [right, bottom] = [x + width, y + height];
  context.beginPath();
  context.moveTo(x, y + radius);
  context.lineTo(x, bottom - radius);
  context.quadraticCurveTo(x, bottom, x + radius, bottom);
  context.lineTo(right - radius, bottom);
  context.quadraticCurveTo(right, bottom, right, bottom - radius);
  context.lineTo(right, y + radius);
  context.quadraticCurveTo(right, y, right - radius, y);
  context.lineTo(x + radius, y);
  context.quadraticCurveTo(x, y, x, y + radius);
  context.stroke();
}

function pageOrigin(id: string): Point | undefined {
  const box = document.getElementById(id)?.getBoundingClientRect();
  return box && { x: box.left + window.scrollX, y: box.top + window.scrollY };
}
