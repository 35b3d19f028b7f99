import { html, nothing, type TemplateResult } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import { icon } from '#common/icons.ts';
import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';

/** The address of an uploaded icon, which stays the same until the workspace changes. */
export const iconImageOf = ({ iconImage, updateDate }: QZ_Atelion): string => iconImage.replace(/\d+$/, String(Number(updateDate)));

/** The icon of a workspace; without one, a folder on the thumbnail of its cover. A picture that cannot be loaded gives way. */
export function spaceIcon(space: QZ_Atelion, size: 'normal' | 'large' = 'normal'): TemplateResult {
  const address = space.icon ? iconImageOf(space) : !space.builtIn && space.coverArtThumbImage;
  const remove = ({ currentTarget }: Event) => (currentTarget as Element).remove();
  const picture = address && html`<img class=${space.icon ? '' : 'is-behind'} src=${address} alt="" draggable="false" @error=${remove} />`;
  return html`<span class="qz-cover ${size === 'large' ? 'is-large' : ''}">${picture ? keyed(address, picture) : nothing}${icon('folder')}</span>`;
}
