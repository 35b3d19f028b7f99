let width = innerWidth;
addEventListener('resize', () => (width = innerWidth), { capture: true });

/**
 * The width of the window in pixels. Asked for it, the browser itself would lay out the whole page first, which is slow in the middle of
 * drawing.
 */
export const windowWidth = (): number => width;
