import { html, render } from 'lit';
import { toolButton } from '#common/widgets/controls.ts';
import { type Batch, type MadeTogether, makeTogether } from '#editor/generating/batch/make-together.ts';
import type { BoardController } from '../../canvas/BoardController.ts';

/** Makes things while the board shows how far that is. Whoever works there goes on. */
export async function makeInSight(
  editor: BoardController,
  { told, ...batch }: Omit<Batch, 'told'> & { readonly told?: ((done: number) => unknown) | undefined },
): Promise<MadeTogether> {
  const mask = Object.assign(document.createElement('div'), { id: 'qzMultiBoardMask' });
  const cancel = new AbortController();
  const show = (done: number) => {
    told?.(done);
    render(
      html`<div id="qzMultiBoardBanner" class="qzNetworkSyncMsg" role="status">
        <i class="qz-spinner"></i><span>Agent is adding components</span>
        <small class="qz-quiet">${done} of ${batch.items.length}</small>
        ${toolButton('Cancel', 'x', () => cancel.abort())}
      </div>`,
      mask,
    );
  };
  try {
    editor.canvas.floats.append(mask);
    show(0);
    return await makeTogether(editor, { ...batch, signal: AbortSignal.any([batch.signal, cancel.signal]), told: show });
  } finally {
    mask.remove();
  }
}
