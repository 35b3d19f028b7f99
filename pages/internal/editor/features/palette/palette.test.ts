/*
 * Checks the palette in a real browser: searching, adding, dragging and drawing elements, and
 * where new ones land on the page. Before each test a fresh editor and a fresh ComponentList are
 * opened side by side, and the tests drive them through method calls or through real input events.
 * Results are read back from the components of the page, from the selection and from the rendered
 * items. Much of the work is asynchronous, so tests wait for frames or poll before they compare.
 * Tests that add in rounds undo each round, so that the next one starts on an empty page.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { fakeService } from '../../testing/fake-service.ts';
import '#styles/index.css';
import { areOverlapping } from '#common/utils/geometry.ts';
import '../../window/editor.css';
import { kindTitleOf } from '../../components/base/layers.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';
import { ComponentList } from './ComponentList.ts';
import { catalogue } from './catalogue.ts';

let editor: Awaited<ReturnType<typeof openTestEditor>>['editor'];
let list: ComponentList;
const items = () => [...list.element.querySelectorAll('.qz-element')].map((item) => item.textContent?.trim());
/**
 * Read afresh at each call, so that a poll sees what has been added since; without a page it is an
 * empty list.
 */
const components = () => editor.page?.childComponents.data ?? [];
/** A drag by hand, from the middle of an element to a place of the page. */
async function drag(from: Element, to: { x: number; y: number }): Promise<void> {
  const { left, top, width, height } = from.getBoundingClientRect();
  const area = editor.canvas.area.getBoundingClientRect();
  // The place is given in page units, while pointer events need screen pixels: the scale converts
  // it, and the corner of the canvas area shifts it.
  const place = { clientX: area.left + to.x * editor.SCALE, clientY: area.top + to.y * editor.SCALE };
  const tell = (type: string, at: PointerEventInit) => from.dispatchEvent(new PointerEvent(type, { bubbles: true, altKey: true, ...at }));
  tell('pointerdown', { clientX: left + width / 2, clientY: top + height / 2 });
  // The first move stops 9 pixels short and gets its frames, so that the drag is under way before
  // the pointer reaches its goal and lets go.
  tell('pointermove', { clientX: place.clientX - 9, clientY: place.clientY });
  await nextFrame();
  tell('pointermove', place);
  tell('pointerup', place);
  await nextFrame();
}
/**
 * The first callback still runs before its frame is painted; the second one runs a frame later,
 * when the changes have been rendered.
 */
const nextFrame = () => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));

beforeEach(async () => {
  ({ editor } = await openTestEditor({}));
  list = new ComponentList(editor);
  qz_main.componentList = list;
  // Assigning a string to style sets the whole inline style of the element. The 240 pixels of
  // width match the left edge given to the canvas holder below, so that the list covers no part of
  // the canvas.
  const side = Object.assign(document.createElement('div'), { style: 'position: absolute; width: 240px; height: 700px; z-index: 1' });
  side.append(list.element);
  editor.canvas.holder.style.left = '240px';
  document.body.append(side);
  // Fits the page only after the holder has moved, since the visible part, which placing depends
  // on, is measured from the holder.
  editor.zoomFit();
});

const offered = Object.values(catalogue).flat();

/** What the assistant and the panels call them. */
const otherNames: Readonly<Record<string, string>> = { Grid: 'Table', 'Arrow Pointer': 'Arrow', 'Radio box': 'Radio button' };

test('every kind of the catalogue has a name of its own, and is placed selected, as one step', async () => {
  // A set drops duplicates, so two items that share a type or a label make its size smaller than
  // the number of items.
  for (const name of ['n', 'l'] as const) expect(new Set(offered.map((item) => item[name])).size).toBe(offered.length);
  for (const item of offered) {
    await list.addItem(item);
    expect(components().map(({ NAME }) => NAME)).toEqual([item.n]);
    expect(components().map((component) => kindTitleOf(component).toLowerCase())).toEqual([(otherNames[item.l] ?? item.l).toLowerCase()]);
    expect(editor.selectedItems).toEqual(components());
    // Writing has to end first: some kinds may open their text when placed, and the undo is meant
    // for the placing itself.
    editor.stopEditingText();
    QZ_ChangeManager.execUndo();
    // One undo must empty the page. The next round relies on it too, as it expects its own item to
    // be the only component.
    expect(components()).toEqual([]);
  }
});

test('on the page of a phone every element has room', async () => {
  Object.assign(editor.projectObj as object, { sizeType: 'phone', origWidth: 390, origHeight: 844 });
  for (const type of ['QZ_Maps_ID', 'QZ_VideoPlayer_ID', 'QZ_VerticalBarChart', 'QZ_Button2']) {
    await list.addItem(list.offered(type) as NonNullable<ReturnType<typeof list.offered>>);
    // With nothing selected the zeros stand in, and the check of the height fails with the name of
    // the type instead of an error about undefined.
    const [{ x, width, height } = { x: 0, width: 0, height: 0 }] = editor.getSelectedComponents();
    expect([x >= 0, x + width <= 390, height > 30], type).toEqual([true, true, true]);
  }
});

test('what is added stands in view, beside the others', async () => {
  for (const item of offered.slice(0, 6)) {
    await list.addItem(item);
    editor.stopEditingText();
  }
  // Compares each component only with those after it, so that a pair counts once. The comparisons
  // are strict: a box that ends at x 100 and one that begins there do not overlap.
  const overlap = components().flatMap((one, index) =>
    components()
      .slice(index + 1)
      .filter(
        (other) =>
          one.x < other.x + other.width && other.x < one.x + one.width && one.y < other.y + other.height && other.y < one.y + one.height,
      ),
  );
  expect([components().length, overlap]).toEqual([6, []]);
});

test('the fields of a form, picked one after the other, line up beneath each other', async () => {
  for (const n of ['QZ_TextInput2', 'QZ_CheckboxGroup2', 'QZ_Button2']) await list.addItem({ n, l: n });
  const [first, second, third] = components() as [QZ_Component, QZ_Component, QZ_Component];
  // The 20 is the step of findPlaceBeneathLast, which keeps the x of the last component as long as
  // the new one fits into the visible part from there.
  expect([second, third].map(({ x, y }) => [x, y])).toEqual([
    [first.x, first.y + first.height + 20],
    [first.x, second.y + second.height + 20],
  ]);
});

test('what is added after something else was done touches nothing either', async () => {
  Object.assign(editor.projectObj as object, { sizeType: 'phone', origWidth: 390, origHeight: 844 });
  for (const n of ['QZ_Button2', 'QZ_DateInput', 'QZ_TextInput2']) {
    await list.addItem({ n, l: n });
    // Without a selection the next element no longer goes beneath the last one; its place comes
    // from the search for free space in view.
    editor.clearSelection();
  }
  // Widens the box by 10 units on each side, a little less than the 12 units of air that placing
  // keeps while there is room.
  const around = ({ x, y, width, height }: QZ_Component) => ({ x: x - 10, y: y - 10, width: width + 20, height: height + 20 });
  const touching = components().filter((one) => components().some((other) => other !== one && areOverlapping(around(one), other)));
  expect([components().length, touching]).toEqual([3, []]);
});

test('what comes beside something stands in a row with it, and on a full page a little further', async () => {
  Object.assign(editor.projectObj as object, { sizeType: 'phone', origWidth: 390, origHeight: 400 });
  const size = { width: 171, height: 200 };
  const add = async () => {
    const component = (await editor.newComponent('QZ_Rectangle2')) as QZ_Component;
    // The size has to be set before placing, because place measures the box around the components
    // to find room for it.
    component.esize = size;
    list.place({ components: [component], add: (x, y) => editor.placeComponent(component, { x, y }) });
    editor.clearSelection();
    return [component.x, component.y];
  };
  const [first] = [(await editor.newComponent('QZ_Rectangle2')) as QZ_Component];
  first.esize = size;
  editor.placeComponent(first, { x: 8, y: 97 });
  editor.clearSelection();
  const [x = 0, y] = await add();
  // The first one ends at 8 + 171 = 179, so the second has to start beyond that, at the same
  // height of 97.
  expect([x > 8 + size.width, y]).toEqual([true, 97]);
  // Two boxes of 171 fill the width of 390, and neither the 97 units above them nor the 103 below
  // hold a height of 200. The third therefore goes to the middle, and the fourth finds that spot
  // taken and moves on by 20 both ways.
  const [full, next] = [await add(), await add()];
  expect(next).toEqual(full.map((at) => at + 20));
});

test('what is too wide for the line of the one before lies in the middle beneath it', async () => {
  Object.assign(editor.projectObj as object, { sizeType: 'phone', origWidth: 390, origHeight: 844 });
  for (const n of ['QZ_Button2', 'QZ_MenuBar_html']) await list.addItem({ n, l: n });
  const [button, bar] = components() as [QZ_Component, QZ_Component];
  // From the x of the button the bar would pass the right edge of the visible part, so the centred
  // x is taken instead. That one is rounded, so this equation holds for a bar of even width.
  expect([bar.x, bar.y]).toEqual([(390 - bar.width) / 2, button.y + button.height + 20]);
});

test.each(['QZ_AdvancedDataGrid', 'QZ_Button2'])('letters are tools, also after a %s has come from the palette', async (n) => {
  await list.addItem({ n, l: n });
  editor.pressKey(new KeyboardEvent('keydown', { key: 'r' }));
  await expect.poll(() => editor.compMode).toBe('QZ_Rectangle2');
  // The key must have chosen a tool and not begun a text in the component that is still selected.
  expect(editor.isWriting).toBe(false);
  editor.closeCompMode();
});

test.each([
  { typed: 'square', found: ['Rectangle', 'Design', 'Video maker'] },
  { typed: 'rectngle', found: ['Rectangle'] },
  { typed: 'nothing like it', found: [] },
])('"$typed" finds $found', async ({ typed, found }) => {
  await userEvent.fill(list.element.querySelector('input') as Element, typed);
  await nextFrame();
  // The order counts as well, so a change in the ranking fails here just as a lost match does.
  expect(items()).toEqual(found);
});

test.each([
  { typed: 'rhomb', keys: '{Enter}', added: 'QZ_Rhombus' },
  { typed: 'round', keys: '{ArrowDown}{ArrowRight}{Enter}', added: 'QZ_Ellipse2' },
])('after "$typed", $keys adds $added', async ({ typed, keys, added }) => {
  await userEvent.fill(list.element.querySelector('input') as Element, typed);
  await nextFrame();
  await userEvent.keyboard(keys);
  await expect.poll(() => components().map(({ NAME }) => NAME)).toEqual([added]);
});

test('what is typed after Enter in the search begins in the first line of the note', async () => {
  // From the second one on its code is there, and it takes the focus before the browser has done with the key.
  for (const words of ['Tea', 'Cake']) {
    await userEvent.fill(list.element.querySelector('input') as Element, 'note');
    await nextFrame();
    await userEvent.keyboard('{Enter}');
    await expect.poll(() => document.activeElement?.hasAttribute('data-words')).toBe(true);
    // Escape ends the writing, so that the next round can go back to the search field.
    await userEvent.keyboard(`${words}{Escape}`);
  }
  // The whole text is compared: an Enter that slipped through into the note would show as an extra
  // line.
  await expect.poll(() => components().map((note) => Reflect.get(note, 'text'))).toEqual(['Tea', 'Cake']);
});

test.each([
  { to: { x: 300, y: 200 }, placed: [{ NAME: 'QZ_Rhombus', x: 250, y: 150 }] },
  { to: { x: -2000, y: 200 }, placed: [] },
])('an item that is dragged to $to is placed there: $placed', async ({ to, placed }) => {
  await drag(list.element.querySelector('#qzComponentItem_QZ_Rhombus') as Element, to);
  // The pointer holds the middle of the shape, so a drop at 300, 200 puts its corner at 250, 150.
  // A drop far outside the page adds nothing, and the placing mode has to end in both cases.
  expect(components().map(({ NAME, x, y }) => ({ NAME, x, y }))).toEqual(placed);
  expect(document.querySelector('.editor-placing')).toBeNull();
});

test('a component is drawn from corner to corner, in any direction, and can be pressed after that', async () => {
  await editor.drawThisComp('QZ_Rectangle2');
  const { holder, area } = editor.canvas;
  const { left, top } = area.getBoundingClientRect();
  for (const [type, x, y] of [
    ['pointerdown', 300, 260],
    ['pointermove', 200, 150],
    ['pointermove', 100, 60],
    ['pointerup', 100, 60],
  ] as const) {
    const place = { clientX: left + x * editor.SCALE, clientY: top + y * editor.SCALE };
    holder.dispatchEvent(new PointerEvent(type, { bubbles: true, altKey: true, ...place }));
  }
  const [drawn] = components();
  // Drawn from the lower right to the upper left, it still has its origin at the smaller
  // coordinates, 100 and 60, with a positive size. The tool is put away afterwards.
  expect([drawn?.x, drawn?.y, drawn?.width, drawn?.height, editor.compMode]).toEqual([100, 60, 200, 200, null]);
  const press = new PointerEvent('pointerdown');
  // An event has no target until it is dispatched, so this comes before itemAt looks for the
  // component that was pressed.
  drawn?.element.dispatchEvent(press);
  expect(editor.itemAt(press)).toBe(drawn);
});

test.each([
  { others: [], place: { offsetXPos: 250, offsetYPos: 40 } },
  { others: [{ x: 300, y: 20, height: 20 }], place: { offsetXPos: 250, offsetYPos: 40 } },
  { others: [{ x: 300, y: 20, height: 21 }], place: { offsetXPos: 550, offsetYPos: 40 } },
  { others: [{ x: -50, y: 40, height: 20 }], place: { offsetXPos: 250, offsetYPos: 40 } },
])('right of $others is $place', async ({ others, place }) => {
  for (const { x, y, height } of others) Object.assign((await editor.createComponent('QZ_Rectangle2', x, y)) ?? {}, { height });
  // The band runs from 40 to 90. A height of 20 from y 20 ends exactly at 40 and does not count;
  // with 21 it reaches in, and the place moves to its right end, 400, plus the gap of 150. What
  // starts left of 0 is skipped.
  expect(list.findAvailableRightSpace({ offsetXPos: 100, offsetYPos: 40 }, 50, 50)).toEqual(place);
  // A block without width gets its start back unchanged, without the gap.
  expect(list.findAvailableRightSpace({ offsetXPos: 100, offsetYPos: 40 }, 0, 50)).toEqual({ offsetXPos: 100, offsetYPos: 40 });
});

test('the order of the categories is stored as it was read', () => {
  const stored = 'bootstrap3--||--1--__--featured--||--2';
  list.loadSortPacks(stored);
  // The position comes back as a number, and writing the map again has to give the same string,
  // with the entries in the same order.
  expect([list.sortPacks.get('featured'), list.unloadSortPacks()]).toEqual([2, stored]);
  // An empty string must leave an empty map, not one entry with an empty name.
  list.loadSortPacks('');
  expect(list.unloadSortPacks()).toBe('');
});

test("the palette opens with the project's category, and each category keeps its search", async () => {
  const project = editor.projectObj as NonNullable<typeof editor.projectObj>;
  project.packOrder = `${project.id}--||--1--__--featured--||--2`;
  vi.spyOn(QZ_UserSession, 'isSignedIn').mockReturnValue(true);
  vi.spyOn(QZ_UserSession, 'getUser').mockReturnValue({ username: 'ada', password: 'key' } as never);
  onTestFinished(() => void vi.restoreAllMocks());
  fakeService({ listPacks: () => [{ id: project.id, name: 'Saved components' }], listComponents: () => [] });
  // The list from the setup was built before the session and the service were faked, so a new one
  // is needed to open with them.
  list = new ComponentList(editor);
  await expect.poll(() => list.element.textContent).toContain('No saved components');
  expect(list.unloadSortPacks()).toBe(project.packOrder);

  list.searchComponentHandler('header');
  await list.openSavedComponents();
  // Opening the saved components while they are already shown leads to the featured category,
  // which has no search yet; the second call leads back, and "header" is there again.
  expect([list.currentCategory, list.search]).toEqual(['featured', '']);
  await list.openSavedComponents();
  expect([list.currentCategory, list.search]).toEqual([project.id, 'header']);
  // What has not been saved comes with the editor.
  list.searchComponentHandler('text field');
  await expect.poll(() => items()[0]).toBe('Text input');
});

test('the sketchy category places hand-drawn kinds only, the data grid among them', async () => {
  await list.addComponents('qzofflinesketchcomps');
  expect(list.compArray.filter(({ n }) => !n.startsWith('QZ_Sketch'))).toEqual([]);
  list.searchComponentHandler('data grid');
  list.addComponentHandler();
  await expect.poll(() => components().map(({ NAME }) => NAME)).toEqual(['QZ_SketchDataGrid']);
});

test('a ready-made form is found by what it is for, and comes as one group in the kit that is chosen', async () => {
  list.searchComponentHandler('log in');
  await expect.poll(() => items()[0]).toBe('Sign-in form');
  for (const [kit, input] of [
    ['wire', 'QZ_TextInput2'],
    ['sketch', 'QZ_SketchTextInput'],
  ] as const) {
    editor.setFidelityType(kit);
    list.addComponentHandler();
    // The form has two inputs, for email and password, and the chosen kit decides which type they
    // become.
    await expect.poll(() => components().filter(({ NAME }) => NAME === input).length).toBe(2);
    expect(editor.selectedItems.map((item) => 'GROUPID' in item && item.GROUPID !== '')).toEqual([true]);
    // A single undo has to take away all eight parts of the form, which also clears the page for
    // the next kit.
    QZ_ChangeManager.execUndo();
    expect(components()).toEqual([]);
  }
});

test.each([
  ['Poster', { w: 1800, h: 2400 }],
  ['slides', { w: 1920, h: 1080 }],
])('whoever has looked for “%s” writes its heading with the next keys', async (words, size) => {
  list.searchComponentHandler(words);
  list.addComponentHandler();
  // The keys may only follow once the design has its stage, which takes them.
  await expect.poll(() => components().map((design) => Boolean(Reflect.get(design, 'stage')))).toEqual([true]);
  // The "t" is not part of the text: it starts a text, and the letters after it are the heading.
  await userEvent.keyboard('tSummer fair{Escape}');
  const pages = () => Reflect.get(components()[0] ?? {}, 'document').pages;
  // Properties that are not named here may differ, but the arrays must have the same length:
  // exactly one page with one element.
  await expect.poll(pages).toMatchObject([{ ...size, els: [{ type: 'text', text: 'Summer fair', weight: 700 }] }]);
});
