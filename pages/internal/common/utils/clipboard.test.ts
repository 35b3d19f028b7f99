import { expect, test, vi } from 'vitest';
import { clipboardReady, comingCopy, copyToClipBoard4 } from './clipboard.ts';

test.each([
  { system: 'takes a copy', writing: () => Promise.resolve() },
  { system: 'refuses it', writing: () => Promise.reject(new Error('Denied')) },
  { system: 'never answers', writing: () => new Promise<void>(() => {}) },
])('until the system $system, that is pasted, and afterwards what comes from elsewhere', async ({ writing }) => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  vi.spyOn(navigator.clipboard, 'writeText').mockImplementation(writing);
  copyToClipBoard4('copied').catch(() => {});
  expect(comingCopy()?.getData('text/plain')).toBe('copied');
  vi.runAllTimers();
  await clipboardReady();
  expect(comingCopy()).toBeUndefined();
  vi.useRealTimers();
});
