import { readStored, removeStored, writeStored } from '#common/utils/storage.ts';
import { Pin } from '#editor/components/pins/Pin.ts';
import type { PinController } from './PinController.ts';
import { begunKey } from './reviewing.ts';

interface Place {
  readonly cid: string;
  readonly page: string;
  readonly x: number;
  readonly y: number;
}

/** New pins of a Reviewer. Nobody hears of them, and nothing is recorded, until something is posted there. */
export const ownPinOperations = {
  placeOwnPin(pin: Pin, { x, y }: Omit<Place, 'cid' | 'page'>): void {
    pin.ecoordinates = { x, y };
    this.ownPins.set(pin.cid, { pin, page: this.editor.page?.eid ?? '' });
    this.showOwnPins();
    this.storeOwnPins();
  },

  /** A page that is fetched anew comes without them. */
  showOwnPins(): void {
    const { page, pageloaded } = this.editor;
    if (!page || !pageloaded) return;
    for (const { pin, page: place } of this.ownPins.values()) {
      if (place === page.eid && !pin.onPage && !this.pinOf(pin.cid)) page.place(pin, page.childComponents.size());
    }
  },

  /** Restores the pins of earlier windows. Their words come back as they are opened. */
  async restoreOwnPins(): Promise<void> {
    for (const { cid, page, x, y } of readStored<Place[]>(begunKey(this.editor)) ?? []) {
      const pin = await this.editor.newComponent('QZ_CommentComp');
      if (!(pin instanceof Pin) || this.ownPins.has(cid)) continue;
      Object.assign(pin, { cid, ecoordinates: { x, y } });
      this.ownPins.set(cid, { pin, page });
    }
    this.showOwnPins();
  },

  dropOwnPin({ cid, eid, onPage }: Pin): void {
    this.ownPins.delete(cid);
    this.storeOwnPins();
    onPage?.removeComponent(eid);
  },

  storeOwnPins(): void {
    const places = [...this.ownPins.values()].map(({ pin: { cid, x, y }, page }): Place => ({ cid, page, x, y }));
    if (places.length > 0) writeStored(begunKey(this.editor), places);
    else removeStored(begunKey(this.editor));
  },
} satisfies ThisType<PinController>;
