/*
 * Checks that a copied text is what gets pasted until the write to the system's clipboard is
 * taken, refused or given up on, and that a later copy from a field wins over it.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { clipboardReady, comingCopy, copyToClipBoard4 } from './clipboard.ts';

test.each([
  { system: 'takes a copy', writing: () => Promise.resolve() },
  { system: 'refuses it', writing: () => Promise.reject(new Error('Denied')) },
  { system: 'never answers', writing: () => new Promise<void>(() => {}) },
])('until the system $system, that is pasted, and afterwards what comes from elsewhere', async ({ writing }) => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  vi.spyOn(navigator.clipboard, 'writeText').mockImplementation(writing);
  // The returned promise rejects when the write does, so the refusal is swallowed here.
  copyToClipBoard4('copied').catch(() => {});
  expect(comingCopy()?.getData('text/plain')).toBe('copied');
  // Runs the time limit out at once, which alone ends the write that never answers.
  vi.runAllTimers();
  await clipboardReady();
  expect(comingCopy()).toBeUndefined();
  vi.useRealTimers();
});

test('while the system has not taken a copy yet, what a field copies since is pasted', async () => {
  vi.spyOn(navigator.clipboard, 'writeText').mockReturnValue(new Promise(() => {}));
  void copyToClipBoard4('Copied before');
  const field = Object.assign(document.createElement('input'), { value: 'From a field' });
  document.body.append(field);
  field.select();
  await userEvent.keyboard('{Control>}cv{/Control}');
  expect(field.value).toBe('From a field');
  field.remove();
});
