/*
 * Works the full properties panel and the quick toolbar as a user would, and reads the results
 * from the components themselves. Before each test a fresh editor gets a page with three
 * rectangles; `openSetting` then chooses what the panels are about, and typing or clicking in them
 * changes the model. Undo goes through `QZ_ChangeManager`, and the mock `changeSync`, reached
 * through the global `qz_main`, counts what co-editors are told. Panels draw a little later than
 * the model changes, so their contents are awaited while properties are read at once.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '#styles/index.css';
import { loadKind } from '../../components/base/kinds.ts';
import type { QZ_Rectangle2 } from '../../components/shapes/QZ_Rectangle2.ts';
import type { QZ_Text } from '../../components/shapes/QZ_Text.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Group } from '../../model/QZ_Group.ts';
import { QZ_Page } from '../../model/QZ_Page.ts';
import { nextFrame } from '../../testing/next-frame.ts';
import { EditorWindow } from '../../window/EditorWindow.ts';
import { EditorController } from '../EditorController.ts';
import { showLoadedPages } from '../project/loading.ts';
import type { WritableEditor } from '../WritableEditor.ts';

let editor: WritableEditor;
let rectangles: QZ_Rectangle2[];
/**
 * One mock serves all tests, so it is cleared before each; otherwise calls of an earlier test
 * would count.
 */
const changeSync = vi.fn();

beforeEach(async () => {
  changeSync.mockClear();
  const root = Object.assign(document.createElement('div'), { style: 'height: 100vh' });
  // Removes the window that the test before has left, whose panel the locators would find as well.
  document.body.replaceChildren(root);
  editor = new EditorController();
  editor.EDITOR = true;
  // A new object each time: what a test adds to `qz_main`, such as `IDEAMODE` or another `rtc`, is
  // gone in the next.
  Object.assign(globalThis, { qz_main: { editorController: editor, rtc: { changeSync } } });
  const { Component } = await loadKind('QZ_Rectangle2');
  const shown = Object.assign(new QZ_Page(), { eid: 'page', width: 600, height: 400 });
  // They stand in a row at x 0, 150 and 300, all at y 100; the expected places further down are
  // reckoned from these.
  rectangles = ['a', 'b', 'c'].map(
    (id, index) => Object.assign(new Component(), { eid: id, cid: id, x: index * 150, y: 100 }) as QZ_Rectangle2,
  );
  for (const rectangle of rectangles) shown.addComponent(rectangle);
  Object.assign(editor, { page: shown, loadedPages: [shown] });
  new EditorWindow(editor, root);
  showLoadedPages(editor);
});

/**
 * A locator is looked up anew at each use, so these two may be shared although the body is
 * replaced before every test.
 */
const panel = page.getByRole('complementary', { name: 'Properties' });
const toolbar = page.getByRole('toolbar');
/**
 * Replaces the whole text of a field and confirms it with Enter. The label must match exactly, or
 * `X` and `W` would also find longer labels with these letters.
 */
const type = async (label: string, text: string, within = panel) => {
  await userEvent.fill(within.getByLabelText(label, { exact: true }), text);
  await userEvent.keyboard('{Enter}');
};
/**
 * One property of all three rectangles, in the order a, b, c, as the model holds it now.
 */
const values = (name: string) => rectangles.map((rectangle) => Reflect.get(rectangle, name));

/**
 * Each row is an edit of the first rectangle. `start` is assigned before the edit and is no part
 * of the undo step; `gives` is the value of the property `name` afterwards.
 */
const edits: { does: string; edit: () => unknown; name: string; gives: unknown; start?: object }[] = [
  { does: 'zero is a value', edit: () => type('Font size', '20'), name: 'fontSize', gives: 20 },
  { does: 'an empty box writes nothing', edit: () => type('Font size', ''), name: 'fontSize', gives: 14 },
  {
    does: 'a weight that the built-in font has',
    // The list shows a word, but the component stores the weight as a string of digits.
    edit: () => userEvent.selectOptions(panel.getByLabelText('Weight'), 'Semi-bold'),
    name: 'fontWeight',
    gives: '600',
  },
  { does: 'all sides', edit: () => type('Border width', '0'), name: 'borderWidth', gives: [0, 0, 0, 0, 0] },
  {
    does: 'one side',
    // With a side chosen first, the width goes to its entry alone: the fourth of five is the
    // bottom, and the others keep their 1.
    async edit() {
      await panel.getByRole('button', { name: 'Bottom' }).click();
      await type('Border width', '3');
    },
    name: 'borderWidth',
    gives: [1, 1, 1, 3, 1],
  },
  {
    does: 'one colour of two',
    start: { fillType: 'radial', fillColors: ['#111111', '#222222'] },
    // Typed without `#`, stored with it; the first colour stays.
    edit: () => type('Second colour', '333333'),
    name: 'fillColors',
    gives: ['#111111', '#333333'],
  },
  {
    does: 'exchange',
    start: { fillType: 'radial', fillColors: ['#111111', '#222222'] },
    edit: () => panel.getByRole('button', { name: 'Exchange the colours' }).click(),
    name: 'fillColors',
    gives: ['#222222', '#111111'],
  },
  {
    does: 'a field of the shadow',
    start: { shadowType: 'custom::0::5::5::0::#000000::0.2' },
    // The shadow is one string with fields between `::`. Only the fourth changes, from 5 to 12,
    // and the rest must come through as it was.
    edit: () => type('Blur', '12'),
    name: 'shadowType',
    gives: 'custom::0::5::12::0::#000000::0.2',
  },
  {
    does: 'a declaration',
    // `nonsense` has no colon and is dropped, and the name `MARGIN` is stored in small letters.
    edit: () => typeCSS('color: red; nonsense; MARGIN:4px'),
    name: 'cssJson',
    gives: '{"rectangle_css":{"color":"red","margin":"4px"}}',
  },
  {
    does: 'a property wins over CSS that hides it',
    start: { cssJson: '{"rectangle_css":{"border-radius":"9px","color":"red"},"other":{"border-radius":"1px"}}' },
    // Only `border-radius` under `rectangle_css` would hide the new radius, so it alone goes; the
    // same declaration under `other` stays.
    edit: () => type('Radius', '5'),
    name: 'cssJson',
    gives: '{"rectangle_css":{"color":"red"},"other":{"border-radius":"1px"}}',
  },
  {
    does: 'a colour wins over inline colours of its own notation',
    start: { text: '<i style="color: rgb(1, 2, 3); background-color: rgb(1, 2, 3);">a</i><i style="color: #010203;">b</i>' },
    // FF0000 is written as rgb(255, 0, 0) in place of the inline font colour. The background has
    // the same old value but is another property, and #010203, though the same colour, is in
    // another notation; both stay.
    edit: () => type('Font colour', 'FF0000'),
    name: 'text',
    gives: '<i style="color: rgb(255, 0, 0); background-color: rgb(1, 2, 3);">a</i><i style="color: #010203;">b</i>',
  },
];

async function typeCSS(text: string): Promise<void> {
  // The declarations are behind this button, so it is pressed before the field can be filled.
  await panel.getByRole('button', { name: 'Custom CSS' }).click();
  await userEvent.fill(panel.getByLabelText('Declarations'), text);
  // Here leaving the field, not Enter, ends the entry.
  await userEvent.tab();
}

test.each(edits)('$does: one undo step, and co-editors hear of it', async ({ start, edit, name, gives }) => {
  const [first] = rectangles as [QZ_Rectangle2];
  Object.assign(first, start);
  // Taken after `start` is in place: this XML tells both whether the edit changed anything and
  // what undo has to bring back.
  const before = first.e2xml.formXML();
  editor.openSetting([first]);
  await edit();
  expect(Reflect.get(first, name)).toEqual(gives);
  const isChanged = first.e2xml.formXML() !== before;
  // Exactly one step even where an edit touches two properties, as a radius that also removes CSS.
  // If the XML is as before, there must be neither a step nor a message.
  expect([editor.page?.undo.length, changeSync.mock.calls.length > 0]).toEqual([isChanged ? 1 : 0, isChanged]);
  QZ_ChangeManager.execUndo();
  expect(first.e2xml.formXML()).toBe(before);
});

test('the quick toolbar edits all selected components at once, and the full panel shows it', async () => {
  editor.openSetting(rectangles);
  await toolbar.getByRole('button', { name: 'Font' }).click();
  // The panel has a field with this label too, so the search is kept to the dialog.
  await type('Font size', '30', page.getByRole('dialog', { name: 'Font' }));
  expect(values('fontSize')).toEqual([30, 30, 30]);
  // Co-editors get one message for each component, while a single undo below takes back all three.
  expect(changeSync).toHaveBeenCalledTimes(3);
  await expect.element(panel.getByLabelText('Font size')).toHaveValue(30);
  QZ_ChangeManager.execUndo();
  expect(values('fontSize')).toEqual([14, 14, 14]);
});

test('a radius for rectangles and a picture is that of all; a picture alone has one field for it', async () => {
  const { Component } = await loadKind('QZ_ImageComp');
  const picture = Object.assign(new Component(), { eid: 'picture', cid: 'picture', x: 20, y: 250 });
  editor.page?.addComponent(picture);
  editor.openSetting([...rectangles, picture]);
  await type('Radius', '12');
  // A rectangle keeps five numbers for its radius and a picture just one; the same entry has to be
  // written in both forms.
  expect([...values('borderRadius'), Reflect.get(picture, 'borderRadius')]).toEqual([...Array(3).fill(Array(5).fill(12)), 12]);
  editor.openSetting([picture]);
  // The looser pattern finds any label about a radius, and the check fails if more than one field
  // matches.
  await expect.element(panel.getByLabelText(/radius/i)).toHaveValue(12);
});

test('several components are put in line by the icons at the top', async () => {
  // Out of line by 60, so that aligning has something to do: the topmost edge, 100, is where all
  // end.
  Object.assign(rectangles[1] as QZ_Rectangle2, { y: 160 });
  editor.openSetting(rectangles);
  editor.selectItems(rectangles);
  await panel.getByRole('button', { name: 'Align Top' }).click();
  expect(values('y')).toEqual([100, 100, 100]);
});

test('on a board nothing is placed or turned by numbers', async () => {
  Object.assign(qz_main, { IDEAMODE: true });
  editor.openSetting(rectangles.slice(0, 1));
  // Waits until the panel is there. Without this the next check would also pass on a panel that
  // has not been drawn.
  await expect.element(panel.getByRole('heading').first()).toBeVisible();
  expect(panel.getByLabelText(/^([XYWH]|Rotation)$/).elements()).toEqual([]);
});

test('several components move and grow together, and are not turned by a number', async () => {
  editor.openSetting(rectangles);
  expect(panel.getByLabelText('Rotation').elements()).toEqual([]);
  await type('X', '100');
  // The three reach from 0 to 400 together, so 800 doubles everything: widths go from 100 to 200,
  // and the distances of 150 become 300, counted from the new left edge at 100.
  await type('W', '800');
  expect([values('x'), values('width')]).toEqual([
    [100, 400, 700],
    [200, 200, 200],
  ]);
});

test('a group moves as a whole, its flags can be undone, and its members keep their look', async () => {
  const [first, second, third] = rectangles as [QZ_Rectangle2, QZ_Rectangle2, QZ_Rectangle2];
  Object.assign(first, { GROUPID: 'g' });
  Object.assign(second, { GROUPID: 'g' });
  // The group is looked up by the id that its members carry, so they get theirs first.
  const group = editor.page?.groupManager.getGroupByID('g') as QZ_Group;
  editor.openSetting([group, third]);
  await type('Font size', '30');
  // Only the third, selected beside the group, takes the size; the members of the group stay at
  // 14.
  expect(values('fontSize')).toEqual([14, 14, 30]);

  editor.openSetting([group]);
  const box = panel.getByLabelText('Primary group');
  // The panel of another kind is there in the next frame.
  await expect.element(box).toBeVisible();
  await type('X', '10');
  // The left edge of the group goes from 0 to 10 and the second member moves along by as much; the
  // third is not in the group and stays at 300.
  expect(values('x')).toEqual([10, 160, 300]);
  await box.click();
  expect(group.primary).toBe(true);
  // Takes back the flag alone; the checkbox has to follow the model without the group being
  // selected again.
  QZ_ChangeManager.execUndo();
  await expect.element(box).not.toBeChecked();
});

test('a group that is an instance of a symbol becomes an ordinary one; its members are then edited one by one', async () => {
  // Every member carries the mark of the symbol, and so does the group below; detaching has to
  // clear all four.
  for (const rectangle of rectangles) Object.assign(rectangle, { GROUPID: 'g', symbol: 's', symbolcid: rectangle.cid });
  const group = editor.page?.groupManager.getGroupByID('g') as QZ_Group;
  group.symbolid = 's';
  editor.openSetting([group]);
  await panel.getByRole('button', { name: 'Detach symbol' }).click();
  // Confirms the question. Without `exact` the name would match the button `Detach symbol` too.
  await page.getByRole('button', { name: 'Detach', exact: true }).click();
  await expect.poll(() => [group.symbolid, ...values('symbol')]).toEqual(['', '', '', '']);
  editor.openSetting([group]);
  await expect.element(panel.getByRole('button', { name: 'Reset instance' })).not.toBeInTheDocument();
  await panel.getByRole('button', { name: 'Edit group' }).click();
  expect(editor.currentGroupEdit).toBe('g');
});

test('larger letters make the box of a text higher, in the same step', async () => {
  const { Component } = await loadKind('QZ_Text');
  const text = Object.assign(new Component(), { eid: 't', cid: 't', text: 'Create your account' }) as QZ_Text;
  editor.page?.addComponent(text);
  editor.openSetting([text]);
  await type('Font size', '20');
  expect([text.fontSize, text.height]).toEqual([20, 52]);
  // The height grew from 24 to 52 with the letters. One undo must bring back both, or the box
  // would keep a height that no longer suits its text.
  QZ_ChangeManager.execUndo();
  expect([text.fontSize, text.height]).toEqual([14, 24]);
});

test('a text fits its box; AI is asked for another', async () => {
  const { Component } = await loadKind('QZ_Text');
  const text = Object.assign(new Component(), { eid: 't', cid: 't', text: 'One line', width: 300, height: 60 }) as QZ_Text;
  editor.page?.addComponent(text);
  const aiToolSync = vi.fn();
  // `rtc` is replaced as a whole, so `changeSync` is handed over again for the edits that follow.
  Object.assign(qz_main, { rtc: { changeSync, aiToolSync, genPending: new Map() } });
  editor.openSetting([text]);
  await toolbar.getByRole('button', { name: 'Fit the text' }).click();
  // Draws at once; otherwise the old letters would be measured.
  text.renderNow();
  const { scrollWidth, scrollHeight } = text.element.firstElementChild as Element;
  // The scroll sizes equal the box of 300 by 60, so nothing runs over at a size of 46.
  expect([scrollWidth, scrollHeight, text.fontSize]).toEqual([300, 60, 46]);

  const ask = async (kind: string) => {
    await toolbar.getByRole('button', { name: 'Write with AI' }).click();
    // `exact` keeps `Write` apart from `Write with AI`.
    await page.getByRole('button', { name: kind, exact: true }).click();
  };
  await ask('Write');
  await expect.element(page.getByText('Prompt cannot be empty.')).toBeVisible();
  await page.getByRole('button', { name: 'OK' }).click();
  await ask('Rephrase');
  const common = { prompt: '', aitone: 'nostyle', textLength: 100, component: 't' };
  // One call in all: writing without a prompt was refused with a message, while rephrasing needs
  // none, as it starts from the text that is there.
  expect(aiToolSync.mock.calls).toEqual([
    [{ ...common, genTextType: 'rephrase', existingText: 'One line' }, 'gentext', expect.any(AbortSignal)],
  ]);
});

test('while the AI writes one text, another can be asked for; the prompt that is typed meanwhile stays', async () => {
  const [first, second] = rectangles as [QZ_Rectangle2, QZ_Rectangle2];
  const ends: (() => void)[] = [];
  // Each request stays open until the test calls its entry in `ends`, so the test decides when an
  // answer is there.
  const aiToolSync = vi.fn(() => new Promise<void>((end) => ends.push(end)));
  Object.assign(qz_main, { rtc: { changeSync, aiToolSync, genPending: new Map() } });
  const prompt = page.getByLabelText('What it should say');
  editor.openSetting([first]);
  await toolbar.getByRole('button', { name: 'Write with AI' }).click();
  await prompt.fill('a welcome');
  await page.getByRole('button', { name: 'Write', exact: true }).click();
  await expect.element(page.getByText('Writing the text')).toBeVisible();
  editor.openSetting([second]);
  await prompt.fill('a goodbye');
  // The answer for the first rectangle arrives while the prompt is being written for the second;
  // what is typed there must survive it.
  ends[0]?.();
  await nextFrame();
  await expect.element(prompt).toHaveValue('a goodbye');
  await page.getByRole('button', { name: 'Write', exact: true }).click();
  expect(aiToolSync).toHaveBeenCalledTimes(2);
  // Leaves no request open when the test ends.
  ends[1]?.();
});

test('a change touches its own component alone, and the next selection builds no panel', async () => {
  const [first, second] = rectangles as [QZ_Rectangle2, QZ_Rectangle2];
  editor.openSetting([first]);
  // The panel is drawn before the watcher starts, so that its own building is not counted.
  await nextFrame();
  const touched: MutationRecord[] = [];
  const watcher = new MutationObserver((records) => touched.push(...records));
  watcher.observe(document.body, { subtree: true, childList: true, attributes: true, characterData: true });

  first.fontSize = 40;
  await nextFrame();
  // Shows that the watcher sees the change at all; without records the next check would pass for
  // nothing.
  expect(touched.length).toBeGreaterThan(0);
  expect(touched.filter(({ target }) => !first.element.contains(target))).toEqual([]);

  touched.length = 0;
  editor.openSetting([second]);
  await nextFrame();
  // Attributes and words may change, but no node may come or go anywhere in the document: the
  // panel is used again for the second rectangle.
  expect(touched.filter(({ type }) => type === 'childList')).toEqual([]);
  await expect.element(panel.getByLabelText('Font size')).toHaveValue(14);
});

test('what two kinds have in common stays when the selection goes to the other, whose panel alone draws then', async () => {
  const { Component } = await loadKind('QZ_Text');
  const text = Object.assign(new Component(), { eid: 't', cid: 't', fontSize: 20 }) as QZ_Text;
  editor.page?.addComponent(text);
  editor.openSetting([rectangles[0] as QZ_Rectangle2]);
  await nextFrame();
  const field = panel.getByLabelText('Font size').element();
  // The panel of the rectangle is kept, so that it can be told to draw once the selection is
  // elsewhere. It must not take back the shared fields or the heading then.
  const before = editor.lastSetting;
  editor.openSetting([text]);
  before?.renderNow();
  await nextFrame();
  // Compares the node itself: an equal field that was built anew would fail.
  expect(panel.getByLabelText('Font size').element()).toBe(field);
  await expect.element(panel.getByRole('heading', { level: 2 })).toHaveTextContent('Text');
  await type('Font size', '30');
  expect([text.fontSize, rectangles[0]?.fontSize]).toEqual([30, 14]);
});

test('without the quick toolbar the full panel leads to the prompt, which shows alone', async () => {
  const { Component } = await loadKind('QZ_VerticalBarChart');
  // A heading line and one row of data.
  const chart = Object.assign(new Component(), { eid: 'chart', cid: 'chart', width: 300, height: 200, text: 'Legends,May\nOslo,3' });
  editor.page?.addComponent(chart);
  // From here the toolbar may show only when a button of the panel asks for the prompt.
  editor.showQuickSettings = false;
  editor.openSetting([chart]);
  await expect.element(toolbar).not.toBeInTheDocument();
  await panel.getByRole('button', { name: 'Generate new Chart' }).click();
  await expect.element(toolbar.getByLabelText('Prompt')).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  await expect.element(toolbar).not.toBeInTheDocument();
  // As an answer does.
  editor.closeQuickSettings();
  // The prompt has to open again after it was closed, this time from the other button.
  await panel.getByRole('button', { name: 'Modify current Chart' }).click();
  await expect.element(toolbar.getByLabelText('Prompt')).toHaveFocus();
  // Nothing can be asked about several kinds at once.
  editor.openSetting([chart, ...rectangles]);
  await expect.element(panel.getByRole('button', { name: /current Chart/ })).not.toBeInTheDocument();
});

test('while nobody has written in a component there is nothing that the AI could change', async () => {
  const { Component } = await loadKind('QZ_Markdown2_ID');
  // Hides the global `document` within this test.
  const document = Object.assign(new Component(), { eid: 'document', cid: 'document', width: 300, height: 200 });
  editor.page?.addComponent(document);
  editor.showQuickSettings = false;
  editor.openSetting([document]);
  await expect.element(panel.getByRole('button', { name: 'Generate new markdown' })).toBeVisible();
  const change = panel.getByRole('button', { name: 'Modify current markdown' });
  await expect.element(change).not.toBeInTheDocument();
  // Written straight into the component while its panel is open: the second button has to appear
  // without a new selection.
  Object.assign(document, { markdowntext: '# News' });
  await expect.element(change).toBeVisible();
});
