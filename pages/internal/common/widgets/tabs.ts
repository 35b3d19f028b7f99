/*
 * Draws a tab list and one panel from a record of names and their texts. It keeps no state: a
 * click hands the name to `write`, and `value` says which tab is chosen.
 */
import { html, type TemplateResult } from 'lit';
import type { Property } from './fields/property.ts';
import { focusByArrow } from './lists/arrow-keys.ts';

/** Tabs with the content of the chosen one below them. */
export function tabs<Name extends string>(
  label: string,
  { value, write }: Property<Name>,
  names: Readonly<Record<Name, string>>,
  content: unknown,
): TemplateResult {
  const tab = ([name, text]: [string, unknown]) =>
    html`<button role="tab" aria-selected=${name === value} tabindex=${name === value ? 0 : -1} @click=${() => write(name as Name)}>
      ${text}
    </button>`;
  // An arrow key chooses at once, since the tab that `focusByArrow` returns is also clicked.
  return html`<div class="qz-tabs" role="tablist" aria-label=${label} @keydown=${(event: KeyboardEvent) => focusByArrow(event)?.click()}>${Object.entries(names).map(tab)}</div>
    <div role="tabpanel" aria-label=${value ? names[value] : label}>${content}</div>`;
}
