import { amount, type Benchmark, elapsed } from './benchmark.ts';
import { settled } from './support/dragging.ts';
import { openEditor, painted } from './support/editor.ts';
import { storedPage } from './support/stored-page.ts';

const editor = await openEditor();
const large = await editor.savedPage(amount(100_000, 16_000));
const small = await editor.savedPage(amount(1500, 100));

/**
 * Measures from going to a page of 100,000 components until what lies in view is painted, against going to one of 1,500, which fills the
 * window too. It takes less than half a second.
 */
export default { limit: 2.5, pairs: 5, ours: seeLarge, bare: openSmall } satisfies Benchmark;

async function seeLarge(): Promise<number> {
  await leave();
  const start = performance.now();
  const seen = new Promise<number>((resolve) => {
    const note = () => painted().then(() => resolve(performance.now() - start));
    editor.canvas.holder.addEventListener('glimpse', note, { once: true });
  });
  await editor.show(large);
  return seen;
}

async function openSmall(): Promise<number> {
  await leave();
  return elapsed(async () => {
    await editor.show(small);
    await painted();
  });
}

async function leave(): Promise<void> {
  await editor.show(storedPage(1));
  await settled();
}
