import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { amount, type Benchmark, elapsed } from './benchmark.ts';
import { openCanvas, pressFirst, settled } from './support/dragging.ts';
import { painted } from './support/editor.ts';

const all = amount(10_000, 200);
const few = amount(1000, 100);
const { editor, show } = await openCanvas(few, all);
const steps = amount(20, 3);

/** A whole drag of everything, from the press to the frame after the release, on a page of 10,000 against one of 1,000. */
export default { limit: 4, pairs: 5, ours: () => dragAll(all), bare: () => dragAll(few) } satisfies Benchmark;

async function dragAll(count: number): Promise<number> {
  await show(count);
  editor.selectAll();
  await settled();
  const time = await elapsed(async () => {
    const send = pressFirst(editor, count);
    for (let step = 1; step <= steps; step++) {
      send('pointermove', step * 5, step * 4);
      await painted();
    }
    send('pointerup', steps * 5, steps * 4);
    await painted();
  });
  QZ_ChangeManager.execUndo();
  return time;
}
