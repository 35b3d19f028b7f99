import { getCurrentUserId } from './people.ts';
import { Widget } from './Widget.ts';

/** The properties of a kind that has an owner. */
export const owned = { ownerUserId: '', ownerCid: '' };

/** A widget that belongs to whoever has placed it, if its kind has those properties. */
export abstract class Owned extends Widget {
  /** One without an owner is everybody's. */
  isOwner(): boolean {
    const { ownerUserId } = this as Partial<typeof owned>;
    return !ownerUserId || ownerUserId === getCurrentUserId();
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
