import { html, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { type Property, toolButton } from '#common/widgets/controls.ts';
import { glyph, glyphName } from '../base/glyph.ts';
import type { Icon } from '../base/properties.ts';

/** Shows an icon by its name, and lets the user choose another one or, unless it `isNeeded`, none. */
export function iconBox(label: string, property: Property<string>, { isNeeded = false } = {}): TemplateResult {
  const name = glyphName(property.value).replaceAll('-', ' ') || 'Choose an icon';
  return html`<div class="qz-line is-wide">
    <button class="qz-field qz-grow" aria-label="${label}: ${name}" title=${label} aria-haspopup="dialog" @click=${choose(property)}>
      ${glyph(property.value)}<span class="qz-grow qz-clip">${name}</span>
    </button>
    ${isNeeded ? '' : removeButton(label, property)}
  </div>`;
}

/** Shows an icon at the end of a row, and lets the user choose another one. */
export function iconButton(label: string, property: Property<string>): TemplateResult {
  return html`${removeButton(label, property)}
    <button class="qz-tool" aria-label=${label} aria-haspopup="dialog" @click=${choose(property)}>
      ${property.value ? glyph(property.value, 16) : icon('plus')}
    </button>`;
}

/** The picker loads when it is first opened. */
export async function pickIconFor(anchor: HTMLElement, { value, write }: Property<string>): Promise<void> {
  (await import('./choose-icon.ts')).chooseIcon(anchor, write, value);
}

/** The sides of a text on which its icon can stand. */
export const iconSides = { left: 'Icon left', right: 'Icon right' } satisfies Record<NonNullable<Icon['iconPlace']>, string>;

const removeButton = (label: string, { value, write }: Property<string>) =>
  value ? toolButton(`Remove: ${label}`, 'x', () => write('')) : '';

const choose =
  (property: Property<string>) =>
  ({ currentTarget }: Event) =>
    pickIconFor(currentTarget as HTMLElement, property);
