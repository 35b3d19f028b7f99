import { html, nothing, type TemplateResult } from 'lit';

/** A progress bar from 0 to 1; without a share it only says that work goes on. */
export const progressBar = (label: string, share?: number): TemplateResult =>
  html`<progress class="qz-progress" aria-label=${label} value=${share ?? nothing} max="1"></progress>`;

/** A line with a spinner that says what is going on: "Exporting page 3 of 12". */
export const busyLine = (text: string): TemplateResult =>
  html`<div class="qz-line" role="status"><i class="qz-spinner"></i><span class="qz-quiet">${text}</span></div>`;

/** A placeholder for a text of some lines that is still loading. */
export const skeleton = (lines = 3): TemplateResult =>
  html`<div class="qz-skeleton" role="status" aria-label="Loading">${Array.from({ length: lines }, () => html`<i></i>`)}</div>`;
