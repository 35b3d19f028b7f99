/*
 * Draws a button for an icon property and, when it is pressed, a popover with a searchable grid of
 * icons. The chosen name goes straight to the property's `write`; nothing is kept here between two
 * openings, as each press builds a new grid and popover.
 */
import { html, render } from 'lit';
import { unsafeHTML } from 'lit/directives/unsafe-html.js';
import { icon } from '#common/icons.ts';
import { searchField } from '#common/widgets/controls.ts';
import type { Property } from '#common/widgets/fields/property.ts';
import { TileGrid } from '#common/widgets/lists/TileGrid.ts';
import { closePopover, openPopover, popoverElement } from '#common/widgets/popover.ts';
import { namesOfIcon } from '../drawing/further-names.ts';
import { iconNames, iconSvg } from '../drawing/icons.ts';

/**
 * `iconSvg` gives markup as a string, which lit would show as plain text without `unsafeHTML`.
 */
const glyph = (name: string) => (name ? unsafeHTML(iconSvg(name, 20, 'currentColor')) : icon('x'));

/** Shows an icon, and lets one choose another; without a label around it, it is only as large as that. */
export function iconField(label: string, { value, write }: Property<string>, isSmall = false): unknown {
  const open = ({ currentTarget }: Event) => pickIcon(currentTarget as HTMLElement, value, write);
  // Undefined and the empty text differ: undefined gives "Mixed", '' gives "No icon", and 'star'
  // gives "star".
  const shown = value === undefined ? 'Mixed' : value || 'No icon';
  // The small button shows the same cross for mixed and for no icon; only its label tells them
  // apart.
  if (isSmall)
    return html`<button type="button" class="qz-tool" aria-label="${label}: ${shown}" aria-haspopup="dialog" @click=${open}>${glyph(value ?? '')}</button>`;
  return html`<button type="button" class="qz-field is-wide" aria-label="${label}: ${shown}" aria-haspopup="dialog" @click=${open}>
    ${value ? glyph(value) : ''}<span class="qz-grow qz-clip">${shown}</span>${icon('chevron-down')}
  </button>`;
}

function pickIcon(anchor: HTMLElement, present: string | undefined, take: (name: string) => void): void {
  const grid = new TileGrid<string>({
    label: 'Icons',
    name: (name) => name || 'No icon',
    face: glyph,
    // With mixed values `present` is undefined, so no tile is marked.
    isCurrent: (name) => name === present,
    take: (name) => {
      closePopover(anchor);
      take(name);
    },
  });
  const find = (text: string) => {
    const words = text.trim().toLowerCase();
    // The empty name stands first, so that choosing it writes '' and takes the icon away. It
    // passes the same filter as the others.
    grid.show([{ size: [36, 36], items: ['', ...iconNames].filter((name) => namesOfIcon(name).includes(words)) }]);
  };
  const element = popoverElement('Icons', 'qz-tiles-popover wireframe-icons');
  render(
    html`<div class="qz-side-tools" @keydown=${grid.followSearch}>${searchField('Search icons', { value: '', write: find })}</div>${grid.element}`,
    element,
  );
  // The grid is filled only once the popover has opened; a falsy result leaves it empty.
  if (!openPopover(anchor, element)) return;
  find('');
  element.querySelector('input')?.focus();
}
