import { html, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import { pictureIfAny } from '#common/widgets/picture-if-any.ts';

/** The address of an uploaded icon, which stays the same until the workspace changes. */
export const iconImageOf = ({ iconImage, updateDate }: QZ_Atelion): string => iconImage.replace(/\d+$/, String(Number(updateDate)));

/** The icon of a workspace; without one, a folder on the thumbnail of its cover. A picture that cannot be loaded gives way. */
export function spaceIcon(space: QZ_Atelion, size: 'normal' | 'large' = 'normal'): TemplateResult {
  const address = space.icon ? iconImageOf(space) : !space.builtIn && space.coverArtThumbImage;
  return html`<span class="qz-cover ${size === 'large' ? 'is-large' : ''}">${pictureIfAny(address || '', { className: space.icon ? '' : 'is-behind', isEager: true })}${icon('folder')}</span>`;
}
