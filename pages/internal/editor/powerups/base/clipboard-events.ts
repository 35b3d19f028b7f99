import { focusedElement, isTextField } from '#common/utils/focus.ts';

/** Listens for copy, cut and paste while the focus is in the element, and not in a text. `take` answers false for what is not for it. */
export function listenToClipboard(element: HTMLElement, take: (event: ClipboardEvent) => boolean): void {
  let end = new AbortController();
  // While no text is marked, these events go to the body, whatever has the focus.
  const hear = (event: ClipboardEvent) => {
    if (!element.contains(document.activeElement) || isTextField(focusedElement()) || !take(event)) return;
    event.preventDefault();
    event.stopPropagation();
  };
  element.addEventListener('focusin', () => {
    end.abort();
    end = new AbortController();
    for (const type of ['copy', 'cut', 'paste'] as const) addEventListener(type, hear, { signal: end.signal, capture: true });
  });
  element.addEventListener('focusout', () => end.abort());
}
