import { html, nothing, type TemplateResult } from 'lit';

/** From 0 to 1; without a share it only says that work goes on. */
export const progressBar = (label: string, share?: number): TemplateResult =>
  html`<progress class="qz-progress" aria-label=${label} value=${share ?? nothing} max="1"></progress>`;

/** What is going on, in words: "Exporting page 3 of 12". */
export const busyLine = (text: string): TemplateResult =>
  html`<div class="qz-line" role="status"><i class="qz-spinner"></i><span class="qz-quiet">${text}</span></div>`;

/** Stands where a text of some lines will be. */
export const skeleton = (lines = 3): TemplateResult =>
  html`<div class="qz-skeleton" role="status" aria-label="Loading">${Array.from({ length: lines }, () => html`<i></i>`)}</div>`;
