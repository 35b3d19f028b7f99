/*
 * Opens the size menu with a real click and real keys, because an Enter that also pressed the
 * newly focused button would bring the menu back.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { openSizeMenu } from './formats.ts';

test('Enter takes the size of that name, and the menu stays closed', async () => {
  const anchor = document.createElement('button');
  const picked: unknown[] = [];
  anchor.addEventListener('click', () => openSizeMenu(anchor, undefined, ({ preset }) => picked.push(preset)));
  document.body.replaceChildren(anchor);
  await userEvent.click(anchor);
  await userEvent.keyboard('poster{Enter}');
  expect(picked).toEqual(['poster']);
  expect(page.getByRole('dialog').elements()).toEqual([]);
});
