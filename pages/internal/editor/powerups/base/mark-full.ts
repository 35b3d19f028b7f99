const changing = new Set<Element>();

/** Marks with `data-full` what has no room for its words: only that is cut. */
export function markFull(elements: Iterable<Element>, isFull: (element: Element) => boolean): void {
  for (const element of elements) {
    if (isFull(element) === element.hasAttribute('data-full')) continue;
    // Not before all components that have been drawn are measured: each mark has the page laid out anew.
    if (changing.size === 0) queueMicrotask(changeAll);
    changing.add(element);
  }
}

function changeAll(): void {
  for (const element of changing) element.toggleAttribute('data-full');
  changing.clear();
}

export const isTooWide = ({ scrollWidth, clientWidth }: Element): boolean => scrollWidth > clientWidth;
/** It has more lines than there is room for. */
export const isTooLong = ({ scrollHeight, clientHeight }: Element): boolean => scrollHeight > clientHeight;
