import { nudgeKeys } from '#stage/Nudge.ts';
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
    ArrowRight: (editor) => editor.turnPage(1),
    ArrowLeft: (editor) => editor.turnPage(-1),
  },
  always: {
    ' ': (editor) => takeHand(editor),
    ...keysOf(Object.values(zoomCommands)).always,
  },
};
