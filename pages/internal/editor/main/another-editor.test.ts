/*
 * Runs the real editor window with a controller and a feature made up here, to show what both can
 * bring along. Bar button, menu entry, keys, messages and clicks all add a line to one lazily
 * loaded `Diary`, which the tests read from `qz_main`. Each test opens its own board, and the
 * clean-up after it ends that board's lifetime.
 */
import { html, nothing } from 'lit';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import '#styles/index.css';
import '../window/editor.css';
import type { Role } from '#contract/records/ProjectRecord.ts';
import { EditorController } from '../canvas/EditorController.ts';
import { addressPart, writeAddress } from '../canvas/view/address.ts';
import type { Feature } from '../features/Feature.ts';
import { Lazy } from '../features/Lazy.ts';
import { RoomController } from '../room/RoomController.ts';
import { openTestEditor } from '../testing/openTestEditor.ts';
import { EditorWindow } from '../window/EditorWindow.ts';
import { defineEditor } from './EditorSetup.ts';

class Diary {
  readonly lines: string[] = [];
}

declare global {
  interface QZ_Main {
    testDiary?: Diary;
  }
}

/**
 * Resolves to the class, not to an instance. As a mock it lets the tests count the imports and
 * make one fail.
 */
const importDiary = vi.fn(async () => Diary);
const controller = new Lazy('testDiary', importDiary);
const write = (line: string) => controller.run(({ lines }) => lines.push(line));

/**
 * Escape returns false, which declines the key and lets the editor have it. ArrowRight is the
 * diary's only while viewing; in editing it is left to the editor.
 */
const diary: Feature<Board> = {
  controller,
  panel: { id: 'diary', title: 'Diary', icon: 'files', content: controller.draw(({ lines }) => `${lines.length} lines`) },
  parts: { barRight: ({ name }) => html`<button @click=${write('bar')}>${name}</button>`, rightSide: () => nothing },
  keys: { always: { c: write('c') }, viewing: { ArrowRight: write('next') }, editing: { Escape: () => false } },
  menus: { page: () => [{ label: 'Note it', run: write('menu') }] },
  receivers: { note: controller.run(({ lines }, { text }: { text: string }, from) => lines.push(`${text} ${from}`)) },
  viewerClick: controller.run(({ lines }, component) => lines.push(`click ${component?.eid}`)),
};

/**
 * A board takes the signal when it is constructed, so a fresh one must be here before the next
 * test opens its board: listeners added with an aborted signal are never attached.
 */
let life = new AbortController();

class Board extends EditorController {
  readonly name = 'Board';
  override readonly lifetime = life.signal;
  override readonly drawingKeys = { o: 'QZ_Circle2' };
  override readonly largestFit = 2;
  override opensFullPanel = false;

  /**
   * The same box as the component in `openBoard`. It is so small that `largestFit` decides the
   * scale, and `zoomFit` ends at 2.
   */
  override get boxToFit() {
    return { x: 300, y: 200, width: 100, height: 100 };
  }

  /**
   * Spreads the inherited keys, so that only Delete of a selection differs: it declines, and the
   * box survives the key.
   */
  override get keys() {
    const keys = super.keys;
    return { ...keys, selection: { ...keys.selection, Delete: () => false } };
  }
}

async function openBoard(role: Role = 'Owner') {
  const box = '<component type="QZ_Rectangle2" eid="box" cid="box" x="300" y="200" w="100" h="100"></component>';
  const pages = { a: `<component type="Page"><children>${box}</children></component>` };
  const setup = defineEditor({ Controller: Board, Window: EditorWindow, features: [diary] });
  const { editor } = await openTestEditor(pages, undefined, role, {}, setup);
  // The editor is open before its window is built, and starts after that. The element gets the
  // height of the viewport, as an empty `div` would have none.
  new setup.Window(editor, document.body.appendChild(Object.assign(document.createElement('div'), { style: 'height: 100vh' })));
  editor.start();
  return editor;
}

/**
 * Polls because the diary may still be loading, when `testDiary` is undefined. It compares the
 * whole list, so the order of the lines counts.
 */
const written = (...lines: string[]) => expect.poll(() => qz_main.testDiary?.lines).toEqual(lines);

afterEach(() => {
  life.abort();
  life = new AbortController();
  importDiary.mockClear();
});

test('a feature loads once, when it is first used, and what waited for it keeps its order', async () => {
  const editor = await openBoard();
  expect(importDiary).not.toHaveBeenCalled();
  const room = new RoomController(editor);
  // Both messages come before the diary has loaded, so they have to wait and still be written
  // ahead of the click and the menu entry.
  for (const text of ['one', 'two']) room.handleMessage('grace', Object.assign({ cmd: 'note', sessionID: 'other' }, { text }));
  await screen.getByRole('button', { name: 'Board', exact: true }).click();
  await userEvent.click(editor.canvas.holder, { button: 'right', position: { x: 20, y: 20 } });
  await screen.getByRole('menuitem', { name: 'Note it' }).click();
  await written('one grace', 'two grace', 'bar', 'menu');
  expect(importDiary).toHaveBeenCalledOnce();
});

test('a panel fills when its code has come, and other features get the same controller', async () => {
  const editor = await openBoard();
  editor.openNavBarContent('diary');
  await expect.element(screen.getByText('0 lines')).toBeVisible();
  expect(await editor.use('testDiary')).toBeInstanceOf(Diary);
  expect(await editor.use('pageController')).toBeUndefined();
});

test('code that could not be loaded is asked for again', async () => {
  const editor = await openBoard();
  // Stands in for the global `reportError` during this test; `onTestFinished` restores it even if
  // an expectation fails.
  vi.stubGlobal('reportError', vi.fn());
  onTestFinished(() => void vi.unstubAllGlobals());
  // Only the first import rejects. That use resolves to undefined, and the second must import anew
  // instead of keeping the failure.
  importDiary.mockRejectedValueOnce(new Error('gone'));
  expect(await editor.use('testDiary')).toBeUndefined();
  expect(await editor.use('testDiary')).toBeInstanceOf(Diary);
});

test('the controller has its own keys, fitting and panels, and a key that a feature declines goes on', async () => {
  const editor = await openBoard();
  editor.zoomFit();
  expect(editor.SCALE).toBe(2);
  editor.selectAll();
  expect([editor.lastSetting, editor.lastQuickSetting !== null]).toEqual([null, true]);
  // Delete leaves the box, ArrowRight moves it from 300 to 301, Escape passes the diary and clears
  // the selection, and only "c" writes a line.
  await userEvent.keyboard('{Delete}{ArrowRight}{Escape}c');
  await written('c');
  expect([editor.getComponentById('box')?.x, editor.selectedItems, editor.compMode]).toEqual([301, [], null]);
  await userEvent.keyboard('o');
  await expect.poll(() => editor.compMode).toBe('QZ_Circle2');
});

// Two ways to be a viewer: by role, or as an owner in play mode.
test.each([
  ['Reviewer', ''],
  ['Owner', 'play'],
] as const)('keys and clicks reach a %s who views, and edit nothing', async (role, mode) => {
  const editor = Object.assign(await openBoard(role), { mode });
  // A page fits the window of a viewer.
  const { SCALE } = editor;
  await userEvent.click(editor.getComponentById('box')?.element as Element);
  // Control with "a" must select nothing, Control with "-" lowers the scale by 0.1, ArrowRight now
  // reaches the diary, and "o" must not begin a drawing.
  await userEvent.keyboard('{Control>}a-{/Control}{ArrowRight}o');
  await written('click box', 'next');
  expect([editor.SCALE, editor.selectedItems, editor.compMode]).toEqual([expect.closeTo(SCALE - 0.1), [], null]);
});

test('the address keeps the parts that others have written', async () => {
  const editor = await openBoard();
  // The slash within the value is written as %2F, since plain slashes part names and values in the
  // address.
  writeAddress({ mode: 'play', focus: 'a/b' });
  editor.openNavBarContent('diary');
  expect(location.hash).toBe('#/page/a/mode/play/focus/a%2Fb');
  editor.hideNavBar();
  // Null takes out the mode alone; the focus stays and is read back decoded.
  writeAddress({ mode: null });
  expect([location.hash, addressPart('focus')]).toEqual(['#/page/a/sidebar/off/focus/a%2Fb', 'a/b']);
});
