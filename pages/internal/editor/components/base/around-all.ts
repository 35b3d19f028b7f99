import { html, nothing } from 'lit';

/** The note above the place and size of several selected things: they are those of the box around them. */
export const aroundAll = (count: number): unknown =>
  count > 1 ? html`<span class="qz-quiet is-wide">Of the box around the selection</span>` : nothing;
