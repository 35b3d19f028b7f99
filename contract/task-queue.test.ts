/*
 * Checks that queued work keeps its order when an earlier piece fails.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { taskQueue } from './task-queue.ts';

test('work waits for what came before it, also for what fails', async () => {
  const [inTurn, told] = [taskQueue(), [] as string[]];
  const slow = inTurn(async () => {
    await wait(20);
    told.push('slow');
    throw new Error('no');
  });
  const next = inTurn(() => told.push('next'));
  await expect(slow).rejects.toThrow('no');
  // `push` returns the new length: 2 means that 'slow' was already in the list.
  expect(await next).toBe(2);
  expect(told).toEqual(['slow', 'next']);
});
