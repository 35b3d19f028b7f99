import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import '#styles/index.css';
import { deleteCookie } from '#common/utils/cookies.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import { QZ_PagePool } from '#editor/model/QZ_PagePool.ts';
import { nextFrame } from '#editor/testing/canvas-at-hand.ts';
import { storedPowerUp } from '#editor/testing/open-power-up.ts';
import { openTestBoard, storedNote } from '../../testing/openTestBoard.ts';
import { LinkController } from './LinkController.ts';

const linking = (action: object) => JSON.stringify({ qz_event_mouseclick: [{ id: 'one', ...action }], allactions: ['one'] });
const section = (id: string, x: number, next = '') =>
  `<component type="QZ_Section" eid="${id}" cid="${id}" x="${x}" y="0" w="600" h="400"><settings><property name="interactJson" type="String">${next && linking({ type: 'complink', compid: next })}</property></settings></component>`;

async function open(role?: 'Reviewer') {
  const { editor, page } = await openTestBoard(
    section('a', 0, 'b') + section('b', 2000, 'c') + section('c', 4000) + storedNote('n', 60, 90),
    '',
    role,
  );
  const [a, b, c, note] = page.childComponents.data as [QZ_Component, QZ_Component, QZ_Component, QZ_Component];
  editor.setQuickSettings();
  editor.zoomTo(1);
  editor.centerOn({ x: 300, y: 200 });
  await nextFrame();
  return { editor, page, a, b, c, note, middle: () => Math.round(editor.viewCenter.x / 10) * 10 };
}
const press = (name: string, role = 'button') => screen.getByRole(role, { name, exact: true }).click();

beforeEach(async () => {
  history.replaceState(null, '', '#');
  await screen.viewport(1200, 800);
});

test('play mode holds the selection, stands in the address, and pans by the background only', async () => {
  const { editor, page, b, note, middle } = await open();
  editor.selectItems([b, note]);
  await userEvent.keyboard('{Control>}p{/Control}');
  expect([editor.PLAYMODE, editor.selectedItems.length, location.hash.includes('/mode/play')]).toEqual([true, 0, true]);
  await expect.element(screen.getByText('This is the Play mode. Ctrl+E leads back to editing.')).toBeVisible();
  for (const target of [note.element, editor.canvas.holder]) {
    for (const [type, clientX] of [
      ['pointerdown', 100],
      ['pointermove', 203],
      ['pointerup', 203],
    ] as const) {
      target.dispatchEvent(new PointerEvent(type, { clientX, bubbles: true }));
    }
  }
  expect(middle()).toBe(200);
  page.removeComponent(b.eid);
  await userEvent.keyboard('{Control>}e{/Control}');
  await expect.poll(() => [editor.selectedItems.map((item) => item === note), location.hash.includes('mode')]).toEqual([[true], false]);
});

test('who plays while editing a group goes on editing it', async () => {
  const { editor, a, note } = await open();
  editor.page?.groupManager.join([a, note]);
  editor.performGroupEditing(a.GROUPID);
  editor.selectItems([note]);
  editor.enterPlayMode();
  expect(editor.currentGroupEdit).toBeNull();
  editor.exitPlayMode();
  expect([editor.currentGroupEdit, editor.selectedItems]).toEqual([a.GROUPID, [note]]);
});

test('a design that nobody has touched turns its pages in play mode, and only there', async () => {
  const pages = ['First', 'Second'].map((text) => ({ id: text, w: 400, h: 400, els: [{ type: 'text', text, w: 300 }] }));
  const { editor } = await openTestBoard(storedPowerUp('QZ_Design_ID', 'designData', encodeDocument({ pages })));
  await editor.whenLoaded();
  const next = screen.getByRole('button', { name: 'Next page' });
  editor.enterPlayMode();
  await next.click();
  await expect.element(screen.getByText('Second')).toBeInTheDocument();
  editor.exitPlayMode();
  await expect.element(next).not.toBeInTheDocument();
});

test('an address opens in play and focus mode, which Escape leaves one by one; a viewer has no play mode', async () => {
  history.replaceState(null, '', '#/mode/play/focus/b');
  const { editor } = await open();
  await expect.poll(() => [editor.PLAYMODE, editor.focusComp?.cid]).toEqual([true, 'b']);
  await userEvent.keyboard('{Escape}');
  expect([editor.PLAYMODE, editor.focusComp]).toEqual([true, null]);
  await userEvent.keyboard('{Escape}');
  expect(editor.PLAYMODE).toBe(false);
  history.replaceState(null, '', '#/mode/play/focus/b');
  const viewer = (await open('Reviewer')).editor;
  await expect.poll(() => [viewer.PLAYMODE, viewer.focusComp?.cid]).toEqual([false, 'b']);
});

test('arrow keys step between linked sections and back, past one that is gone', async () => {
  const { editor, page, b, middle } = await open();
  editor.enterPlayMode();
  await userEvent.keyboard('{ArrowRight}{ArrowRight}{ArrowRight}');
  await expect.poll(middle).toBe(4300);
  page.removeComponent(b.eid);
  await userEvent.keyboard('{ArrowLeft}');
  await expect.poll(middle).toBe(300);
  expect(qz_main.linkController?.goBackInHistory()).toBe(false);
});

test('who only looks follows a link by Tab and Enter, and the arrow keys go on from there', async () => {
  const { middle } = await open('Reviewer');
  await expect.poll(() => document.querySelectorAll('.editor-link-stops > [role="link"]').length).toBe(2);
  document.getElementById('qzclipboard')?.focus();
  await userEvent.keyboard('{Tab}{Tab}{Enter}');
  await expect.poll(middle).toBe(4300);
  await userEvent.keyboard('{ArrowLeft}');
  await expect.poll(middle).toBe(2300);
});

test('without links the arrow keys go through the sections as one reads them, also from where one has scrolled to', async () => {
  const frame = (id: string, x: number, y: number) => section(id, x).replace('y="0"', `y="${y}"`);
  const inner = frame('inner', 2050, 100).replace('w="600" h="400"', 'w="100" h="100"');
  const { editor } = await openTestBoard(frame('third', 0, 1000) + frame('second', 2000, 0) + frame('first', 0, 20) + inner);
  editor.zoomTo(0.2);
  editor.centerOn({ x: 1300, y: 700 });
  const middle = () => [editor.viewCenter.x, editor.viewCenter.y].map(Math.round);
  await userEvent.keyboard('{Control>}p{/Control}');
  for (const [key, place] of [
    ['ArrowRight', [300, 220]],
    ['ArrowRight', [2300, 200]],
    ['ArrowDown', [300, 1200]],
    ['ArrowRight', [300, 1200]],
    ['ArrowLeft', [2300, 200]],
  ] as const) {
    await userEvent.keyboard(`{${key}}`);
    await expect.poll(middle).toEqual(place);
  }
  editor.canvas.holder.dispatchEvent(new WheelEvent('wheel'));
  editor.centerOn({ x: 310, y: 230 });
  await userEvent.keyboard('{ArrowRight}');
  await expect.poll(middle).toEqual([2300, 200]);

  // A presenter in a meeting needs no play mode for that.
  editor.exitPlayMode();
  Object.assign(qz_main, { PRESENTER_MODE: true, PRESENTER_OWNER: true });
  onTestFinished(() => void Object.assign(qz_main, { PRESENTER_MODE: false, PRESENTER_OWNER: false }));
  editor.canvas.holder.dispatchEvent(new WheelEvent('wheel'));
  await userEvent.keyboard('{ArrowRight}');
  await expect.poll(middle).toEqual([300, 220]);
  const [selected] = editor.page?.childComponents.data ?? [];
  editor.selectItems([selected as never]);
  await userEvent.keyboard('{ArrowRight}');
  expect(selected?.x).toBe(1);
});

test('who sees all slides begins with the first one', async () => {
  const { editor, middle } = await open();
  editor.zoomTo(0.2);
  editor.centerOn({ x: 2300, y: 200 });
  await userEvent.keyboard('{Control>}p{/Control}{ArrowRight}');
  await expect.poll(middle).toBe(300);
  await userEvent.keyboard('{ArrowRight}');
  await expect.poll(middle).toBe(2300);
});

test('a link takes the place of the one before, runs in play mode, and is deleted in one step', async () => {
  deleteCookie('inapphelp_complink');
  const { editor, page, a, note } = await open();
  const openURL = vi.fn();
  Object.assign(qz_main, { openURL });
  await userEvent.click(note.element, { button: 'right' });
  await press('Add Web Link', 'menuitem');
  await screen.getByLabelText('Web URL').fill('example.org');
  await press('Save');
  await expect.poll(() => note.interactJson).toContain('weblink');
  editor.enterPlayMode();
  await userEvent.click(note.element);
  await expect.poll(() => openURL.mock.calls).toEqual([['http://example.org/', true]]);
  await userEvent.keyboard('{Escape}');
  expect(editor.PLAYMODE).toBe(false);
  await press('Link');
  await press('Add Internal Link');
  await press('Pick the target');
  await expect.poll(() => editor.SELECTMODE).toBe(true);
  await userEvent.click(a.element);
  await expect.poll(() => JSON.parse(note.interactJson).qz_event_mouseclick).toMatchObject([{ type: 'complink', compid: 'a' }]);
  await press('Link');
  await press('Delete action');
  await press('Yes');
  await expect.poll(() => note.interactJson).toBe('{"qz_event_mouseclick":[],"allactions":[]}');
  expect(page.undo).toHaveLength(3);
});

test('a link to a page, as a wireframe has it, is the one link of a board too', async () => {
  const { editor, note } = await open();
  const second = Object.assign(QZ_PagePool.addNewPage(), { loaded: true, pageName: 'Second' });
  note.interactJson = linking({ type: 'pagelink', pageid: second.eid });
  editor.selectItems([note]);
  editor.showAdvancedSettings();
  await screen.getByRole('button', { name: 'Link', exact: true }).last().click();
  await expect.element(screen.getByRole('button', { name: 'Second' })).toBeVisible();
  editor.enterPlayMode();
  await userEvent.click(note.element);
  await expect.poll(() => editor.page).toBe(second);
});

test('the bar of a hovered link follows it, but never pushes the toolbar of a selection aside', async () => {
  const { editor, a, note, middle } = await open();
  editor.CONNECTOR_MODE = true;
  const bar = screen.getByRole('toolbar', { name: 'Link and focus' });
  await userEvent.hover(a.element);
  await expect.poll(() => qz_main.linkController).toBeDefined();
  editor.selectItems([note]);
  await userEvent.hover(a.element, { position: { x: 400, y: 300 } });
  expect(bar.query()).toBeNull();
  editor.clearSelection();
  await userEvent.hover(a.element, { position: { x: 300, y: 10 } });
  await bar.getByRole('button').first().click();
  await expect.poll(middle).toBe(2300);
});

test('focus mode shows a section alone, holds the zoom, copies its link and brings the view back', async () => {
  const { editor, a, b, note, middle } = await open();
  b.x = 620;
  editor.selectItems([a]);
  await press('Focus mode');
  await expect.poll(() => editor.SCALE).toBeGreaterThan(1.4);
  editor.zoomTo(0.5);
  expect([editor.SCALE > 1.4, note.element.checkVisibility(), b.element.checkVisibility()]).toEqual([true, true, false]);
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  await press('Copy link');
  await press('OK');
  expect(write.mock.lastCall?.[0]).toMatch(/#\/focus\/a$/);
  await screen.getByRole('button', { name: 'Exit focus' }).click();
  expect([editor.SCALE, middle(), b.element.checkVisibility(), location.hash.includes('focus')]).toEqual([1, 300, true, false]);
});

test('a kind with a focus mode of its own has the whole room, until it is deleted', async () => {
  const { editor, page, note } = await open();
  const hooks = { startFocusMode: vi.fn(), stopFocusMode: vi.fn() };
  await editor.enterFocusMode(Object.assign(note, hooks));
  expect([note.element.offsetHeight, note.height]).toEqual([editor.getFocusModeCompHeight(), 180]);
  page.removeComponent(note.eid);
  await expect.poll(() => editor.focusMode).toBe(false);
  for (const hook of Object.values(hooks)) expect(hook).toHaveBeenCalledOnce();
});

test('an older address opens in play mode, and loses its query', async () => {
  const address = new URL(location.href);
  address.searchParams.set('mode', 'play');
  history.replaceState(null, '', address);
  const { editor } = await open();
  await expect.poll(() => [editor.PLAYMODE, location.search.includes('mode=play')]).toEqual([true, false]);
});

test('the way back holds the last fifty places, and none twice in a row', async () => {
  const { editor } = await open();
  const links = new LinkController(editor);
  for (const cid of ['c', ...Array.from({ length: 25 }, () => ['a', 'a', '', 'gone', 'b']).flat()]) links.addToLinkHistory(cid);
  expect(links.linkHistory.join('')).toBe('ab'.repeat(25));
});

test('each item of a list gets a link of its own, which a click on it follows while the board is played', async () => {
  const { editor, middle } = await open();
  await editor.invokeComponent('QZ_TabBar_html', 'new', 250, 80);
  await press('Link');
  await screen.getByText('Link each item').click();
  await press('Link of Details');
  await press('Component', 'tab');
  await screen.getByRole('treeitem', { name: 'Section' }).first().click();
  await press('Save');
  editor.enterPlayMode();
  const item = (name: string) => screen.elementLocator(editor.canvas.holder).getByText(name);
  await item('Overview').click({ force: true });
  await expect.poll(() => qz_main.linkController?.linkHistory).toEqual([]);
  await item('Details').click({ force: true });
  await expect.poll(middle).toBe(4300);
});
