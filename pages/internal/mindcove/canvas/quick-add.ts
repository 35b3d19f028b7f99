import { keysWaitFor } from '#common/utils/keys.ts';
import { focusCanvas } from '#common/widgets/canvas-focus.ts';
import { closePopovers } from '#common/widgets/popover.ts';
import { placeholderPicture } from '#contract/artwork.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import type { BoardController } from './BoardController.ts';

export const quickAddOperations = {
  /** Adds a component near the middle of the view. It has `values` from the start: co-editors and undo never see it without them. */
  async addIdeaComp(type: string, callback?: (component: QZ_Component) => void, values: object = {}): Promise<void> {
    this.makeWayForTool();
    const [list, component] = await keysWaitFor(Promise.all([this.use('componentList'), this.newComponent(type)]));
    if (!list || !component || !this.rights.mayAdd) return;
    this.startWith(component, { ...(type === 'QZ_ImageComp' && { imageID: placeholderPicture }), ...values });
    list.place({ components: [component], add: (x, y) => this.placeComponent(component, { x, y }) });
    callback?.(component);
  },

  /** Whatever the user held, wrote or had open is put away. */
  makeWayForTool(): void {
    closePopovers();
    void qz_main.pinController?.leaveDialog();
    qz_main.drawController?.hideDrawMode();
    this.closeCompMode();
    this.disableSelectMode();
    this.stopEditingText();
    this.putSelectionAway();
    focusCanvas(this.canvas.holder);
  },
} satisfies ThisType<BoardController>;
