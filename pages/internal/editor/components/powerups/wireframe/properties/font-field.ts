/*
 * Offers a button that shows the present font family and opens a searchable list of families. The
 * list starts with the theme's font and those already in use, and grows when the directory of web
 * fonts arrives. Typing and the arrival both call the same draw function, which filters the
 * families, renders the popover and hands the result to the long list. Choosing a row closes the
 * popover and passes the family on.
 */
import { html, nothing, render } from 'lit';
import { quotedFamily, whenSheetReady } from '../../../../../common/fonts/local-fonts.ts';
import { fetchWebFamilies } from '../../../../../common/fonts/web-fonts.ts';
import { icon } from '../../../../../common/icons.ts';
import { searchField } from '../../../../../common/widgets/controls.ts';
import type { Property } from '../../../../../common/widgets/fields/property.ts';
import { LongList } from '../../../../../common/widgets/lists/long-list.ts';
import { closePopover, openPopover, popoverElement } from '../../../../../common/widgets/popover.ts';
import { skeleton } from '../../../../../common/widgets/progress.ts';
import { isFontName } from '../drawing/looks/style.ts';

const ofTheme = 'Font of the theme';

/** The family of some words; an empty one is that of the theme. The families in `used` are offered first. */
export function fontField(label: string, { value, write }: Property<string>, used: readonly string[]): unknown {
  // Undefined means that the words differ in their font, while an empty value means that of the
  // theme.
  const shown = value === undefined ? 'Mixed' : value || ofTheme;
  const open = ({ currentTarget }: Event) => pickFont(currentTarget as HTMLElement, value, write, used);
  return html`<button type="button" class="qz-field is-wide" aria-label="${label}: ${shown}" aria-haspopup="dialog" @click=${open}>
    <span class="qz-grow qz-clip">${shown}</span>${icon('chevron-right')}
  </button>`;
}

/** The directory of web fonts is there a little later, or not at all. */
function pickFont(anchor: HTMLElement, present: string | undefined, take: (family: string) => void, used: readonly string[]): void {
  const element = popoverElement('Fonts', 'wireframe-fonts');
  const lifetime = openPopover(anchor, element);
  if (!lifetime) return;
  const choose = (family: string) => {
    closePopover(anchor);
    take(family);
  };
  const row = (family: string) => {
    // Asked for without waiting: the name shows in the fallback face until its sheet is there. The
    // theme's entry has no family to load.
    if (family) void whenSheetReady(family);
    const style = family ? `font-family: ${quotedFamily(family)}, sans-serif` : nothing;
    return html`<button type="button" class="qz-row" aria-current=${family === present ? 'true' : nothing} @click=${() => choose(family)}>
      <span class="qz-clip" style=${style}>${family || ofTheme}</span>
    </button>`;
  };
  const list = new LongList<string>({ label: 'Fonts', item: row, key: (family) => family }, lifetime);
  let [search, isWaiting] = ['', true];
  // The empty name stands for the theme and comes first.
  let families = ['', ...used];
  const draw = () => {
    const words = search.trim().toLowerCase();
    // The theme's entry is searched by its label, so "theme" finds it. An empty search matches
    // everything.
    const found = families.filter((family) => (family || ofTheme).toLowerCase().includes(words));
    const write = (text: string) => {
      search = text;
      draw();
    };
    // Held back while the directory is loading, since a match may still come.
    const note = found.length > 0 || isWaiting ? nothing : html`<p class="qz-quiet">No font has this name.</p>`;
    render(
      html`${searchField('Search fonts', { value: search, write })}
        <div class="qz-scroll">${note}${list.element}${isWaiting ? skeleton() : nothing}</div>`,
      element,
    );
    list.items = found;
  };
  draw();
  // The input exists only after the first draw.
  element.querySelector('input')?.focus();
  const add = (names: readonly string[]) => {
    isWaiting = false;
    // A Set keeps the first place of a name, so used families stay in front and are not repeated
    // when the directory has them too.
    families = [...new Set([...families, ...names.filter(isFontName)])];
    // The directory may arrive after the popover has closed; then there is nothing left to draw.
    if (!lifetime.aborted) draw();
  };
  // A failure adds no names but still ends the waiting, so the families in use remain available.
  fetchWebFamilies().then(
    (all) => add(all.map(({ family }) => family)),
    () => add([]),
  );
}
