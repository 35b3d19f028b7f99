/*
 * Tries the form kinds in a real browser, by way of the editor's panel, toolbar and keyboard.
 * `openPanels` runs before each test; a test then selects components with a start state, acts on
 * them and compares what is stored or drawn, or which controls are there. Several also count the
 * steps in `shown.undo`, which relies on that list being empty when a test begins, and call
 * `execUndo` to see the former state return.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '#styles/index.css';
import { deleteCookie, getCookie } from '#common/utils/cookies.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { nextFrame } from '../../testing/next-frame.ts';
import {
  changeSync,
  control,
  editor,
  openPanels,
  panel,
  press,
  select,
  shown,
  stored,
  toolbar,
  type,
} from '../../testing/panels-at-hand.ts';

beforeEach(openPanels);

/**
 * The colour picker shows code and icon by default. These rows begin with neither, so that each
 * press switches on one alone and its own least width can be seen: 100 for the code, 45 for the
 * icon.
 */
const picker = { showHexCode: false, showIcon: false };
const icons = { iconArray: { 0: 'fa-user', 1: 'fa-home', 2: 'fa-star' } };
/**
 * The name of the button may go on after the label with a colon and a space, but a longer label
 * that only begins alike does not match. The label becomes part of a pattern, so it should hold no
 * characters that are special there.
 */
async function chooseIcon(label: string): Promise<void> {
  await page.getByRole('button', { name: new RegExp(`^${label}(: |$)`) }).click();
  await userEvent.fill(page.getByLabelText('Search icons'), 'Rocket');
  await page.getByRole('button', { name: 'rocket', exact: true }).click();
}

// `press` and `type` only prepare an edit; it takes place when the test calls `edit`, after the
// selection. `gives` names just the properties that should differ afterwards, and every other
// stored property has to stay as it was.
test.each<[does: string, kind: string, start: object, edit: () => unknown, gives: object]>([
  ['unticks', 'CheckBox', {}, press('Checked'), { selected: false }],
  ['has no month 0', 'Calendar', { month: 5 }, type('Month', '0'), { month: 1 }],
  ['has no month 13', 'Calendar', { month: 5 }, type('Month', '13'), { month: 12 }],
  ['has no negative size', 'HorizontalSlider2', {}, type('Thumb radius', '-4'), { btnSize: 0 }],
  ['takes no stars', 'Rating', {}, type('Stars', '0'), { rating: 0 }],
  ['takes no padding', 'TextInput', {}, type('Text padding', '0'), { textPadding: 0 }],
  ['widens for its code', 'ColorPicker2', { ...picker, width: 80 }, press('Hex code'), { showHexCode: true, width: 100 }],
  ['is wide enough for its code', 'ColorPicker2', { ...picker, width: 120 }, press('Hex code'), { showHexCode: true, width: 120 }],
  ['widens for its icon', 'ColorPicker2', { ...picker, width: 40 }, press('Icon'), { showIcon: true, width: 45 }],
  ['widens for both', 'ColorPicker2', { showIcon: false, width: 90 }, press('Icon'), { showIcon: true, width: 100 }],
  ['keeps its width without the icon', 'ColorPicker2', { width: 60 }, press('Icon'), { showIcon: false, width: 60 }],
  [
    'exchanges the colours of the knob alone',
    'ToggleButton',
    { buttonType: 'radial', buttonColors: ['#111111', '#222222'], fillColors: ['#333333', '#444444'] },
    press('Exchange the colours'),
    { buttonColors: ['#222222', '#111111'], fillColors: ['#333333', '#444444'] },
  ],
  [
    'keeps the second colour',
    'ProgressBar2',
    { progressColors: ['#111111', '#222222'] },
    type('Progress colour', 'ff0000'),
    { progressColors: ['#FF0000', '#222222'] },
  ],
  ['ticks one more', 'CheckboxGroup2', { selectedIndexes: [2] }, press('First option'), { selectedIndexes: [0, 2] }],
  ['chooses another', 'RadioGroup', {}, press('Third option'), { selectedIndex: 2 }],
  ['loses one icon', 'Dropdown', icons, press('Remove: Icon of Second option'), { iconArray: { 0: 'fa-user', 2: 'fa-star' } }],
  ['takes an icon for an item', 'Dropdown2', {}, () => chooseIcon('Icon of Third option'), { iconArray: { 2: 'ti ti-rocket' } }],
  ['takes one of two icons', 'Spinner3', {}, () => chooseIcon('Icon before'), { beforeIcon: 'ti ti-rocket', afterIcon: 'fa-plus' }],
])('the panel %s (%s): one undo step, and co-editors hear of it', async (_does, kind, start, edit, gives) => {
  const [component] = await select(kind, start);
  // Taken after the start state is applied, so that undo is expected to return to that state and
  // not to the defaults of the kind.
  const before = stored(component);
  await edit();
  // The size is read from the component after the edit, because `before` still holds the old one.
  // A row that widens its component therefore needs to name only `width`.
  expect(stored(component)).toEqual({ ...before, esize: component.esize, ...gives });
  // One gesture is one step even where it writes two properties, as when the colour picker
  // switches on its icon and widens from 40 to 45.
  expect([shown.undo.length, changeSync.mock.calls.length > 0]).toEqual([1, true]);
  QZ_ChangeManager.execUndo();
  expect(stored(component)).toEqual(before);
});

// The first box starts unticked and the other two keep their default, ticked. One click clears all
// three, and undo has to give each box its own former state, not one value for all.
test('the toolbar unticks a mixed selection with one undo step', async () => {
  const boxes = await select('CheckBox2', { selected: false }, {}, {});
  const ticks = () => boxes.map((box) => Reflect.get(box, 'selected'));
  await control('Checked', toolbar).click();
  expect([ticks(), shown.undo.length]).toEqual([[false, false, false], 1]);
  QZ_ChangeManager.execUndo();
  expect([ticks(), shown.undo.length]).toEqual([[false, true, true], 0]);
});

// Some rows form pairs that differ in one thing: `buttonRadius` exists in Spinner3 but not in
// Spinner2, and the icon of a VScrollBar2 can be removed only while `showIcon` is on.
test.each<[kind: string, start: object, label: string, isThere: boolean]>([
  ['TextArea', {}, 'Line height', true],
  ['TextArea2', {}, 'Text padding', false],
  ['ToggleButton', {}, 'Align', false],
  ['CheckBox2', {}, 'Shadow', false],
  ['Spinner2', {}, 'Button radius', false],
  ['Spinner3', {}, 'Button radius', true],
  ['VScrollBar2', {}, 'Remove: Icon at the top', false],
  ['VScrollBar2', { showIcon: true }, 'Remove: Icon at the top', true],
  ['ProgressBar', {}, 'Second colour', false],
  ['ProgressBar', { progressType: 'none' }, 'Second colour', true],
])('the panel of a %s with %o has "%s": %s', async (kind, start, label, isThere) => {
  await select(kind, start);
  expect(control(label).elements().length > 0).toBe(isThere);
});

// The stored text holds entities and parts its items by a carriage return, while the editor shows
// plain characters and line feeds.
test('items are written as plain lines, and their group grows in the same step', async () => {
  const [group] = await select('RadioGroup', { text: 'Salt &amp; pepper\rOil' });
  const before = stored(group);
  editor.editText();
  expect(editor.textEditor?.field.textContent).toBe('Salt & pepper\nOil');
  // The typed `<b>` has to come out as three characters and not as a tag. The last Enter leaves an
  // empty line, which makes no item: two old and three new lines give five.
  await userEvent.keyboard('{Control>}{End}{/Control}{Enter}<b>{Enter}c{Enter}d{Enter}{Escape}');
  await nextFrame();
  const items = [...group.element.querySelectorAll('[data-item]')];
  expect(items.map(({ textContent }) => textContent.trim())).toEqual(['Salt & pepper', 'Oil', '<b>', 'c', 'd']);
  // The last item must end inside the group, which shows that the group grew with its items.
  expect(items.at(-1)?.getBoundingClientRect().bottom).toBeLessThanOrEqual(group.element.getBoundingClientRect().bottom);
  QZ_ChangeManager.execUndo();
  expect([stored(group), shown.undo.length]).toEqual([before, 0]);
});

// In these kinds Enter closes the text editor, where in a group of items it begins a new line. The
// result is "On" alone, so typing replaces the former label.
test.each(['Button2', 'ToggleButton', 'CheckBox', 'Spinner2', 'Captcha'])('Enter ends the label of a %s', async (kind) => {
  const [component] = await select(kind, {});
  editor.editText();
  await userEvent.keyboard('On{Enter}');
  await nextFrame();
  expect([editor.textEditor, component.element.textContent.trim(), shown.undo.length]).toEqual([null, 'On', 1]);
});

// An `openEditor` on the component goes first: `editText` calls it once and leaves `textEditor`
// null.
test('a kind with an editor of its own opens that, and not its text', async () => {
  const openEditor = vi.fn();
  await select('Button2', { openEditor });
  editor.editText();
  expect([openEditor.mock.calls.length, editor.textEditor]).toEqual([1, null]);
});

// Each box is x, y, width and height within the component. A slider of 200 at 25% has its thumb
// centred on 50, so a radius of 10 puts its left edge at 40. A progress of 250 stops at the full
// 200, and a scroll thumb of 20 at position 95 stops at 80, the end of a track of 100.
test.each<[kind: string, start: object, piece: string, box: number[]]>([
  ['ToggleButton', { width: 60, height: 30 }, '[data-knob]', [31, 2, 26, 26]],
  ['ToggleButton', { width: 60, height: 30, selected: false, borderType: 'none' }, '[data-knob]', [3, 2, 26, 26]],
  ['HorizontalSlider', { width: 200, height: 20, percentage: 25, btnSize: 10 }, '.form-thumb', [40, 0, 20, 20]],
  ['ProgressBar2', { width: 200, height: 10, percentage: 250 }, '[data-progress]', [0, 0, 200, 10]],
  ['VScrollBar', { width: 12, height: 100, position: 95, thumbSize: 20 }, '[data-thumb]', [1, 80, 10, 20]],
])('a %s with %o has its %s at %o', async (kind, start, piece, box) => {
  const [{ element }] = await select(kind, start);
  const outer = element.getBoundingClientRect();
  const { x, y, width, height } = (element.querySelector(piece) as Element).getBoundingClientRect();
  // Measured lengths are on the screen's scale; dividing by `editor.SCALE` brings them back to the
  // units in which components are stored.
  expect([x - outer.x, y - outer.y, width, height].map((length) => Math.round(length / editor.SCALE))).toEqual(box);
});

// `blanks` is the weekday of the first, counted from Sunday: February 2024 begins on a Thursday,
// hence 4. Month 0 is drawn as January, and 1900 is no leap year though 4 divides it.
test.each([
  [2, 2024, 'February 2024', 4, 29],
  [0, 2023, 'January 2023', 0, 31],
  [2, 1900, 'February 1900', 4, 28],
])('the calendar of month %i in %i', async (month, year, title, blanks, last) => {
  const [{ element }] = await select('Calendar', { month, year });
  // The row of weekdays has the same class; `:last-child` picks the grid of days.
  const days = Array.from(element.querySelectorAll('.form-days:last-child > span'), ({ textContent }) => textContent);
  expect([element.querySelector('.form-month')?.textContent.trim(), days.indexOf('1'), days.at(-1)]).toEqual([title, blanks, `${last}`]);
});

// Of the four stored classes only `fa-cog-x` counts, and its name is carried over to the `ti` set;
// `qz-dialog` must not come along.
test('of a stored icon only its name reaches the page', async () => {
  const [{ element }] = await select('Button2', { icon: 'qz-dialog fa fa-fw fa-cog-x' });
  expect(element.querySelector('.kind-glyph')?.className).toBe('kind-glyph ti ti-cog-x');
});

test('the quick toolbar is off until the user asks for it, but for the writing of a text', async () => {
  // A cookie outlasts the test that sets it, so it is deleted before the start and again at the
  // end.
  deleteCookie('showquicksettings');
  editor.setQuickSettings();
  await select('Button2', {});
  await expect.element(toolbar).not.toBeInTheDocument();
  editor.editText();
  await expect.element(toolbar).toBeVisible();
  await control('Quick toolbar').click();
  await expect.element(control('Fill', toolbar)).toBeVisible();
  expect(getCookie('showquicksettings')).toBe('true');
  deleteCookie('showquicksettings');
});

test('the panel opens as far down as it was for that kind', async () => {
  const scroller = () => panel.element().querySelector('.qz-scroll') as Element;
  await select('Dropdown2', {});
  scroller().scrollTop = 120;
  // Browsers send scroll events with the next frame; without this wait the other kind could be
  // selected before a listener hears of the 120.
  await nextFrame();
  await select('Button2', {});
  expect(scroller().scrollTop).toBe(0);
  await select('Dropdown2', {});
  await expect.poll(() => scroller().scrollTop).toBe(120);
});

// The button starts at x 200 with its centre at 260. Growing equally at both sides keeps that
// centre, and undo must return text, place and size together.
test('a button gets as much wider at both sides as its words need, and one undo takes all of it back', async () => {
  const [button] = await select('Button2', { x: 200, y: 100 });
  const place = () => [Reflect.get(button, 'text'), button.x, button.width, button.height];
  const before = place();
  editor.editText();
  await userEvent.keyboard('Book an appointment and be reminded');
  editor.stopEditingText();
  await nextFrame();
  expect([button.width > 200, button.height, button.x + button.width / 2]).toEqual([true, 40, 260]);
  const label = button.element.querySelector('[data-words]') as HTMLElement;
  // Equal widths mean that no word is cut off.
  expect(label.scrollWidth).toBe(label.clientWidth);
  QZ_ChangeManager.execUndo();
  expect(place()).toEqual(before);
});
