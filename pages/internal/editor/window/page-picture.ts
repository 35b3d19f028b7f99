import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { pictureIfAny } from '#common/widgets/picture-if-any.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';

/** The newest picture of a page. One that was never saved has none. */
export const pagePicture = ({ pictureURL }: Pick<QZ_Page, 'pictureURL'>): unknown => pictureIfAny(pictureURL);

/** The badge beside the name of a page that counts its comments. */
export const commentBadge = (count = 0): unknown =>
  count > 0 ? html`<span class="qz-tag" title="Comments">${icon('message-circle')}${count}</span>` : nothing;
