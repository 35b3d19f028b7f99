import type { Page } from 'playwright';
import { Stage } from '../tests/co-editing/Stage.ts';
import { Windows } from '../tests/co-editing/Windows.ts';
import { amount, type Benchmark } from './benchmark.ts';

const stage = await Stage.build();
const windows = await Windows.start(stage);
const [writer, reader] = [await windows.open(1), await windows.open(2)] as [Page, Page];
await windows.quiet();
const times = amount(20, 2);

/**
 * Measures from a write in one window to the redrawn component in the other, against a bare message over the same socket that moves an
 * element.
 */
export default {
  limit: 1.25,
  ours: () => measure('write'),
  bare: () => measure('message'),
  async tearDown() {
    await windows.end();
    await stage.close();
  },
} satisfies Benchmark;

/** The sum of several, because each waits for the next frame. */
async function measure(kind: 'write' | 'message'): Promise<number> {
  let sum = 0;
  for (let time = 0; time < times; time++) {
    const moved = reader.evaluateHandle((kind) => ({ time: hands.nextMove(kind) }), kind);
    const waiting = await moved;
    const started = await writer.evaluate((kind) => hands.move(kind), kind);
    sum += (await waiting.evaluate(({ time }) => time)) - started;
  }
  return sum;
}
