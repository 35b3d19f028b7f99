import { clamp } from '../../clamp.ts';
import { coversPage } from './boxes.ts';
import type { DesignPage } from './document.ts';
import type { DesignElement } from './elements.ts';
import { rounded } from './fields.ts';
import { lineBand } from './lines.ts';

/** Makes an element so many times as large where it stands: letters, lines, corners and shadows grow along. */
export function scaleElement(element: DesignElement, factor: number): void {
  const [centreX, centreY] = [element.x + element.w / 2, element.y + element.h / 2];
  element.w = rounded(Math.max(1, element.w * factor));
  element.h = rounded(Math.max(1, element.h * factor));
  if ('size' in element) element.size = rounded(Math.max(4, element.size * factor));
  // The line of an icon is measured in its own drawing.
  if ('sw' in element && element.sw && element.type !== 'icon') element.sw = rounded(Math.max(0.5, element.sw * factor));
  if ('radius' in element && element.radius) element.radius = rounded(Math.min(element.radius * factor, element.w / 2, element.h / 2));
  if (element.type === 'line') element.h = lineBand(element);
  if (element.type === 'text') {
    const { stroke, bg, echo } = element;
    if (stroke) stroke.w = rounded(Math.max(0.5, stroke.w * factor));
    if (bg) Object.assign(bg, { pad: rounded(bg.pad * factor), radius: rounded(bg.radius * factor) });
    if (echo) Object.assign(echo, { x: rounded(echo.x * factor), y: rounded(echo.y * factor) });
  }
  const { shadow } = element;
  if (shadow) for (const name of ['x', 'y', 'blur'] as const) shadow[name] = rounded(shadow[name] * factor);
  element.x = rounded(centreX - element.w / 2);
  element.y = rounded(centreY - element.h / 2);
}

/** Gives a page another size. What it shows keeps its proportions in the middle; what fills it from an edge on still does. */
export function resizePage(page: DesignPage, w: number, h: number): void {
  const [width, height] = [allowedSide(w), allowedSide(h)];
  const factor = Math.min(width / page.w, height / page.h);
  for (const element of page.els) {
    const isPanel = canFill(element, page);
    const [left, right] = fitted(element.x, element.w, page.w, width, factor, isPanel);
    const [top, bottom] = fitted(element.y, element.h, page.h, height, factor, isPanel);
    scaleElement(element, factor);
    if (isPanel) Object.assign(element, { w: rounded(Math.max(1, right - left)), h: rounded(Math.max(1, bottom - top)) });
    element.x = rounded((left + right - element.w) / 2);
    element.y = rounded((top + bottom - element.h) / 2);
  }
  Object.assign(page, { w: width, h: height });
}

/** Rectangles and pictures can have any proportions; other shapes only where they cover the whole page. */
function canFill(element: DesignElement, page: DesignPage): boolean {
  const { type, rot } = element;
  if (rot || (type !== 'shape' && type !== 'image')) return false;
  const isBox = type === 'shape' ? element.shape === 'rect' : !element.mask;
  return isBox || coversPage(page, element);
}

/** From where to where a length of the page comes to lie. A panel stays on the edges that it reaches, unless it is a mere stripe there. */
function fitted(from: number, length: number, before: number, after: number, factor: number, isPanel: boolean): [number, number] {
  const [margin, isHeld] = [(after - before * factor) / 2, isPanel && length >= before / 4];
  const beyond = before - from - length;
  return [from * factor + (isHeld && from <= 0 ? 0 : margin), after - beyond * factor - (isHeld && beyond <= 0 ? 0 : margin)];
}

export const MIN_SIDE = 16;
export const MAX_SIDE = 10_000;
export const allowedSide = (length: number): number => Math.round(clamp(length, MIN_SIDE, MAX_SIDE));
