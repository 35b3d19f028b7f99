import { focusedElement, isTextField, targetOf } from '#common/utils/focus.ts';

/** The `mousedown` of a panel or toolbar: its buttons leave the keys, and what is selected, to the text that somebody writes in a component. */
export function leaveKeysToText(event: Event): void {
  const ground = globalThis.qz_main?.editorController?.inside?.element;
  const isWriting = ground?.contains(document.activeElement) && isTextField(focusedElement());
  if (isWriting && targetOf(event)?.closest('button')) event.preventDefault();
}
