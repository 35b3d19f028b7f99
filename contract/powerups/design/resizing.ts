import { clamp } from '../../clamp.ts';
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

/** Gives a page another size. What it shows keeps its proportions in the middle; what covers all of the page still does. */
export function resizePage(page: DesignPage, w: number, h: number): void {
  const [width, height] = [sideOf(w), sideOf(h)];
  const factor = Math.min(width / page.w, height / page.h);
  const [left, top] = [(width - page.w * factor) / 2, (height - page.h * factor) / 2];
  for (const element of page.els) {
    const isGround = !element.rot && element.x <= 0 && element.y <= 0 && element.x + element.w >= page.w && element.y + element.h >= page.h;
    const [centreX, centreY] = [left + (element.x + element.w / 2) * factor, top + (element.y + element.h / 2) * factor];
    const bleed = { x: element.x * factor, y: element.y * factor };
    scaleElement(element, factor);
    if (isGround && (element.type === 'shape' || element.type === 'image')) {
      Object.assign(element, {
        x: rounded(bleed.x),
        y: rounded(bleed.y),
        w: rounded(width - 2 * bleed.x),
        h: rounded(height - 2 * bleed.y),
      });
    } else {
      element.x = rounded(centreX - element.w / 2);
      element.y = rounded(centreY - element.h / 2);
    }
  }
  Object.assign(page, { w: width, h: height });
}

export const MIN_SIDE = 16;
export const MAX_SIDE = 10_000;
export const sideOf = (length: number): number => Math.round(clamp(length, MIN_SIDE, MAX_SIDE));
