import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { followers } from '#editor/model/render-queue.ts';
import { amount, type Benchmark, elapsed } from './benchmark.ts';
import { openCanvas, pressFirst, settled } from './support/dragging.ts';
import { painted, until } from './support/editor.ts';

const all = amount(100_000, 5000);
const { editor, show } = await openCanvas(1000, all);

/** Letting go of all that was dragged, until the panel is filled again, on a page of 100,000 against one of 1,000. */
export default { limit: 12, pairs: 5, ours: () => release(all), bare: () => release(1000) } satisfies Benchmark;

async function release(count: number): Promise<number> {
  await show(count);
  const send = pressFirst(editor, count);
  send('pointermove', 40, 30);
  await settled();
  const time = await elapsed(async () => {
    send('pointerup', 40, 30);
    await painted();
    // It follows nothing during a drag.
    await until(() => editor.lastSetting !== null && followers.has(editor.lastSetting), 'No panel came');
  });
  QZ_ChangeManager.execUndo();
  return time;
}
