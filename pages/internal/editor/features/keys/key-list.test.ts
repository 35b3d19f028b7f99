/*
 * Runs the list of shortcuts in a real browser, with a canvas set up anew by each test that needs
 * one. The first test compares the rows while editing with those in play mode, the second checks
 * from which focus "?" opens the list, and the last checks the wording of single keys without a
 * canvas.
 */
import '#styles/index.css';
import { expect, test } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import { canvasAtHand } from '../../testing/canvas-at-hand.ts';
import { preview } from '../preview/feature.ts';
import { keyList } from './feature.ts';
import { keyWords } from './key-list.ts';

test('“?” lists what keys do now, also those that no menu names, and for who only looks no others', async () => {
  const { editor } = await canvasAtHand(keyList, preview);
  const dialog = screen.getByRole('dialog', { name: 'Keyboard shortcuts' });
  // Opens the list, reads each row as "label: keys" and closes it again, so that it can be called
  // once in each mode.
  const rows = async () => {
    await userEvent.keyboard('?');
    await expect.element(dialog).toBeVisible();
    const found = [...dialog.element().querySelectorAll('dt')].map(
      (term) => `${term.textContent}: ${term.nextElementSibling?.textContent}`,
    );
    await userEvent.keyboard('{Escape}');
    // The dialog has to be gone before the next reading, or that one could find the old rows.
    await expect.element(dialog).not.toBeInTheDocument();
    return found;
  };
  const whileEditing = await rows();
  expect(whileEditing).toEqual(expect.arrayContaining(['Select the next element: Alt+→', 'Duplicate: Ctrl+D', 'Zoom in: Ctrl++']));
  expect(whileEditing).not.toContain('Next page: →');
  // The preview feature answers Ctrl+P. The check of `PLAYMODE` makes sure that the second reading
  // really happens in the other mode.
  await userEvent.keyboard('{Control>}p{/Control}');
  expect(editor.PLAYMODE).toBe(true);
  const whilePlaying = await rows();
  expect(whilePlaying).toEqual(expect.arrayContaining(['Next page: →', 'Zoom in: Ctrl++', 'Keyboard shortcuts: ?']));
  // Joined into one text, so that the word is found in any row, whatever its key.
  expect(whilePlaying.join()).not.toContain('Duplicate');
});

test('“?” lists the keys from a button, too, but not from a text', async () => {
  await canvasAtHand(keyList);
  const dialog = screen.getByRole('dialog', { name: 'Keyboard shortcuts' });
  const place = Object.assign(document.createElement('div'), { innerHTML: '<input><button>Share</button>' });
  document.body.append(place);
  await userEvent.click(place.children[0] as Element);
  // The question mark goes into the input, and Tab then moves the focus to the button beside it,
  // ready for the second press.
  await userEvent.keyboard('?{Tab}');
  await expect.element(dialog).not.toBeInTheDocument();
  expect([(place.children[0] as HTMLInputElement).value, document.activeElement]).toEqual(['?', place.children[1]]);
  await userEvent.keyboard('?');
  await expect.element(dialog).toBeVisible();
  place.remove();
});

// "Ctrl++" is the case to watch: its last plus is the key itself and not a separator.
test.each([
  ['Ctrl+Shift+g', false, 'Ctrl+Shift+G'],
  ['Ctrl+Shift+g', true, '⌘⇧G'],
  ['Ctrl++', false, 'Ctrl++'],
  [' ', false, 'Space'],
])('the key "%s" (on a Mac: %s) reads %s', (key, isMac, words) => expect(keyWords(key, isMac)).toBe(words));
