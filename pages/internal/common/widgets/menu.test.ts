/*
 * Opens menus from a button or a pointer event in a real browser, and checks which rows they show,
 * what gets chosen, where they stand and where the focus goes afterwards. Before each test the
 * page is replaced by one button that opens `items`, and the actions write their labels into
 * `chosen`. Tests that need another menu or another place for the button change that first.
 */
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '#styles/index.css';
import { focusedElement } from '../utils/focus.ts';
import { type MenuItem, openMenu } from './menu.ts';

let chosen: string[] = [];
const action = (label: string, more: object = {}) => ({ label, run: () => chosen.push(label), ...more });
/**
 * Lines at the ends, doubled lines and those around a `false` are there to be dropped: a single
 * one remains, between Copy and Paste.
 */
const items: MenuItem[] = [
  'line',
  'line',
  action('Copy'),
  false,
  'line',
  'line',
  action('Paste', { disabled: true }),
  { label: 'Export', items: [action('As picture'), action('As page')] },
  'line',
];
const button = () => document.querySelector('button') as HTMLButtonElement;
/**
 * Takes the rows of open submenus too, but not a submenu itself as a row. A line has no text and
 * counts as ''.
 */
const rows = () =>
  [...document.querySelectorAll('.qz-menu > *')].filter((row) => !row.matches('.qz-menu')).map((row) => row.textContent?.trim());

beforeEach(() => {
  chosen = [];
  // In the lower right corner there is no room below or to the right, so the menu has to open
  // upwards and to the left.
  document.body.innerHTML = '<button style="position: fixed; right: 0; bottom: 0">Menu</button>';
  button().focus();
  button().onclick = () => openMenu(button(), items);
});

// `e` goes to Export by its first letter, and ArrowRight opens its submenu at "As picture". In the
// last case ArrowUp wraps from Copy to Export, Enter opens the submenu, ArrowLeft leaves it, and
// Space chooses Copy after Home.
test.each([
  { keys: '{Enter}', result: ['Copy'] },
  { keys: '{ArrowDown}{Enter}{Escape}', result: [] },
  { keys: 'e{ArrowRight}{ArrowDown}{Enter}', result: ['As page'] },
  { keys: '{ArrowUp}{Enter}{ArrowLeft}{Home} ', result: ['Copy'] },
])('$keys chooses $result and gives the focus back', async ({ keys, result }) => {
  await userEvent.keyboard('{Enter}');
  expect(rows()).toEqual(['Copy', '', 'Paste', 'Export']);
  await userEvent.keyboard(keys);
  expect({ chosen, rows: rows(), focus: document.activeElement }).toEqual({ chosen: result, rows: [], focus: button() });
});

test('the button opens and closes it, inside the window', async () => {
  await userEvent.click(button());
  const { left, top, right, bottom } = (document.querySelector('.qz-menu') as Element).getBoundingClientRect();
  expect(left >= 0 && top >= 0 && right <= innerWidth && bottom <= button().getBoundingClientRect().top).toBe(true);
  expect(button().ariaExpanded).toBe('true');
  // If the press closed the menu and the click then opened it anew, the rows would still be here.
  await userEvent.click(button());
  expect({ rows: rows(), expanded: button().ariaExpanded }).toEqual({ rows: [], expanded: 'false' });
});

test('a button in a shadow root closes it too, and gets the focus back', async () => {
  const opener = button();
  opener.onclick = () => openMenu(opener, items);
  // Appending moves the button out of the document's own tree, where `button()` cannot find it any
  // more, so the test holds on to `opener`. `document.activeElement` would give the host, hence
  // `focusedElement`.
  document.body.appendChild(document.createElement('div')).attachShadow({ mode: 'open' }).append(opener);
  await userEvent.click(opener);
  expect(rows().length).toBe(4);
  await userEvent.click(opener);
  expect(rows()).toEqual([]);
  await userEvent.click(opener);
  await userEvent.keyboard('{Escape}');
  expect([rows(), focusedElement()]).toEqual([[], opener]);
});

test('in a dialog Escape closes the menu alone, and a menu closes by a press elsewhere', async () => {
  const dialog = document.createElement('dialog');
  dialog.append(button(), 'Text');
  document.body.append(dialog);
  dialog.showModal();
  await userEvent.click(button());
  // Escape closes a modal dialog by default, so the menu has to keep that key to itself.
  await userEvent.keyboard('{ArrowDown}{Escape}');
  expect({ rows: rows(), isOpen: dialog.open }).toEqual({ rows: [], isOpen: true });
  await userEvent.click(button());
  expect(rows().length).toBe(4);
  await userEvent.click(dialog, { position: { x: 2, y: 2 } });
  expect(rows()).toEqual([]);
});

test('a long menu is searched: what stands for all is gone meanwhile, and it says when nothing is found', async () => {
  button().onclick = () =>
    openMenu(button(), [action('Any app', { isForAll: true }), action('Mail')], { search: 'Search apps', none: 'No apps match' });
  await userEvent.click(button());
  const shown = () => [...document.querySelectorAll('.qz-menu > :is(.qz-row, p):not([hidden])')].map((each) => each.textContent?.trim());
  expect(shown()).toEqual(['Any app', 'Mail']);
  // "Any app" has an `a` as well, but as the row for all it goes as soon as something is searched.
  await userEvent.keyboard('a');
  expect(shown()).toEqual(['Mail']);
  // The field now holds "aapp", so four Backspaces empty it.
  await userEvent.keyboard('app');
  expect(shown()).toEqual(['No apps match']);
  await userEvent.keyboard('{Backspace}{Backspace}{Backspace}{Backspace}');
  expect(shown()).toEqual(['Any app', 'Mail']);
});

test.each([20, 200, 340, 500, 660])('a menu that is higher than the window stays in it and scrolls, at a height of %i', async (clientY) => {
  await page.viewport(1366, 680);
  const many = Array.from({ length: 40 }, (_, index) => action(`Row ${index}`));
  for (const clientX of [300, 1300]) {
    // The event is not dispatched, so it brings a position but no target. At 1300 the right edge
    // is near, and at a height of 660 just 20 pixels are left below.
    openMenu(new MouseEvent('contextmenu', { clientX, clientY }), many);
    const menu = document.querySelector('.qz-menu') as HTMLElement;
    const { top, right, bottom, height } = menu.getBoundingClientRect();
    // More than 400 means that the menu is moved and not squeezed: at 340 there are only 340
    // pixels on either side of the pointer.
    expect([top >= 0, right <= innerWidth, bottom <= innerHeight, height > 400]).toEqual([true, true, true, true]);
    menu.scrollTop = menu.scrollHeight;
    // Read back, because the browser limits the value to the furthest that the menu can scroll.
    const { scrollTop } = menu;
    await userEvent.hover(menu.querySelector('.qz-row:last-child') as Element);
    await expect.poll(() => menu.querySelector('.qz-row:focus')).not.toBeNull();
    // The row under the pointer gets the focus, and that must not scroll the menu away from under
    // it.
    expect([scrollTop > 100, menu.scrollTop]).toEqual([true, scrollTop]);
    await userEvent.keyboard('{Escape}');
  }
});
