/*
 * Records the longest gap between animation frames while a saved page opens, for a large and a
 * smaller text. Both texts are made once, and each run first goes to a page of one component, so
 * that its opening starts from the same state.
 */
import { amount, type Benchmark } from './benchmark.ts';
import { settled } from './support/dragging.ts';
import { openEditor, painted } from './support/editor.ts';
import { storedPage } from './support/stored-page.ts';

const editor = await openEditor();

/** The longest time for which the window stands still while a page of 100,000 components opens, against one of 10,000. */
export default { limit: 4, pairs: 5, ours: await open(amount(100_000, 2000)), bare: await open(amount(10_000, 200)) } satisfies Benchmark;

async function open(count: number): Promise<() => Promise<number>> {
  const text = await editor.savedPage(count);
  return async () => {
    await editor.show(storedPage(1));
    await settled();
    let [isOpen, longest, last] = [false, 0, performance.now()];
    // A blocked window delays the next frame, so frames at 0, 16 and 216 ms give 200.
    const look = () => {
      const now = performance.now();
      longest = Math.max(longest, now - last);
      last = now;
      if (!isOpen) requestAnimationFrame(look);
    };
    requestAnimationFrame(look);
    await editor.show(text);
    await painted();
    isOpen = true;
    return longest;
  };
}
