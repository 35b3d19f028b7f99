import { isTextField, targetOf } from '#common/utils/focus.ts';
import type { Point } from '#common/utils/geometry.ts';
import { ctrl } from '#common/utils/platform.ts';
import { commandItem } from '#common/widgets/command.ts';
import { isMenuKey, type MenuItem, openMenu } from '#common/widgets/menu.ts';
import { clamp } from '#contract/clamp.ts';
import { uprightBox } from '../../model/box-around.ts';
import { isGroup } from '../../model/PropertyStore.ts';
import type { EditorController } from '../EditorController.ts';
import type { WritableEditor } from '../WritableEditor.ts';
import { canvasCommands, pageCommands, selectionCommands } from './canvas-commands.ts';

/** Ctrl+2 and its like lead to what one takes things from. The menu has them in the order of their digits, before all else. */
const numberedKey = /^\S+\+(\d)$/;

/** The menu of the canvas: what can be done with the selection, or with the page when nothing is selected. */
export const contextMenuOperations = {
  /**
   * Opens the menu at the pointer, or under a button, which also closes it again. What it pastes comes to `target`, or else where a paste
   * by keys would.
   */
  showComponentMenu(place: MouseEvent | HTMLElement, target: Point | null = null, own: MenuItem[] = []): void {
    this.menuPlace = target;
    const common = this.componentSelect.length > 0 ? this.selectionMenu : this.pageMenu;
    openMenu(place, own.some(Boolean) ? [...own, 'line', ...common] : common);
  },

  get selectionMenu(): MenuItem[] {
    return [...itemsOf(this, selectionCommands), ...this.featureItems('selection')];
  },

  get pageMenu(): MenuItem[] {
    const added = [...panelItems(this), ...this.featureItems('page')];
    const placeOf = (item: MenuItem) => numberedKey.exec((typeof item === 'object' && item.shortcut) || '')?.[1] ?? '9';
    return [...itemsOf(this, pageCommands), 'line', ...added.sort((one, other) => placeOf(one).localeCompare(placeOf(other)))];
  },
} satisfies ThisType<WritableEditor>;

/** A right click is about what lies under the pointer, and the menu key about what is selected. */
export function followContextMenu(editor: EditorController): void {
  const open = (event: MouseEvent) => {
    // A text has a menu of its own, and so may what somebody works inside of.
    if (!editor.isHandlingPointer || editor.inside || isTextField(targetOf(event))) return;
    const item = isMenuKey(event) ? editor.selectedItems[0] : editor.itemAt(event);
    if (!item) editor.clearSelection();
    else if (!editor.selectedItems.includes(item)) editor.selectItems([item]);
    const locked = !item && qz_main.IDEAMODE && editor.itemAt(event, true);
    const { label, icon } = canvasCommands.unlock;
    const own: MenuItem[] = locked ? [{ label, icon, run: () => editor.editManager.setLock([locked], false) }] : [];
    const isFree = !item || (!isGroup(item) && item.SECTION);
    if (!isMenuKey(event)) return editor.showComponentMenu(event, isFree ? editor.canvas.toPage(event, editor.SCALE) : null, own);
    event.preventDefault();
    editor.showComponentMenu(new MouseEvent(event.type, { button: event.button, ...middleOfWork(editor) }));
  };
  editor.canvas.holder.addEventListener('contextmenu', open, { signal: editor.lifetime });
}

/** The middle of the selection, or else of the canvas: the menu key opens the menu there, as the focused element lies in a corner. */
function middleOfWork(editor: EditorController): { clientX: number; clientY: number } {
  const { x, y, width, height } = editor.componentSelect.length > 0 ? uprightBox(editor.selectionBox) : editor.areaAround(0);
  const { clientX, clientY } = editor.canvas.toWindow({ x: x + width / 2, y: y + height / 2 }, editor.SCALE);
  const { left, right, top, bottom } = editor.canvas.holder.getBoundingClientRect();
  return { clientX: clamp(clientX, left, right), clientY: clamp(clientY, top, bottom) };
}

const itemsOf = (editor: EditorController, entries: typeof selectionCommands): MenuItem[] =>
  entries.map((entry) => (entry === 'line' ? entry : commandItem(canvasCommands[entry], editor)));

function panelItems(editor: EditorController): MenuItem[] {
  return editor.sidePanels.flatMap(({ id, title, icon, key }) =>
    key ? { label: title, icon, shortcut: ctrl(key), run: () => editor.openNavBar(id) } : [],
  );
}
