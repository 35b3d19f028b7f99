import { amount, type Benchmark } from './benchmark.ts';
import { dragInEditor, openCanvas } from './support/dragging.ts';

const [few, many] = [amount(1000, 50), amount(10_000, 100)];
const { editor, show } = await openCanvas(few, many);

/** Dragging a component on a page of 10,000, against one of 1,000. */
export default { limit: 1.26, ours: () => dragOnPage(many), bare: () => dragOnPage(few) } satisfies Benchmark;

async function dragOnPage(count: number): Promise<number> {
  await show(count);
  // The browser goes on painting what lies out of sight.
  await new Promise((resolve) => setTimeout(resolve, amount(1000, 10)));
  return dragInEditor(editor, 1);
}
