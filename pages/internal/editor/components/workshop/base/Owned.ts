import { isOwnedBy } from '#contract/rooms/tally.ts';
import { getCurrentUserId } from './people.ts';
import { Widget } from './Widget.ts';

/** The properties of a kind that has an owner. */
export const owned = { ownerUserId: '', ownerCid: '' };

/** A widget that belongs to whoever has placed it, if its kind has those properties. */
export abstract class Owned extends Widget {
  isOwner(): boolean {
    return isOwnedBy((this as Partial<typeof owned>).ownerUserId, getCurrentUserId());
  }

  /** A copy belongs to whoever has made it. */
  checkAndUpdateOwner(): void {
    const { ownerCid } = this as Partial<typeof owned>;
    if (ownerCid && ownerCid !== this.eid) this.claim();
  }

  /** Only the window that makes a copy comes here, and the others get it with its new owner. */
  override renewOwnIds(): void {
    this.checkAndUpdateOwner();
  }

  override prepare(): void {
    this.claim();
    super.prepare();
  }

  private claim(): void {
    const ownerUserId = getCurrentUserId();
    if (ownerUserId && 'ownerUserId' in this) Object.assign(this, { ownerUserId, ownerCid: this.eid } satisfies typeof owned);
  }
}
