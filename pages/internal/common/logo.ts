import { html } from 'lit';

export const logo = html`<svg class="qz-mark" viewBox="0 0 20 20" aria-hidden="true">
  <path
    d="M10.5 17H5.5A2.5 2.5 0 0 1 3 14.5v-9A2.5 2.5 0 0 1 5.5 3h9A2.5 2.5 0 0 1 17 5.5v5"
    fill="none"
    stroke="currentColor"
    stroke-width="2.4"
    stroke-linecap="round"
  />
  <rect class="handle" x="13" y="13" width="5.6" height="5.6" rx="1.4" />
</svg>`;

/** The mark that a window shows while its content loads. It looks the same from the launch page on. */
export const startingMark = html`<main class="qz-window is-plain"><div class="qz-well is-canvas is-lattice">${logo}<i class="qz-spinner"></i></div></main>`;
