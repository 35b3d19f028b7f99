import { html, nothing } from 'lit';

/** Stands above the place and size of several things, which are those of the box around them. */
export const aroundAll = (count: number): unknown =>
  count > 1 ? html`<span class="qz-quiet is-wide">Of the box around the selection</span>` : nothing;
