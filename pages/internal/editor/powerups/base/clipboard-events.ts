import { focusedElement } from '#common/utils/focus.ts';

/** Listens for copy, cut and paste while the element has the focus. `take` answers false for what is not for the element. */
export function listenToClipboard(element: HTMLElement, take: (event: ClipboardEvent) => boolean): void {
  let end = new AbortController();
  // While no text is marked, these events go to the body, whatever has the focus.
  const hear = (event: ClipboardEvent) => {
    if (focusedElement() !== element || !take(event)) return;
    event.preventDefault();
    event.stopPropagation();
  };
  element.addEventListener('focus', () => {
    end = new AbortController();
    for (const type of ['copy', 'cut', 'paste'] as const) addEventListener(type, hear, { signal: end.signal, capture: true });
  });
  element.addEventListener('blur', () => end.abort());
}
