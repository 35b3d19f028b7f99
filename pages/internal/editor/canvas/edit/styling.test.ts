/*
 * Checks how styles pass from one component to others, and how texts and buttons get the room that
 * larger letters need. Most tests open an editor with `open`, create components and hand one's
 * look to others with `paste`, which goes through `pasteStyles` and `editLetters`. With many
 * components the letters change at once and the sizes follow later, so the tests wait by polling
 * heights or `lacksRoom`. They also count the steps on the page's undo stack, since the late sizes
 * have to belong to the step that changed the letters. What happens in between, such as a move, an
 * undo or leaving the page, must not upset that.
 */
import { expect, test, vi } from 'vitest';
import { editLetters, giveMissingRoom } from '../../components/base/edit-letters.ts';
import { growToText } from '../../components/base/fitting-size.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';
import { pageSheet } from '../sheets/sheets.ts';
import { toggleLetters } from './styling.ts';

/**
 * The glob only supplies paths here, so no module is loaded by it. Files in `base` and
 * `settingparts` and the tests drop out, and the rest lose their folder and ending: a path that
 * ends in `/QZ_Text.ts` gives `QZ_Text`, which `createComponent` takes as a kind.
 */
const kinds = Object.keys(import.meta.glob('../../components/*/QZ_*.ts'))
  .filter((file) => !/\/(base|settingparts)\/|\.test\./.test(file))
  .map((file) => file.replace(/^.*\/|\.ts$/g, ''));

async function open() {
  const { editor } = await openTestEditor({});
  const create = async (kind: string) => (await editor.createComponent(kind, 0, 0)) as QZ_Component;
  // Sets the source directly instead of calling `copyStyles`, which would need it selected and
  // refuses some kinds. `pasteStyles` doesn't wait for `editLetters`, so what comes later has to
  // be polled for.
  const paste = (source: QZ_Component, targets: QZ_Component[]) => {
    editor.editManager.copyStylesComp = source;
    editor.selectItems(targets);
    editor.editManager.pasteStyles();
  };
  return { create, paste, editor };
}

test('one border for the outline and one for each side stand in for each other', async () => {
  const { create, paste } = await open();
  const [circle, rectangle, other] = [await create('QZ_Circle2'), await create('QZ_Rectangle2'), await create('QZ_Circle2')];
  Object.assign(circle, { borderColor: '#112233', borderWidth: 4, borderShow: false });
  paste(circle, [rectangle]);
  // The rectangle has no `borderColor`, so the value comes by way of its twin name `borderColors`.
  // Its defaults are lists of five, and the single colour and the single width 4 each go to all
  // five places.
  expect(rectangle).toMatchObject({ borderColors: Array(5).fill('#112233'), borderWidth: Array(5).fill(4), borderShow: false });
  paste(rectangle, [other]);
  // On the way back a list gives its first value, so five times 4 becomes 4 again.
  expect(other).toMatchObject({ borderColor: '#112233', borderWidth: 4, borderType: 'solid' });
});

test('a text that takes larger letters gets the room for them, in the same step', async () => {
  const { create, paste } = await open();
  const [large, text] = [await create('QZ_Text'), await create('QZ_Text')];
  Object.assign(large, { fontSize: 60 });
  const { height } = text;
  paste(large, [text]);
  // No polling here: a single text has its room as soon as `paste` returns.
  expect(text.height).toBeGreaterThan(height);
  // One undo has to be enough for both the letters and the height.
  QZ_ChangeManager.execUndo();
  expect(text.height).toBe(height);
});

test('many texts show larger letters at once and get the room for them in turns with other work, in one step, whatever the user does meanwhile', async () => {
  const { create, paste, editor } = await open();
  const [large, alone] = [await create('QZ_Text'), await create('QZ_Text')];
  // So many that their room can't all come at once; with a few, the check below that the sizes are
  // not there yet would fail.
  const texts = await Promise.all(Array.from({ length: 90 }, () => create('QZ_Text')));
  Object.assign(large, { fontSize: 60 });
  // The distinct pairs of letter size and height, so texts that are all alike give a list of one
  // entry.
  const sizes = () => [...new Set(texts.map((text) => `${Reflect.get(text, 'fontSize')} ${text.height}`))];
  const before = sizes();
  // One text alone shows at once which height the others must reach. This paste is a step of its
  // own, so the steps are counted only after it.
  paste(large, [alone]);
  const after = [`60 ${alone.height}`];
  const steps = editor.page?.undo.length ?? 0;
  paste(large, texts);
  expect(texts.every((text) => Reflect.get(text, 'fontSize') === 60)).toBe(true);
  // The letters are large already, but the heights lag behind.
  expect(sizes()).not.toEqual(after);
  await expect.poll(sizes).toEqual(after);
  // The room that came later joined the step of the paste instead of adding another.
  expect(editor.page?.undo.length).toBe(steps + 1);
  QZ_ChangeManager.execUndo();
  expect(sizes()).toEqual(before);

  // Something else that the user does, and takes back, stays apart from it.
  const { x } = alone;
  // The move becomes a step above that of the paste while the room is still to come. The first
  // undo may therefore take back only the move, and the second the letters together with their
  // room.
  paste(large, texts);
  dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowRight' }));
  QZ_ChangeManager.edit([alone], (text) => text.moveBy(10, 0));
  await expect.poll(sizes).toEqual(after);
  QZ_ChangeManager.execUndo();
  expect([alone.x, sizes()]).toEqual([x, after]);
  QZ_ChangeManager.execUndo();
  expect([sizes(), editor.page?.undo.length]).toEqual([before, steps]);

  // What changes the same as the room does comes between the two.
  paste(large, texts);
  // The height 7 is written before the room comes, and the room still wins. The loop below undoes
  // until the count is back, so the test leaves open how many steps this makes.
  QZ_ChangeManager.edit(texts, (text) => Object.assign(text, { height: 7 }));
  await expect.poll(sizes).toEqual(after);
  while ((editor.page?.undo.length ?? 0) > steps) QZ_ChangeManager.execUndo();
  expect(sizes()).toEqual(before);

  // Undone before the room has come, the paste must leave neither large letters nor a step behind.
  paste(large, texts);
  QZ_ChangeManager.execUndo();
  expect([sizes(), editor.page?.undo.length]).toEqual([before, steps]);
});

test('a text that was resized before it had room for larger letters has that also when the resizing is undone, and done again', async () => {
  const { create, paste, editor } = await open();
  const [large, alone] = [await create('QZ_Text'), await create('QZ_Text')];
  const texts = await Promise.all(Array.from({ length: 90 }, () => create('QZ_Text')));
  Object.assign(large, { fontSize: 60 });
  paste(large, [alone]);
  paste(large, texts);
  // Counted after the paste, so undoing back to this number takes back the resizing but keeps the
  // large letters.
  const steps = editor.page?.undo.length ?? 0;
  const [text] = texts as [QZ_Component];
  QZ_ChangeManager.edit([text], () => Object.assign(text, { height: 7 }));
  await expect.poll(() => texts.some(({ lacksRoom }) => lacksRoom)).toBe(false);
  expect(text.height).toBe(alone.height);
  // Without the resizing the text still has large letters, so it must get their height and not the
  // one from before the paste.
  while ((editor.page?.undo.length ?? 0) > steps) QZ_ChangeManager.execUndo();
  await expect.poll(() => text.height).toBe(alone.height);
  QZ_ChangeManager.execRedo();
  await expect.poll(() => texts.some(({ lacksRoom }) => lacksRoom)).toBe(false);
  expect(text.height).toBe(alone.height);
});

test('copies and pictures of texts that have no room for larger letters yet get it, too', async () => {
  const { create, paste, editor } = await open();
  const large = await create('QZ_Text');
  const texts = await Promise.all(Array.from({ length: 90 }, () => create('QZ_Text')));
  Object.assign(large, { fontSize: 60 });
  const steps = editor.page?.undo.length ?? 0;
  paste(large, texts);
  // Duplicates while the originals still wait, so the copies take over the mark `lacksRoom` and
  // have to get room themselves.
  await editor.editManager.duplicateComponent();
  const copies = editor.getSelectedComponents();
  expect([copies.length, copies.every(({ lacksRoom }) => lacksRoom)]).toEqual([90, true]);
  const { layers } = await pageSheet(editor, editor.page as QZ_Page);
  // The mark belongs to the stored component and must not show up in the picture of the page.
  expect(layers.join()).not.toContain('lacksRoom');
  expect(new Set(copies.map(({ height }) => height))).toEqual(new Set(texts.map(({ height }) => height)));
  // One step for the paste and one for the duplicates; the room of either adds none.
  expect(editor.page?.undo.length).toBe(steps + 2);
});

test('buttons that were moved before they had room for larger letters are where they belong after each undo and redo', async () => {
  const { create, paste, editor } = await open();
  const large = await create('QZ_Button');
  const buttons = await Promise.all(Array.from({ length: 90 }, () => create('QZ_Button')));
  // Until their font has come, they need another width.
  await expect.poll(() => document.fonts.load('bold 60px "Source Sans Pro"')).toHaveLength(1);
  const places = () => buttons.map(({ x, width }) => [x, width]);
  const haveRoom = () => expect.poll(() => buttons.some(({ lacksRoom }) => lacksRoom)).toBe(false);
  Object.assign(large, { fontSize: 60 });
  const [before, steps] = [places(), editor.page?.undo.length ?? 0];
  paste(large, buttons);
  await haveRoom();
  // Measured in a run without any moves and then undone, as the measure for both rounds below.
  const enlarged = places();
  expect(enlarged).not.toEqual(before);
  QZ_ChangeManager.execUndo();

  // Two moves by 1 each, so every button ends 2 further right than the enlarging alone puts it.
  const moved = enlarged.map(([x = 0, width]) => [x + 2, width]);
  const move = () => QZ_ChangeManager.edit(buttons, (button) => button.moveBy(1, 0));
  // In the second round the last move is undone while the room comes and redone afterwards. Both
  // rounds must end at the same places with three steps: the paste and two moves.
  for (const isUndone of [false, true]) {
    paste(large, buttons);
    move();
    move();
    if (isUndone) QZ_ChangeManager.execUndo();
    await haveRoom();
    if (isUndone) QZ_ChangeManager.execRedo();
    expect([places(), editor.page?.undo.length]).toEqual([moved, steps + 3]);
    for (let undo = 0; undo < 2; undo++) QZ_ChangeManager.execUndo();
    expect(places()).toEqual(enlarged);
    QZ_ChangeManager.execUndo();
    expect(places()).toEqual(before);
    for (let redo = 0; redo < 3; redo++) QZ_ChangeManager.execRedo();
    expect(places()).toEqual(moved);
    // Takes the page back to where it began, so that the next round starts from the same places
    // and step count.
    for (let undo = 0; undo < 3; undo++) QZ_ChangeManager.execUndo();
  }
});

test.each(['left', 'closed', 'undone and redone'])(
  'texts have room for larger letters also where the page was %s before all had it',
  async (way) => {
    const { editor, pages } = await openTestEditor({ one: '<page></page>', two: '<page></page>' });
    const create = async () => (await editor.createComponent('QZ_Text', 0, 0)) as QZ_Component;
    const { page } = editor;
    const texts = await Promise.all(Array.from({ length: 90 }, create));
    // The default is looked up at each call, so without an argument it means the page shown at
    // that moment.
    const sizesOn = (shown = editor.page) => [...new Set(shown?.childComponents.data.map(({ height }) => height))];
    const before = sizesOn();
    editor.selectItems(texts);
    // Not awaited, since the page is to be left, closed or undone while the texts still wait for
    // room.
    void editLetters(texts, (text) => {
      Object.assign(text, { fontSize: 60 });
      growToText(text, 'fontSize');
    });
    const steps = page?.undo.length;
    expect(sizesOn()).toEqual(before);
    if (way === 'undone and redone') {
      QZ_ChangeManager.execUndo();
      QZ_ChangeManager.execRedo();
    } else if (way === 'left') {
      await editor.viewPage(QZ_PagePool.getPage('two') as QZ_Page);
      // A page that isn't shown keeps its old heights; the room comes after the return to it.
      expect(sizesOn(page)).toEqual(before);
      await editor.viewPage(page as QZ_Page);
    } else {
      const text = page?.formXML() ?? '';
      // The stored page carries the mark, which lets another editor that opens it finish the work.
      expect(text).toContain('lacksRoom');
      const again = await openTestEditor({ ...pages, one: text });
      await expect.poll(() => again.editor.page?.formXML()).not.toContain('lacksRoom');
      // The smallest new height exceeds the largest old one, so no text was left out.
      expect(Math.min(...sizesOn(again.editor.page))).toBeGreaterThan(Math.max(...before));
      // Room given on opening is not a step that the user could undo.
      expect(again.editor.page?.undo).toEqual([]);
      return;
    }
    await expect.poll(() => Math.min(...sizesOn())).toBeGreaterThan(Math.max(...before));
    expect([page?.undo.length, page?.formXML().includes('lacksRoom')]).toEqual([steps, false]);
    QZ_ChangeManager.execUndo();
    expect(sizesOn()).toEqual(before);
  },
);

test('what somebody else has left without room gets it from one window, once nobody else may be at it', async () => {
  const { create } = await open();
  const text = (await create('QZ_Text')) as QZ_Component & { fontSize: number };
  const { height, onPage } = text;
  // Two sessions mean that somebody else has the page open too.
  const room = { sessionCount: 2, changeSync: vi.fn() };
  Object.assign(qz_main, { rtc: room });
  // Writes the stored properties directly, so the text has large letters and the mark but nothing
  // has begun to give it room.
  for (const [name, value] of Object.entries({ fontSize: 60, lacksRoom: 'fontSize' })) text.e2xml.setProperty(name, value);
  void giveMissingRoom(onPage as QZ_Page);
  // That nothing happens can't be polled for, so the test waits for a fixed time.
  await new Promise((resolve) => setTimeout(resolve, 500));
  expect([text.height, room.changeSync.mock.calls]).toEqual([height, []]);
  room.sessionCount = 1;
  void giveMissingRoom(onPage as QZ_Page);
  await expect.poll(() => text.height).toBeGreaterThan(height);
  expect(text.lacksRoom).toBe('');
});

test('the words of a selection become bold, and lose it when all are', async () => {
  const { create, editor } = await open();
  const [text, button, line] = [await create('QZ_Text'), await create('QZ_Button2'), await create('QZ_Line')];
  // With one text not bold, the first toggle makes all bold; only the second finds all bold and
  // turns them back.
  Object.assign(text, { fontWeight: 'normal' });
  editor.selectItems([text, button, line]);
  const weights = () => [text, button].map((each) => Reflect.get(each, 'fontWeight'));
  toggleLetters(editor, 'fontWeight');
  expect(weights()).toEqual(['bold', 'bold']);
  toggleLetters(editor, 'fontWeight');
  expect(weights()).toEqual(['normal', 'normal']);
});

test('the style of any kind leaves every other with values of its own forms', async () => {
  const { create, paste } = await open();
  const all = await Promise.all(kinds.map(create));
  // Describes the shape and not the value: a list of five colours gives `5 string`, a single one
  // `string`.
  const formOf = (value: unknown) => (Array.isArray(value) ? `${value.length} ${typeof value[0]}` : typeof value);
  const forms = () => all.map((each) => `${each.NAME}: ${Object.keys(each.defaults).map((name) => formOf(Reflect.get(each, name)))}`);
  const before = forms();
  // The styles pile up without an undo between them, so each kind also receives after all the
  // earlier ones. A failure carries the name of the source.
  for (const source of all) {
    paste(source, all);
    expect(forms(), source.NAME).toEqual(before);
  }
});
