import { nudgeKeys } from '#stage/Nudge.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import type { EditorController } from '../EditorController.ts';
import { selectNext } from '../selection/selection.ts';
import { takeHand } from '../view/zoom.ts';
import { canvasCommands, zoomCommands } from './canvas-commands.ts';
import { keysOf } from './command.ts';
import type { Keys, KeyTables } from './keyboard.ts';

const commands = keysOf(Object.values(canvasCommands));

const history = keysOf([canvasCommands.undo, canvasCommands.redo]).editing;

const zooming = keysOf([zoomCommands.in, zoomCommands.out]).always;

const saving: Keys = { 'Ctrl+s': (editor) => editor.save() };

/** Keys for viewers that keep the browser from selecting the texts of all bars and panels. */
export const markingNothing: Keys = { 'Ctrl+a': () => {} };

/** The keys of the canvas itself: those of its commands, and those that move about. */
export const canvasKeys: KeyTables = {
  selection: {
    ...commands.selection,
    Enter: (editor) => editor.openItem(editor.selectedItems[0]),
    ...nudgeKeys<EditorController>(({ nudge }, x, y) => nudge.move(x, y)),
  },
  editing: {
    Escape: (editor) => editor.stepOut(),
    Enter: (editor) => selectNext(editor, 1),
    'Alt+ArrowRight': (editor) => selectNext(editor, 1),
    'Alt+ArrowLeft': (editor) => selectNext(editor, -1),
    ...saving,
    ...commands.editing,
  },
  inside: { ...history, ...saving },
  writing: { ...saving, ...zooming },
  dialog: saving,
  viewing: {
    ...markingNothing,
    ArrowRight: (editor) => turnPage(editor, 1),
    ArrowLeft: (editor) => turnPage(editor, -1),
  },
  always: {
    ' ': (editor) => takeHand(editor),
    ...keysOf(Object.values(zoomCommands)).always,
  },
};

/** Goes to the next page that viewers are offered, with -1 to the one before. False when there is none. */
function turnPage(editor: EditorController, step: 1 | -1): boolean {
  const offered = QZ_PagePool.getOffered();
  const pages = QZ_PagePool.getPages().data.filter((page) => page === editor.page || offered.includes(page));
  const next = editor.page && pages[pages.indexOf(editor.page) + step];
  if (next) void editor.viewPage(next);
  return Boolean(next);
}
