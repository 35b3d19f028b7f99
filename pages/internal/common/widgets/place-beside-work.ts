import { clamp } from '#contract/clamp.ts';
import { overlapOf } from '../utils/geometry.ts';

/** Marks the element that lies over what the user has selected, wherever that is drawn, so that panels are placed beside it. */
export const markWork = (element: HTMLElement): void => element.setAttribute(mark, '');

const mark = 'data-selected-place';
const gap = 8;

/**
 * Places an open pop-up beside what it changes: where it would cover that, it goes to the nearest free place. Its anchor stays clear too.
 */
export function placeBesideWork(element: HTMLElement, anchor: Element): void {
  Object.assign(element.style, { positionArea: '', left: '', top: '', margin: '' });
  const work = [...document.querySelectorAll(`[${mark}]`)].at(-1)?.getBoundingClientRect();
  const own = element.getBoundingClientRect();
  if (!work || !overlapOf(own, work)) return;
  const button = anchor.getBoundingClientRect();
  const { width, height } = own;
  const lefts = [
    button.left,
    button.right - width,
    button.right + gap,
    button.left - width - gap,
    work.right + gap,
    work.left - width - gap,
    innerWidth - width - gap,
  ];
  const tops = [button.bottom + gap, button.top - height - gap, button.top, work.bottom + gap, work.top - height - gap];
  const places = lefts.flatMap((left) =>
    tops.map((top) => {
      const x = clamp(left, gap, innerWidth - width - gap);
      return new DOMRect(x, clamp(top, gap, innerHeight - height - gap), width, height);
    }),
  );
  const farness = (place: DOMRect) => {
    const distance = Math.hypot(place.x + width / 2 - button.x, place.y + height / 2 - button.y);
    return distance + 3000 * (overlapOf(place, work) / (width * height)) + (overlapOf(place, button) ? 3000 : 0);
  };
  const { x, y } = places.reduce((best, place) => (farness(place) < farness(best) ? place : best));
  Object.assign(element.style, { positionArea: 'none', left: `${x}px`, top: `${y}px`, margin: '0' });
}
