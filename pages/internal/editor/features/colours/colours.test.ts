/*
 * Tests the favourite colours in a browser, through the same buttons and keys that a user has. The
 * helper opens the colour picker on a rectangle and returns a list that grows with each section
 * text sent to other windows, which the tests compare with the expected XML.
 */
import '#styles/index.css';
import { expect, test } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import { favouriteColors } from '#common/widgets/fields/color-picker.ts';
import { canvasAtHand } from '../../testing/canvas-at-hand.ts';
import { colours } from './feature.ts';

const button = (name: string) => screen.getByRole('button', { name, exact: true });

async function open(xml = '') {
  const { editor, add } = await canvasAtHand(colours);
  const sent: string[] = [];
  // Takes the place of the real sending and records the text.
  Object.assign(qz_main.rtc ?? {}, { sectionSync: (_name: string, text: string) => sent.push(text) });
  // The project has its favourites before the picker opens, as after loading.
  editor.takeSection('favourite-colors', xml);
  editor.selectItems([await add('QZ_Rectangle2')]);
  await button('Fill colour: open the colour picker').click();
  return sent;
}

test('the first favourite is added in any picker, and not a second time', async () => {
  const sent = await open();
  await button('Add').click();
  await expect.element(screen.getByRole('toolbar', { name: 'Favourites' }).getByLabelText('#FFFFFF')).toBeVisible();
  await button('Add').click();
  await expect.element(screen.getByText('Selected color already exists')).toBeVisible();
  // Ids are random, so they are cut down to their prefix. The single entry shows that the second
  // try sent nothing.
  expect(sent.map((xml) => xml.replace(/favc[^"]+/, 'favc'))).toEqual([
    '<favourite-colors><color id="favc" hexcode="#FFFFFF" title="#FFFFFF" sortorder="0"></color></favourite-colors>',
  ]);
  await userEvent.keyboard('{Escape}');
});

test('favourites are renamed, put in order and deleted', async () => {
  const color = (id: string, code: string, title: string, sort: number) =>
    `<color id="${id}" hexcode="${code}" title="${title}" sortorder="${sort}"></color>`;
  const list = (...colors: string[]) => `<favourite-colors>${colors.join('')}</favourite-colors>`;
  const sent = await open(list(color('a', '#ff0000', 'Red', 0), color('b', '#00ff00', 'Green', 4), color('c', '#0000ff', 'Blue', 5)));
  await button('Manage').click();
  await button('Rename Red').click();
  // Blanks are trimmed away, so this counts as an empty title.
  await screen.getByLabelText('Title').fill('  ');
  await button('Save').click();
  await expect.element(screen.getByText('Color Title should not be empty')).toBeVisible();
  await button('OK').click();
  await screen.getByLabelText('Title').fill(' R&D ');
  await userEvent.keyboard('{Enter}');
  await expect.element(button('Rename R&D')).toHaveFocus();
  // The focus is on the rename button of the first row, so the keys move that row down by one.
  await userEvent.keyboard('{Alt>}{ArrowDown}{/Alt}');
  await button('Delete Blue').click();
  // Moving numbers the three colours 1 to 3, and deleting the last leaves 1 and 2.
  expect(sent.at(-1)).toBe(list(color('b', '#00ff00', 'Green', 1), color('a', '#ff0000', 'R&amp;D', 2)));
  expect(favouriteColors.colors).toEqual(['#00ff00', '#ff0000']);
});
