import { html, type TemplateResult } from 'lit';
import { emptyState } from '#common/widgets/empty-state.ts';
import { busyLine } from '#common/widgets/progress.ts';

/** Shows the open version of one kind of design file. */
export interface Viewer {
  /** The version has arrived, and comments can be pinned to it. */
  readonly takesComments?: boolean;
  /** Draws the design. The elements are made anew for each version. */
  draw(): unknown;
  /** The viewer's own tools in the bar. */
  tools?(): unknown;
  /** Zooms in by 1, out by -1. */
  zoom?(direction: number): void;
}

export const loading = (): TemplateResult => html`<div class="design-note">${busyLine('Loading')}</div>`;

export const unreadable = (): TemplateResult =>
  html`<div class="design-note">${emptyState('This version cannot be shown', { icon: 'photo-off', text: 'Its original can still be downloaded.' })}</div>`;
