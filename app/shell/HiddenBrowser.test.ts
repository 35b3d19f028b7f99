/*
 * Follows one hidden browser through four windows on a fake clock, with a story of its starts and
 * ends to compare.
 */
import { EventEmitter } from 'node:events';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Browser } from './browser.ts';
import { HiddenBrowser } from './HiddenBrowser.ts';

test('the hidden browser ends a while after its last window, and the next window waits until it has gone', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const story: string[] = [];
  const end = async () => {
    story.push('ending');
    await new Promise((resolve) => setTimeout(resolve, 60_000));
    story.push('ended');
  };
  const hidden = new HiddenBrowser(async () => {
    story.push('started');
    return Object.assign(new EventEmitter(), { open: async () => new EventEmitter(), end }) as unknown as Browser;
  });
  const open = () => hidden.open('render.html', { hidden: true });

  (await open()).emit('closed');
  // Opening the second clears the timer that the first one's closing has set. With the third still
  // open, closing the second sets none.
  const [second, third] = [await open(), await open()];
  second.emit('closed');
  await vi.advanceTimersByTimeAsync(30_000);
  expect(story).toEqual(['started']);

  third.emit('closed');
  await vi.advanceTimersByTimeAsync(30_000);
  // Ending began 5 seconds after the last window closed and takes 60, so 35 are left. The clock
  // must move while `open` waits, or it would never resolve.
  await Promise.all([open(), vi.advanceTimersByTimeAsync(60_000)]);
  expect(story).toEqual(['started', 'ending', 'ended', 'started']);
});
