import { toolButton } from '#common/widgets/fields/choices.ts';
import type { Gesture } from '#stage/run-gesture.ts';
import { isGroup, type Owner } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { EditorController } from '../EditorController.ts';
import type { WritableEditor } from '../WritableEditor.ts';

/** The way into focus mode, in which one component fills the canvas, and out again. */
export const focusingOperations = {
  get focusMode(): boolean {
    return this.focusComp !== null;
  },

  async enterFocusMode(component: QZ_Component): Promise<void> {
    (await this.use('focusController'))?.enter(component);
  },

  /** This component fills the canvas until the signal ends. */
  holdInFocus(component: QZ_Component): AbortSignal {
    this.focusComp = component;
    this.focusEnd = new AbortController();
    return this.focusEnd.signal;
  },

  /** In pixels, while something is in focus. @public */
  getFocusModeCompHeight(): number {
    return qz_main.focusController?.room.height ?? 0;
  },

  /** Callers that lead the view elsewhere end the focus mode first. */
  exitFocusMode(): void {
    const { focusEnd } = this;
    this.focusComp = null;
    this.focusEnd = null;
    focusEnd?.abort();
  },
} satisfies ThisType<WritableEditor>;

/** Whether focus mode is offered for an item. */
export const canFocus = (item: Owner): item is QZ_Component => !isGroup(item) && (item.SECTION === true || 'startFocusMode' in item);

export function focusTool(editor: EditorController, [only, other]: readonly Owner[]): unknown {
  if (!only || other || !canFocus(only) || editor.focusMode) return '';
  return toolButton('Focus mode', 'arrows-maximize', () => editor.enterFocusMode(only));
}

/** A gesture that does nothing: in focus mode the viewport stands still, and so does what is in focus. */
export const still: Gesture = { cursor: 'default', move: () => {}, end: () => {}, cancel: () => {} };
