/*
 * Keystrokes made before a field has focus must reach it once it opens, the letters first and
 * Enter last.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { keysWaitFor } from '#common/utils/keys.ts';
import { holdLetters } from './hold-letters.ts';

test.each([
  { _: 'before its field is there', wait: (opening: Promise<void>) => opening },
  { _: 'while the code of its field loads', wait: keysWaitFor<void> },
])('what is typed $_ goes into it, and the Enter after it too', async ({ wait }) => {
  document.body.innerHTML = '<input>';
  const field = document.querySelector('input') as HTMLInputElement;
  const entered: string[] = [];
  field.addEventListener('keydown', ({ key }) => key === 'Enter' && entered.push(field.value));
  let open = () => {};
  const opening = new Promise<void>((resolve) => {
    open = resolve;
  });
  // Only the first key comes through here; `holdLetters` has to catch the later ones itself.
  window.addEventListener('keydown', (event) => void holdLetters(event, wait(opening)), { once: true });
  await userEvent.keyboard('Scan cards{Enter}');
  // The field needs focus before `open()`, since `holdLetters` looks for a focused text field once
  // its wait ends.
  field.focus();
  open();
  await expect.poll(() => entered).toEqual(['Scan cards']);
});
