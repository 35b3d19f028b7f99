import { expect, test } from 'vitest';
import { stepBack } from './stepping-back.ts';

test('a page steps back part by part, keeps the focus, and can be used again afterwards, even if it was put away meanwhile', async () => {
  const page = document.body.appendChild(document.createElement('div'));
  page.innerHTML = '<div class="layer-part"><button></button></div>'.repeat(25);
  const [first, ...others] = page.querySelectorAll('button');
  first?.focus();
  const comeBack = await stepBack();
  expect(others.every((button) => button.closest('[inert]'))).toBe(true);
  expect(document.activeElement).toBe(first);
  page.remove();
  await comeBack();
  expect(page.querySelector('[inert]')).toBeNull();
});
