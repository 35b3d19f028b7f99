import { peerColor } from '#common/widgets/avatar.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';

/** The caret of a co-editor: `place` is its position in the source. */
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

/** The thin line in the colour of a co-editor who writes there. It hangs on a letter, so that no word can break at it. */
export interface PeerMark {
  readonly from: number;
  readonly to: number;
  readonly attributes: { readonly class: string; readonly style: string; readonly 'data-name': string };
}

const letters = new Intl.Segmenter();

/** The mark of a peer's caret, on the letter before or behind its place in the text; nothing in an empty one. */
export function peerMark(peer: PeerCaret, text: string, place: number): PeerMark | undefined {
  const isAtEnd = place >= text.length;
  const letter = letters.segment(text).containing(isAtEnd ? text.length - 1 : place);
  return letter && { from: letter.index, to: letter.index + letter.segment.length, attributes: attributesOf(peer, isAtEnd) };
}

/** The line of a peer's caret where there is no letter to carry it. */
export function caretElement(peer: PeerCaret): HTMLElement {
  const caret = document.createElement('span');
  for (const [name, value] of Object.entries(attributesOf(peer, false))) caret.setAttribute(name, value);
  return caret;
}

const attributesOf = ({ name, color }: PeerCaret, isBehind: boolean): PeerMark['attributes'] => ({
  class: `written-peer${isBehind ? ' is-behind' : ''}`,
  style: `--peer: ${color}`,
  'data-name': name,
});
