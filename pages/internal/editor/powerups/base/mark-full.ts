/** Marks with `data-full` what has no room for its words: only that is cut. All are measured first, so that the page is laid out once. */
export function markFull(elements: Iterable<Element>, isFull: (element: Element) => boolean): void {
  const changed = Array.from(elements).filter((element) => isFull(element) !== element.hasAttribute('data-full'));
  for (const element of changed) element.toggleAttribute('data-full');
}

export const isTooWide = ({ scrollWidth, clientWidth }: Element): boolean => scrollWidth > clientWidth;
/** It has more lines than there is room for. */
export const isTooLong = ({ scrollHeight, clientHeight }: Element): boolean => scrollHeight > clientHeight;
