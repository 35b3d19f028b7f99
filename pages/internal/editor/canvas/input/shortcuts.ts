import { focusedElement, isTextField } from '#common/utils/focus.ts';
import type { WritableEditor } from '../WritableEditor.ts';

/** The editor's keys rest while the user types, while a dialog is open and while the page cannot be edited. */
export const shortcutOperations = {
  disableShortcuts(): void {
    this.shortcutsFlag = false;
  },

  /** Something lies over the whole canvas, which hears no keys until it is uncovered. */
  cover(): void {
    this.isCovered = true;
    this.disableShortcuts();
  },

  uncover(): void {
    this.isCovered = false;
    this.enableShortcuts();
  },

  /** Does nothing while there is a reason for the keys to rest. */
  enableShortcuts(): void {
    const isElsewhere = this.isCovered || this.editingComponent || this.SELECTMODE || !this.pageloaded || this.pageEditorLocked;
    if (!isElsewhere && !document.querySelector('dialog:modal') && !this.isCursorInTextInput()) this.shortcutsFlag = true;
  },

  isCursorInTextInput(): boolean {
    return isTextField(focusedElement());
  },

  /** Fields of any part of the window switch the keys off and on. */
  followFocus(): void {
    const options = { signal: this.lifetime };
    // At once: the next key may have been pressed already.
    document.addEventListener('focusin', () => (this.isCursorInTextInput() ? this.disableShortcuts() : this.enableShortcuts()), options);
    // The focus has left, and may arrive nowhere.
    document.addEventListener('focusout', () => setTimeout(() => this.enableShortcuts()), options);
  },
} satisfies ThisType<WritableEditor>;
