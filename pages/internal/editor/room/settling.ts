import { settledPatch } from '../model/sharing/merge.ts';
import { valueBelowPreview } from '../model/undo/step.ts';
import type { RoomController } from './RoomController.ts';

/** How long others have to be silent in a text before it is settled, in milliseconds: what they write meanwhile would go for a moment. */
const silence = 1500;

/**
 * Windows of other versions may join by another rule what several write at once, and would go on to show another text. So each text in which
 * that has happened is sent once more as it stands here. Whoever is the first to do so spares the others that.
 */
export const settlingOperations = {
  settleSoon(): void {
    const { editor, pages } = this;
    const mayDiffer = !this.mergesAlike && this.isMerging && editor.EDITOR && [...pages.values()].some(({ joined }) => joined.size > 0);
    if (mayDiffer && !this.settleTimer && !editor.lifetime.aborted)
      this.settleTimer = window.setTimeout(() => this.settle(), silence / 2 + Math.random() * silence);
  },

  settle(): void {
    this.settleTimer = 0;
    for (const [page, { joined }] of this.pages) {
      if (!this.isInStep || this.own.of(page.eid).length > 0) continue;
      for (const [text, { component, name, at }] of joined) {
        if (performance.now() - at < silence) continue;
        joined.delete(text);
        const { cid, eid } = component;
        if (page.getComponentByCID(cid) !== component) continue;
        const propValue = valueBelowPreview(component, name);
        const changeobj = { type: 'propSingle', eid, cid, propName: name, propValue, patch: settledPatch } as const;
        this.share({ cmd: 'changesync', changeobj, pageid: page.eid, ...this.senderFields }, this.drawn);
      }
    }
    this.settleSoon();
  },
} satisfies ThisType<RoomController>;
