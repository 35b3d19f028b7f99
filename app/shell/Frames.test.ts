/*
 * Checks on a fake clock when `whenHanging` ends. A made-up page and browser stand in for both
 * protocol sessions: one delays each frame's answer, the other reports processor time that grows
 * with the clock. Three watches run side by side, and each writes its name down when it ends.
 */
import { EventEmitter } from 'node:events';
import { expect, onTestFinished, test, vi } from 'vitest';
import { Frames } from './Frames.ts';
import type { ProtocolSession } from './protocol.ts';

// The clock of a test moves the global one alone.
vi.mock('node:timers/promises', () => ({
  setTimeout: (time: number, value: unknown) => new Promise((resolve) => setTimeout(resolve, time, value)),
}));

/** A page whose frames answer after so many milliseconds, and whose processes get that share of a processor. */
function openFrames(delays: readonly number[], share: number) {
  const after = (delay: number) => new Promise((resolve) => setTimeout(resolve, delay, {}));
  const page = Object.assign(new EventEmitter(), { session: (id: string) => ({ send: () => after(delays[Number(id)] ?? 0) }) });
  const start = Date.now();
  // By the fake clock, a share of 0.9 makes 9 seconds of work in the 10 that a frame has to
  // answer, above `leastWork`; 0.2 makes 2, below it.
  const send = async () => ({ processInfo: [{ type: 'renderer', id: 7, cpuTime: (share * (Date.now() - start)) / 1000 }] });
  const frames = new Frames(page as unknown as ProtocolSession, { send } as unknown as ProtocolSession);
  // `Frames` must exist by now, as it learns of frames from these events alone.
  for (const id of delays.keys()) page.emit('Target.attachedToTarget', { sessionId: String(id), targetInfo: { targetId: `frame ${id}` } });
  return frames;
}

test('a frame hangs that works and answers nothing, not one that is slow or gets no time to answer', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const over = new AbortController();
  const told: string[] = [];
  const hear = async (name: string, delays: readonly number[], share: number) => {
    await openFrames(delays, share).whenHanging(over.signal);
    told.push(name);
  };
  // An answer after 8 seconds comes within the patience of 10, so the work done is not even
  // compared.
  void hear('slow', [10, 8000], 0.9);
  void hear('on a busy machine', [10, 20_000], 0.2);
  void hear('hanging', [10, 1e9], 0.9);
  await vi.advanceTimersByTimeAsync(15_000);
  expect(told).toEqual(['hanging']);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(told).toEqual(['hanging']);
  over.abort();
  // The signal is looked at between rounds only, and the longest round takes 10.2 seconds.
  await vi.advanceTimersByTimeAsync(15_000);
  expect(told).toHaveLength(3);
});
