import { html } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import type { QZ_Page } from '../model/QZ_Page.ts';

/** The newest picture of a page. One that was never saved has none. */
export function pagePicture({ pictureURL }: QZ_Page): unknown {
  return keyed(pictureURL, html`<img src=${pictureURL} alt="" loading="lazy" decoding="async" draggable="false" @error=${hide} />`);
}

const hide = ({ currentTarget }: Event) => {
  (currentTarget as HTMLElement).hidden = true;
};
