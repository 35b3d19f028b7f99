import type { DesignPage } from './document.ts';
import type { DesignElement } from './elements.ts';
import { rounded } from './fields.ts';

/** What moves as one: things that lie on each other, or form a group. */
interface Unit {
  readonly els: readonly DesignElement[];
  readonly top: number;
  readonly bottom: number;
}

/**
 * A text was so high before somebody wrote in it. Other texts that it would cover now move down, with all that these would cover in turn.
 * Where the page, or a box that something stands on, has no room for that, all stays as it is.
 */
export function makeRoomForText(page: DesignPage, id: string, height: number): void {
  const text = page.els.find((element) => element.id === id);
  if (!text || text.rot || text.h <= height) return;
  const shown = page.els.filter((element) => element !== text && !element.hidden);
  // A button counts with the words on it.
  const hasWords = (other: DesignElement) => shown.some((each) => each.type === 'text' && (each === other || holds(other, each)));
  const isCovered = (other: DesignElement) =>
    areTouching(moved(other), text) && !areTouching(other, { ...text, h: height }) && hasWords(other);
  const moves = new Map<DesignElement, number>();
  const moved = (element: DesignElement) => ({ ...element, y: element.y + (moves.get(element) ?? 0) });
  if (!shown.some(isCovered)) return;

  const end = text.y + height;
  const below = shown.filter((element) => element.y >= end - slack && !element.lock && !isAtEdge(element, page));
  const units = unitsOf(below).sort((one, other) => one.top - other.top);
  const air = Math.max(0, (units.find(({ els }) => isInColumn([text], els))?.top ?? end) - end);
  const placed = [{ els: [text] as readonly DesignElement[], end, bottom: text.y + text.h }];
  for (const { els, top, bottom } of units) {
    const above = placed.filter((each) => isInColumn(each.els, els) && each.end <= top + slack);
    const place = Math.max(top, ...above.map((each) => each.bottom + Math.min(air, top - each.end)));
    if (place === top) continue;
    placed.push({ els, end: bottom, bottom: bottom + place - top });
    for (const element of els) moves.set(element, place - top);
  }
  const last = Math.max(page.h * 0.97, ...below.map((element) => element.y + element.h));
  const others = shown.filter((element) => !moves.has(element));
  const hasRoom = [...moves.keys()].every((element) => {
    const next = moved(element);
    const isAsBefore = (other: DesignElement) => {
      if (holds(other, element)) return holds(other, next);
      return areTouching(other, element) || !areTouching(other, next);
    };
    return next.y + next.h <= last && others.every(isAsBefore);
  });
  if (!hasRoom || shown.some(isCovered)) return;
  for (const [element, way] of moves) element.y = rounded(element.y + way);
}

/** How far elements may overlap and not count as touching, in units of the page. */
const slack = 0.5;

function unitsOf(els: readonly DesignElement[]): Unit[] {
  const units: DesignElement[][] = [];
  for (const element of els) {
    const isOfOne = (other: DesignElement) => areTouching(element, other) || (element.g !== undefined && element.g === other.g);
    const joined = units.filter((unit) => unit.some(isOfOne));
    for (const unit of joined) units.splice(units.indexOf(unit), 1);
    units.push([...joined.flat(), element]);
  }
  return units.map((els) => ({ els, top: Math.min(...els.map(({ y }) => y)), bottom: Math.max(...els.map(({ y, h }) => y + h)) }));
}

/** Grounds and bars are what a page is laid out on. */
const isAtEdge = ({ x, y, w, h }: DesignElement, page: DesignPage) => x <= 0 || x + w >= page.w || y + h >= page.h;

const isInColumn = (one: readonly DesignElement[], other: readonly DesignElement[]) =>
  one.some((a) => other.some((b) => a.x < b.x + b.w && b.x < a.x + a.w));

const areTouching = (one: DesignElement, other: DesignElement) =>
  isInColumn([one], [other]) && one.y < other.y + other.h - slack && other.y < one.y + one.h - slack;

const holds = (outer: DesignElement, inner: DesignElement) =>
  outer.x <= inner.x && outer.y <= inner.y && outer.x + outer.w >= inner.x + inner.w && outer.y + outer.h >= inner.y + inner.h;
