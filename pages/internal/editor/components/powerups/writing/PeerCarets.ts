import { peerColor } from '../../../../common/widgets/avatar.ts';
import type { QZ_Component } from '../../../model/QZ_Component.ts';

/** Where a co-editor writes: the place in the source. */
export interface PeerCaret {
  readonly name: string;
  readonly color: string;
  readonly place: number;
}

/** How often others hear of the caret, in milliseconds. */
const pause = 400;

/** Tells the other windows where the user writes, and keeps where they do. */
export class PeerCarets {
  private readonly places = new Map<string, number>();
  private timer = 0;
  private told: number | null = null;

  constructor(
    private readonly component: QZ_Component,
    private readonly placeNow: () => number | null,
  ) {}

  get all(): PeerCaret[] {
    const members = qz_main.rtc?.memberCollection.data ?? [];
    const present = Array.from(this.places).filter(([user]) => members.some(({ userid, online }) => userid === user && online));
    return present.map(([user, place]) => {
      const name = members.find(({ userid }) => userid === user)?.uname ?? user;
      return { name, place, color: peerColor(user) };
    });
  }

  /** The caret may stand elsewhere now. */
  tell(): void {
    this.timer ||= window.setTimeout(() => {
      this.timer = 0;
      const place = this.placeNow();
      if (place === this.told || (qz_main.rtc?.sessionCount ?? 0) < 2) return;
      this.told = place;
      qz_main.rtc?.signalArtifact(this.component, '*', { caret: place });
    }, pause);
  }

  hear(user: string, place: unknown): void {
    if (typeof place === 'number') this.places.set(user, place);
    else this.places.delete(user);
  }
}

/** A thin line in the colour of whoever writes there, with their name. */
export function caretElement({ name, color }: PeerCaret): HTMLElement {
  const caret = Object.assign(document.createElement('span'), { className: 'written-peer' });
  caret.style.setProperty('--peer', color);
  caret.dataset.name = name;
  return caret;
}
