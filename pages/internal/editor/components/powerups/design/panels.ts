import { html } from 'lit';
import { icon } from '../../../../common/icons.ts';
import { PowerUpPanel, PowerUpToolbar } from '../base/PowerUpToolbar.ts';
import { formatName, openSizeMenu } from './formats.ts';
import type { QZ_Design_ID } from './QZ_Design_ID.ts';

/** The size of the page that shows. */
function sizeButton(design: QZ_Design_ID, look: string): unknown {
  const { page, document } = design;
  const preset = document?.preset;
  const present = page && { w: page.w, h: page.h, ...(preset && { preset }) };
  const open = ({ currentTarget }: Event) =>
    openSizeMenu(currentTarget as HTMLElement, present, (format) => design.change('resizePage', format));
  return html`<button class=${look} aria-label="Page size" aria-haspopup="dialog" @click=${open}>
    ${icon('aspect-ratio')}${page ? formatName(preset, page) : 'Size'}
  </button>`;
}

export class QZ_Design_IDSettings extends PowerUpPanel<QZ_Design_ID> {
  override controls() {
    const [design, other] = this.components;
    return [design && !other ? sizeButton(design, 'qz-btn is-wide') : ''];
  }
}

export class QZ_Design_IDQuickSettings extends PowerUpToolbar<QZ_Design_ID> {
  override controls() {
    const [design, other] = this.components;
    return [design && !other ? sizeButton(design, 'qz-btn is-plain') : ''];
  }
}
