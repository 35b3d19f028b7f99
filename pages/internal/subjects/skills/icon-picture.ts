import './icon-picture.css';
import { html, type TemplateResult } from 'lit';
import { styleMap } from 'lit/directives/style-map.js';
import { isPlainIcon } from '../../../../contract/artwork.ts';

/** The icon of a skill or a prompt box. One in a single colour takes that of the text around it. */
export const iconPicture = (address: string): TemplateResult =>
  isPlainIcon(address)
    ? html`<i class="plain-icon" style=${styleMap({ maskImage: `url(${JSON.stringify(address)})` })}></i>`
    : html`<img src=${address} alt="" loading="lazy" draggable="false" />`;
