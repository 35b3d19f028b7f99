import type { Page } from 'playwright';
import { Windows } from '../tests/co-editing/startWindows.ts';
import type { Benchmark } from './benchmark.ts';

const windows = await Windows.start();
const [writer, reader] = [await windows.open(1), await windows.open(2)] as [Page, Page];
await windows.quiet();
const times = 20;

/** From a write in one window to the redrawn component in the other, against a bare message over the same socket that moves an element. */
export default {
  limit: 2,
  ours: () => measure('write'),
  bare: () => measure('message'),
  tearDown: () => windows.end(),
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
