import type { QZ_Component } from '../components/base/QZ_Component.ts';
import type { EditorController } from '../EditorController.ts';
import { isGroup } from '../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';

/** The texts of components are written where they stand. */
export const textEditingOperations = {
  /** Starts with the text of the only selected component; a kind without a text has nothing to edit. */
  editText(): void {
    const [item, other] = this.selectedItems;
    if (!this.isHandlingPointer || !item || other || isGroup(item) || !hasText(item)) return;
    const drawn = item.element.firstElementChild as HTMLElement;
    const field = drawn.cloneNode(true) as HTMLElement;
    // What is drawn belongs to the component: typing into it would confuse its next drawing.
    field.contentEditable = 'plaintext-only';
    field.classList.add('editor-text');
    drawn.hidden = true;
    item.element.append(field);
    field.addEventListener('blur', () => this.stopEditingText(), { signal: this.lifetime });
    field.addEventListener('keydown', keepKey, { signal: this.lifetime });
    Object.assign(this, { lastTextEditComp: item, editingComponent: true });
    this.selectorResize.setVisible(false);
    field.focus({ preventScroll: true });
    getSelection()?.selectAllChildren(field);
  },

  /** Stores what was written, as one step. */
  stopEditingText(): void {
    const component = this.lastTextEditComp;
    if (!component) return;
    Object.assign(this, { lastTextEditComp: null, editingComponent: false });
    const [drawn, field] = component.element.children as unknown as [HTMLElement, HTMLElement];
    const text = field.innerHTML.replace(/<!--.*?-->/g, '').replaceAll('\n', '<br>');
    drawn.hidden = false;
    field.remove();
    this.selectorResize.setVisible(true);
    this.enableShortcuts();
    if (hasText(component)) QZ_ChangeManager.edit([component], (edited) => Object.assign(edited, { text }));
  },
} satisfies ThisType<EditorController>;

/** Escape ends the text, not the selection. */
function keepKey(event: KeyboardEvent): void {
  if (event.key !== 'Escape') return;
  event.stopPropagation();
  (event.currentTarget as HTMLElement).blur();
}

const hasText = (component: QZ_Component): component is QZ_Component & { text: string } => 'text' in component;
