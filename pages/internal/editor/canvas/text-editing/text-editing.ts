import { writtenIn } from '#common/kept/typing.ts';
import { focusedElement, isTextField } from '#common/utils/focus.ts';
import { closeWithThing, deletedByOthers, keepLostWords } from '#common/widgets/lost-words.ts';
import { closePopovers } from '#common/widgets/popover.ts';
import { isGroup } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { EditorController } from '../EditorController.ts';
import type { WritableEditor } from '../WritableEditor.ts';
import { endBegunText } from './beginning.ts';
import { type StoredWriting, type TextComponent, TextEditor } from './TextEditor.ts';
import { leaveDeleted } from './taken-away.ts';

/** The texts of components are written where they stand. */
export const textEditingOperations = {
  /** Opens the only selected component: in an editor of its kind, or else its text. A kind with neither has nothing to edit. `event` was the double click; without one it begins where the component was last pressed. */
  editText(event?: MouseEvent): void {
    const [item, other] = this.selectedItems;
    if (!this.isHandlingPointer || !item || other || isGroup(item)) return;
    if ((item.openEditor && item.openEditor(this, event ?? item.pressedAt) !== false) || !hasText(item)) return;
    this.beginField();
    this.textEditor = new TextEditor(item, this);
    this.updateQuickSettings();
  },

  /** A field on the page stands in for a text: the handles and the keys of the canvas rest until `endField()`. */
  beginField(): void {
    this.editingComponent = true;
    this.selectorResize.setVisible(false);
  },

  endField(): void {
    this.editingComponent = false;
    this.selectorResize.setVisible(true);
    this.enableShortcuts();
  },

  /** Something else has changed the page. What the user writes goes on in it, also where the component was created anew. */
  followWriting(): void {
    const { textEditor } = this;
    const present = textEditor && this.getComponentByCId(textEditor.component.cid);
    if (!textEditor) return;
    if (!present) leaveDeleted(this, { component: textEditor.component, written: textEditor.handOver().written });
    else if (present === textEditor.component) textEditor.follow();
    else goOnWriting(this, textEditor.handOver());
  },

  /** The component that the user works in. A title is also written by somebody who has not gone into its component. */
  get worked(): QZ_Component | null {
    const titled = isTextField(focusedElement()) && document.activeElement?.closest('.qzWFCompCls');
    return this.inside ?? (titled ? this.getComponentById(titled.id) : null);
  },

  /** Somebody else is about to take these off the page: what the user writes inside one of them is kept for them. */
  leaveInside(cids: readonly string[]): void {
    const worked = this.textEditor ? null : this.worked;
    if (!worked || !cids.includes(worked.cid)) return;
    const field = focusedElement();
    if (isTextField(field) && field.closest('[popover]')) {
      // A panel beside the component goes with it.
      closeWithThing(closePopovers);
      return;
    }
    const words = worked.handOver ? worked.handOver()?.words : writtenIn(worked.element);
    if (words !== undefined) keepLostWords(deletedByOthers, words);
  },

  /** Whether the user is writing in any field, so that something may not be stored yet. */
  get isWriting(): boolean {
    return this.textEditor !== null || isTextField(focusedElement());
  },

  /** Keeps what is written anywhere in the window. Most fields store it when the focus leaves them. */
  endWriting(): void {
    this.stopEditingText();
    const field = focusedElement();
    if (isTextField(field)) field.blur();
  },

  /** Tab in a text, or with -1 Shift+Tab: another editor may go on to the next one. */
  writeBeside(_component: QZ_Component, _way: 1 | -1): void {},

  /** Keeps what was written, as one step. */
  stopEditingText(): void {
    const { textEditor } = this;
    if (!textEditor) return;
    this.textEditor = null;
    this.editingComponent = false;
    textEditor.close();
    this.selectorResize.setVisible(true);
    this.enableShortcuts();
    this.updateQuickSettings();
    endBegunText(this);
  },
} satisfies ThisType<WritableEditor>;

export function goOnWriting(editor: EditorController, { cid, ...writing }: StoredWriting): void {
  const component = editor.getComponentByCId(cid);
  editor.stopEditingText();
  if (!component) return;
  editor.selectComponent(component);
  editor.editText();
  editor.textEditor?.take(writing);
}

const hasText = (component: QZ_Component): component is TextComponent => 'text' in component;
