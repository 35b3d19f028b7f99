/**
 * Of keys a frame is believed no others: it could delete what is selected. The browser knows of each press but that of Escape.
 */
export const isForBoard = ({ key = '', ctrlKey, metaKey }: KeyboardEventInit): boolean =>
  key === 'Escape' || ((ctrlKey === true || metaKey === true) && /^[zys0+=-]$/i.test(key) && navigator.userActivation.isActive);

/** Presses it as if it had been pressed on the board. */
export function pressOn(element: HTMLElement, key: KeyboardEventInit): void {
  element.dispatchEvent(new KeyboardEvent('keydown', { ...key, bubbles: true, cancelable: true, composed: true }));
}
