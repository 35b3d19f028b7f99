/*
 * Drives wireframe frames in a browser, from the stored text through devices, writing in place and
 * the panel to fonts that arrive late. The helpers at the top build a phone screen as encoded
 * text, open it and let a co-editor's version arrive. Tests act through the frame, its stage or
 * its panel, then compare the document, the frame's size and the length of the undo list, which
 * tells how many steps an action took. The stage comes some time after presence.enter(), so tests
 * that enter poll for it before they go on.
 */
import '#styles/index.css';
import { render } from 'lit';
import { expect, onTestFinished, test } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import { encodeDocument } from '#contract/powerups/document.ts';
import type { Wireframe } from '#contract/powerups/wireframe.ts';
import type { Change } from '#contract/rooms/changes.ts';
import type { NumberedEdit } from '#contract/rooms/edits.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { QZ_Page } from '#editor/model/QZ_Page.ts';
import { valueAfter, withPatch } from '#editor/model/sharing/merge.ts';
import { type NewEdit, OwnEdits } from '#editor/room/OwnEdits.ts';
import { SharedPage } from '#editor/room/SharedPage.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import { snappingBeside } from '#stage/moving.ts';
import { across } from '#stage/Snapping.ts';
import { TITLEBAR } from '../base/TitleBar.ts';
import { deviceItems } from './devices.ts';
import { wireframeChanges } from './document/changes.ts';
import { storedForm } from './drawing/stored.ts';
import { METRICS, setMetrics } from './drawing/words/measure.ts';
import { widgetProperties } from './properties.ts';
import type { QZ_Wireframe_ID } from './QZ_Wireframe_ID.ts';

/**
 * A button of 100 by 40 unless `rest` says otherwise; it is spread last, so it can replace the
 * type and the size as well.
 */
const node = (id: string, x: number, y: number, rest: object = {}) => ({ id, type: 'button', x, y, w: 100, h: 40, ...rest });
const phone = (...nodes: object[]) => encodeDocument({ version: 1, nodes, device: 'phone' });
/**
 * The height includes the title bar, which leaves 844 for the screen itself.
 */
const stored = (data: string, rest?: { eid: string }) =>
  storedPowerUp('QZ_Wireframe_ID', 'wireframeData', data, { ...rest, w: 390, h: 844 + TITLEBAR });
const open = (data: string, role?: 'Reviewer') => openPowerUp<QZ_Wireframe_ID>(stored(data), role);
/** What a co-editor has made of an earlier text arrives. */
function receive(powerUp: QZ_Wireframe_ID, theirs: Wireframe, before = powerUp.wireframeData): void {
  // The document is brought into its stored form first, so that the patch compares like with like.
  const propValue = encodeDocument(storedForm(theirs));
  const change = { type: 'propSingle', eid: '', cid: '', propName: 'wireframeData', propValue } as const;
  // Their text is made a patch against `before` and applied to the present text, so what was
  // changed here since then stays. The property is set directly, which adds no step to the undo
  // list.
  powerUp.e2xml.setProperty('wireframeData', String(valueAfter(powerUp, withPatch(change, before, powerUp), powerUp.wireframeData)));
}
/**
 * Takes the title bar off again, so that the tests can name the plain size of a device.
 */
const sizeOf = ({ width, height }: QZ_Wireframe_ID) => [width, height - TITLEBAR];

// Size, device and content change together in one step. The undo therefore has to bring back the
// 520 by 300 of the empty frame and also take the stage away, and the redo has to build it again.
test('an empty frame offers devices; the first pick is one step, and one undo gives the choice back', async () => {
  const { editor, powerUp, inside } = await open('');
  expect(sizeOf(powerUp)).toEqual([520, 300]);
  await inside.getByRole('button', { name: 'Tablet' }).click();
  expect([sizeOf(powerUp), powerUp.device, editor.page?.undo.length]).toEqual([[834, 1112], 'tablet', 1]);
  await expect.poll(() => powerUp.stage).toBeDefined();
  QZ_ChangeManager.execUndo();
  await expect.element(inside.getByRole('button', { name: 'Tablet' })).toBeVisible();
  expect([sizeOf(powerUp), powerUp.stage]).toEqual([[520, 300], undefined]);
  QZ_ChangeManager.execRedo();
  await expect.poll(() => powerUp.stage).toBeDefined();
});

// The app bar turns into a navigation bar and back, while the table's rows go through both
// switches untouched.
test('a screen that comes back from another device says what it said before', async () => {
  const rows = [['Tea', '4']];
  const { powerUp } = await open(
    phone(node('a', 0, 0, { type: 'appbar', w: 390, h: 56 }), node('t', 16, 80, { type: 'table', w: 358, h: 76, props: { rows } })),
  );
  powerUp.switchDevice('desktop');
  expect(powerUp.document?.nodes).toMatchObject([
    { type: 'navbar', props: { brand: 'Title' } },
    { type: 'table', props: { rows } },
  ]);
  powerUp.switchDevice('phone');
  expect(powerUp.document?.nodes).toMatchObject([{ type: 'appbar' }, { type: 'table', props: { rows } }]);
  // The phone's bar had no title of its own, so the 'Title' shown on the desktop must not come
  // back as a stored one.
  expect(powerUp.document?.nodes[0]?.props).not.toHaveProperty('title');
});

// With a turned phone chosen, the other devices are offered turned as well, such as 1112 × 834 for
// the tablet of 834 × 1112. Without a present device the list starts upright, at 390 × 844.
test('a turned device stays turned among the others', () => {
  const offered = (present?: string) => deviceItems(present, () => {}).map(({ hint, checked }) => [hint, checked]);
  expect(offered('phone-landscape').slice(0, 4)).toEqual([
    ['844 × 390', true],
    ['915 × 412', false],
    ['1112 × 834', false],
    ['1280 × 800', false],
  ]);
  expect(offered()[0]).toEqual(['390 × 844', false]);
});

test('the sign of a picture stands for one that does not come, until it is asked for again', async () => {
  const picture = { type: 'image', props: { src: 'http://127.0.0.1:1/none.png' } };
  const { powerUp, all } = await open(phone(node('a', 0, 0, picture)));
  // The picture fails to load and a rectangle is drawn in its place, which takes a moment and is
  // therefore polled.
  await expect.poll(() => [all('image').length, all('[data-id="a"] rect').length]).toEqual([0, 1]);
  powerUp.retryMissing();
  // Drawn at once, so the picture element can be counted before its loading has failed again.
  powerUp.redrawNow();
  expect(all('image')).toHaveLength(1);
});

// Content that cannot be read must not be overwritten by an action that would start from an empty
// document, so the text has to be the same afterwards and there is no page to give out as a
// template.
test('what cannot be read stays as it is, and says so', async () => {
  const { powerUp, inside } = await open('%7Bbroken');
  await expect.element(inside.getByText('This content cannot be read.')).toBeVisible();
  powerUp.addWidgetFromPalette('button');
  powerUp.switchDevice('tablet');
  moveTo(0, 0);
  powerUp.setSizeMode('free');
  expect([powerUp.wireframeData, powerUp.getTemplatePage()]).toEqual(['%7Bbroken', undefined]);
});

// An import is given as text or as an object. One without widgets leaves the stored text exactly
// as it was, and a good one replaces device, title and nodes together.
test('what has no widgets is not imported, and whoever may only look imports nothing', async () => {
  const data = phone(node('a', 0, 0));
  const { powerUp } = await open(data);
  powerUp.applyImport('{"nodes": []}');
  await expect.element(screen.getByText('Import failed: the file has no widgets')).toBeVisible();
  expect(powerUp.wireframeData).toBe(data);
  powerUp.applyImport(JSON.stringify({ device: 'tablet', title: 'Hours', nodes: [node('b', 0, 0)] }));
  expect([powerUp.device, powerUp.text, powerUp.document?.nodes.map(({ id }) => id)]).toEqual(['tablet', 'Hours', ['b']]);
  const { powerUp: shown } = await open(data, 'Reviewer');
  // The same kind of content that was accepted above is refused here because of the role alone.
  shown.applyImport({ nodes: [node('b', 0, 0)] });
  expect(shown.wireframeData).toBe(data);
});

// Both switches run inside one edit, so they share a step. The bar at the foot spans the 390 of
// the phone and has to span the 1280 of the desktop, at its new place.
test('two frames take another device together, and one undo gives both back', async () => {
  const data = phone(node('a', 16, 20, { w: 358 }), node('t', 0, 716, { type: 'tabbar', w: 390, h: 64 }));
  const { editor, powerUp } = await openPowerUp<QZ_Wireframe_ID>(stored(data) + stored(data, { eid: 'l' }));
  const other = editor.page?.getComponentByCID('l') as QZ_Wireframe_ID;
  QZ_ChangeManager.edit([powerUp, other], (each) => each.switchDevice('desktop'));
  for (const each of [powerUp, other]) {
    expect([each.device, sizeOf(each)]).toEqual(['desktop', [1280, 800]]);
    expect(each.document?.nodes[1]).toMatchObject({ x: 0, y: 692, w: 1280 });
  }
  // Compares the stored text itself, so the undo must restore it to the letter and not just to an
  // equal layout.
  QZ_ChangeManager.execUndo();
  for (const each of [powerUp, other]) expect([each.device, each.wireframeData, sizeOf(each)]).toEqual(['phone', data, [390, 844]]);
});

// The three ways of sizing get the same moves. The widget is 40 high, so at y 1000 it ends at
// 1040.
test('a screen that scrolls follows its content, one that fits keeps its height, and a free one only grows', async () => {
  const { powerUp } = await open(phone(node('a', 0, 0)));
  const moveTo = (x: number, y: number) =>
    powerUp.change('reshape', { things: [{ id: 'a', x, y, width: 100, height: 40, angle: 0, scale: 1 }] });
  // Added up: 1040 for the end of the widget, 64 for the bars and 24 below give 1128.
  moveTo(0, 1000);
  // 44 and 20 pixels of bars, and 24 below.
  expect(sizeOf(powerUp)).toEqual([390, 1128]);
  moveTo(0, 0);
  expect(sizeOf(powerUp)).toEqual([390, 844]);
  powerUp.setSizeMode('fit');
  moveTo(0, 1000);
  // The content now ends below the screen, and the height stays all the same.
  expect(sizeOf(powerUp)).toEqual([390, 844]);
  moveTo(0, 0);
  powerUp.setSizeMode('free');
  expect(powerUp.resizes).toBe('both');
  moveTo(400, 1000);
  // The width follows too: 400 for the place, 100 for the widget and 24 beside it give 524.
  expect(sizeOf(powerUp)).toEqual([524, 1128]);
  moveTo(0, 0);
  // Moving the widget back does not shrink a free screen, where the scrolling one above went back
  // to 844.
  expect(sizeOf(powerUp)).toEqual([524, 1128]);
});

// Only the device is set, past the undo list, so the nodes are still those of a phone. The drawing
// stretches the widget to more than 700, while the document keeps its width of 390 and no step is
// added.
test('a screen that another version has left for another device is laid out anew without an edit', async () => {
  const { editor, powerUp, all } = await open(phone(node('a', 0, 0, { w: 390 })));
  powerUp.e2xml.setProperty('device', 'tablet');
  powerUp.redraw();
  await expect.poll(() => sizeOf(powerUp)).toEqual([834, 1112]);
  await expect.poll(() => all('[data-id="a"]')[0]?.getBoundingClientRect().width).toBeGreaterThan(700);
  expect([powerUp.document?.nodes[0]?.w, editor.page?.undo.length]).toEqual([390, 0]);
});

test('a title is written in its bar, and neither an empty nor the same one is kept', async () => {
  const { editor, powerUp, inside } = await open(phone(node('a', 0, 0)));
  // The rounds run on one frame: the first two must leave the title empty and add no step, which
  // is why a single step is counted after all three.
  for (const [words, expected] of [
    ['Wireframe', ''],
    ['', ''],
    ['Basket', 'Basket'],
  ] as const) {
    powerUp.editTitle();
    const field = inside.getByRole('textbox', { name: 'Title' });
    await field.fill(words);
    (field.element() as HTMLElement).dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
    // The field goes away after Enter; waiting for that keeps the next round from finding the old
    // one.
    await expect.poll(() => inside.getByRole('textbox').query()).toBeNull();
    expect(powerUp.text).toBe(expected);
  }
  expect(editor.page?.undo.length).toBe(1);
});

// Device, title, look, size and nodes all come with the template, and one step covers them.
test('a template takes the place of the screen with its device, size and look, and leaves again as a page', async () => {
  const { editor, powerUp } = await open(phone(node('a', 0, 0)));
  const nodes = [node('b', 10, 10, { props: { text: 'Go' } })];
  powerUp.useTemplate({
    page: { device: 'desktop', title: 'Shop', theme: 'hifi', mode: 'dark', accent: '#ff0000', font: 'Lato', w: 1280, h: 900, nodes },
  });
  expect(powerUp).toMatchObject({
    device: 'desktop',
    text: 'Shop',
    wireTheme: 'hifi',
    wireMode: 'dark',
    fontType: 'Lato',
    isGoogleFontUsed: true,
  });
  expect(sizeOf(powerUp)).toEqual([1280, 900]);
  // What goes out as a page has the plain size without the title bar, and leaves out theme, mode,
  // accent and font.
  expect(powerUp.getTemplatePage()).toEqual({ device: 'desktop', w: 1280, h: 900, title: 'Shop', nodes });
  expect(editor.page?.undo.length).toBe(1);
  // A theme that is not known asks for no change. An empty font asks for the standard one, which
  // is not a Google font, so both properties change.
  expect(powerUp.lookChangesFrom({ wireTheme: 'none such', wireFont: '' })).toEqual([
    { prop: 'fontType', value: 'sourcesanspro' },
    { prop: 'isGoogleFontUsed', value: false },
  ]);
});

// Each of the three calls would change the document or the device for an editor. Here the one
// widget stays, is still drawn, and the device is the phone.
test('a Reviewer sees the screen and changes nothing', async () => {
  const { powerUp, all } = await open(phone(node('a', 0, 0)), 'Reviewer');
  powerUp.addWidgetFromPalette('button');
  powerUp.useTemplate({ page: { nodes: [] } });
  powerUp.switchDevice('desktop');
  expect([powerUp.document?.nodes.length, all('[data-id="a"]').length, powerUp.device]).toEqual([1, 1, 'phone']);
});

test('the words of a widget are written where they stand, one after another', async () => {
  const table = { type: 'table', w: 358, h: 160 };
  const { powerUp, all } = await open(phone(node('a', 16, 16, { props: { text: 'Pay' } }), node('t', 16, 80, table)));
  powerUp.presence.enter();
  await expect.poll(() => powerUp.stage).toBeDefined();
  // Looked up anew each time, as the field stands for whichever text is being written.
  const field = () => all('.stage-words')[0] as HTMLElement;
  const press = (key: string) => field().dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
  powerUp.stage?.open('a');
  // A button has one line, so the line break has to come out as a space.
  field().textContent = 'Buy\nnow';
  press('Enter');
  expect(powerUp.document?.nodes[0]?.props).toEqual({ text: 'Buy now' });
  // The table starts at y 80, so this point lies 45 below its top, in the first row under the
  // titles.
  powerUp.stage?.open('t', { x: 60, y: 125 });
  expect(field().textContent).toBe('Mira Lind');
  field().textContent = 'Ada';
  press('Tab');
  expect(field().textContent).toBe('Designer');
  press('Escape');
  // The table had no rows of its own. Writing one cell stores all three rows that were shown, with
  // only that cell changed.
  expect(powerUp.document?.nodes[1]?.props?.rows).toMatchObject([['Ada', 'Designer', 'Active'], {}, {}]);
});

// The user's edits and those of the co-editor meet in one table. The place of the open cell has to
// follow its row, and the undo may take back only what this user wrote.
test('who writes from cell to cell stays in their row when a co-editor puts one above, and takes it all back in one step', async () => {
  const rows = [['a', ''], ['b', ''], ['', '']]; // biome-ignore format: a small table
  const props = { columns: ['A', 'B'], rows };
  const { editor, powerUp } = await open(phone(node('t', 0, 0, { type: 'table', w: 358, h: 156, props })));
  powerUp.presence.enter();
  await expect.poll(() => powerUp.stage).toBeDefined();
  powerUp.stage?.open('t', { x: 10, y: 100 });
  // Replaces 'b' by 'B' and begins the cell beside it with 1.
  await userEvent.keyboard('B{Tab}1');
  const theirs = powerUp.arranged(powerUp.document as Wireframe);
  wireframeChanges.insertrow(theirs, { id: 't', at: 0 });
  // The new row is at 0 by now, so 'a' is found at index 1.
  wireframeChanges.write(theirs, { id: 't', text: 'A', path: { k: 'rows', i: 1, j: 0 } });
  receive(powerUp, theirs);
  // The 2 completes the 12 that was begun before the row came. Tabbing on from the last cell makes
  // a new row.
  await userEvent.keyboard('2{Tab}3{Tab}{Tab}new');
  const copied = new DataTransfer();
  // Copied as a spreadsheet would: the quotes belong to the format and are dropped, and the line
  // end at the close must not add a row.
  copied.setData('text/plain', 'new\t"5"\r\n');
  document.activeElement?.dispatchEvent(new ClipboardEvent('paste', { clipboardData: copied, bubbles: true, cancelable: true }));
  await userEvent.keyboard('{Escape}');
  const after = [['', ''], ['A', ''], ['B', '12'], ['3', ''], ['new', '5']]; // biome-ignore format: a small table
  expect([powerUp.document?.nodes[0]?.props?.rows, editor.page?.undo.length]).toEqual([after, 1]);
  QZ_ChangeManager.execUndo();
  // The co-editor's row and 'A' stay, while 'B', '12', '3' and the added row go in one step.
  expect(powerUp.document?.nodes[0]?.props?.rows).toEqual([['', ''], ['A', ''], ['b', ''], ['', '']]); // biome-ignore format: a small table
});

// Covers a label that is empty but has a look, and an icon that has no words to write.
test('an empty label is written all the same, what has no words shows its properties, and its look goes back to the theme', async () => {
  const large = { props: { text: '', textSize: 'large' }, style: { italic: true } };
  const { editor, powerUp, all } = await open(phone(node('a', 0, 0, large), node('d', 0, 100, { type: 'icon', w: 24, h: 24 })));
  powerUp.presence.enter();
  await expect.poll(() => powerUp.stage).toBeDefined();
  powerUp.stage?.open('a');
  // An empty text has no height of its own; the field has to take the 40 of the widget to be seen.
  await expect.poll(() => all('.stage-words')[0]?.offsetHeight).toBe(40);
  await userEvent.keyboard('Pay{Enter}');
  expect(powerUp.document?.nodes[0]?.props).toEqual({ text: 'Pay', textSize: 'large' });
  // Opening a widget without words leads to the panel instead of a field.
  powerUp.stage?.open('d');
  const panel = screen.getByRole('region', { name: 'Properties' });
  await expect.element(panel).toBeVisible();
  powerUp.stage?.selection.select(['a']);
  await panel.getByRole('button', { name: 'Text of the theme' }).click();
  // The reset drops the style and also the textSize among the properties, but keeps the words. The
  // comparison is exact, so an empty style left behind would fail.
  expect(powerUp.document?.nodes[0]).toEqual(node('a', 0, 0, { props: { text: 'Pay' } }));
  expect(editor.page?.undo.length).toBe(2);
});

// Tells apart the state that is remembered and the state that is made by hand.
test('all sections close and open together; what was open before comes back unless one was opened by hand', async () => {
  const { powerUp } = await open(phone(node('a', 0, 0)));
  powerUp.presence.enter();
  await expect.poll(() => powerUp.stage).toBeDefined();
  powerUp.stage?.selection.select(['a']);
  powerUp.stage?.showProperties();
  const panel = screen.getByRole('region', { name: 'Properties' });
  const head = (name: string) => panel.getByRole('button', { name, exact: true });
  const opened = () => ['Content', 'Text'].map((name) => head(name).element().ariaExpanded === 'true');
  // Closes 'Text', which leaves 'Content' as the only one of the two that expanding brings back.
  await head('Text').click();
  await head('Collapse all').click();
  await expect.poll(opened).toEqual([false, false]);
  await head('Expand all').click();
  await expect.poll(opened).toEqual([true, false]);
  await head('Collapse all').click();
  // Opening one by hand sets the new state, so the next round brings back 'Text' and not
  // 'Content'.
  await head('Text').click();
  await head('Collapse all').click();
  await head('Expand all').click();
  await expect.poll(opened).toEqual([false, true]);
});

// The table has two stored cells and no stored titles. The bar in 'Tea | Milk' is part of the
// words and must not split the cell when the row is stored anew.
test('a table gets columns in the panel and cells in its sheet; all of one visit to the sheet is one step', async () => {
  const { editor, powerUp } = await open(phone(node('t', 0, 0, { type: 'table', w: 358, h: 76, props: { rows: [['Tea | Milk', '4']] } })));
  powerUp.presence.enter();
  await expect.poll(() => powerUp.stage).toBeDefined();
  const stage = powerUp.stage as NonNullable<typeof powerUp.stage>;
  stage.selection.select(['t']);
  stage.showProperties();
  await screen.getByRole('button', { name: 'Add column' }).click();
  // Adding a column stores the three titles that were shown along with the fourth, and fills the
  // row up to four cells.
  expect(powerUp.document?.nodes[0]?.props).toEqual({
    columns: ['Name', 'Role', 'Status', 'Column 4'],
    rows: [['Tea | Milk', '4', '', '']],
  });
  await screen.getByRole('button', { name: 'Edit data' }).click();
  await expect.element(screen.getByRole('gridcell', { name: 'Row 1, column 1' })).toHaveFocus();
  // Typing replaces the cell, the arrow up leads to the title above it, and the arrow down leads
  // back.
  await userEvent.keyboard('Coffee{ArrowUp}Drink{ArrowDown}');
  // A co-editor puts a row above the one that is written in.
  const before = powerUp.wireframeData;
  const theirs = powerUp.arranged(powerUp.document as Wireframe);
  wireframeChanges.insertrow(theirs, { id: 't', at: 0 });
  await userEvent.keyboard('!');
  receive(powerUp, theirs, before);
  // The cell that was in row 1 is now in row 2, and the focus goes with it.
  await expect.element(screen.getByRole('gridcell', { name: 'Row 2, column 1' })).toHaveFocus();
  await userEvent.keyboard('!{Escape}');
  expect(powerUp.document?.nodes[0]?.props).toMatchObject({
    columns: ['Drink', 'Role', 'Status', 'Column 4'],
    rows: [
      ['', '', '', ''],
      ['!!', '4', '', ''],
    ],
  });
  // One step for the added column and one for everything written while the sheet was open.
  expect(editor.page?.undo.length).toBe(2);
});

// A cell is followed by its row and its column. The first half moves the column, the second takes
// the row away.
test('who types in the sheet of a table stays in their cell when others move its column, and hears when its row has gone', async () => {
  const props = { columns: ['A', 'B'], rows: [['1', '2'], ['3', '4']] }; // biome-ignore format: a small table
  const { powerUp } = await open(phone(node('t', 0, 0, { type: 'table', w: 358, h: 116, props })));
  powerUp.presence.enter();
  await expect.poll(() => powerUp.stage).toBeDefined();
  powerUp.stage?.selection.select(['t']);
  powerUp.stage?.showProperties();
  await screen.getByRole('button', { name: 'Edit data' }).click();
  await screen.getByRole('gridcell', { name: 'Row 2, column 1' }).click();
  await userEvent.keyboard('{End}x');
  // Works on an arranged screen in the co-editor's place and lets the result arrive as theirs.
  const others = (work: (screen: ReturnType<typeof powerUp.arranged>) => void) => {
    const theirs = powerUp.arranged(powerUp.document as Wireframe);
    work(theirs);
    receive(powerUp, theirs);
  };
  others((theirs) => wireframeChanges.ordercolumns(theirs, { id: 't', order: [1, 0] }));
  // The order [1, 0] swaps both columns, so column 1 becomes column 2.
  await expect.element(screen.getByRole('gridcell', { name: 'Row 2, column 2' })).toHaveFocus();
  await userEvent.keyboard('y{ArrowUp}');
  const rows = () => powerUp.document?.nodes[0]?.props?.rows;
  // The cell held 3, got x before the swap and y after it, and ends as 3xy in its new place.
  expect(rows()).toEqual([['2', '1'], ['4', '3xy']]); // biome-ignore format: a small table
  await userEvent.keyboard('{End}z');
  others((theirs) => wireframeChanges.deleterow(theirs, { id: 't', at: 0 }));
  await expect.element(screen.getByText('This row was deleted.')).toBeVisible();
  // The row is gone, so neither the z before nor the w after may turn up in the one that moved
  // into its place.
  await userEvent.keyboard('w{Escape}');
  expect(rows()).toEqual([['4', '3xy']]);
});

test('who writes an item of a menu in the panel goes on with it when others move it, and keeps the words when it has gone', async () => {
  const { powerUp } = await open(phone(node('t', 0, 0, { type: 'tabs', w: 358, props: { items: ['One', 'Two', 'Three'] } })));
  powerUp.presence.enter();
  await expect.poll(() => powerUp.stage).toBeDefined();
  powerUp.stage?.selection.select(['t']);
  powerUp.stage?.showProperties();
  const items = () => powerUp.document?.nodes[0]?.props?.items;
  // The co-editor's list is set as a whole, so the panel has to find out by the words which item
  // went where.
  const others = (items: string[]) => {
    const theirs = powerUp.arranged(powerUp.document as Wireframe);
    wireframeChanges.setprops(theirs, { ids: ['t'], props: { items } });
    receive(powerUp, theirs);
  };
  await screen.getByRole('textbox', { name: 'Items 3' }).click();
  await userEvent.keyboard('{End}a');
  // Their list still has the plain 'Three'; the letter typed here is not in it.
  others(['Three', 'One', 'Two']);
  await expect.element(screen.getByRole('textbox', { name: 'Items 1' })).toHaveFocus();
  await userEvent.keyboard('b');
  // The b lands behind the a, which shows that the words in the field outlived the move.
  await expect.element(screen.getByRole('textbox', { name: 'Items 1' })).toHaveValue('Threeab');
  others(['One', 'Two']);
  await expect.element(screen.getByText('This row was deleted.')).toBeVisible();
  await userEvent.keyboard('{Escape}');
  // Leaving the field must not write 'Threeab' over another item or add it at the end.
  expect(items()).toEqual(['One', 'Two']);
});

// The keys are sent to the stage's own element, so this also tests that the shortcuts reach the
// commands.
test('Shift+A makes a stack of what is selected, with Alt it is free again, and each is one step', async () => {
  const { editor, powerUp } = await open(phone(node('a', 16, 20), node('b', 16, 100), node('c', 200, 300)));
  powerUp.presence.enter();
  await expect.poll(() => powerUp.stage).toBeDefined();
  const stage = powerUp.stage as NonNullable<typeof powerUp.stage>;
  const press = (altKey: boolean) =>
    stage.element.dispatchEvent(new KeyboardEvent('keydown', { key: 'A', code: 'KeyA', shiftKey: true, altKey, bubbles: true }));
  const held = () => powerUp.document?.nodes.filter(({ parent }) => parent !== undefined).map(({ id }) => id);
  // Selected in reverse on purpose; the stack holds a and b in the order of the document all the
  // same.
  stage.selection.select(['b', 'a']);
  press(false);
  expect([held(), stage.selection.things[0]?.kind, editor.page?.undo.length]).toEqual([['a', 'b'], 'box', 1]);
  // Does nothing, as the selection is now a single stack, and stacking that is not offered. Two
  // steps are counted below, not three.
  press(false);
  press(true);
  // The container went with its layout, so nothing is left to select.
  expect([held(), stage.selection.ids, editor.page?.undo.length]).toEqual([[], [], 2]);
  QZ_ChangeManager.execUndo();
  expect(held()).toEqual(['a', 'b']);
});

test('the panel says how a widget follows its container: by pins in a free one, by filling in a stack', async () => {
  const card = { type: 'box', w: 300, h: 300 };
  const { editor, powerUp } = await open(
    phone(node('c', 0, 0, card), node('a', 180, 20, { parent: 'c' }), node('s', 0, 320, { ...card, props: { layout: 'vertical' } }), {
      ...node('r', 16, 336),
      parent: 's',
    }),
  );
  powerUp.presence.enter();
  await expect.poll(() => powerUp.stage).toBeDefined();
  const stage = powerUp.stage as NonNullable<typeof powerUp.stage>;
  const panel = document.createElement('div');
  // Selects the widget and draws the panel for it before searching, so each call shows the present
  // state. A label that is not there gives null.
  const field = <Field extends HTMLElement>(id: string, label: string) => {
    stage.selection.select([id]);
    render(widgetProperties(stage, powerUp.arranged(powerUp.document as Wireframe)), panel);
    return panel.querySelector(`[aria-label="${label}"]`) as Field;
  };
  const pin = field<HTMLSelectElement>('a', 'Follows sideways');
  // The widget lies 180 from the left of its card and, with 100 of width, 20 from the right. The
  // nearer side is the one it keeps to.
  expect(pin.selectedOptions[0]?.text).toBe('By its place: keeps to the right');
  pin.value = 'stretch';
  pin.dispatchEvent(new Event('change'));
  powerUp.change('reshape', { things: [{ id: 'c', x: 0, y: 0, width: 360, height: 300, angle: 0, scale: 1 }] });
  // The card grows from 300 to 360. A stretched widget keeps its place and takes the 60, from 100
  // to 160.
  expect(powerUp.document?.nodes[1]).toMatchObject({ pinX: 'stretch', x: 180, w: 160 });
  expect(field('a', 'Fill the width')).toBeNull();
  // The empty label finds nothing; the call is there to select the widget and draw its panel.
  field('r', '');
  const fill = panel.querySelector<HTMLInputElement>('[role="switch"]');
  expect(fill?.closest('label')?.textContent).toContain('Fill the width');
  Object.assign(fill as HTMLInputElement, { checked: true }).dispatchEvent(new Event('change'));
  // The stack is 300 wide and leaves 16 on each side, so the widget fills 268. The steps are the
  // pin, the resizing and the filling.
  expect([powerUp.arranged(powerUp.document as Wireframe).nodes[3]?.w, editor.page?.undo.length]).toEqual([268, 3]);
});

// The text is Arabic and has no alignment stored, so 'Right' comes from the direction of its
// words. Choosing 'Left' has to be stored explicitly, or the direction would decide again.
test('a paragraph that runs from the right shows so in the panel, and stands at the left by choice', async () => {
  const { powerUp } = await open(phone(node('a', 0, 0, { type: 'text', w: 300, props: { text: 'مرحبا بكم' } })));
  powerUp.presence.enter();
  await expect.poll(() => powerUp.stage).toBeDefined();
  const stage = powerUp.stage as NonNullable<typeof powerUp.stage>;
  const panel = document.createElement('div');
  const pressed = () => {
    stage.selection.select(['a']);
    render(widgetProperties(stage, powerUp.arranged(powerUp.document as Wireframe)), panel);
    return panel.querySelector('[aria-label="Align"] :is([aria-checked="true"], [aria-pressed="true"])')?.textContent?.trim();
  };
  expect(pressed()).toBe('Right');
  const left = [...panel.querySelectorAll<HTMLElement>('[aria-label="Align"] button')].find(
    ({ textContent }) => textContent?.trim() === 'Left',
  );
  left?.click();
  expect([powerUp.document?.nodes[0]?.props?.align, pressed()]).toEqual(['left', 'Left']);
});

test('who works in widgets that somebody stacks loses nothing, also when the stack is undone', async () => {
  const { powerUp } = await open(phone(node('a', 16, 20), node('b', 16, 100), node('c', 200, 300)));
  const [before, nodes] = [powerUp.wireframeData, () => powerUp.document?.nodes.filter(({ type }) => type === 'button')];
  // Taken before the stacking, so this version has neither the stack nor the new parents when it
  // arrives.
  const theirs = powerUp.arranged(powerUp.document as Wireframe);
  powerUp.change('stack', { ids: ['a', 'b'] });
  wireframeChanges.write(theirs, { id: 'b', text: 'Pay' });
  wireframeChanges.delete(theirs, { ids: ['c'] });
  receive(powerUp, theirs, before);
  const [stack] = powerUp.document?.nodes ?? [];
  // The words written by the other reach the widget inside the stack, and the removed third widget
  // stays away.
  expect(nodes()).toMatchObject([{ parent: stack?.id }, { parent: stack?.id, props: { text: 'Pay' } }]);
  QZ_ChangeManager.execUndo();
  // Only the stacking is undone: the places are the old ones, with the co-editor's words and
  // deletion kept.
  expect(nodes()).toMatchObject([{ y: 20 }, { y: 100, props: { text: 'Pay' } }]);
  expect(powerUp.document?.nodes).toHaveLength(2);
});

test('the words of a whole group take one size, and what they differ in shows as mixed', async () => {
  // A box without border and padding under this name serves as the group.
  const group = { type: 'box', name: 'Group', props: { border: 'none', pad: 0 } };
  const { editor, powerUp } = await open(
    phone(
      node('g', 0, 0, group),
      node('a', 0, 0, { parent: 'g', style: { weight: 700 } }),
      node('b', 0, 50, { parent: 'g' }),
      node('c', 0, 99),
    ),
  );
  powerUp.presence.enter();
  await expect.poll(() => powerUp.stage).toBeDefined();
  const stage = powerUp.stage as NonNullable<typeof powerUp.stage>;
  const panel = document.createElement('div');
  stage.selection.select(['g']);
  render(widgetProperties(stage, powerUp.arranged(powerUp.document as Wireframe)), panel);
  const weight = panel.querySelector<HTMLSelectElement>('[aria-label="Weight"]') as HTMLSelectElement;
  // One widget has 700 and the other has no weight of its own, so there is no common value.
  expect(weight.selectedOptions[0]?.text).toBe('Mixed');
  weight.value = '800';
  weight.dispatchEvent(new Event('change'));
  // Written to the two in the group; the group node itself and the widget outside get no weight.
  expect(powerUp.document?.nodes.map(({ style }) => style?.weight)).toEqual([undefined, 800, 800, undefined]);
  expect(editor.page?.undo.length).toBe(1);
});

// The card stands at x 10 and the widget in it at 77, each near nothing else, so a match shows
// which of them were taken as neighbours.
test('what is moved lines up with what lies in a card, but not with what moves along', async () => {
  const card = { type: 'box', w: 300, h: 300 };
  const { powerUp } = await open(
    phone(node('c', 10, 10, card), node('a', 77, 33, { parent: 'c' }), node('b', 16, 500), node('h', 200, 600, { type: 'heading', h: 10 })),
  );
  powerUp.presence.enter();
  await expect.poll(() => powerUp.stage).toBeDefined();
  const stage = powerUp.stage as NonNullable<typeof powerUp.stage>;
  // The box to match starts at 76, one before the widget in the card, and its width of 1000 keeps
  // its far edge from mattering.
  const match = (id: string) => snappingBeside(stage, [id]).match({ x: 76, y: 0, width: 1000, height: 10 }, across, [0]).offset;
  // Moving b finds the 77 and is offset by 1. Moving the card takes that widget along, so it may
  // not serve as a line.
  expect([match('b'), match('c')]).toEqual([1, null]);
  const height = () => stage.scene.drawnBox?.('h')?.height;
  // The words of the heading are higher than its stored 10, and the drawn box goes by the words.
  expect(height()).toBeGreaterThan(30);
  // Bars are no words.
  powerUp.textStyle = 'blocks';
  expect(height()).toBe(10);
});

/** Measures fonts whose letters all have these widths, in ems. */
function measured(fonts: Readonly<Record<string, number>>): void {
  for (const [family, width] of Object.entries(fonts)) {
    // The metrics are shared between tests, so each font is taken out again when its test ends.
    onTestFinished(() => void METRICS.delete(family));
    // Covers the 95 characters from 32 to 126, the printable ones of ASCII.
    setMetrics(family, Object.fromEntries(Array.from({ length: 95 }, (_, at) => [32 + at, width])));
  }
}

// The letters become known after the frame was opened. The whole text outgrows its 80, while the
// one of 20 was too low for its words before and is left so.
test('a paragraph grows for the line that its late font needs, and one that was cut by hand stays', async () => {
  const props = { text: 'Wide words need one more line as soon as one knows how wide they are' };
  const text = (id: string, y: number, h: number) => node(id, 16, y, { type: 'text', w: 200, h, props, style: { font: 'Wide Sans' } });
  const { editor, powerUp } = await open(phone(text('whole', 80, 80), text('cut', 400, 20)));
  const heights = () => powerUp.document?.nodes.map(({ h }) => h);
  powerUp.wireTheme = 'hifi';
  measured({ 'Wide Sans': 1.2 });
  expect(heights()).toEqual([expect.any(Number), 20]);
  expect(heights()?.[0]).toBeGreaterThan(80);
  // Nobody chose anything here, so the growth must not be a step that could be undone.
  expect(editor.page?.undo).toEqual([]);
});

// Four texts with the same words stand for the cases: one that fits, one cut short, one with a
// fixed height and one with room to spare.
test('another font of a frame fits its texts, whether it is there or comes later, and one undo takes all of that back', async () => {
  const props = { text: 'Wide words need more lines than narrow ones have' };
  const text = (id: string, y: number, rest: object) => node(id, 16, y, { type: 'text', w: 200, props, ...rest });
  const { editor, powerUp } = await open(
    phone(text('whole', 80, { h: 40 }), text('cut', 400, { h: 20 }), text('set', 500, { h: 41, fixH: true }), text('high', 600, { h: 90 })),
  );
  measured({ 'Narrow Sans': 0.4 });
  const choose = (fontType: string) => {
    QZ_ChangeManager.edit([powerUp], () => Object.assign(powerUp, { fontType, isGoogleFontUsed: true }));
    return heights();
  };
  const heights = () => powerUp.document?.nodes.map(({ h }) => h);
  const [narrow] = [choose('Narrow Sans')];
  // At 0.4 the words need less than 90, so the high one keeps its room.
  expect(narrow).toEqual([expect.any(Number), 20, 41, 90]);

  // Chosen while its widths are unknown. The heights come with the metrics and have to join the
  // step that was made here.
  choose('Wide Sans');
  measured({ 'Wide Sans': 1.2 });
  const wide = heights();
  // The words now need more than 90, so the high one grows to the same height as the whole one.
  expect(wide).toEqual([wide?.[0], 20, 41, wide?.[0]]);
  expect(wide?.[0]).toBeGreaterThan(narrow?.[0] ?? 0);
  expect(editor.page?.undo).toHaveLength(2);
  QZ_ChangeManager.execUndo();
  expect([powerUp.fontType, heights()]).toEqual(['Narrow Sans', narrow]);
  QZ_ChangeManager.execRedo();
  expect([powerUp.fontType, heights()]).toEqual(['Wide Sans', wide]);
  // Going back does not return the 90: the high text was fitted to the wide font, so it now
  // follows the narrow one closely. Only an undo restores the old height.
  expect([choose('Narrow Sans'), choose('Wide Sans')]).toEqual([narrow?.with(3, narrow[0] ?? 0), wide]);
});

// Two steps are taken and undone before the letters come. The late heights belong to a step that
// is not in force then, so they wait for its redo.
test('a font whose letters come only after it was taken back has its heights when it is brought back, and the steps after it stay', async () => {
  const props = { text: 'Wide words need more lines than narrow ones have' };
  const { editor, powerUp } = await open(phone(node('a', 16, 80, { type: 'text', w: 200, h: 41, props }), node('b', 16, 130)));
  const places = () => powerUp.document?.nodes.map(({ y, h }) => [y, h]);
  QZ_ChangeManager.edit([powerUp], () => Object.assign(powerUp, { fontType: 'Wide Sans', isGoogleFontUsed: true }));
  QZ_ChangeManager.edit([powerUp], () => Object.assign(powerUp, { text: 'Start' }));
  QZ_ChangeManager.execUndo();
  QZ_ChangeManager.execUndo();
  const before = places();
  measured({ 'Wide Sans': 1.2 });
  // The font is not in use at this moment, so nothing may move.
  expect(places()).toEqual(before);
  QZ_ChangeManager.execRedo();
  await expect.poll(() => places()?.[0]?.[1]).toBeGreaterThan(80);
  // The second widget starts 9 below the first, which ends at 121, and is pushed down as that one
  // grows.
  expect(places()?.[1]?.[0]).toBeGreaterThan(160);
  // The late fitting is part of the step that was brought back. A step of its own would have
  // emptied the redo list, where the title still waits.
  expect([editor.page?.undo.length, editor.page?.redo.length]).toEqual([1, 1]);
  QZ_ChangeManager.execUndo();
  expect(places()).toEqual(before);
});

// This user's font is not confirmed when another one arrives with places that fit it. Font and
// places have to come from the same choice, whichever of the two stays.
test('of two fonts that are chosen at once, the places of widgets follow the one that stays', async () => {
  const props = { text: 'Wide words need more lines than narrow ones have' };
  const { editor, powerUp } = await open(phone(node('a', 16, 80, { type: 'text', w: 200, h: 41, props }), node('b', 16, 130)));
  measured({ 'Wide Sans': 1.2 });
  const page = editor.page as QZ_Page;
  const own = new OwnEdits('grace/1');
  const shared = new SharedPage(page, own, 0);
  const first = powerUp.wireframeData;
  QZ_ChangeManager.edit([powerUp], () => Object.assign(powerUp, { fontType: 'Wide Sans', isGoogleFontUsed: true }));
  const places = () => powerUp.document?.nodes.map(({ y, h }) => [y, h]);
  const wide = places();
  const { cid, eid } = powerUp;
  const change = (propName: string, propValue: string) => ({ type: 'propSingle', eid, cid, propName, propValue }) as const;
  // Noted as sent but unconfirmed, which lets it stand against the edits that come in next.
  own.add({ cmd: 'changesync', changeobj: change('fontType', 'Wide Sans') } as NewEdit, page.eid);
  const narrow = powerUp.readText(first) as Wireframe;
  // Made from the screen before the font: each widget 20 higher up and 20 high, which is easily
  // told from the fitted places.
  const moved = encodeDocument(storedForm({ ...narrow, nodes: narrow.nodes.map((each) => ({ ...each, y: each.y - 20, h: 20 })) }));
  // An edit by another writer, with the running number used for both its own count and the common
  // order.
  const take = (seq: number, changeobj: Change) =>
    shared.take({ cmd: 'changesync', changeobj, document: page.eid, writer: 'ada/1', number: seq, seq } as NumberedEdit);
  await take(1, change('fontType', 'Narrow Sans'));
  await take(2, withPatch(change('wireframeData', moved), first, powerUp));
  // Their font and their places both give way, not only the font.
  await expect.poll(places).toEqual(wide);
  expect(powerUp.fontType).toBe('Wide Sans');

  // One that needed no other places is followed by one that does.
  await take(3, change('fontType', 'Other Sans'));
  // From here on the own font is no longer pending, so later edits of others take its place.
  own.confirm({ document: page.eid, writer: 'grace/1', number: 1 });
  await take(4, change('fontType', 'Narrow Sans'));
  await take(5, withPatch(change('wireframeData', moved), powerUp.wireframeData, powerUp));
  // Lets work that was put off until after the current task run before the places are compared.
  await new Promise((resolve) => setTimeout(resolve));
  expect([powerUp.fontType, places()]).toEqual(['Narrow Sans', narrow.nodes.map(({ y }) => [y - 20, 20])]);
});

// The font is set directly, as it would arrive from elsewhere. The text would need more than 80 in
// it, but here the height must stay, as the fitted one is for the chooser to send.
test('the texts of a frame are fitted to another font where it was chosen, and by nobody else', async () => {
  const props = { text: 'Wide words need more lines than narrow ones have' };
  const { powerUp } = await open(phone(node('a', 16, 80, { type: 'text', w: 200, h: 80, props })));
  powerUp.e2xml.setProperty('isGoogleFontUsed', true);
  powerUp.e2xml.setProperty('fontType', 'Wide Sans');
  measured({ 'Wide Sans': 1.2 });
  expect(powerUp.document?.nodes[0]?.h).toBe(80);
});
