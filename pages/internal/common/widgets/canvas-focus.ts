import { focusedElement, isTextField, targetOf } from '../utils/focus.ts';

interface Editor {
  disableShortcuts(): void;
  enableShortcuts(): void;
  redrawNow(): void;
  readonly isCovered: boolean;
}

/** The editor, on a page that has one. */
const editor = () => (globalThis.qz_main as { editorController?: Partial<Editor> } | undefined)?.editorController;

/** The editor's keyboard shortcuts rest while a field has the focus. */
export const restShortcuts = (): void => editor()?.disableShortcuts?.();
export const wakeShortcuts = (): void => editor()?.enableShortcuts?.();

/** The editor fills its panels with the next frame; a key that starts from what a field shows may come before. */
export const fillPanelsNow = (): void => editor()?.redrawNow?.();

/**
 * The canvas takes keys and the clipboard through the hidden element "qzclipboard". Pages without it leave the focus alone,
 * and a pop-up keeps it until it closes, as does what lies over the whole canvas.
 */
export function focusCanvas(from: Element): void {
  if (!from.closest('[popover]') && !editor()?.isCovered) document.getElementById('qzclipboard')?.focus({ preventScroll: true });
}

/**
 * Gives the focus back to the canvas after a choice by pointer. Whoever came by keyboard stays in the panel, and a text field keeps the
 * focus.
 */
export function leaveControl(control: EventTarget | null): void {
  if (!isTextField(focusedElement()) && !(control as Element).matches(':focus-visible')) focusCanvas(control as Element);
}

/** "?" lists the keys wherever no text is being written. */
export const asksForKeyList = (event: KeyboardEvent): boolean => event.key === '?' && !isTextField(targetOf(event));

/** The `keydown` of what takes letters and arrows itself: the canvas does not hear them. Commands with Ctrl go on to the window. */
export function keepKeysFromCanvas(event: KeyboardEvent): void {
  if (!event.ctrlKey && !event.metaKey && !asksForKeyList(event)) event.stopPropagation();
}
