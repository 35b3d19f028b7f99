import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import '#styles/index.css';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_Section } from '#editor/components/sections/QZ_Section.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import { openTestBoard, storedNote } from '../../testing/openTestBoard.ts';
import { keyChip } from '../../window/tool-pill.ts';
import { searchComps, skipComp } from './registry.ts';

const press = (name: string | RegExp) => screen.getByRole('button', { name, exact: true }).last().click();
const openMenus = () => [...document.querySelectorAll('.board-menu')].map(({ ariaLabel }) => ariaLabel);
const kinds = () => qz_main.editorController?.page?.childComponents.data.map(({ NAME }) => NAME);

beforeEach(async () => {
  await screen.viewport(1200, 800);
});

test('one menu is open at a time, its button closes it again, and any tool puts the pencil down', async () => {
  await openTestBoard();
  await press(/^Click to draw/);
  await expect.poll(() => qz_main.drawController?.DRAWMODE).toBe(true);
  await press(/^Stationery/);
  await press(/^Add anything/);
  await expect.poll(openMenus).toEqual(['Add anything (Ctrl + 2)']);
  await press(/^Add anything/);
  await expect.poll(() => [openMenus(), qz_main.drawController?.DRAWMODE]).toEqual([[], false]);
});

test.each([
  ['', { NAME: 'QZ_Note2', fillColors: ['#FFF8C4', '#FFF8C4'], width: 150 }],
  ['Blue note', { NAME: 'QZ_Note2', fillColors: ['#D6E4FF', '#D6E4FF'], width: 150 }],
  ['Heading 1', { NAME: 'QZ_Text', fontSize: 48, width: 390 }],
  ['Handwriting', { fontType: 'Architects Daughter', isGoogleFontUsed: true }],
])('“%s” comes where one clicks next as one step, ready to be written in', async (name, values) => {
  const { editor, page } = await openTestBoard();
  await userEvent.keyboard('{Control>}6{/Control}');
  // A user who goes straight to the board has chosen no colour.
  if (name) await press(name);
  await expect.poll(() => editor.compMode).not.toBeNull();
  await userEvent.click(editor.canvas.holder, { position: { x: 500, y: 300 } });
  await expect.poll(() => editor.editingComponent).toBe(true);
  editor.stopEditingText();
  expect(page.childComponents.data[0]).toMatchObject(values);
  QZ_ChangeManager.execUndo();
  expect(kinds()).toEqual([]);
});

test.each([
  ['Blue note', { fontSize: 48, textPadding: 36, width: 450, height: 450 }],
  ['Text', { fontSize: 49 }],
  ['Heading 1', { fontSize: 48, width: 390 }],
])('“%s” begins as large as a board seen from afar needs, but for a heading', async (name, values) => {
  const { editor, page } = await openTestBoard();
  editor.zoomTo(0.25);
  await userEvent.keyboard('{Control>}6{/Control}');
  await press(name);
  await expect.poll(() => editor.compMode).not.toBeNull();
  await userEvent.click(editor.canvas.holder, { position: { x: 500, y: 300 } });
  await expect.poll(() => editor.editingComponent).toBe(true);
  expect(page.childComponents.data[0]).toMatchObject(values);
});

test('a text that a double click begins is as large, and its first line stands there', async () => {
  const { editor, page } = await openTestBoard();
  editor.zoomTo(0.25);
  await screen.elementLocator(editor.canvas.holder).dblClick({ position: { x: 500, y: 300 } });
  await expect.poll(() => editor.editingComponent).toBe(true);
  await userEvent.keyboard('Later{Escape}');
  const [text] = page.childComponents.data;
  const { y, height } = text?.element.getBoundingClientRect() ?? new DOMRect();
  expect(text).toMatchObject({ text: 'Later', fontSize: 49 });
  expect(Math.abs(y + height / 2 - editor.canvas.holder.getBoundingClientRect().y - 300)).toBeLessThan(2);
});

test('who looks for a heading gets one, as one step', async () => {
  const { page } = await openTestBoard();
  await userEvent.keyboard('{Control>}2{/Control}');
  await screen.getByRole('searchbox').fill('heading');
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => page.childComponents.data[0]).toMatchObject({ fontSize: 24, fontWeight: 'bold' });
  await userEvent.keyboard('What we heard{Escape}');
  expect(page.childComponents.data[0]).toMatchObject({ text: 'What we heard' });
  for (const _ of ['words', 'label']) QZ_ChangeManager.execUndo();
  expect(kinds()).toEqual([]);
});

test('who looks for a phone screen has one to draw on', async () => {
  const { page } = await openTestBoard();
  await userEvent.keyboard('{Control>}2{/Control}');
  await screen.getByRole('searchbox').fill('phone screen');
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => page.childComponents.data[0]).toMatchObject({ NAME: 'QZ_Wireframe_ID', device: 'phone', isBlank: false });
});

test('the last four kinds that were clicked stay at hand; Enter places the first match and is not remembered', async () => {
  await openTestBoard();
  for (const [index, name] of ['Circle', 'Ellipse', 'Rhombus', 'Triangle', 'Rectangle', 'Rhombus'].entries()) {
    await press(/^Add anything/);
    if (index === 0) await press('Text and shapes');
    await press(name);
    await expect.poll(kinds).toHaveLength(index + 1);
  }
  await userEvent.keyboard('{Control>}k{/Control}bannr{Enter}');
  await expect.poll(() => kinds()?.at(-1)).toBe('QZ_Banner');
  qz_main.topbarController?.add2RecentComp('QZ_ConnectorPath');
  await press(/^Add anything/);
  const recent = () => screen.getByRole('region', { name: 'Recent' }).getByRole('button').elements();
  await expect.poll(() => recent().map(({ textContent }) => textContent.trim())).toEqual(['Rhombus', 'Rectangle', 'Triangle', 'Ellipse']);
});

test.each([
  ['table', 'QZ_AdvancedDataGrid'],
  ['board table', 'QZ_BoardTable_ID'],
  ['text', 'QZ_Text'],
  ['note', 'QZ_Note2'],
  ['flowchart', 'QZ_DiagramFrame'],
  ['poster', 'QZ_Design_ID'],
  ['post', 'QZ_Design_ID'],
  ['slide', 'QZ_Design_ID'],
  ['slides', 'QZ_Design_ID'],
  ['flyer', 'QZ_Design_ID'],
  ['square post', 'QZ_Design_ID'],
  ['A4 landscape', 'QZ_Design_ID'],
  ['instagram story', 'QZ_Design_ID'],
  ['1240 × 1754', 'QZ_Design_ID'],
  ['upright video', 'QZ_VideoMaker_ID'],
  ['word', 'QZ_Document_ID'],
  ['calendar', 'QZ_Calendar_ID'],
  ['phone screen', 'QZ_Wireframe_ID'],
  ['sticky notes', 'QZ_Note2'],
  ['video', 'QZ_VideoMaker_ID'],
  ['video player', 'QZ_VideoPlayer_ID'],
])('a search for “%s” finds %s first', (text, type) => expect(searchComps(text)[0]?.n).toBe(type));

test('a section comes around what is selected, in one step', async () => {
  const { editor, page } = await openTestBoard(storedNote('a', 0, 0) + storedNote('b', 200, 10));
  editor.selectAll();
  await press('Frames');
  await press('Section');
  await expect.poll(() => kinds()?.[0]).toBe('QZ_Section');
  const [section] = page.childComponents.data as [QZ_Section];
  expect(section.children.map(({ eid }) => eid)).toEqual(['a', 'b']);
  QZ_ChangeManager.execUndo();
  expect(kinds()).toEqual(['QZ_Note2', 'QZ_Note2']);
});

test('on a Mac the search for components names its key', async () => {
  const platform = vi.spyOn(navigator, 'platform', 'get').mockReturnValue('MacIntel');
  onTestFinished(() => platform.mockRestore());
  await openTestBoard();
  await press(/^Add anything/);
  await expect.element(screen.getByRole('searchbox', { name: 'Search components' })).toHaveAttribute('placeholder', '⌘+K to Search');
});

test('the timer is found among what one adds', async () => {
  await openTestBoard();
  qz_main.FILEMODE = true;
  await press(/^Add anything/);
  await screen.getByRole('searchbox').fill('timer');
  await userEvent.keyboard('{Enter}');
  await screen.getByRole('button', { name: '5 min', exact: true }).click();
  await userEvent.keyboard('{Enter}');
  await expect.element(screen.getByRole('timer')).toHaveTextContent(/0[45]:/);
  expect(kinds()).toEqual([]);
});

test('a card is dragged to its place, and a shape drawn at one', async () => {
  const { editor, page } = await openTestBoard();
  const { holder } = editor.canvas;
  const { left, top } = holder.getBoundingClientRect();
  await press(/^Add anything/);
  await userEvent.dragAndDrop(screen.getByRole('button', { name: 'Callout' }), holder, { targetPosition: { x: 100, y: 100 }, force: true });
  await expect.poll(kinds).toEqual(['QZ_Callout']);
  const box = page.childComponents.data[0]?.element.getBoundingClientRect() as DOMRect;
  expect([box.left + box.width / 2 - left, box.top + box.height / 2 - top]).toEqual([expect.closeTo(100, -1), expect.closeTo(100, -1)]);
  await press('Shapes and connectors');
  await press('Ellipse');
  await expect.poll(() => editor.compMode).toBe('QZ_Ellipse2');
  await userEvent.click(holder, { position: { x: 500, y: 300 } });
  await expect.poll(kinds).toEqual(['QZ_Callout', 'QZ_Ellipse2']);
});

const pickByClicks = async (notes: readonly QZ_Component[]) => {
  await press('Shapes and connectors');
  await press('Connect two shapes');
  await expect.poll(() => qz_main.editorController?.SELECTMODE).toBe(true);
  for (const { element } of notes) await userEvent.click(element);
};
const pickByKeys = async () => {
  for (const name of ['Shapes and connectors', 'Connect two shapes']) {
    const button = screen.getByRole('button', { name });
    await expect.element(button).toBeVisible();
    (button.element() as HTMLElement).focus();
    await userEvent.keyboard('{Enter}');
  }
  await expect.poll(() => qz_main.editorController?.SELECTMODE).toBe(true);
  await userEvent.keyboard('{Alt>}{ArrowRight}{/Alt}{Enter}');
  await expect.poll(() => qz_main.editorController?.pick?.prompt).toContain('ends');
  await userEvent.keyboard('{Alt>}{ArrowRight}{/Alt}{Enter}');
};

test.each([
  ['two clicks', pickByClicks],
  ['keys alone', pickByKeys],
])('%s connect the sides that face each other', async (_means, pick) => {
  const { page } = await openTestBoard(storedNote('a', -400, 0) + storedNote('b', 0, 20));
  await pick(page.childComponents.data.slice());
  await expect.poll(kinds).toHaveLength(3);
  expect(page.childComponents.data[2]).toMatchObject({ startComp: { compid: 'a', side: 'right' }, endComp: { compid: 'b', side: 'left' } });
  await expect.poll(() => page.childComponents.data[2]?.x).toBeCloseTo(-220, -1.5);
});

test('in play mode the tools add, and select nothing', async () => {
  const { editor } = await openTestBoard();
  editor.showPreview();
  await editor.addIdeaComp('QZ_Note2');
  expect([kinds(), editor.selectedItems, editor.PLAYMODE]).toEqual([['QZ_Note2'], [], true]);
});

test('in play mode, too, the note tool places a note where the board is pressed, and Escape puts it down first', async () => {
  const { editor, page } = await openTestBoard(storedNote('a', 0, 0));
  const [before] = page.childComponents.data;
  QZ_ChangeManager.edit(page.childComponents.data.slice(), (note) => note.moveBy(40, 0));
  editor.showPreview();
  await editor.whenSidesRest();
  const takeTool = async () => {
    await screen.getByRole('button', { name: 'Stationery (Ctrl + 6)' }).click();
    await expect.poll(() => editor.compMode).toBe('QZ_Note2');
  };
  await takeTool();
  const { holder } = editor.canvas;
  await userEvent.click(holder, { position: { x: 300, y: 200 } });
  await expect.poll(kinds).toHaveLength(2);
  expect([editor.selectedItems, editor.PLAYMODE, editor.compMode]).toEqual([[], true, null]);
  // What was done before one plays stays.
  await userEvent.keyboard('{Control>}zz{/Control}');
  expect([kinds()?.length, before?.x, editor.selectedItems, editor.PLAYMODE]).toEqual([1, 40, [], true]);
  await userEvent.keyboard('{Control>}y{/Control}');
  expect([kinds()?.length, editor.selectedItems]).toEqual([2, []]);
  for (const isPicked of [false, true]) {
    await takeTool();
    if (isPicked) {
      await press('Blue note');
      await expect.poll(() => [openMenus(), editor.compMode]).toEqual([[], 'QZ_Note2']);
    }
    await userEvent.keyboard('{Escape}');
    await expect.poll(() => [openMenus(), editor.compMode, editor.PLAYMODE]).toEqual([[], null, true]);
  }
  await userEvent.keyboard('{Escape}');
  await expect.poll(() => editor.PLAYMODE).toBe(false);
});

test.each([
  [{ o: true }, {}, '', false],
  [{ o: true }, { FILEMODE: true }, '', true],
  [{ o: true }, { INTEGRATION_TYPE: 'jira' }, '', true],
  [{ staff: true }, {}, '', true],
  [{ staff: true }, {}, '@other.example', true],
  [{ staff: true }, {}, '@Quazel.example', false],
])('a kind with %j in a window with %j, the staff being “%s”: left out is %s', (flags, window, suffix, isSkipped) => {
  globalThis.qz_main = window;
  QZ_UserSession.setUser({ username: 'ada@quazel.example' } as never);
  expect(skipComp({ n: 'QZ_Any', l: 'Any', ...flags }, suffix)).toBe(isSkipped);
});

test.each([
  ['Ctrl+Shift+P', true, '⇧⌘P'],
  ['Alt+Ctrl+K', true, '⌥⌘K'],
  ['Alt+Ctrl+K', false, 'Alt+Ctrl+K'],
])('the keys %s (on a Mac: %s) read %s', (keys, isMac, chip) => expect(keyChip(keys, isMac)).toBe(chip));

test('the shapes open at the pack of the shape from which a connector is drawn', async () => {
  const { editor } = await openTestBoard();
  const artwork = await editor.use('artworkController');
  const shape = await editor.invokeComponent('QZ_ImageComp', 'new', 0, 0, { values: { imageID: '/shapes/uml-general/class.svg' } });
  artwork?.applySourceShapePack(shape as never);
  expect(artwork?.panel('shapes').pack).toBe('uml-general');
});

test('a filter of the layers finds them by their kind', async () => {
  const { editor } = await openTestBoard(storedNote('images', 0, 0));
  await editor.invokeComponent('QZ_ImageComp', 'new', 300, 0, { values: { compname: 'Logo' } });
  editor.openNavBar('qzNavLayersBtn');
  const listed = () => [...document.querySelectorAll('[role="treeitem"]')].map(({ textContent }) => textContent.trim());
  for (const [name, labels] of Object.entries({ ':images': ['Logo'], ':all': ['Logo', 'images'] })) {
    await screen.getByRole('button', { name: 'Special filters' }).click();
    await screen.getByRole('menuitem', { name }).click();
    await expect.poll(listed).toEqual(labels);
  }
});
