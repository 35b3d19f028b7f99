/*
 * Declares what the user can do on the canvas as records: a label, keys, the work in `run`, and
 * tests for when a command is offered or idle. The records hold hardly any logic; `run` hands over
 * to the edit manager, the editor or a helper, and the tests read the editor's state each time
 * they are called. Some commands also announce their result. The two lists at the end refer to the
 * records by key and set the order of the menus, while the zoom commands stand apart.
 */
import type { IconName } from '#common/icons.ts';
import { announce } from '#common/widgets/announce.ts';
import { alignCommands, alignOrder } from '#stage/align-commands.ts';
import { arrangeCommands } from '#stage/arrange-commands.ts';
import { isGroup, isLocked } from '../../model/PropertyStore.ts';
import type { EditorController } from '../EditorController.ts';
import { pasteFromSystem } from '../edit/copying.ts';
import { groupComponents, ungroupComponents } from '../edit/grouping.ts';
import { toggleLetters } from '../edit/styling.ts';
import { selectableItems } from '../selection/selection.ts';
import { canZoom } from '../view/zoom.ts';
import type { EditorCommand } from './command.ts';
import { nameOfSelected, saying, sayingStep } from './saying.ts';

/**
 * A group counts as one item here, however many components it has.
 */
const isSeveral = ({ selectedItems }: EditorController) => selectedItems.length > 1;
/**
 * Looks at the whole page, not at the selection, and at groups as well as components. Without a
 * page the list is empty.
 */
const lockedOn = ({ page }: EditorController) => (page ? [...page.childComponents, ...page.groupManager.groups].filter(isLocked) : []);

/** A command for all words of what is selected; chosen letters have commands of their own. */
const letters = (label: string, icon: IconName, key: string, name: Parameters<typeof toggleLetters>[1]) =>
  ({
    label,
    icon,
    keys: [key],
    works: 'selection',
    // `toggleLetters` changes the words first and answers with the new state, so the announcement
    // tells what holds now. It answers false also when nothing selected has the style, which gives
    // "Bold off".
    run: (editor) => announce(`${label} ${toggleLetters(editor, name) ? 'on' : 'off'}`),
  }) satisfies EditorCommand;

/**
 * A constant of its own because `delete` is taken from it once more below, to be extended with
 * `works`. That entry has to come after the spread, or the plain one would replace it.
 */
const arranging = arrangeCommands<EditorController>(
  {
    duplicate: ({ editManager }) => editManager.duplicateComponent(),
    delete: ({ editManager }) => editManager.deleteComponent(),
    group: ({ editManager }) => groupComponents(editManager),
    ungroup: ({ editManager }) => ungroupComponents(editManager),
    forward: ({ editManager }) => editManager.sendForward(),
    backward: ({ editManager }) => editManager.sendBackward(),
    // Goes through the components from the last to the first and counts places down: on a page
    // with five, the first one handled aims for place 4 and the next for 3, which keeps their
    // order. `sendBack` counts up from 0 instead.
    front: ({ editManager }) => editManager.sendFront(),
    back: ({ editManager }) => editManager.sendBack(),
  },
  { forward: 'Bring Forward', backward: 'Send Backward', front: 'Bring Front', back: 'Send Back' },
  { group: isSeveral, ungroup: ({ selectedItems }) => selectedItems.some(isGroup) },
  nameOfSelected,
);

/**
 * The commands for a selection and for the page. Their keys work in drawings too: a new one also gets its record in
 * `stage/stage-commands.ts`.
 */
export const canvasCommands = {
  ...alignCommands(
    ({ editManager }: EditorController) => editManager,
    ({ selectedItems }) => selectedItems.length < 3,
    isSeveral,
  ),
  ...arranging,

  /** Goes on with a row or column of which two are there. */
  repeat: {
    label: 'Continue the row',
    icon: 'layout-distribute-vertical',
    keys: ['Ctrl+Shift+d'],
    // Two items define the step. With boxes at x 0 and 100 the offset is 200, so the copies land
    // at 200 and 300 and the row goes on evenly.
    isOffered: ({ selectedItems }) => selectedItems.length === 2,
    // The count is tested here too, because `repeatComponent` measures only the first two items
    // but copies the whole selection; with three the spacing would no longer fit.
    run: ({ editManager, selectedItems }) => selectedItems.length === 2 && editManager.repeatComponent(),
  },
  copy: { label: 'Copy', icon: 'copy', keys: ['Ctrl+c'], run: saying('Copied', ({ editManager }) => editManager.copyComponent()) },
  cut: { label: 'Cut', icon: 'scissors', keys: ['Ctrl+x'], run: saying('Cut', ({ editManager }) => editManager.cutComponent()) },
  copyStyles: { label: 'Copy Styles', icon: 'color-picker', keys: ['Ctrl+Shift+c'], run: ({ editManager }) => editManager.copyStyles() },
  pasteStyles: {
    label: 'Paste Styles',
    icon: 'paint',
    keys: ['Ctrl+Shift+v'],
    // Idle until `copyStyles` has kept a component. That refuses groups, several items and the
    // kinds of lines with a course of their own, and then leaves the earlier source in place.
    isIdle: ({ editManager }) => !editManager.copyStylesComp,
    run: saying('Pasted the styles to', ({ editManager }) => editManager.pasteStyles()),
  },
  bold: letters('Bold', 'bold', 'Ctrl+b', 'fontWeight'),
  italic: letters('Italic', 'italic', 'Ctrl+i', 'fontStyle'),
  underline: letters('Underline', 'underline', 'Ctrl+u', 'textDecoration'),
  delete: { ...arranging.delete, works: 'selection' },

  clearSelection: { label: 'Clear Selection', icon: 'x', shownKey: 'Escape', run: (editor) => editor.clearSelection() },
  resetRotation: {
    label: 'Reset rotation',
    icon: 'rotate-clockwise',
    keys: ['Ctrl+r'],
    // Groups are passed over, and an empty selection counts as having nothing to reset.
    isIdle: ({ selectedItems }) => selectedItems.every((item) => isGroup(item) || item.angle === 0),
    run: ({ editManager }) => editManager.resetRotation(),
  },
  lock: { label: 'Lock', icon: 'lock', keys: ['Ctrl+l'], run: saying('Locked', ({ editManager }) => editManager.lockComponent()) },
  unlock: {
    label: 'Un-Lock',
    icon: 'lock-open',
    keys: ['Ctrl+Shift+l'],
    // Compared with true, so the command stays away also where the mode is not set at all.
    isOffered: () => qz_main.IDEAMODE === true,
    // One locked item among the selected ones is enough to make this available.
    isIdle: ({ selectedItems }) => !selectedItems.some(isLocked),
    run: saying('Unlocked', ({ editManager }) => editManager.unLockComponent()),
  },
  unlockAll: {
    label: 'Un-Lock all',
    icon: 'lock-open',
    isIdle: (editor) => lockedOn(editor).length === 0,
    // Passes the list itself, since the locked items need not be selected.
    run: (editor) => editor.editManager.setLock(lockedOn(editor), false),
  },

  /** The browser itself pastes by this key, with what the system's clipboard has. */
  paste: { label: 'Paste', icon: 'clipboard', shownKey: 'Ctrl+v', run: (editor) => pasteFromSystem(editor) },
  pasteInPlace: { label: 'Paste-in-place', icon: 'focus-centered', run: ({ editManager }) => editManager.pasteInPlace() },
  undo: {
    label: 'Undo',
    icon: 'arrow-back-up',
    keys: ['Ctrl+z'],
    // Idle without a page as well as with an empty stack; `redo` follows the same rule.
    isIdle: ({ page }) => !page?.undo.length,
    run: sayingStep('Undone', 'Nothing to undo', 'undo'),
  },
  redo: {
    label: 'Redo',
    icon: 'arrow-forward-up',
    keys: ['Ctrl+y', 'Ctrl+Shift+z'],
    isIdle: ({ page }) => !page?.redo.length,
    run: sayingStep('Redone', 'Nothing to redo', 'redo'),
  },
  save: { label: 'Save', keys: ['Ctrl+s'], run: (editor) => editor.save() },
  selectAll: {
    label: 'Select all',
    icon: 'border-style-2',
    keys: ['Ctrl+a'],
    // Asks for what can be selected, so a page that has only other things on it leaves this idle.
    isIdle: (editor) => selectableItems(editor).length === 0,
    run: (editor) => editor.selectAll(),
  },
} as const satisfies Readonly<Record<string, EditorCommand>>;

/**
 * Announces only after `run`, so that the new scale is read: 0.666 is spoken as "67 %".
 */
const zooming = (run: (editor: EditorController) => void) => (editor: EditorController) => {
  run(editor);
  announce(`${Math.round(editor.SCALE * 100)} %`);
};

/** The commands that zoom, also for those who only look. */
export const zoomCommands = {
  in: {
    label: 'Zoom in',
    keys: ['Ctrl++', 'Ctrl+='],
    works: 'always',
    // The second argument is the direction, 1 for in and -1 for out, so each command goes idle at
    // its own end of the range.
    isIdle: (editor) => !canZoom(editor, 1),
    run: zooming((editor) => editor.zoomPlus(editor.currentMousePosition)),
  },
  out: {
    label: 'Zoom out',
    keys: ['Ctrl+-'],
    works: 'always',
    isIdle: (editor) => !canZoom(editor, -1),
    run: zooming((editor) => editor.zoomMinus(editor.currentMousePosition)),
  },
  whole: {
    // A function, so the mode is read whenever the label is needed and not once when the module
    // loads.
    label: () => (qz_main.IDEAMODE ? 'Whole board' : 'Whole page'),
    keys: ['Ctrl+1'],
    works: 'always',
    run: zooming((editor) => editor.zoomFit()),
  },
  full: { label: 'Full size', keys: ['Ctrl+o', 'Ctrl+0'], works: 'always', run: zooming((editor) => editor.viewFullSize()) },
} as const satisfies Readonly<Record<string, EditorCommand>>;

/**
 * Ties the menus to the records: an entry that is neither a key of `canvasCommands` nor `line`
 * fails to compile, so renaming a command means changing the lists too.
 */
type Name = keyof typeof canvasCommands;

/** The menu of a selection: several things can be put in line first, and features add theirs below. */
export const selectionCommands: readonly (Name | 'line')[] = [
  ...alignOrder,
  'repeat',
  'line',
  'duplicate',
  'cut',
  'copy',
  'paste',
  'delete',
  'line',
  'copyStyles',
  'pasteStyles',
  'line',
  'group',
  'ungroup',
  'clearSelection',
  'resetRotation',
  'line',
  'lock',
  'unlock',
  'unlockAll',
  'line',
  'forward',
  'backward',
  'front',
  'back',
  'line',
];

/** The menu of the page, where nothing is selected. */
export const pageCommands: readonly (Name | 'line')[] = ['paste', 'pasteInPlace', 'line', 'undo', 'redo', 'line', 'selectAll', 'unlockAll'];
