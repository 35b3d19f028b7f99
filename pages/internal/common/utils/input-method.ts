/**
 * Whether an input method takes the key, as while somebody writes Japanese or an accent. Some browsers tell so of the Enter that takes a word
 * only by the code 229, as the composition has ended by then, and of the key that begins one. With Alt, a dead key may be a shortcut.
 */
export const isForInputMethod = ({ isComposing, keyCode, altKey, ctrlKey, metaKey }: KeyboardEvent): boolean =>
  isComposing || (keyCode === 229 && !(altKey || ctrlKey || metaKey));

/** No listener of the page hears such a key: what Enter, Escape or an arrow does there is between the user and the input method. */
export function keepKeysOfInputMethods(lifetime: AbortSignal): void {
  const keep = (event: KeyboardEvent) => isForInputMethod(event) && event.stopImmediatePropagation();
  window.addEventListener('keydown', keep, { capture: true, signal: lifetime });
}
