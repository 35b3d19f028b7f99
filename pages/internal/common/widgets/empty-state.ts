import { html, nothing, type TemplateResult } from 'lit';
import { type IconName, icon } from '../icons.ts';

/** An empty state, in the place of a list that has nothing to show; it offers the first step. */
export function emptyState(
  title: string,
  { icon: name = 'plus', text, actions }: { icon?: IconName; text?: string; actions?: unknown } = {},
): TemplateResult {
  return html`<div class="qz-empty">
    <div class="qz-empty-picture" aria-hidden="true">
      <i class="qz-handle" style="left: 0; top: 0"></i><i class="qz-handle" style="left: 100%; top: 0"></i
      ><i class="qz-handle" style="left: 0; top: 100%"></i><i class="qz-handle" style="left: 100%; top: 100%"></i>${icon(name, 'large')}
    </div>
    <h2 class="qz-heading">${title}</h2>
    ${text ? html`<p class="qz-quiet">${text}</p>` : nothing}${actions ? html`<div class="qz-line">${actions}</div>` : nothing}
  </div>`;
}
