/*
 * Drives an allowance of 100 in 60 minutes on a faked clock: 60 and 40 fit ada exactly, Ada's 50
 * between them is refused, and only after 61 minutes is all free again.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { Allowance } from './Allowance.ts';

test('each has an allowance of their own, and has it again when the time is over', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const bytes = new Allowance(100, 60);
  expect([bytes.take('ada', 60), bytes.take('Ada', 50), bytes.take('ada', 40), bytes.take('grace', 100)]).toEqual([
    true,
    false,
    true,
    true,
  ]);
  vi.advanceTimersByTime(59 * 60_000);
  expect(bytes.take('ada')).toBe(false);
  vi.advanceTimersByTime(2 * 60_000);
  expect(bytes.take('ada', 100)).toBe(true);
});
