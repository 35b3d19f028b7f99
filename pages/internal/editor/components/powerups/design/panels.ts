import { html } from 'lit';
import { icon } from '../../../../common/icons.ts';
import { PowerUpPanel, PowerUpToolbar } from '../base/PowerUpToolbar.ts';
import { openSizeMenu, sizeText } from './formats.ts';
import type { QZ_Design_ID } from './QZ_Design_ID.ts';

/** The size of the page that shows. */
function sizeButton(design: QZ_Design_ID, look: string): unknown {
  const { page, format } = design;
  const present = page && { w: page.w, h: page.h, ...(format && { preset: format.key }) };
  const open = ({ currentTarget }: Event) =>
    openSizeMenu(currentTarget as HTMLElement, present, (format) => design.change('resizePage', format));
  return html`<button class=${look} aria-label="Page size" aria-haspopup="dialog" @click=${open}>
    ${icon('aspect-ratio')}${format?.label ?? (page ? sizeText(page) : 'Size')}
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
