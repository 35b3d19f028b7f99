/*
 * Checks which parts of a page are hidden after stepping back, and that they return over several
 * frames.
 */
import { expect, test } from 'vitest';
import { stepBack } from './stepping-back.ts';

test('the parts of a page step back, but for the one with the focus, and come back part by part, even if it was put away meanwhile', async () => {
  const page = document.body.appendChild(document.createElement('div'));
  page.innerHTML = '<div class="layer-part"><div><button></button></div></div>'.repeat(25);
  const [first, ...others] = page.querySelectorAll('button');
  first?.focus();
  const shown = () => [...page.querySelectorAll('button')].filter((button) => button.checkVisibility());
  const comeBack = stepBack();
  expect([shown(), document.activeElement]).toEqual([[first], first]);
  const coming = comeBack();
  // The call runs on its own up to its first wait: 4 of the 24 hidden parts are back, which makes
  // 5 with the focused one.
  expect(shown().length).toBeLessThan(others.length);
  await coming;
  expect(shown()).toHaveLength(25);
  const comeBackLater = stepBack();
  page.remove();
  await comeBackLater();
  expect(page.querySelector('[style*=hidden]')).toBeNull();
});
