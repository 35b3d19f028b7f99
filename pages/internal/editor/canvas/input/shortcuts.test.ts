/*
 * Checks when the canvas listens to keys and which command a key belongs to. The first tests put
 * markup into the real document, move the focus and read `shortcutsFlag`, or send a key through
 * `pressKey` and see whether the browser's own action was prevented. The last two compare the key
 * tables themselves, so that a key added to a command, a panel or a drawing cannot clash or go
 * missing unnoticed. The body is shared by the tests, so each one that needs it fills or empties
 * it first.
 */
import { expect, test, vi } from 'vitest';
import { whiteboard } from '#mindcove/main/whiteboard.ts';
import { stageKeys } from '#stage/keys.ts';
import { wireframing } from '../../main/wireframing.ts';
import { EditorController } from '../EditorController.ts';
import { canvasCommands, zoomCommands } from './canvas-commands.ts';
import type { EditorCommand } from './command.ts';
import { canvasKeys } from './keys.ts';

const typing = ['<textarea>', '<input>', '<input type="number">', '<input type="search">', '<p contenteditable tabindex="0">'];
/**
 * These take the focus but no text, so the keys go on working.
 */
const others = ['<input type="checkbox">', '<button>', '<div id="qzclipboard" tabindex="0">'];

test.each([
  ...typing.map((focused) => ({ focused, state: {}, works: false })),
  ...others.map((focused) => ({ focused, state: {}, works: true })),
  ...[{ editingComponent: true }, { pressing: 'pick' }].map((state) => ({
    focused: '',
    state,
    works: false,
  })),
  { focused: '', state: { pageloaded: false }, works: false },
  { focused: '', state: { EDITOR: true, page: { rtcEditor: 'grace@example.com' } }, works: false },
  { focused: '<dialog open>', state: {}, works: true },
])('with $focused focused and $state the keys of the editor work: $works', ({ focused, state, works }) => {
  document.body.innerHTML = focused;
  // With empty markup there is no child, and the focus stays on the body.
  (document.body.firstElementChild as HTMLElement | null)?.focus();
  // `state` comes last so that a case can set `pageloaded` back to false.
  const editor = Object.assign(new EditorController(), { pageloaded: true }, state);
  // `enableShortcuts` only ever sets the flag to true or leaves it, so it has to start from false
  // for the result to mean anything.
  editor.disableShortcuts();
  editor.enableShortcuts();
  expect(editor.shortcutsFlag).toBe(works);
});

test('a key that is pressed as soon as the focus has left a field is heard', () => {
  document.body.innerHTML = '<input><div tabindex="0">';
  const [field, canvas] = document.body.children as unknown as [HTMLElement, HTMLElement];
  const editor = Object.assign(new EditorController(), { pageloaded: true });
  editor.followFocus();
  field.focus();
  expect(editor.shortcutsFlag).toBe(false);
  canvas.focus();
  expect(editor.shortcutsFlag).toBe(true);
  vi.stubGlobal('qz_main', {});
  field.focus();
  // A removed field sends the focus nowhere: no `focusin` follows, and what `focusout` does waits
  // for a timeout. The flag must therefore be brought back by the key press itself, which comes
  // before that.
  field.remove();
  canvas.addEventListener('keydown', (event) => editor.pressKey(event), { once: true });
  canvas.dispatchEvent(new KeyboardEvent('keydown', { key: 'F9', ctrlKey: true }));
  expect(editor.shortcutsFlag).toBe(true);
});

test('who only looks does not mark the words of the whole window with Ctrl+A', () => {
  vi.stubGlobal('qz_main', {});
  document.body.innerHTML = '';
  const editor = Object.assign(new EditorController(), { pageloaded: true, VIEWER: true });
  // Without `cancelable`, `defaultPrevented` would stay false whatever the handler did.
  const event = new KeyboardEvent('keydown', { key: 'a', ctrlKey: true, cancelable: true });
  document.body.addEventListener('keydown', (event) => editor.pressKey(event), { once: true });
  document.body.dispatchEvent(event);
  expect(event.defaultPrevented).toBe(true);
});

test.each([true, false])('while the page is played, Ctrl+S saves for who may edit (%s), and is else the browser’s', (EDITOR) => {
  vi.stubGlobal('qz_main', {});
  document.body.innerHTML = '';
  const editor = Object.assign(new EditorController(), { pageloaded: true, EDITOR, mode: 'play' });
  const save = vi.spyOn(editor, 'save').mockResolvedValue();
  const event = new KeyboardEvent('keydown', { key: 's', ctrlKey: true, cancelable: true });
  document.body.addEventListener('keydown', (event) => editor.pressKey(event), { once: true });
  document.body.dispatchEvent(event);
  // Both values follow the right to edit: a viewer's press neither saves nor is kept from the
  // browser.
  expect([save.mock.calls.length > 0, event.defaultPrevented]).toEqual([EDITOR, EDITOR]);
});

test.each([
  ['wireframing', wireframing.features],
  ['whiteboard', whiteboard.features],
])('each key of the %s editor belongs to one command or panel while one edits, and to one while one views', (_, features) => {
  const commands: readonly EditorCommand[] = [
    ...Object.values(canvasCommands),
    ...Object.values(zoomCommands),
    ...features.flatMap(({ commands = [] }) => commands),
  ];
  const ofPanels = features.flatMap(({ panel }) => (panel?.key ? [`Ctrl+${panel.key}`] : []));
  // `resting` names the state whose own commands are left out: with 'viewing' those for editing
  // and those that work always remain, so two commands may share a key if they never work
  // together.
  for (const resting of ['viewing', 'editing']) {
    const keys = [...commands.flatMap(({ keys = [], works = 'editing' }) => (works === resting ? [] : keys)), ...ofPanels];
    // Keeps second and later occurrences, so Ctrl+a, Ctrl+b, Ctrl+a would leave Ctrl+a, and a
    // failure names the key.
    expect(keys.filter((key, at) => keys.indexOf(key) !== at)).toEqual([]);
  }
});

/** What a drawing does by other ways, or leaves to the page. */
const lackedByStages = {
  'the browser tells of them': ['Ctrl+c', 'Ctrl+x'],
  'rows of a drawing are made by its own tools': ['Ctrl+Shift+d'],
  'things are turned back by their handle or in the panel': ['Ctrl+r'],
  'from a drawing the browser itself finds its toolbar': ['Tab'],
  'a design has them, whose elements have such a look': ['Ctrl+b', 'Ctrl+i', 'Ctrl+u', 'Ctrl+Shift+c', 'Ctrl+Shift+v'],
};

test('the keys of the canvas work in a drawing too, but for some', () => {
  const { selection, editing, inside } = canvasKeys;
  const missing = Object.keys({ ...selection, ...editing }).filter((key) => !(key in stageKeys || key in inside));
  // The lists must match exactly, so a key that drawings gain has to leave `lackedByStages` as
  // well.
  expect(missing.sort()).toEqual(Object.values(lackedByStages).flat().sort());
});
