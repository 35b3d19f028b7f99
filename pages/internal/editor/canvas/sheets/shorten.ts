import { longestSide } from '../../model/page-size.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';

/** Whether it only begins on the printed page, as it follows as a whole. */
export const isOverlong = (component: QZ_Component): boolean => component.isCut && !component.angle && component.height > longestSide;

/**
 * Leaves the beginning of what is too long for a page, and answers how to bring back the rest: the browser would print that too, unseen, for
 * as long as it takes.
 */
export function shorten({ element, height }: QZ_Component): () => void {
  const below: HTMLElement[] = [];
  const box = element.getBoundingClientRect();
  const end = box.top + (longestSide * box.height) / element.offsetHeight;
  const look = (around: Element) => {
    for (const child of around.children) {
      const { top, bottom } = child.getBoundingClientRect();
      if (top >= end) below.push(child as HTMLElement);
      else if (bottom > end) look(child);
    }
  };
  look(element);
  const before = below.map(({ style }) => style.display);
  for (const { style } of below) style.display = 'none';
  // Shadows stand outside of the box.
  element.style.clipPath = `inset(-20px -20px ${height - longestSide}px)`;
  return () => {
    for (const [index, { style }] of below.entries()) style.display = before[index] ?? '';
    element.style.clipPath = '';
  };
}
