/*
 * Turns pointer events on the canvas holder into hover frames, selection and gestures. A press
 * goes first to a handle, then to the item under the pointer, and otherwise to the empty page.
 * `runGesture` is given what a drag starts and what a mere click does, so one press can lead to
 * either.
 */
import { focusCanvas } from '../../common/widgets/canvas-focus.ts';
import type { EditorController } from '../EditorController.ts';
import { QZ_Selector } from '../frames/QZ_Selector.ts';
import { runGesture, type ScreenPoint } from '../frames/run-gesture.ts';
import type { Side } from '../frames/sides.ts';
import type { Owner } from '../model/PropertyStore.ts';

/** What the pointer does on the canvas. There is one listener for each event, however many components there are. */
export const pointerOperations = {
  followPointer(): void {
    const { holder } = this.canvas;
    const options = { signal: this.lifetime };
    let hovered: QZ_Selector | null = null;
    const hover = (item: Owner | null) => {
      // Null stands for no item on both sides, so moving on within one item, or across empty
      // space, leaves the frames alone.
      if (item === (hovered?.item ?? null)) return;
      hovered?.element.remove();
      hovered = item && new QZ_Selector([item]);
      if (!hovered) return;
      hovered.element.classList.add('is-hovered');
      hovered.draw(this.SCALE);
      this.canvas.frames.prepend(hovered.element);
    };
    holder.addEventListener('pointerdown', (event) => this.isHandlingPointer && this.press(event), options);
    holder.addEventListener('pointermove', (event) => event.buttons === 0 && this.isHandlingPointer && hover(this.itemAt(event)), options);
    holder.addEventListener('pointerleave', () => hover(null), options);
    // A press takes the hover frame away even while `isHandlingPointer` is false.
    holder.addEventListener('pointerdown', () => hover(null), options);
  },

  /** False while the pointer does something else on the canvas. */
  get isHandlingPointer(): boolean {
    const isElsewhere =
      this.SPECMODE || this.SELECTMODE || this.compMode || this.editingComponent || this.connectionController?.connectMode;
    return this.EDITOR && !this.VIEWER && !this.RENDER && this.pageloaded && !this.pageEditorLocked && !isElsewhere;
  },

  /** A press selects; what follows depends on what it holds. */
  press(event: PointerEvent): void {
    if (event.button !== 0) return;
    focusCanvas(this.canvas.holder);
    const handle = event.target instanceof Element ? event.target.closest<HTMLElement>('.editor-handles > *') : null;
    if (handle) {
      this.pressHandle(event, handle.dataset);
      return;
    }
    const item = this.itemAt(event);
    const isAdding = event.shiftKey || event.ctrlKey || event.metaKey;
    if (!item || isAdding) {
      // With a modifier key, a click toggles the item, and one beside all items keeps the
      // selection; without a key, that one clears it.
      const click = () => (item ? this.toggleSelected(item) : isAdding || this.clearSelection());
      runGesture(event, (from) => this.startBand(from, isAdding), click, this.lifetime);
      return;
    }
    const wasSelected = this.selectedItems.includes(item);
    // An item outside the selection is framed at once, before it is known whether a drag follows.
    // With one that is already selected the frames stay as they are, and only a click narrows the
    // selection to it.
    if (!wasSelected) this.frameItems([item]);
    runGesture(
      event,
      (from) => this.startMoving(from),
      () => this.selectItems([item]),
      this.lifetime,
    );
  },

  pressHandle(event: PointerEvent, { side, end }: DOMStringMap): void {
    const start = (from: ScreenPoint) => {
      // The handle's data decides: `side` resizes, `end` pulls, and a handle with neither rotates.
      // A click on a handle does nothing.
      if (side) return this.startResizing(from, side as Side);
      return end ? this.startPulling(from, end as 'start' | 'end') : this.startRotating(from);
    };
    runGesture(event, start, () => {}, this.lifetime);
  },
} satisfies ThisType<EditorController>;
