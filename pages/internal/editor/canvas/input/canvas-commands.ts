import { isGroup } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { EditorController } from '../EditorController.ts';
import type { Command } from './command.ts';

const isSeveral = ({ selectedItems }: EditorController) => selectedItems.length > 1;

/** What can be done with a selection and with the page. */
export const canvasCommands = {
  alignLeft: { label: 'Align Left', isOffered: isSeveral, run: ({ editManager }) => editManager.align('left') },
  alignCenter: { label: 'Align Center', isOffered: isSeveral, run: ({ editManager }) => editManager.align('center') },
  alignRight: { label: 'Align Right', isOffered: isSeveral, run: ({ editManager }) => editManager.align('right') },
  alignTop: { label: 'Align Top', isOffered: isSeveral, run: ({ editManager }) => editManager.align('top') },
  alignMiddle: { label: 'Align Middle', isOffered: isSeveral, run: ({ editManager }) => editManager.align('middle') },
  alignBottom: { label: 'Align Bottom', isOffered: isSeveral, run: ({ editManager }) => editManager.align('bottom') },
  distributeAcross: { label: 'Distribute Horizontally', isOffered: isSeveral, run: ({ editManager }) => editManager.distribute('x') },
  distributeDown: { label: 'Distribute Vertically', isOffered: isSeveral, run: ({ editManager }) => editManager.distribute('y') },

  duplicate: { label: 'Duplicate', keys: ['Ctrl+d'], run: ({ editManager }) => editManager.duplicateComponent() },
  copy: { label: 'Copy', keys: ['Ctrl+c'], run: ({ editManager }) => editManager.copyComponent() },
  cut: { label: 'Cut', keys: ['Ctrl+x'], run: ({ editManager }) => editManager.cutComponent() },
  copyStyles: { label: 'Copy Styles', keys: ['Ctrl+Shift+c'], run: ({ editManager }) => editManager.copyStyles() },
  pasteStyles: { label: 'Paste Styles', keys: ['Ctrl+Shift+v'], run: ({ editManager }) => editManager.pasteStyles() },
  delete: { label: 'Delete', keys: ['Delete', 'Backspace'], works: 'selection', run: ({ editManager }) => editManager.deleteComponent() },

  group: { label: 'Group', keys: ['Ctrl+g'], isOffered: isSeveral, run: ({ editManager }) => editManager.groupComponents() },
  ungroup: {
    label: 'Ungroup',
    keys: ['Ctrl+Shift+g'],
    isOffered: ({ selectedItems }) => selectedItems.some(isGroup),
    run: ({ editManager }) => editManager.ungroupComponents(),
  },
  clearSelection: { label: 'Clear Selection', run: (editor) => editor.clearSelection() },
  resetRotation: { label: 'Reset rotation', keys: ['Ctrl+r'], run: ({ editManager }) => editManager.resetRotation() },
  lock: { label: 'Lock', keys: ['Ctrl+l'], run: ({ editManager }) => editManager.lockComponent() },
  unlock: { label: 'Un-Lock', keys: ['Ctrl+Shift+l'], run: ({ editManager }) => editManager.unLockComponent() },
  unlockAll: {
    label: 'Un-Lock all',
    run: ({ editManager, page }) => page && editManager.setLock([...page.childComponents, ...page.groupManager.groups], false),
  },

  forward: { label: 'Bring Forward', keys: ['Ctrl+ArrowUp'], run: ({ editManager }) => editManager.sendForward() },
  backward: { label: 'Send Backward', keys: ['Ctrl+ArrowDown'], run: ({ editManager }) => editManager.sendBackward() },
  front: { label: 'Bring Front', keys: ['Ctrl+Shift+ArrowUp'], run: ({ editManager }) => editManager.sendFront() },
  back: { label: 'Send Back', keys: ['Ctrl+Shift+ArrowDown'], run: ({ editManager }) => editManager.sendBack() },

  /** The key for pasting is the browser's own, which brings what the system has. */
  pasteInPlace: { label: 'Paste-in-place', run: ({ editManager }) => editManager.pasteComponent(true) },
  undo: { label: 'Undo', keys: ['Ctrl+z'], isIdle: ({ page }) => !page?.undo.length, run: QZ_ChangeManager.execUndo },
  redo: { label: 'Redo', keys: ['Ctrl+y', 'Ctrl+Shift+z'], isIdle: ({ page }) => !page?.redo.length, run: QZ_ChangeManager.execRedo },
  selectAll: { label: 'Select all', keys: ['Ctrl+a'], run: (editor) => editor.selectAll() },
} as const satisfies Readonly<Record<string, Command>>;

type Name = keyof typeof canvasCommands;

/** The menu of a selection. Features add theirs below. */
export const selectionCommands: readonly (Name | 'line')[] = [
  ...(['alignLeft', 'alignCenter', 'alignRight', 'alignTop', 'alignMiddle', 'alignBottom'] as const),
  ...(['distributeAcross', 'distributeDown', 'line'] as const),
  ...(['duplicate', 'copy', 'copyStyles', 'pasteStyles', 'line'] as const),
  ...(['group', 'ungroup', 'clearSelection', 'resetRotation', 'lock', 'unlockAll', 'line'] as const),
  ...(['forward', 'backward', 'front', 'back', 'line'] as const),
];

/** The menu of the page, where nothing is selected. */
export const pageCommands: readonly (Name | 'line')[] = ['pasteInPlace', 'undo', 'redo', 'selectAll', 'unlockAll'];
