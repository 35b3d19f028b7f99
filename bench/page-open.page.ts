import { type Benchmark, elapsed } from './benchmark.ts';
import { openEditor, painted, storedPage } from './support/editor.ts';

const editor = await openEditor();
const text = storedPage(5000);
await editor.show(text);
// The editor draws what is far from the view only when the user comes near.
for (const component of editor.page?.childComponents ?? []) component.renderNow();
const markup = editor.canvas.pages.innerHTML;

/** Opening a page of 5,000 components, against the bare browser inserting the same finished markup in the same place. */
export default {
  limit: 2,
  ours: fromEmpty(() => editor.show(text)),
  bare: fromEmpty(() => {
    editor.canvas.pages.innerHTML = markup;
  }),
} satisfies Benchmark;

function fromEmpty(fill: () => unknown): () => Promise<number> {
  return async () => {
    editor.clear();
    await painted();
    return elapsed(async () => {
      await fill();
      await painted();
    });
  };
}
