/*
 * Plays pages in a real browser and checks that ticks and choices made there are shown but never
 * reach the stored page. Two tests cover boxes, lists and single buttons, by pointer and by keys;
 * a table of layouts then checks which radio buttons give up their tick when one is pressed. Each
 * test fills a canvas that has the preview and choices features and presses Play. The pointer
 * tests take the state beforehand, leave with Escape and compare, so that state has to be taken
 * before Play.
 */
import '#styles/index.css';
import { expect, test } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import { itemsOf } from '../../components/base/items.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { canvasAtHand } from '../../testing/canvas-at-hand.ts';
import { preview } from '../preview/feature.ts';
import { choices } from './feature.ts';

test('who plays ticks check boxes and chooses options, and back in the editor all is as it was stored', async () => {
  await screen.viewport(1280, 800);
  const { add, page, sent } = await canvasAtHand(preview, choices);
  const boxes = [
    await add('QZ_CheckBox', { x: 20, y: 20 }),
    await add('QZ_CheckBox2', { x: 20, y: 60 }),
    await add('QZ_SketchCheckBox', { x: 20, y: 100 }),
  ];
  const lists = [await add('QZ_CheckboxGroup2', { x: 20, y: 160 }), await add('QZ_RadioGroup', { x: 20, y: 260 })];
  // Gives the indexes of the selected items for each list, so [[0, 2], [2]] means two ticks in the
  // first list and one in the second.
  const chosen = () => lists.map((list) => itemsOf(list as never).flatMap(({ isSelected, index }) => (isSelected ? [index] : [])));
  const drawn = () => boxes.map(({ element }) => element.innerHTML);
  // Both are taken before Play, as the end of the test compares with them.
  const [before, stored] = [drawn(), page.formXML()];

  await screen.getByRole('button', { name: 'Play' }).click();
  const press = ({ element }: QZ_Component, item = 0) => {
    // A component without such an item is measured as a whole, so the press then lands at half its
    // height.
    const [around, inside] = [element, element.querySelector(`[data-item="${item}"]`) ?? element].map((each) =>
      each.getBoundingClientRect(),
    );
    if (!around || !inside) throw new Error('Nothing to press');
    // The click position counts from the corner of the component, not of the item, hence the
    // difference of the two tops.
    return userEvent.click(element, { position: { x: 9, y: inside.top - around.top + inside.height / 2 } });
  };
  for (const box of boxes) await press(box);
  for (const list of lists) await press(list, 2);
  // Item 0 is selected in both lists at first. The check boxes keep it beside item 2, while the
  // radio group gives it up.
  expect(chosen()).toEqual([[0, 2], [2]]);
  await expect.poll(() => drawn().map((each, index) => each !== before[index])).toEqual([true, true, true]);
  await press(boxes[0] as QZ_Component);
  await press(lists[0] as QZ_Component);
  expect(chosen()).toEqual([[2], [2]]);
  await expect.poll(() => drawn()[0]).toBe(before[0]);

  await userEvent.keyboard('{Escape}');
  await expect.poll(drawn).toEqual(before);
  // The page is to count as unchanged and nothing may have been sent, besides the same choices and
  // the same stored form.
  expect([chosen(), page.formXML(), QZ_ChangeManager.getCHANGED(), sent]).toEqual([[[0], [0]], stored, false, []]);
});

test('by keys one comes to each box and button, hears whether it is ticked, and ticks it', async () => {
  await screen.viewport(1280, 800);
  const { add } = await canvasAtHand(preview, choices);
  await add('QZ_CheckBox2', { x: 20, y: 20, text: 'Send news' } as Partial<QZ_Component>);
  await add('QZ_CheckboxGroup2', { x: 20, y: 80, text: 'Tea\nMilk' } as Partial<QZ_Component>);
  await add('QZ_RadioButton2', { x: 20, y: 200, text: 'By post' } as Partial<QZ_Component>);
  await add('QZ_RadioGroup', { x: 20, y: 260, text: 'Today\nTomorrow' } as Partial<QZ_Component>);
  await screen.getByRole('button', { name: 'Play' }).click();
  // One line for each stop: its role, its label and whether it is ticked, in document order, which
  // is also the order of the tab key below.
  const stops = () =>
    [...document.querySelectorAll('.editor-link-stops > button')].map((stop) => `${stop.role} ${stop.ariaLabel} ${stop.ariaChecked}`);
  const before = ['checkbox Send news true', 'checkbox Tea true', 'checkbox Milk false', 'radio By post false', 'radio Today true'];
  await expect.poll(stops).toEqual([...before, 'radio Tomorrow false']);
  document.getElementById('qzclipboard')?.focus();
  // A space or Enter ticks where the focus is. Today is passed with two tabs in a row and still
  // loses its tick, because Tomorrow is chosen after it. By post stands by itself and keeps its
  // own.
  await userEvent.keyboard('{Tab} {Tab}{Enter}{Tab} {Tab} {Tab}{Tab} ');
  const after = ['checkbox Send news false', 'checkbox Tea false', 'checkbox Milk true', 'radio By post true', 'radio Today false'];
  await expect.poll(stops).toEqual([...after, 'radio Tomorrow true']);
});

/**
 * One button for each letter: column('abc', 20, 20) puts a, b and c at y 20, 56 and 92.
 */
const column = (names: string, x: number, y: number, step = 36) => [...names].map((name, index) => ({ name, x, y: y + index * step }));
const row = (names: string, x: number, y: number, step = 150) => [...names].map((name, index) => ({ name, x: x + index * step, y }));

// Each letter names a button. The string givenUp holds those that lose their tick when the pressed
// one is chosen; the rest must keep theirs. In the layout put there by hand the tops lie 30, 50
// and 44 apart, and 50 is less than 1.75 times 30, so all four are one set. With two questions the
// steps are 36, 36, 78 and 36, and 78 is more than 1.75 times 36, which parts them. A card around
// a single button parts nothing.
test.each([
  { layout: 'beneath each other', buttons: column('abc', 20, 20), pressed: 'b', givenUp: 'ac' },
  { layout: 'put there by hand', buttons: [...column('ab', 20, 20, 30), ...column('cd', 24, 100, 44)], pressed: 'd', givenUp: 'abc' },
  { layout: 'of two questions', buttons: [...column('abc', 20, 20), ...column('de', 20, 170)], pressed: 'd', givenUp: 'e' },
  { layout: 'of two questions side by side', buttons: [...column('ab', 20, 20), ...column('cd', 300, 20)], pressed: 'a', givenUp: 'b' },
  { layout: 'in a row for each question', buttons: [...row('abc', 20, 20), ...row('def', 20, 80)], pressed: 'e', givenUp: 'df' },
  { layout: 'in a group', buttons: column('abcd', 20, 20), groups: ['ab'], pressed: 'a', givenUp: 'b' },
  { layout: 'beside a group', buttons: column('abcd', 20, 20), groups: ['ab'], pressed: 'c', givenUp: 'd' },
  {
    layout: 'scattered in a group',
    buttons: [...row('ab', 20, 20, 300), ...row('c', 100, 200)],
    groups: ['abc'],
    pressed: 'c',
    givenUp: 'ab',
  },
  {
    layout: 'each in a card',
    buttons: column('ab', 40, 40, 60),
    cards: [
      [20, 20, 300, 55],
      [20, 80, 300, 55],
    ],
    pressed: 'a',
    givenUp: 'b',
  },
  {
    layout: 'in two boxes',
    buttons: column('abcd', 40, 40, 40),
    cards: [
      [20, 20, 300, 90],
      [20, 112, 300, 90],
    ],
    pressed: 'c',
    givenUp: 'd',
  },
])('who plays chooses one of the radio buttons $layout', async ({ buttons, groups = [], cards = [], pressed, givenUp }) => {
  await screen.viewport(1280, 800);
  const { add, page } = await canvasAtHand(preview, choices);
  for (const [x, y, width, height] of cards) await add('QZ_Rectangle2', { x, y, width, height } as Partial<QZ_Component>);
  const kinds = ['QZ_RadioButton2', 'QZ_RadioButton', 'QZ_SketchRadioButton'];
  const placed = new Map<string, QZ_Component & { readonly isTicked?: boolean }>();
  // The three kinds take turns, so a set mixes them and has to be found by place, not by kind.
  for (const [index, { name, x, y }] of buttons.entries()) placed.set(name, await add(kinds[index % 3] as string, { x, y }));
  for (const names of groups) page.groupManager.join([...names].flatMap((name) => placed.get(name) ?? []));
  const ticked = () => [...placed].flatMap(([name, { isTicked }]) => (isTicked ? name : [])).join('');
  expect(ticked()).toBe('');
  // All are selected at once, which playing would not allow, so that each button that gives up its
  // tick can be seen.
  for (const button of placed.values()) Object.assign(button, { selected: true });
  const [stored, all] = [page.formXML(), ticked()];

  await screen.getByRole('button', { name: 'Play' }).click();
  await userEvent.click(placed.get(pressed)?.element as HTMLElement, { position: { x: 9, y: 12 } });
  // For the buttons abcd with a and b in a group, pressing a leaves acd.
  expect(ticked()).toBe([...all].filter((name) => !givenUp.includes(name)).join(''));
  const first = givenUp[0] as string;
  await userEvent.click(placed.get(first)?.element as HTMLElement, { position: { x: 9, y: 12 } });
  // Pressing the first that gave up its tick turns the choice round: in the same example b comes
  // back and a goes, which leaves bcd.
  expect(ticked()).toBe([...all].filter((name) => name === first || (name !== pressed && !givenUp.includes(name))).join(''));
  await userEvent.keyboard('{Escape}');
  await expect.poll(ticked).toBe(all);
  expect(page.formXML()).toBe(stored);
});
