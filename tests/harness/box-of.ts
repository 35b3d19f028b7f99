import type { Locator } from 'playwright';
import { soon } from './patience.ts';

/** The box of a thing in the window once it has come to rest: what was drawn just now may still be on its way. */
export function boxOf(thing: Locator): Promise<{ x: number; y: number; width: number; height: number }> {
  return soon(async () => {
    await (await thing.elementHandle())?.waitForElementState('stable');
    return (await thing.boundingBox()) ?? Promise.reject(new Error(`${thing} is not to be seen`));
  });
}
