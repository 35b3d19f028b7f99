import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { holdLetters } from './hold-letters.ts';

test('what is typed before its field is there goes into it, and the Enter after it too', async () => {
  document.body.innerHTML = '<input>';
  const field = document.querySelector('input') as HTMLInputElement;
  const entered: string[] = [];
  field.addEventListener('keydown', ({ key }) => key === 'Enter' && entered.push(field.value));
  let open = () => {};
  const opening = new Promise<void>((resolve) => {
    open = resolve;
  });
  window.addEventListener('keydown', (event) => void holdLetters(event, opening), { once: true });
  await userEvent.keyboard('Scan cards{Enter}');
  field.focus();
  open();
  await expect.poll(() => entered).toEqual(['Scan cards']);
});
