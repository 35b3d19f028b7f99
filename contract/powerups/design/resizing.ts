import { clamp } from '../../clamp.ts';
import type { DesignPage } from './document.ts';
import type { DesignElement } from './elements.ts';
import { rounded } from './fields.ts';
import { lineBand } from './lines.ts';

/** Makes an element so many times as large where it stands: letters, lines, corners and shadows grow along. */
export function scaleElement(element: DesignElement, factor: number, sized: (number: number) => number = rounded): void {
  const [centreX, centreY] = [element.x + element.w / 2, element.y + element.h / 2];
  element.w = sized(Math.max(1, element.w * factor));
  element.h = sized(Math.max(1, element.h * factor));
  if ('size' in element) element.size = sized(Math.max(4, element.size * factor));
  // The line of an icon is measured in its own drawing.
  if ('sw' in element && element.sw && element.type !== 'icon') element.sw = sized(Math.max(0.5, element.sw * factor));
  if ('radius' in element && element.radius) element.radius = sized(Math.min(element.radius * factor, element.w / 2, element.h / 2));
  if (element.type === 'line') element.h = lineBand(element);
  if (element.type === 'text') {
    const { stroke, bg, echo } = element;
    if (stroke) stroke.w = sized(Math.max(0.5, stroke.w * factor));
    if (bg) Object.assign(bg, { pad: sized(bg.pad * factor), radius: sized(bg.radius * factor) });
    if (echo) Object.assign(echo, { x: sized(echo.x * factor), y: sized(echo.y * factor) });
  }
  const { shadow } = element;
  if (shadow) for (const name of ['x', 'y', 'blur'] as const) shadow[name] = sized(shadow[name] * factor);
  element.x = sized(centreX - element.w / 2);
  element.y = sized(centreY - element.h / 2);
}

/** The sides of a page. */
export interface PageSides {
  readonly w: number;
  readonly h: number;
}

/**
 * Gives a page another size. What it shows keeps its proportions in the middle; what lies at an edge stays there, with what stands on it,
 * and what fills the page from an edge on still does. Each size follows from the one that the page was laid out in, so the way back leads
 * to what was there.
 */
export function resizePage(page: DesignPage, w: number, h: number): void {
  const [present, next] = [
    { w: page.w, h: page.h },
    { w: allowedSide(w), h: allowedSide(h) },
  ];
  const { base = present } = page;
  const wayFrom = (origin: PageSides) => ({ before: frameIn(present, origin), after: frameIn(next, origin) });
  const els = refitted(page.els, wayFrom(base));
  // When an element would leave the page, the design was laid out anew since then: the present size is its new base.
  const isKept = page.els.every((element, at) => !isInside(element, present) || isInside(els[at] ?? element, next));
  const from = isKept ? base : present;
  Object.assign(page, next, { els: isKept ? els : refitted(page.els, wayFrom(present)), base: from });
  if (page.els.length === 0 || (from.w === next.w && from.h === next.h)) delete page.base;
}

/** The frame of a layout in a page of another size: in the middle, and `factor` times as large. */
interface Frame extends PageSides {
  readonly factor: number;
  readonly x: number;
  readonly y: number;
}

function frameIn({ w, h }: PageSides, layout: PageSides): Frame {
  const factor = Math.min(w / layout.w, h / layout.h);
  return { w, h, factor, x: (w - layout.w * factor) / 2, y: (h - layout.h * factor) / 2 };
}

/** What an end of an element keeps its distance from. */
type Hold = 'start' | 'middle' | 'end';
type Holds = readonly [from: Hold, to: Hold];

const axes = [
  { at: 'x', side: 'w' },
  { at: 'y', side: 'h' },
] as const;
type Axis = (typeof axes)[number];

function refitted(els: readonly DesignElement[], { before, after }: { before: Frame; after: Frame }): DesignElement[] {
  const sized = after.factor === 1 ? restored : rounded;
  const factor = after.factor / before.factor;
  const holds = axes.map((axis) => holdsAlong(els, before, axis));
  return els.map((element, index) => {
    const made = structuredClone(element);
    scaleElement(made, factor, sized);
    for (const [number, { at, side }] of axes.entries()) {
      const place = (value: number, hold: Hold = 'middle') => {
        if (hold === 'middle') return (value - before[at]) * factor + after[at];
        return hold === 'start' ? value * factor : after[side] - (before[side] - value) * factor;
      };
      const [from, to] = holds[number]?.[index] ?? [];
      const [start, end] = [place(element[at], from), place(element[at] + element[side], to)];
      if (from !== to) made[side] = sized(Math.max(1, end - start));
      made[at] = sized((start + end - made[side]) / 2);
    }
    return made;
  });
}

/** What the ends of all elements hold to on one axis. */
function holdsAlong(els: readonly DesignElement[], page: PageSides, { at, side }: Axis): Holds[] {
  const carriers: { readonly box: DesignElement; readonly hold: Hold }[] = [];
  return els.map((element) => {
    const [isFirst, isLast] = reach(element, page, at, side);
    if (isDrawn(element) && (isFirst || isLast)) {
      // Rectangles and pictures can have any proportions; other shapes only where they cover the whole page.
      const isPanel = isBox(element) || axes.every((axis) => reach(element, page, axis.at, axis.side).every(Boolean));
      if (isPanel && element[side] >= page[side] / 4) return [isFirst ? 'start' : 'middle', isLast ? 'end' : 'middle'];
      if (isFirst === isLast) return ['middle', 'middle'];
      const hold = isFirst ? 'start' : 'end';
      carriers.push({ box: element, hold });
      return [hold, hold];
    }
    const { hold = 'middle' } = carriers.findLast(({ box }) => holdsMiddle(box, element)) ?? {};
    return [hold, hold];
  });
}

/** How far places may differ because they were rounded, in units of a page. */
const slack = 0.05;

/** Whether an element reaches the first and the last edge of its page. */
const reach = (element: DesignElement, page: PageSides, at: Axis['at'], side: Axis['side']): [boolean, boolean] => [
  element[at] <= slack,
  element[at] + element[side] >= page[side] - slack,
];

const isDrawn = ({ type, rot }: DesignElement) => !rot && (type === 'shape' || type === 'image');
const isBox = (element: DesignElement) => (element.type === 'shape' ? element.shape === 'rect' : element.type === 'image' && !element.mask);

const isInside = (element: DesignElement, page: PageSides) =>
  axes.every(({ at, side }) => element[at] >= -slack && element[at] + element[side] <= page[side] + slack);

const holdsMiddle = (box: DesignElement, element: DesignElement) =>
  axes.every(({ at, side }) => Math.abs(element[at] + element[side] / 2 - box[at] - box[side] / 2) <= box[side] / 2);

/** The number that one was most likely made from which has been rounded in other sizes since. */
function restored(number: number): number {
  const isNear = (digits: number) => Math.abs(rounded(number, digits) - number) <= 0.04;
  return rounded(number, [0, 1].find(isNear));
}

export const MIN_SIDE = 16;
export const MAX_SIDE = 10_000;
export const allowedSide = (length: number): number => Math.round(clamp(length, MIN_SIDE, MAX_SIDE));
