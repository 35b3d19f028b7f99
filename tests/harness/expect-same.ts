import type { Page } from 'playwright';
import { expect } from 'vitest';

/** Waits until both windows show the same, whichever of them is still following the other. */
export async function expectSame(one: Page, other: Page, read: (page: Page) => Promise<unknown>): Promise<void> {
  const bothRead = async () => {
    const [first, second] = await Promise.all([read(one), read(other)]);
    return JSON.stringify(first) === JSON.stringify(second) ? 'the same' : { first, second };
  };
  await expect.poll(bothRead).toBe('the same');
}
