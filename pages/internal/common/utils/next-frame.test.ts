/*
 * Checks the queue of work for the next frame: the browser's own frame empties it in the first
 * test, a direct call in the second.
 */
import { expect, test } from 'vitest';
import { doAllThatIsDue, inNextFrame, notInNextFrame } from './next-frame.ts';

test('what fails in a frame leaves the rest to be done, and the same is done once', async () => {
  const heard: string[] = [];
  const count = () => heard.push('done');
  const errors: unknown[] = [];
  const note = (event: ErrorEvent) => {
    // Keeps the error that `reportError` raises from counting as uncaught, which would fail the
    // run.
    event.preventDefault();
    errors.push(event.error);
  };
  window.addEventListener('error', note, { once: true });
  inNextFrame(() => {
    throw new Error('broken');
  });
  inNextFrame(count);
  inNextFrame(count);
  await expect.poll(() => heard).toEqual(['done']);
  expect(errors).toEqual([expect.objectContaining({ message: 'broken' })]);
});

test('what ends another in the same frame keeps it from being done', () => {
  const heard: string[] = [];
  const drawing = () => heard.push('drawn');
  // Queued first, so that it runs while the drawing is still due.
  inNextFrame(() => notInNextFrame(drawing));
  inNextFrame(drawing);
  doAllThatIsDue();
  expect(heard).toEqual([]);
});
