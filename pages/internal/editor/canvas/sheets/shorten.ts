import { longestSide } from '../../model/page-size.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';

/** Whether it only begins on the printed page, as it follows as a whole. */
export const isOverlong = (component: QZ_Component): boolean => component.isCut && !component.angle && component.height > longestSide;

/** How much of it a picture has that would be too large to be read with all of it: so much has the size that it has on the page. */
export const beginningInPicture = 15_000;

/** What is no higher, such as a row or a line, is not cut. */
const line = 200;

/**
 * Leaves the beginning of what is too long for a page, and answers how to bring back the rest: the browser would print that too, unseen, for
 * as long as it takes.
 */
export function shorten({ element }: QZ_Component, length = longestSide): () => void {
  const below: HTMLElement[] = [];
  const box = element.getBoundingClientRect();
  const scale = box.height / element.offsetHeight;
  const end = box.top + length * scale;
  const look = (around: Element) => {
    for (const child of around.children) {
      const { top, bottom } = child.getBoundingClientRect();
      if (top >= end || (bottom > end && bottom - top < line * scale)) below.push(child as HTMLElement);
      else if (bottom > end) look(child);
    }
  };
  look(element);
  const before = [element, ...below].map(({ style }) => style.cssText);
  for (const { style } of below) style.display = 'none';
  // Shadows stand outside of the box.
  Object.assign(element.style, { height: `${length}px`, overflow: 'clip', overflowClipMargin: '20px' });
  return () => {
    for (const [index, { style }] of [element, ...below].entries()) style.cssText = before[index] ?? '';
  };
}
