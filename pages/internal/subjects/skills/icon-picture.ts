import './icon-picture.css';
import { html, type TemplateResult } from 'lit';
import { styleMap } from 'lit/directives/style-map.js';
import { seenThroughService } from '#common/media/outside-picture.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { artworkURL } from '#common/records/asset-addresses.ts';
import { isPlainIcon } from '#contract/artwork.ts';

/** The present address of a skill's icon: the service, or the libraries, may have moved since it was chosen. */
export const skillIconAddress = (stored: string): string =>
  seenThroughService(
    stored
      .replace(/^.*\/(?=(?:svg|illustrations)\/[\w-]+\/[^/]+\.svg$)/, artworkURL(''))
      .replace(/^https?:\/\/[^/]+\/files\/(?=(?:recipes|skills)\/)/, QZ_Global.getS3URL()),
  );

/** The icon of a skill or a prompt box. One in a single colour takes that of the text around it. */
export function iconPicture(stored: string): TemplateResult {
  const address = skillIconAddress(stored);
  if (!isPlainIcon(address)) return html`<img src=${address} alt="" loading="lazy" draggable="false" />`;
  return html`<i class="plain-icon" style=${styleMap({ maskImage: `url(${JSON.stringify(address)})` })}></i>`;
}
