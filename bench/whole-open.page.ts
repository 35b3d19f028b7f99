import { amount, type Benchmark, elapsed } from './benchmark.ts';
import { settled } from './support/dragging.ts';
import { openEditor, painted } from './support/editor.ts';
import { storedPage } from './support/stored-page.ts';

const editor = await openEditor();
editor.SCALE = 0.1;

/** Going to a page of 10,000 components that are all in view, against one of 1,000: each is laid out once, however many come after it. */
export default { limit: 11, pairs: 5, ours: open(amount(10_000, 200)), bare: open(amount(1000, 100)) } satisfies Benchmark;

function open(count: number): () => Promise<number> {
  const text = storedPage(count);
  return async () => {
    await editor.show(storedPage(1));
    await settled();
    const time = await elapsed(async () => {
      await editor.show(text);
      await painted();
    });
    const drawn = editor.canvas.pages.querySelectorAll('.qzWFCompCls').length;
    if (drawn < count) throw new Error(`Only ${drawn} are drawn`);
    return time;
  };
}
