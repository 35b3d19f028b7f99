/**
 * Whether a key that a frame reports may act on the board. All others are refused, as one could delete what is selected. The browser
 * confirms that the user has pressed a key, but not for Escape.
 */
export const isForBoard = ({ key = '', ctrlKey, metaKey }: KeyboardEventInit): boolean =>
  key === 'Escape' || ((ctrlKey === true || metaKey === true) && /^[zys0+=-]$/i.test(key) && navigator.userActivation.isActive);

/** Presses a key that a frame reports as if it had been pressed on the board. */
export function pressOn(element: HTMLElement, key: KeyboardEventInit): void {
  element.dispatchEvent(new KeyboardEvent('keydown', { ...key, bubbles: true, cancelable: true, composed: true }));
}
