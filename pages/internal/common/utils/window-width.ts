let width = innerWidth;
addEventListener('resize', () => (width = innerWidth), { capture: true });

/** In pixels. The browser itself lays out the whole page before it answers, which takes long in the middle of drawing. */
export const windowWidth = (): number => width;
