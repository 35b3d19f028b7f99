import { type Benchmark, elapsed } from './benchmark.ts';
import { openEditor, painted } from './support/editor.ts';
import { storedPage } from './support/stored-page.ts';

const editor = await openEditor();

/** Opening a page of 10,000 components, against opening one of 1,000. */
export default { limit: 3, ours: open(10_000), bare: open(1000) } satisfies Benchmark;

function open(count: number): () => Promise<number> {
  const text = storedPage(count);
  return async () => {
    editor.clear();
    await painted();
    return elapsed(async () => {
      await editor.show(text);
      await painted();
    });
  };
}
