import { LinkMarks } from '#editor/features/interactions/LinkMarks.ts';
import { amount, type Benchmark, elapsed } from './benchmark.ts';
import { openCanvas, settled } from './support/dragging.ts';
import { painted, until } from './support/editor.ts';

const all = amount(100_000, 200);
const few = amount(1000, 100);
const { editor, show } = await openCanvas(few, all);
new LinkMarks(editor);

/** Selecting all, until the panel and the toolbar are filled, on a page of 100,000 against one of 1,000. */
export default { limit: 8, pairs: 5, ours: () => selectAll(all), bare: () => selectAll(few) } satisfies Benchmark;

async function selectAll(count: number): Promise<number> {
  await show(count);
  editor.selectItems([]);
  await settled();
  return elapsed(async () => {
    editor.selectAll();
    await painted();
    await until(() => editor.lastSetting?.items.length === count, 'No panel came');
  });
}
