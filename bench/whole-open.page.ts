import { amount, type Benchmark, elapsed } from './benchmark.ts';
import { settled } from './support/dragging.ts';
import { openEditor, painted } from './support/editor.ts';
import { storedPage } from './support/stored-page.ts';

const count = amount(10_000, 200);
const text = storedPage(count);
const editor = await openEditor();
editor.SCALE = 0.1;
await editor.show(text);
const markup = editor.canvas.pages.innerHTML;

/**
 * Going to a page of 10,000 components that are all in view, against the bare browser inserting the same finished markup: both have as many
 * elements to lay out and to paint, which costs more for each the more there are.
 */
export default {
  limit: 2.3,
  pairs: 7,
  ours: open(() => editor.show(text)),
  bare: open(() => {
    editor.canvas.pages.innerHTML = markup;
  }),
} satisfies Benchmark;

function open(fill: () => unknown): () => Promise<number> {
  return async () => {
    editor.clear();
    await editor.show(storedPage(1));
    await settled();
    const time = await elapsed(async () => {
      await fill();
      await painted();
    });
    const drawn = editor.canvas.pages.querySelectorAll('.qzWFCompCls').length;
    if (drawn < count) throw new Error(`Only ${drawn} are drawn`);
    return time;
  };
}
