import { amount, type Benchmark, elapsed } from './benchmark.ts';
import { openEditor, painted } from './support/editor.ts';
import { storedPage } from './support/stored-page.ts';

const editor = await openEditor();
await editor.show(storedPage(amount(5000, 200)));
const chosen = editor.page?.childComponents.data.slice(0, amount(1000, 50)) ?? [];
const markup = chosen.map(({ element }) => element.outerHTML).join('');

/** Copying 1,000 of 5,000 components and deleting the copies, against the bare browser inserting and removing the same markup. */
export default {
  limit: 5,
  async ours() {
    editor.selectItems(chosen);
    await painted();
    return elapsed(async () => {
      await editor.editManager.duplicateComponent();
      // All in this frame, as the bare browser does it.
      editor.redrawNow();
      await painted();
      editor.editManager.deleteComponent();
      await painted();
    });
  },
  bare: () =>
    elapsed(async () => {
      const copies = document.createElement('div');
      copies.innerHTML = markup;
      editor.page?.element.append(copies);
      await painted();
      copies.remove();
      await painted();
    }),
} satisfies Benchmark;
