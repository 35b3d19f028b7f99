// From outside, whatever lies in a shadow root looks like its host. These see the element itself.

/** An unseen field stands in for its host, so that an input method has a place to write. */
const hostOf = (element: Element): Element => (element.matches('[data-unseen]') ? (element.getRootNode() as ShadowRoot).host : element);

/** The innermost element that an event is about. Ask while the event is under way. */
export function targetOf(event: Event): Element | null {
  const [target = event.target] = event.composedPath();
  return target instanceof Element ? hostOf(target) : null;
}

/** Whether an event comes from within an element of this selector, also when a redraw has removed that meanwhile. */
export const comesFrom = (event: Event, selector: string): boolean =>
  event.composedPath().some((at) => at instanceof Element && at.matches(selector));

/** The innermost element that has the focus. */
export function focusedElement(): Element | null {
  let element = document.activeElement;
  while (element?.shadowRoot?.activeElement) element = element.shadowRoot.activeElement;
  return element && hostOf(element);
}

/** Whether an element is a text field, editable or read-only. */
export const isTextField = (element: Element | null): element is HTMLElement =>
  element?.matches(':read-write, input[readonly], textarea') === true;

/** The selection in the document or shadow root that holds an element. */
export function selectionAt(element: Node): Selection | null {
  const root = element.getRootNode() as ShadowRoot & { getSelection?(): Selection | null };
  return root.getSelection ? root.getSelection() : getSelection();
}

/** Focuses an element as soon as it is in the page, as a callback of `ref`. */
export const focusWhenShown = (element?: Element): void => queueMicrotask(() => (element as HTMLElement | undefined)?.focus());
