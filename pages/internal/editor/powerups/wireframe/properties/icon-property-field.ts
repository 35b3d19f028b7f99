/*
 * Draws a button for an icon property and leaves the choosing to the shared icon grid, to which it
 * hands the search, the look of a tile and the property's `write`.
 */
import { html } from 'lit';
import { unsafeHTML } from 'lit/directives/unsafe-html.js';
import { icon } from '#common/icons.ts';
import type { Property } from '#common/widgets/fields/property.ts';
import { sought } from '#editor/components/library/sought.ts';
import { openIconGrid } from '../../stage/open-icon-grid.ts';
import { namesOfIcon } from '../drawing/further-names.ts';
import { iconNames, iconSvg } from '../drawing/icons.ts';

const glyph = (name: string) => (name ? unsafeHTML(iconSvg(name, 20, 'currentColor')) : icon('x'));

/** Shows an icon, and lets one choose another; without a label around it, it is only as large as that. */
export function iconPropertyField(label: string, { value, write }: Property<string>, isSmall = false): unknown {
  // `value` is undefined where the icons differ, and is passed on as such.
  const open = ({ currentTarget }: Event) => openIconGrid(currentTarget as HTMLElement, { find, face: glyph, present: value, take: write });
  const shown = value === undefined ? 'Mixed' : value || 'No icon';
  if (isSmall)
    return html`<button type="button" class="qz-tool" aria-label="${label}: ${shown}" aria-haspopup="dialog" @click=${open}>${glyph(value ?? '')}</button>`;
  // Unlike the small button, which falls back to the cross, this one draws no glyph for mixed or
  // empty values, as its text already says so.
  return html`<button type="button" class="qz-field is-wide" aria-label="${label}: ${shown}" aria-haspopup="dialog" @click=${open}>
    ${value ? glyph(value) : ''}<span class="qz-grow qz-clip">${shown}</span>${icon('chevron-down')}
  </button>`;
}

/**
 * Keeps the order of `iconNames`, with the empty name, for no icon, ahead of them if it matches
 * too.
 */
function find(text: string): readonly string[] {
  const words = sought(text);
  return ['', ...iconNames].filter((name) => namesOfIcon(name).includes(words));
}
