import { html, nothing } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import { icon } from '#common/icons.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';

/** The newest picture of a page. One that was never saved has none. */
export function pagePicture({ pictureURL }: Pick<QZ_Page, 'pictureURL'>): unknown {
  return keyed(pictureURL, html`<img src=${pictureURL} alt="" loading="lazy" decoding="async" draggable="false" @error=${hide} />`);
}

/** Stands beside the name of a page that has comments. */
export const commentBadge = (count = 0): unknown =>
  count > 0 ? html`<span class="qz-tag" title="Comments">${icon('message-circle')}${count}</span>` : nothing;

const hide = ({ currentTarget }: Event) => {
  (currentTarget as HTMLElement).hidden = true;
};
