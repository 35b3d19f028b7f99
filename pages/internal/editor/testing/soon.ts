import { vi } from 'vitest';

/** Tries until it succeeds, as long as `expect.poll` does here. */
export const soon = <Value>(look: () => Value | Promise<Value>): Promise<Value> => vi.waitFor(look, 60_000);
