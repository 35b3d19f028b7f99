import { isTextField, targetOf } from '#common/utils/focus.ts';
import { ctrl } from '#common/utils/platform.ts';
import { isMenuKey, type MenuItem, openMenu } from '#common/widgets/menu.ts';
import { isGroup } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { EditorController } from '../EditorController.ts';

/** The menu of the canvas: what can be done with the selection, or with the page when nothing is selected. */
export const contextMenuOperations = {
  /** A right click is about what lies under the pointer, and the menu key about what is selected. */
  followContextMenu(): void {
    const open = (event: MouseEvent) => {
      // A text has a menu of its own, and so may what somebody works inside of.
      if (!this.isHandlingPointer || this.inside || isTextField(targetOf(event))) return;
      const item = isMenuKey(event) ? this.selectedItems[0] : this.itemAt(event);
      if (!item) this.clearSelection();
      else if (!this.selectedItems.includes(item)) this.selectItems([item]);
      this.showComponentMenu(event);
    };
    this.canvas.holder.addEventListener('contextmenu', open, { signal: this.lifetime });
  },

  /** At the pointer, or under a button, which also closes it again. */
  showComponentMenu(place: MouseEvent | HTMLElement): void {
    openMenu(place, this.componentSelect.length > 0 ? this.selectionMenu : this.pageMenu);
  },

  get selectionMenu(): MenuItem[] {
    return selectionItems(this);
  },

  get pageMenu(): MenuItem[] {
    return [...pageItems(this), 'line', ...panelItems(this), ...this.featureItems('page')];
  },
} satisfies ThisType<EditorController>;

function selectionItems(editor: EditorController): MenuItem[] {
  const { editManager: edit } = editor;
  return [
    ...(editor.selectedItems.length > 1 ? alignmentItems(editor) : []),
    'line',
    { label: 'Duplicate', shortcut: ctrl('D'), run: () => edit.duplicateComponent() },
    { label: 'Copy', shortcut: ctrl('C'), run: () => edit.copyComponent() },
    { label: 'Copy Styles', shortcut: ctrl('SHIFT+C'), run: () => edit.copyStyles() },
    { label: 'Paste Styles', shortcut: ctrl('SHIFT+V'), run: () => edit.pasteStyles() },
    'line',
    ...(editor.selectedItems.length > 1 ? [{ label: 'Group', shortcut: ctrl('G'), run: () => edit.groupComponents() }] : []),
    ...(editor.selectedItems.some(isGroup) ? [{ label: 'Ungroup', shortcut: ctrl('SHIFT+G'), run: () => edit.ungroupComponents() }] : []),
    { label: 'Clear Selection', run: () => editor.clearSelection() },
    { label: 'Reset rotation', shortcut: ctrl('R'), run: () => edit.resetRotation() },
    { label: 'Lock', shortcut: ctrl('L'), run: () => edit.lockComponent() },
    unlockAll(editor),
    'line',
    { label: 'Bring Forward', shortcut: ctrl('Up'), run: () => edit.sendForward() },
    { label: 'Send Backward', shortcut: ctrl('Dn'), run: () => edit.sendBackward() },
    { label: 'Bring Front', shortcut: ctrl('SHIFT+Up'), run: () => edit.sendFront() },
    { label: 'Send Back', shortcut: ctrl('SHIFT+Dn'), run: () => edit.sendBack() },
    'line',
    ...editor.featureItems('selection'),
  ];
}

function alignmentItems({ editManager: edit }: EditorController): MenuItem[] {
  return [
    { label: 'Align Left', run: () => edit.align('left') },
    { label: 'Align Center', run: () => edit.align('center') },
    { label: 'Align Right', run: () => edit.align('right') },
    { label: 'Align Top', run: () => edit.align('top') },
    { label: 'Align Middle', run: () => edit.align('middle') },
    { label: 'Align Bottom', run: () => edit.align('bottom') },
    { label: 'Distribute Horizontally', run: () => edit.distribute('x') },
    { label: 'Distribute Vertically', run: () => edit.distribute('y') },
  ];
}

function pageItems(editor: EditorController): MenuItem[] {
  return [
    { label: 'Paste-in-place', run: () => editor.editManager.pasteComponent(true) },
    { label: 'Undo', shortcut: ctrl('Z'), disabled: !editor.page?.undo.length, run: QZ_ChangeManager.execUndo },
    { label: 'Redo', shortcut: ctrl('Y'), disabled: !editor.page?.redo.length, run: QZ_ChangeManager.execRedo },
    { label: 'Select all', shortcut: ctrl('A'), run: () => editor.selectAll() },
    unlockAll(editor),
  ];
}

function panelItems(editor: EditorController): MenuItem[] {
  return editor.sidePanels
    .flatMap(({ id, title, key }) => (key ? { label: title, shortcut: ctrl(key), run: () => editor.openNavBar(id) } : []))
    .sort((one, other) => one.shortcut.localeCompare(other.shortcut));
}

const unlockAll = ({ editManager, page }: EditorController): MenuItem => ({
  label: 'Un-Lock all',
  run: () => page && editManager.setLock([...page.childComponents, ...page.groupManager.groups], false),
});
