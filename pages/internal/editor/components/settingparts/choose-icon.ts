/*
 * Fills a popover with a search field, a list of categories and a grid of icons. The groups are
 * built once, when the module loads. Each new search or category runs `show`, which gets the
 * matching groups from `listed`, renders the tools again and passes the groups to the same grid.
 */
import { html, nothing, render } from 'lit';
import { dropDown, searchField } from '#common/widgets/controls.ts';
import { TileGrid, type TileGroup } from '#common/widgets/lists/TileGrid.ts';
import { closePopover, openPopover } from '#common/widgets/popover.ts';
import { commonIcons, searchArtwork } from '#contract/artwork.ts';
import { glyph, glyphName } from '../base/glyph.ts';
import glyphs from './glyphs.json';

const size = [36, 36] as const;
/**
 * Each value is one string with names parted by white space; `arrow-left` becomes an item with
 * that name and the label `arrow left`.
 */
const groups = Object.entries({ Common: commonIcons, ...glyphs }).map(([title, names]) => ({
  title,
  size,
  items: names.split(/\s+/).map((name) => ({ name, l: name.replaceAll('-', ' ') })),
}));
type Glyph = (typeof groups)[number]['items'][number];

/**
 * Common has to stay the first group: it is skipped here, so that a search does not find an icon
 * twice when another category has it too.
 */
const icons = groups.slice(1).flatMap(({ items }) => items);
const categories = { all: 'All categories', ...Object.fromEntries(groups.map(({ title }) => [title, title])) } as Record<string, string>;

/** Offers the icons of the icon font beside `anchor`; `take` gets the class names of the chosen one. */
export function chooseIcon(anchor: HTMLElement, take: (classes: string) => unknown, current = ''): void {
  const element = Object.assign(document.createElement('div'), {
    className: 'qz-popover qz-tiles-popover',
    role: 'dialog',
    ariaLabel: 'Icons',
  });
  const grid = new TileGrid<Glyph>({
    label: 'Icons of the font',
    name: ({ l }) => l,
    face: ({ name }) => glyph(`ti-${name}`, 20),
    isCurrent: ({ name }) => name === glyphName(current),
    take({ name }) {
      closePopover(anchor);
      take(`ti ti-${name}`);
    },
  });
  // A search goes through all categories, and a category shows all its icons.
  const show = (category: string, search: string) => {
    const shown = listed(category, search.trim());
    render(
      html`<div class="qz-side-tools" @keydown=${grid.followSearch}>
          ${searchField('Search icons', { value: search, write: (text) => show('all', text) })}
          ${dropDown('Category', { value: category, write: (name) => show(name, '') }, categories)}
        </div>
        ${shown[0]?.items.length ? nothing : html`<p class="qz-tiles-note">No icon has this name.</p>`}${grid.element}`,
      element,
    );
    grid.show(shown);
  };
  // The content is rendered before the popover opens, so that the search field is there to take
  // the focus.
  show('all', '');
  if (openPopover(anchor, element)) element.querySelector('input')?.focus();
}

/**
 * A single category comes back without its title, while `all` keeps the titles that tell the
 * groups apart.
 */
function listed(category: string, search: string): TileGroup<Glyph>[] {
  if (search) return [{ size, items: searchArtwork(icons, search) }];
  return category === 'all' ? groups : groups.filter(({ title }) => title === category).map(({ items }) => ({ size, items }));
}
