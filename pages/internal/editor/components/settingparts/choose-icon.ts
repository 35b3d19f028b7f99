import sheet from '@tabler/icons-webfont/dist/tabler-icons.min.css?raw';
import { html, render } from 'lit';
import { searchField } from '../../../common/widgets/controls.ts';
import { closePopovers, openPopover } from '../../../common/widgets/popover.ts';
import { glyph } from '../base/glyph.ts';

const names = Array.from(sheet.matchAll(/\.ti-([a-z0-9-]+):before/g), ([, name]) => name as string);
const common = `home search user users settings mail phone lock eye heart star bell calendar clock map-pin shopping-cart credit-card camera
  photo file folder link share download upload pencil trash filter menu-2 dots check x plus minus chevron-up chevron-down chevron-left
  chevron-right arrow-left arrow-right info-circle alert-triangle`.split(/\s+/);
const mostShown = 210;

/** Offers the icons of the icon font beside `anchor`; `take` gets the class names of the chosen one. */
export function chooseIcon(anchor: HTMLElement, take: (classes: string) => void): void {
  const element = Object.assign(document.createElement('div'), {
    className: 'qz-popover editor-icons',
    role: 'dialog',
    ariaLabel: 'Icons',
  });
  const button = (name: string) => {
    const press = () => {
      closePopovers(element.parentElement ?? undefined);
      take(`ti ti-${name}`);
    };
    return html`<button class="qz-tool" aria-label=${name.replaceAll('-', ' ')} @click=${press}>${glyph(`ti-${name}`, 18)}</button>`;
  };
  const show = (search: string) => {
    const word = search.trim().toLowerCase().replace(/\s+/g, '-');
    const found = word ? names.filter((name) => name.includes(word)).sort((one, other) => one.length - other.length) : common;
    const grid = found.length > 0 ? html`<div>${found.slice(0, mostShown).map(button)}</div>` : html`<p>No icon has this name.</p>`;
    render([searchField('Search icons', { value: search, write: show }), grid], element);
  };
  show('');
  if (openPopover(anchor, element)) element.querySelector('input')?.focus();
}
