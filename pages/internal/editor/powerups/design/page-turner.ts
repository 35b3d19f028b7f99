import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';

/** Leads to the pages before and after the one that shows; nothing where there is no other. */
export function pageTurner(shown: number, count: number, turn: (index: number) => void): unknown {
  if (count < 2) return nothing;
  const step = (label: string, sign: 'chevron-left' | 'chevron-right', to: number) =>
    html`<button type="button" class="qz-tool" aria-label=${label} ?disabled=${to < 0 || to >= count} @click=${() => turn(to)}>${icon(sign)}</button>`;
  return html`<nav class="design-turner" aria-label="Pages">
    ${step('Previous page', 'chevron-left', shown - 1)}<span role="status">${shown + 1} / ${count}</span>${step('Next page', 'chevron-right', shown + 1)}
  </nav>`;
}
