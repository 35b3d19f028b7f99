import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { Keys, KeyTables } from './keyboard.ts';

const history: Keys = {
  'Ctrl+z': QZ_ChangeManager.execUndo,
  'Ctrl+y': QZ_ChangeManager.execRedo,
  'Ctrl+Shift+z': QZ_ChangeManager.execRedo,
};

const zooming: Keys = {
  'Ctrl++': (editor) => editor.zoomPlus(editor.currentMousePosition),
  'Ctrl+=': (editor) => editor.zoomPlus(editor.currentMousePosition),
  'Ctrl+-': (editor) => editor.zoomMinus(editor.currentMousePosition),
};

const saving: Keys = { 'Ctrl+s': (editor) => editor.saveNow() };

/** The keys of the canvas itself. */
export const canvasKeys: KeyTables = {
  selection: {
    Delete: ({ editManager }) => editManager.deleteComponent(),
    Backspace: ({ editManager }) => editManager.deleteComponent(),
    Enter: (editor) => editor.openItem(editor.selectedItems[0]),
    ArrowLeft: (editor) => editor.nudge(-1, 0),
    ArrowRight: (editor) => editor.nudge(1, 0),
    ArrowUp: (editor) => editor.nudge(0, -1),
    ArrowDown: (editor) => editor.nudge(0, 1),
    'Shift+ArrowLeft': (editor) => editor.nudge(-10, 0),
    'Shift+ArrowRight': (editor) => editor.nudge(10, 0),
    'Shift+ArrowUp': (editor) => editor.nudge(0, -10),
    'Shift+ArrowDown': (editor) => editor.nudge(0, 10),
  },
  editing: {
    Escape: (editor) => editor.leave(),
    Enter: (editor) => editor.selectNext(1),
    'Alt+ArrowRight': (editor) => editor.selectNext(1),
    'Alt+ArrowLeft': (editor) => editor.selectNext(-1),
    ...history,
    ...saving,
    'Ctrl+a': (editor) => editor.selectAll(),
    'Ctrl+c': ({ editManager }) => editManager.copyComponent(),
    'Ctrl+x': ({ editManager }) => editManager.cutComponent(),
    'Ctrl+d': ({ editManager }) => editManager.duplicateComponent(),
    'Ctrl+g': ({ editManager }) => editManager.groupComponents(),
    'Ctrl+Shift+g': ({ editManager }) => editManager.ungroupComponents(),
    'Ctrl+Shift+c': ({ editManager }) => editManager.copyStyles(),
    'Ctrl+Shift+v': ({ editManager }) => editManager.pasteStyles(),
    'Ctrl+r': ({ editManager }) => editManager.resetRotation(),
    'Ctrl+l': ({ editManager }) => editManager.lockComponent(),
    'Ctrl+Shift+l': ({ editManager }) => editManager.unLockComponent(),
    'Ctrl+ArrowUp': ({ editManager }) => editManager.sendForward(),
    'Ctrl+ArrowDown': ({ editManager }) => editManager.sendBackward(),
    'Ctrl+Shift+ArrowUp': ({ editManager }) => editManager.sendFront(),
    'Ctrl+Shift+ArrowDown': ({ editManager }) => editManager.sendBack(),
  },
  inside: { ...history, ...saving },
  writing: { ...saving, ...zooming },
  viewing: {
    ArrowRight: (editor) => editor.turnPage(1),
    ArrowLeft: (editor) => editor.turnPage(-1),
  },
  always: {
    ' ': (editor) => editor.takeHand(),
    ...zooming,
    'Ctrl+0': (editor) => editor.viewFullSize(),
    'Ctrl+o': (editor) => editor.viewFullSize(),
    'Ctrl+1': (editor) => editor.zoomFit(),
  },
};
