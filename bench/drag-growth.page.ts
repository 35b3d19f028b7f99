import type { Benchmark } from './benchmark.ts';
import { dragInEditor, openCanvas } from './support/dragging.ts';

const { editor, show } = await openCanvas(1000, 10_000);

/** Dragging a component on a page of 10,000, against one of 1,000. */
export default { limit: 1.26, ours: () => dragOnPage(10_000), bare: () => dragOnPage(1000) } satisfies Benchmark;

async function dragOnPage(count: number): Promise<number> {
  await show(count);
  // The browser goes on painting what lies out of sight.
  await new Promise((resolve) => setTimeout(resolve, 1000));
  return dragInEditor(editor, 1);
}
