import { amount, type Benchmark } from './benchmark.ts';
import { openWindow, settled, slowFrames } from './support/dragging.ts';
import { storedPage } from './support/stored-page.ts';

const [all, some] = [amount(100_000, 5000), amount(20_000, 1000)];
const { editor, pageOf } = await openWindow({ all: storedPage(all), some: storedPage(some) });

/** Panning over 100,000 components seen from afar, against 20,000 of which as many are in sight: a step must not ask those that are out of it. */
export default { limit: 1.3, pairs: 5, ours: () => panOver('all'), bare: () => panOver('some') } satisfies Benchmark;

async function panOver(page: string): Promise<number> {
  await editor.viewPage(pageOf(page));
  editor.zoomTo(0.4);
  editor.centerOn({ x: 750, y: 4000 });
  // What lies around the view comes over many frames.
  do await settled();
  while (editor.page?.isBehind);
  return slowFrames(() => editor.canvas.holder.scrollBy({ top: 18, behavior: 'instant' }));
}
