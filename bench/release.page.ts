import { amount, type Benchmark, elapsed } from './benchmark.ts';
import { openCanvas, pressFirst, settled } from './support/dragging.ts';
import { painted } from './support/editor.ts';

const all = amount(10_000, 200);
const few = amount(2000, 100);
const { editor, show } = await openCanvas(few, all);

/**
 * Letting go of one shape after zooming out and in, on a page of 10,000 against one of 2,000. That fills all that is drawn around the window
 * too; one of 1,000 has half as many elements there.
 */
export default { limit: 1.3, pairs: 5, ours: () => release(all), bare: () => release(few) } satisfies Benchmark;

async function release(count: number): Promise<number> {
  await show(count);
  for (const scale of [0.1, 1]) {
    editor.zoomTo(scale);
    editor.showPageStart();
    await painted();
  }
  await settled();
  let time = 0;
  // One frame alone is too short to compare.
  for (const way of [40, -30, 40, -30]) {
    const send = pressFirst(editor, 1);
    send('pointermove', way, way);
    await settled();
    time += await elapsed(() => {
      send('pointerup', way, way);
      return painted();
    });
  }
  return time;
}
