import { isGroup } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { EditorController } from '../EditorController.ts';
import { type TextComponent, TextEditor } from './TextEditor.ts';

/** The texts of components are written where they stand. */
export const textEditingOperations = {
  /** Opens the only selected component: in an editor of its kind, or else its text. A kind with neither has nothing to edit. */
  editText(): void {
    const [item, other] = this.selectedItems;
    if (!this.isHandlingPointer || !item || other || isGroup(item)) return;
    if ((item.openEditor && item.openEditor(this) !== false) || !hasText(item)) return;
    this.editingComponent = true;
    this.selectorResize.setVisible(false);
    this.textEditor = new TextEditor(item, this);
    this.updateQuickSettings();
  },

  /** Keeps what was written, as one step. */
  stopEditingText(): void {
    const { textEditor } = this;
    if (!textEditor) return;
    Object.assign(this, { textEditor: null, editingComponent: false });
    textEditor.close();
    this.selectorResize.setVisible(true);
    this.enableShortcuts();
    this.updateQuickSettings();
  },
} satisfies ThisType<EditorController>;

const hasText = (component: QZ_Component): component is TextComponent => 'text' in component;
