import { vi } from 'vitest';

/** In milliseconds: longer than any step takes where many programs share a slow machine. Only what never comes is waited for so long. */
export const patience = 120_000;

/** Tries until it succeeds. */
export const soon = <Value>(work: () => Value | Promise<Value>): Promise<Value> => vi.waitFor(work, { timeout: patience, interval: 100 });
