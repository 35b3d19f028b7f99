import type { Page } from 'playwright';
import { Stage } from '../tests/co-editing/Stage.ts';
import { Windows } from '../tests/co-editing/Windows.ts';
import { amount, type Benchmark } from './benchmark.ts';

const stage = await Stage.build();
const windows = await Windows.start(stage);
const [pointer, watcher] = [await windows.open(1), await windows.open(2)] as [Page, Page];
await windows.quiet();
for (const page of [pointer, watcher]) await page.evaluate(async () => void (await qz_main.editorController?.use('cursorController')));
const { x, y, width, height } = (await pointer.locator('#qzEditorHolder').boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
const times = amount(20, 2);
let step = 0;

/**
 * Measures from a move of the pointer to the moved cursor in the other window, against a bare message over the same socket that moves an
 * element.
 */
export default {
  limit: 1.35,
  ours: () => measure(true),
  bare: () => measure(false),
  async tearDown() {
    await windows.end();
    await stage.close();
  },
} satisfies Benchmark;

/** The median of several moves, each after a rest: within a burst the sender holds moves back on purpose. */
async function measure(isOurs: boolean): Promise<number> {
  const delays: number[] = [];
  for (let time = 0; time < times; time++) {
    await pointer.waitForTimeout(50);
    const arrival = await watcher.evaluateHandle(awaitArrival, isOurs);
    const start = await pointer.evaluateHandle(awaitMove, isOurs);
    await pointer.mouse.move(x + width / 2 + (step++ % 50), y + height / 2);
    delays.push((await arrival.evaluate(({ time }) => time)) - (await start.evaluate(({ time }) => time)));
  }
  return delays.sort((one, other) => one - other)[times / 2] as number;
}

function awaitMove(isOurs: boolean): { time: Promise<number> } {
  const cursors = qz_main.cursorController as NonNullable<typeof qz_main.cursorController>;
  const time = new Promise<number>((resolve) => {
    // The pointer's listener calls this method with each move.
    cursors.moveTo = (point) => {
      resolve(performance.timeOrigin + performance.now());
      if (isOurs) Object.getPrototypeOf(cursors).moveTo.call(cursors, point);
      else qz_main.rtc?.send('unlockEditing', { pageid: '', x: point.clientX });
    };
  });
  return { time };
}

function awaitArrival(isOurs: boolean): { time: Promise<number> } {
  const element = isOurs ? (qz_main.cursorController?.layer as HTMLElement) : document.createElement('div');
  if (!isOurs) {
    qz_main.rtc?.socket?.once('updatemsg', (_name, message) => {
      element.style.translate = `${Reflect.get(message, 'x')}px`;
    });
  }
  const time = new Promise<number>((resolve) => {
    const observer = new MutationObserver(() => {
      observer.disconnect();
      resolve(performance.timeOrigin + performance.now());
    });
    observer.observe(element, { attributes: true, subtree: true });
  });
  return { time };
}
