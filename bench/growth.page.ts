import { amount, type Benchmark, elapsed } from './benchmark.ts';
import { settled } from './support/dragging.ts';
import { openEditor, painted } from './support/editor.ts';
import { storedPage } from './support/stored-page.ts';

const editor = await openEditor();

/**
 * Going from another page to one of 10,000 components, as the editor saves them, against going to one of 1,500: that fills the window too, so
 * both sides draw as much. One of 1,000 ends within the window, and had a quarter less to draw.
 */
export default { limit: 3, ours: await open(amount(10_000, 200)), bare: await open(amount(1500, 100)) } satisfies Benchmark;

async function open(count: number): Promise<() => Promise<number>> {
  await editor.show(storedPage(count));
  const text = editor.page?.formXML() ?? '';
  return async () => {
    await editor.show(storedPage(1));
    await settled();
    return elapsed(async () => {
      await editor.show(text);
      await painted();
    });
  };
}
