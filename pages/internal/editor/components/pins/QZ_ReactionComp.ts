import { nothing } from 'lit';
import type { Point } from '#common/utils/geometry.ts';
import { middleOf } from '#stage/boxes.ts';
import { html, inlineStyle, withProperties } from '../base/kind.ts';
import { svgAddress } from '../base/svg-file.ts';
import { Pin } from './Pin.ts';

export { PinSettings as QZ_ReactionCompSettings } from './Pin.ts';

const own = { color: '#ffffff', reactionJson: '{}', reactionType: '/illustrations/emoji/thumbs-up.svg', reactionCount: 0 };

/** A picture that each user can agree with once. */
export class QZ_ReactionComp extends withProperties(Pin, own) {
  override readonly kindTitle = 'Reaction';
  override readonly list = 'reactions';

  /** Only one of the libraries: an address of somebody's choice would tell them who looks. */
  get picture(): string {
    return svgAddress(/^\/[\w-]+\//.test(this.reactionType) ? this.reactionType : own.reactionType);
  }

  override tip(): Point {
    return middleOf(this);
  }

  override draw() {
    const count = new Set(this.entries.map(({ username }) => username)).size;
    return html`<div class="pin is-reaction" style=${inlineStyle({ backgroundColor: this.color })}>
      <img src=${this.picture} alt="Reaction" draggable="false" />${count > 0 ? html`<b>${count}</b>` : nothing}
    </div>`;
  }
}
