import { focusedElement } from '../utils/focus.ts';
import { focusCanvas, keepKeysFromCanvas } from './canvas-focus.ts';
import { floatingParent } from './dialog.ts';

interface Popover {
  readonly element: HTMLElement;
  close(): void;
}

const open = new Map<HTMLElement, Popover>();

/**
 * Shows an element beside its anchor and gives it the focus, until Escape, until the user presses or goes elsewhere, or until the anchor has gone.
 * The returned signal ends with it. The same anchor again closes it, and nothing opens. A form `outlastsQuestions` that it asks itself.
 */
export function openPopover(anchor: HTMLElement, element: HTMLElement, { outlastsQuestions = false } = {}): AbortSignal | undefined {
  const known = open.get(anchor);
  if (known) {
    known.close();
    return undefined;
  }
  const end = new AbortController();
  const { signal } = end;
  const focusBefore = focusedElement() as HTMLElement | null;
  const close = () => {
    if (!open.delete(anchor)) return;
    closePopovers(element);
    const hadFocus = element.contains(document.activeElement);
    element.remove();
    anchor.ariaExpanded = 'false';
    end.abort();
    if (!hadFocus) return;
    if (focusBefore?.isConnected) focusBefore.focus({ preventScroll: true });
    else focusCanvas(document.body);
  };
  const closeWithAnchor = new ResizeObserver(() => anchor.checkVisibility() || close());
  const closeFromOutside = (event: Event) => {
    // Either may hold a shadow root, or stand in one.
    const path = event.composedPath();
    const isAnswer = outlastsQuestions && path.some((each) => each instanceof HTMLDialogElement && each.role === 'alertdialog');
    // The autopilot works the page for the user, and asks its questions beside it: pressing those closes nothing.
    const isAside = path.some((each) => each instanceof HTMLElement && each.dataset.qzAutopilotIgnore !== undefined);
    if (!path.includes(element) && !path.includes(anchor) && !isAnswer && !isAside) close();
  };
  const closeByKey = (event: KeyboardEvent) => {
    keepKeysFromCanvas(event);
    if (event.key !== 'Escape' || event.defaultPrevented) return;
    event.preventDefault();
    close();
  };

  // The popover lies outside the thing that its anchor belongs to, such as one map: words that are left in its fields are for that one
  // alone.
  const about = anchor.closest<HTMLElement>('[data-about]')?.dataset.about;
  if (about) element.dataset.about = `${about} ${element.ariaLabel}`;
  else delete element.dataset.about;
  element.popover = 'manual';
  element.tabIndex = -1;
  // What opens out of another popover lies in it, so that using it leaves the outer one open.
  (anchor.closest('[popover]') ?? floatingParent()).append(element);
  element.showPopover({ source: anchor });
  anchor.ariaExpanded = 'true';
  open.set(anchor, { element, close });
  (element.querySelector<HTMLElement>('[autofocus]') ?? element).focus({ preventScroll: true });
  for (const type of ['pointerdown', 'focusin', 'wheel']) {
    document.addEventListener(type, closeFromOutside, { capture: true, passive: true, signal });
  }
  // A press in a frame is not heard here; in another window one may fetch what to paste.
  window.addEventListener('blur', () => document.activeElement instanceof HTMLIFrameElement && close(), { signal });
  closeWithAnchor.observe(anchor);
  signal.addEventListener('abort', () => closeWithAnchor.disconnect());
  element.addEventListener('keydown', closeByKey, { signal });
  return signal;
}

/** An empty popover with a name, for `openPopover`. */
export const popoverElement = (ariaLabel: string, className = ''): HTMLElement =>
  Object.assign(document.createElement('div'), { className: `qz-popover ${className}`, role: 'dialog', ariaLabel });

/** Closes what is open beside this anchor. */
export const closePopover = (anchor: HTMLElement): void => open.get(anchor)?.close();

/** Closes menus and other popovers, all or those inside an element. */
export function closePopovers(inside: Element = document.body): void {
  for (const { element, close } of [...open.values()]) if (element !== inside && inside.contains(element)) close();
}
