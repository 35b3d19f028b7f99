import { html, nothing, type TemplateResult } from 'lit';
import { live } from 'lit/directives/live.js';
import { icon } from '../../icons.ts';
import type { Property } from './property.ts';

/**
 * A part of a panel that opens and closes by its head; `isOpen` keeps the state.
 * The controls lie in four columns. With an `id`, head and body are `<id>_settingToggle` and `<id>_partSetting`.
 */
export function panelSection(title: string, isOpen: Property<boolean>, controls: unknown, { id }: { id?: string } = {}): TemplateResult {
  const open = isOpen.value ?? true;
  const toggle = ({ currentTarget }: Event) => {
    const head = currentTarget as HTMLElement;
    const opens = head.ariaExpanded !== 'true';
    head.ariaExpanded = String(opens);
    (head.nextElementSibling as HTMLElement).hidden = !opens;
    isOpen.write(opens);
  };
  return html`<div class="qz-section" role="group" aria-label=${title}>
    <button
      type="button"
      class="qz-section-head"
      id=${id ? `${id}_settingToggle` : nothing}
      aria-expanded=${live(String(open))}
      @click=${toggle}
    >
      <span class="qz-grow qz-clip">${title}</span>${icon('chevron-down')}
    </button>
    <div class="qz-section-body" id=${id ? `${id}_partSetting` : nothing} .hidden=${live(!open)}>${controls}</div>
  </div>`;
}
