/*
 * Checks navigation components, and some devices, notes and forms, in a real browser through the
 * same panels and keyboard that a user has. Most tests select a component with given start values,
 * edit it, and then compare its stored state, its measured boxes or its markup. Undo is part of
 * many of them, because an edit and its side effects must form one step. The tests of saving go
 * without the editor: they write one component to markup and read it into another.
 */
import { beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import '#styles/index.css';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { parseMarkup } from '../../model/saved/markup.ts';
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
import { QZ_Android14 } from '../devices/QZ_Android14.ts';
import { QZ_iPhone14 } from '../devices/QZ_iPhone14.ts';
import { QZ_Button } from '../forms/buttons/QZ_Button.ts';
import { QZ_IconBar } from './bars/QZ_IconBar.ts';
import { QZ_Tree } from './lists/QZ_Tree.ts';

// The tests expect exact numbers of undo steps, so each has to begin with freshly opened panels.
beforeEach(openPanels);

/**
 * Items are found by their data-item attribute, which holds the index as a string.
 */
const itemsIn = ({ element }: QZ_Component) => [...element.querySelectorAll<HTMLElement>('[data-item]')];
const gradient = { selectedFillType: 'radial', selectedFillColors: ['#111111', '#222222'] };
/**
 * Colouring the shell or the screen has to switch this off within the same step.
 */
const hollow = { outlineStyle: true };
/**
 * Both sides differ from the standard size, so a reset of one shows whether it leaves the other
 * alone: 360 by 900 after the width, 500 by 800 after the height.
 */
const stretched = { width: 500, height: 900 };

// The edit is a function that runs inside the test. The helpers type and press return such a
// function, so nothing is clicked while the table is built.
test.each<[kind: string, does: string, start: object, edit: () => unknown, gives: object]>([
  ['IconBar', 'takes no padding', {}, type('Padding', '0'), { extraPadding: 0 }],
  ['IconBar_html', 'hides its labels', {}, press('Show labels'), { showLabel: false }],
  ['NavBar_html', 'takes a gap', {}, type('Gap', '9'), { horizontalGap: 9 }],
  ['Breadcrumb', 'takes a divider', {}, () => control('Divider').selectOptions('/'), { dividerType: '/' }],
  ['StepNav', 'exchanges the selected colours', gradient, press('Exchange the colours'), { selectedFillColors: ['#222222', '#111111'] }],
  ['WedgeBar', 'selects a tab', {}, press('Reviews'), { selectedIndex: 2 }],
  ['Accordion2', 'fills its buttons', {}, () => control('Button type').selectOptions('none'), { buttonFillType: 'none' }],
  ['TitleBox', 'takes no padding', {}, type('Text padding', '0'), { textPadding: 0 }],
  ['BrowserFrame', 'colours its buttons', {}, type('Button colour', 'ff0000'), { buttonColor: '#FF0000' }],
  ['Android14', 'fills its shell', hollow, type('Shell colour', 'ff0000'), { shellColor: '#FF0000', outlineStyle: false }],
  ['iPadPro', 'fills its screen', hollow, type('Screen colour', 'ff0000'), { fillColor: '#FF0000', outlineStyle: false }],
  ['iPhone7', 'has no outline style', {}, type('Shell colour', 'ff0000'), { shellColor: '#FF0000' }],
  [
    'Android14',
    'resets its width',
    stretched,
    () => panel.getByText('Reset width').click(),
    { width: 360, esize: { width: 360, height: 900 } },
  ],
  ['Android14', 'resets its height', stretched, () => panel.getByText('Reset height').click(), { esize: { width: 500, height: 800 } }],
])('a %s %s: one undo step, and co-editors hear of it', async (kind, _does, start, edit, gives) => {
  const [component] = await select(kind, start);
  // The snapshot is taken after the start values are set, so undo must lead back to those and not
  // to the defaults of the kind.
  const before = stored(component);
  await edit();
  // The whole stored state is compared, so an edit that also touches a property not listed in the
  // row fails.
  expect(stored(component)).toEqual({ ...before, ...gives });
  expect([shown.undo.length, changeSync.mock.calls.length > 0]).toEqual([1, true]);
  QZ_ChangeManager.execUndo();
  expect(stored(component)).toEqual(before);
});

test.each<[kind: string, has: string[], lacks: string[]]>([
  ['LinkBar', ['Align', 'Show dividers'], ['Fill type']],
  ['MenuBar_html', ['Align', 'Shadow', 'Gap'], ['Padding']],
  ['NavBar', ['Selected type'], ['Align', 'Fill type', 'Border width']],
  ['StepNav', ['Icon of Cart'], ['Gap', 'Align', 'Radius']],
  ['SlideshowNav', ['Gap'], ['Icon of 1', 'Font size']],
  ['Tree_html', ['Gap', 'Padding'], ['Align', 'Shadow']],
  ['GroupBox', ['Icon', 'Text padding'], ['Shadow']],
  ['BrowserFrame', ['Header colour', 'Icon'], ['Align']],
  ['iPhoneX', ['Shell colour'], ['Outline style', 'Fill type']],
])('the panel of a %s has %o, but not %o', async (kind, has, lacks) => {
  await select(kind, {});
  // The filter keeps the order of the labels, so one comparison demands all that the panel should
  // have and refuses those that it should lack.
  expect([...has, ...lacks].filter((label) => control(label).elements().length > 0)).toEqual(has);
});

const bars = ['NavBar', 'MenuBar', 'ButtonBar', 'IconBar', 'LinkBar', 'Breadcrumb', 'TabBar', 'WedgeBar', 'StepNav', 'SlideshowNav'];

// The second column is what is typed between two items: a comma for bars, a new line for lists.
test.each([...bars.map((kind) => [kind, ', ']), ...['List', 'Tree', 'Accordion', 'Accordion2'].map((kind) => [kind, '{Enter}'])])(
  'a small %s grows around three typed items, and marks the one that the prototype shows',
  async (kind, between) => {
    // The box is too small for three items, and no item is selected, so a mark that appears later
    // comes from the viewed item.
    const [component] = await select(kind, { width: 20, height: 20, selectedIndex: -1 });
    editor.editText();
    await userEvent.keyboard(`${['Home', 'Shop', 'Cart'].join(between)}{Escape}`);
    await nextFrame();
    const box = component.element.getBoundingClientRect();
    // Half a pixel is allowed for rounding, and the least width rules out items that are squeezed
    // to almost nothing.
    const isInside = ({ right, bottom, width }: DOMRect) => width > 10 && right <= box.right + 0.5 && bottom <= box.bottom + 0.5;
    // An item that sticks out gives false instead of its index, so a failure shows which one it
    // was.
    expect(itemsIn(component).map((item) => isInside(item.getBoundingClientRect()) && item.dataset.item)).toEqual(['0', '1', '2']);
    // Comparing the markup as a whole finds a mark of whatever form, as each kind may show it in
    // its own way.
    const before = itemsIn(component).map(({ outerHTML }) => outerHTML);
    Object.assign(component, { viewed: { item: 1 } }).render();
    await nextFrame();
    // The steps before the shown one are finished.
    const isEarlierMarked = kind === 'StepNav';
    expect(itemsIn(component).map(({ outerHTML }, index) => outerHTML !== before[index])).toEqual([isEarlierMarked, true, false]);
  },
);

test.each(['List', 'BulletList_html', 'SketchList'])(
  'a %s keeps the width that it was given: a long item wraps, and the list grows down',
  async (kind) => {
    const [component] = await select(kind, { width: 140, height: 60 });
    editor.editText();
    await userEvent.keyboard('The plans of the house are ready{Enter}Call Jonas{Escape}');
    await nextFrame();
    const [long, short] = itemsIn(component).map((item) => item.getBoundingClientRect()) as [DOMRect, DOMRect];
    // A difference of more than 10 pixels means that the long item takes further lines, while the
    // width stays at 140.
    expect([component.width, long.height > short.height + 10]).toEqual([140, true]);
    expect(component.element.getBoundingClientRect().bottom).toBeGreaterThanOrEqual(short.bottom);
  },
);

// The last row is the counter-check: a colour does not change the size of words, so the bar stays
// narrow and some label remains cut off.
test.each<[kind: string, label: string, value: string, grows: boolean]>([
  ['NavBar_html', 'Font size', '30', true],
  ['List_html', 'Gap', '40', true],
  ['CheckboxGroup2', 'Font size', '30', true],
  ['NavBar_html', 'Font colour', 'ff0000', false],
])('a narrow %s whose %s becomes %s grows in the same step: %s', async (kind, label, value, grows) => {
  const [component] = await select(kind, { width: 60 });
  const { esize } = component;
  await type(label, value)();
  await nextFrame();
  const box = component.element.getBoundingClientRect();
  // Words that are cut off have a scroll width above their client width; words below the box end
  // lower than it does.
  const isWhole = (words: Element) => words.scrollWidth <= words.clientWidth && words.getBoundingClientRect().bottom <= box.bottom;
  expect([...component.element.querySelectorAll('.kind-label')].every(isWhole)).toBe(grows);
  QZ_ChangeManager.execUndo();
  // The old size is back and no step is left, so the growth was part of the edit's own step.
  expect([component.esize, shown.undo.length]).toEqual([esize, 0]);
});

test('a border that was stored by sides shows as one, and is saved as it came', () => {
  const opened = new QZ_Tree();
  // A button keeps the widths as a list and a tree as one number, so the value passes from a
  // button through a tree and back.
  const sides = Object.assign(new QZ_Button(), { borderWidth: [3, 3, 4, 3, 3] });
  opened.e2xml.applySettings(parseMarkup(sides.e2xml.formXML()).firstElementChild as Element);
  // The default is put back first, so the list at the end can only come from the tree's markup.
  sides.borderWidth = new QZ_Button().borderWidth as never;
  sides.e2xml.applySettings(parseMarkup(opened.e2xml.formXML()).firstElementChild as Element);
  expect([opened.borderWidth, sides.borderWidth]).toEqual([3, [3, 3, 4, 3, 3]]);
});

// The icon of the last item stays with the last item: C moves from 2 to 3 when a fourth item is
// added, and D from 3 to 1 when two are left, where it replaces B. In the third row the last item
// had no icon, and C stays stored at 2 although only two items remain.
test.each<[text: string, icons: object, typed: string, gives: object]>([
  ['a,b,c', { 0: 'A', 2: 'C' }, 'a,b,c,d', { 0: 'A', 3: 'C' }],
  ['a,b,c,d', { 1: 'B', 3: 'D' }, 'a,b', { 1: 'D' }],
  ['a,b,c,d', { 2: 'C' }, 'a,b', { 2: 'C' }],
  // On the way it has one item alone.
  ['a,b', { 0: 'A', 1: 'B' }, 'x,y', { 0: 'A', 1: 'B' }],
])('a button bar "%s" with %o, written anew as "%s", has %o until that is undone', async (text, iconArray, typed, gives) => {
  const [bar] = await select('ButtonBar', { text, iconArray });
  editor.editText();
  await userEvent.keyboard(`${typed}{Enter}`);
  expect(stored(bar)).toHaveProperty('iconArray', gives);
  // Where the icons end as they began, there need not be any change of them to send.
  if (JSON.stringify(gives) !== JSON.stringify(iconArray))
    expect(JSON.stringify(changeSync.mock.calls.map(([change]) => change))).toContain('iconArray');
  QZ_ChangeManager.execUndo();
  // Text and icons come back together with a single undo.
  expect([stored(bar), shown.undo.length]).toEqual([expect.objectContaining({ text, iconArray }), 0]);
  QZ_ChangeManager.execRedo();
  expect(stored(bar)).toHaveProperty('iconArray', gives);
});

// A new icon bar starts with icons of its own, so reading must replace them and not merge: an
// empty set stays empty.
test.each([{}, { 1: 'ti ti-star' }])('an icon bar that was saved with %o does not get its first icons back', (iconArray) => {
  const [saved, opened] = [Object.assign(new QZ_IconBar(), { iconArray }), new QZ_IconBar()];
  opened.e2xml.applySettings(parseMarkup(saved.e2xml.formXML()).firstElementChild as Element);
  expect(opened.iconArray).toEqual(iconArray);
});

test('a tree keeps its levels when it is saved and opened again', () => {
  // Blanks at the start, a tab and line breaks must all survive the markup, because the tree reads
  // its levels from them.
  const text = '  a\n    b\n\tc';
  const [saved, opened] = [Object.assign(new QZ_Tree(), { text }), new QZ_Tree()];
  opened.e2xml.applySettings(parseMarkup(saved.e2xml.formXML()).firstElementChild as Element);
  expect(opened.text).toBe(text);
});

test.each(['GroupBox', 'TitleBox', 'Panel', 'Windows10', 'BrowserFrame', 'IconButton'])(
  'the title of a %s is written in place',
  async (kind) => {
    // The text starts empty, so the title found at the end is what was typed. Enter closes this
    // editor, where in a list it begins a new item.
    const [box] = await select(kind, { text: '' });
    editor.editText();
    await userEvent.keyboard('Cart{Enter}');
    await nextFrame();
    expect([editor.textEditor, box.element.textContent.trim(), shown.undo.length]).toEqual([null, 'Cart', 1]);
  },
);

test('the nodes of a tree lie as deep as their blanks say, however many those are', async () => {
  // The indents are 0, 5, 6, 2 and 0. The 2 is less than 5 but more than 0, so that node is a
  // child of the first one, and the levels are 0, 1, 2, 1 and 0.
  const [tree] = await select('Tree', { text: 'a, b\r     c\r      d\r  e\rf' });
  const nodes = itemsIn(tree).map(({ style, children }) => [style.paddingLeft, children[0]?.childElementCount]);
  // Each level adds 1.3em to 0.4em. The number behind the comma is 1 where the next node lies
  // deeper and the mark holds a sign, else 0.
  expect(nodes.join(' ')).toBe('0.4em,1 1.7em,1 3em,0 1.7em,0 0.4em,0');
});

test('the toolbar turns three tooltips with one undo step', async () => {
  // The first tooltip starts with another direction than the other two, so undo must give each its
  // own value back.
  const tips = await select('Tooltip', { tipDirection: 'top' }, {}, {});
  const directions = () => tips.map((tip) => Reflect.get(tip, 'tipDirection')).join();
  await control('Points left', toolbar).click();
  expect([directions(), shown.undo.length]).toEqual(['left,left,left', 1]);
  QZ_ChangeManager.execUndo();
  expect(directions()).toBe('top,bottom,bottom');
});

test.each([
  ['top', 50, 0],
  ['bottom', 50, 40],
  ['left', 0, 20],
  ['right', 100, 20],
])('a tooltip that points to the %s has its tip at %i, %i', async (tipDirection, x, y) => {
  const [{ element }] = await select('Tooltip', { tipDirection, width: 100, height: 40 });
  // The L behind the point makes the match exact, so a y of 400 does not pass for 40, and the
  // outline has to go on from the tip.
  expect(element.querySelector('path')?.getAttribute('d')).toContain(`L${x} ${y}L`);
});

// The last row shows that the colour's own alpha is dropped: black at 0.2 comes back at the base
// of 0.50. White on the same base still keeps 0.10.
test.each([
  [QZ_Android14, 'rgb(30, 30, 30)', 1, 'rgba(30,30,30,0.88)'],
  [QZ_Android14, 'rgb(100, 150, 200)', 1, 'rgba(100,150,200,0.50)'],
  [QZ_iPhone14, 'rgb(255, 255, 255)', 0.5, 'rgba(255,255,255,0.10)'],
  [QZ_iPhone14, 'rgba(0, 0, 0, 0.2)', 0.5, 'rgba(0,0,0,0.50)'],
])('a phone fades a colour by its brightness (%#)', (Phone, color, base, gives) => {
  expect(new Phone().adjustOpacity(color, base)).toBe(gives);
});
