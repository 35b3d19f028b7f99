import { focusCanvas } from '#common/widgets/canvas-focus.ts';
import { withNext } from '#stage/with-next.ts';
import { isGroup, isLocked, type Owner } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { EditorController } from '../EditorController.ts';
import type { EditorState } from '../EditorState.ts';
import { openSettingSoon } from '../view/panels.ts';
import type { WritableEditor } from '../WritableEditor.ts';

/** With more selected items than that, the panels come with the next frame. */
const many = 50;

/** Keeps what is selected, and finds what the pointer would select. */
export const selectionOperations = {
  /** Selects these and nothing else. What lies in a group is selected as that group, unless its members are edited one by one. */
  selectItems(items: readonly Owner[]): void {
    this.outlineItems(items);
    if (this.inside && !this.selectedItems.includes(this.inside)) this.inside.closeEditor?.();
    if (this.selectedItems.length > many) openSettingSoon(this);
    else this.openSetting(this.selectedItems);
    for (const { selectionChanged } of this.features) selectionChanged?.(this);
  },

  /** Shows what is selected on the canvas; the panels follow when the pointer is released. */
  outlineItems(items: readonly Owner[]): void {
    const chosen = new Set(items.flatMap((item) => (isGroup(item) ? item : (this.itemOf(item) ?? []))));
    if (chosen.size !== 1 || !chosen.has(this.selectedItems[0] as Owner)) this.disableCropMode();
    if (chosen.size !== 1 || !chosen.has(this.justPlaced as Owner)) this.justPlaced = null;
    const { selectedItems } = this;
    if (chosen.size !== selectedItems.length || selectedItems.some((item) => !chosen.has(item))) this.selectedBefore = selectedItems;
    this.selectorResize.attach([...chosen]);
    this.componentSelect = this.selectorResize.outlines;
  },

  /** Goes into an item, perhaps through the groups around it. What was selected before it stays known. */
  stepInto(item: Owner | null, step: () => void): void {
    const { selectedItems, selectedBefore } = this;
    step();
    this.selectedBefore = item && selectedItems.includes(item) ? selectedBefore : selectedItems;
  },

  /** The user works inside this component, which has the pointer and the keys; with null, inside of none. */
  workInside(component: EditorState['inside']): void {
    this.inside = component;
    // A side that opened later would move the view from under the next press.
    if (component) this.isSideHeldBack = false;
  },

  get selectedItems(): Owner[] {
    return this.componentSelect.map(({ item }) => item);
  },

  /** The selected components, with those of selected groups, bottom first. */
  getSelectedComponents(): QZ_Component[] {
    return this.page?.groupManager.componentsOf(this.selectedItems) ?? [];
  },

  selectComponent(component: QZ_Component): void {
    this.selectItems([component]);
  },

  clearSelection(): void {
    if (this.componentSelect.length > 0 || this.lastSetting || this.lastQuickSetting) this.selectItems([]);
  },

  /** The components and groups on the page, bottom first; while a group is edited, those in it. */
  get shownItems(): Owner[] {
    const items = new Set<Owner>();
    for (const component of this.page?.childComponents ?? []) {
      const item = component.isShown ? this.itemOf(component) : null;
      if (item) items.add(item);
    }
    return [...items];
  },

  selectAll(): void {
    this.selectItems(selectableItems(this));
  },

  /** The component itself or the group that stands for it; null when another group is being edited. */
  itemOf(component: QZ_Component): Owner | null {
    const { currentGroupEdit, page } = this;
    if (!component.GROUPID || !page) return currentGroupEdit ? null : component;
    const groups = page.groupManager.withParents(component.GROUPID);
    if (!currentGroupEdit) return groups.at(-1) ?? component;
    const edited = groups.findIndex(({ GROUPID }) => GROUPID === currentGroupEdit);
    if (edited === -1) return null;
    return groups[edited - 1] ?? component;
  },

  /** The hit test: what lies under the pointer and can be selected, also beneath a handle. What is locked lets the pointer through, unless that is what is asked for. */
  itemAt({ target, clientX, clientY }: MouseEvent, isLockedWanted = false): Owner | null {
    const isMissed = (component: QZ_Component) =>
      component.hasInkAt?.(this.canvas.toPage({ clientX, clientY }, this.SCALE), 6 / this.SCALE) === false;
    const find = (element: Element) => {
      const component = this.page?.getComponentByID(element.closest('.qzWFCompCls')?.id ?? '');
      const item = component && !isMissed(component) && this.itemOf(component);
      return item && isLocked(item) === isLockedWanted ? item : null;
    };
    const isOnPage = target instanceof Element && target.closest('.qzWFCompCls, .editor-handles');
    if (!isOnPage) return null;
    const top = find(target);
    if (top) return top;
    for (const element of document.elementsFromPoint(clientX, clientY)) {
      const item = find(element);
      if (item) return item;
    }
    return null;
  },
} satisfies ThisType<WritableEditor>;

/** The items of the page that the pointer can select. */
export const selectableItems = ({ shownItems }: EditorController): Owner[] => shownItems.filter((item) => !isLocked(item));

/** Adds an item to the selection, or takes it out again. */
export function toggleSelected(editor: EditorController, item: Owner): void {
  const others = editor.selectedItems.filter((selected) => selected !== item);
  editor.selectItems(others.length < editor.componentSelect.length ? others : [...others, item]);
}

/** Goes to the item that lies above the selected one, with -1 to the one below. By keyboard one comes to what is locked, too. */
export function selectNext(editor: EditorController, step: 1 | -1): void {
  const [item, other] = editor.selectedItems;
  const next = itemAfter(editor.shownItems, other ? null : item, step);
  if (next) selectByKey(editor, [next], next);
}

/** The item above the one selected last joins the selection, with -1 the one below. */
export function selectNextToo(editor: EditorController, step: 1 | -1): void {
  const items = withNext(selectableItems(editor), editor.selectedItems, step);
  const last = items.at(-1);
  if (last) selectByKey(editor, items, last);
}

function selectByKey(editor: EditorController, items: readonly Owner[], last: Owner): void {
  editor.selectItems(items);
  editor.scrollToComponent(last);
  // What is selected is told to whoever has the keys of the canvas.
  if (document.activeElement === document.body) focusCanvas(document.body);
}

/** The item after another one, round and round; with -1 the one before. */
export function itemAfter(items: readonly Owner[], item: Owner | null | undefined, step: number): Owner | undefined {
  const index = item ? items.indexOf(item) : -1;
  return items.at(index === -1 && step === -1 ? -1 : (index + step) % items.length);
}
