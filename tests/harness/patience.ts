import { setTimeout as pause } from 'node:timers/promises';

/** In milliseconds: longer than any step takes where many programs share a slow machine. Only what never comes is waited for so long. */
export const patience = 120_000;

/** Tries until it succeeds. Benchmarks use it too, where there is no test runner. */
export async function soon<Value>(work: () => Value | Promise<Value>): Promise<Value> {
  for (const end = Date.now() + patience; ; await pause(100)) {
    try {
      return await work();
    } catch (error) {
      if (Date.now() > end) throw error;
    }
  }
}
