/**
 * Waits for the next animation frame, then for a timeout set in it.
 */
export const nextFrame = (): Promise<void> => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
