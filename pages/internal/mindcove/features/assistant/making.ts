/*
 * Runs a batch through makeTogether while a banner over the canvas counts the finished items and
 * offers to cancel. A logo, if given, is first turned into a scaled picture that goes along as an
 * extra. The banner is removed whether the batch succeeds or throws.
 */
import { html, render } from 'lit';
import type { QZ_Image } from '#common/records/QZ_Image.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { type Batch, type MadeTogether, makeTogether } from '#editor/generating/batch/make-together.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import type { BoardController } from '../../canvas/BoardController.ts';

interface BatchInSight extends Omit<Batch, 'told' | 'extra'> {
  /** Stands beside them, and is none of the answered items. */
  readonly logo?: QZ_Image | undefined;
  readonly told?: ((done: number) => unknown) | undefined;
}

/** Makes things while the board shows how far that is. Whoever works there goes on. */
export async function makeInSight(editor: BoardController, { told, logo, ...batch }: BatchInSight): Promise<MadeTogether> {
  const extra = logo ? await pictureOf(editor, logo) : [];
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
    // Either the caller's signal or the banner's button ends the batch.
    const signal = AbortSignal.any([batch.signal, cancel.signal]);
    const { items, ...made } = await makeTogether(editor, { ...batch, extra, signal, told: show });
    // The extras come first in the result, so one logo means dropping one item; without a logo
    // nothing is dropped.
    return { ...made, items: items.slice(extra.length) };
  } finally {
    mask.remove();
  }
}

/** No larger than what it stands beside. */
async function pictureOf(editor: BoardController, { id, width, height }: QZ_Image): Promise<QZ_Component[]> {
  const component = await editor.newComponent('QZ_ImageComp');
  // The smallest ratio wins and 1 prevents enlarging: 400 by 300 gives min(1, 0.5, 0.4), so 160 by
  // 120. A missing or zero side counts as 200 wide or 120 high.
  const scale = Math.min(1, 200 / (width || 200), 120 / (height || 120));
  const esize = { width: Math.round((width || 200) * scale), height: Math.round((height || 120) * scale) };
  return component ? [Object.assign(component, { imageID: id, maintainSize: true, esize, originalEsize: { width, height } })] : [];
}
