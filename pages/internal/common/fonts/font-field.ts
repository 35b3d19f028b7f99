import { html, nothing, render } from 'lit';
import { matchesSearch } from '#contract/search.ts';
import { icon } from '../icons.ts';
import { searchField } from '../widgets/controls.ts';
import type { Property } from '../widgets/fields/property.ts';
import { LongList } from '../widgets/lists/long-list.ts';
import { closePopover, openPopover, popoverElement } from '../widgets/popover.ts';
import { skeleton } from '../widgets/progress.ts';
import { fontSample } from './font-sample.ts';
import { quotedFamily, whenSheetReady } from './local-fonts.ts';
import { fetchWebFamilies } from './web-fonts.ts';

interface FontOptions {
  /** What an empty family stands for, where there may be none. */
  readonly whenEmpty?: string;
  /** Offered first. */
  readonly used?: readonly string[];
  /** Stands above these, which then also have their place among all fonts. */
  readonly usedTitle?: string;
  /** Which families of the directory are offered; without it, all. */
  readonly takes?: (family: string) => boolean;
  /** Enter takes a name that no list has. */
  readonly takesOthers?: boolean;
}

/** A family in the list, or the title of those that follow. */
interface Row {
  readonly family: string;
  readonly title?: string;
  readonly isUsed?: boolean;
}

/** A family, in its own letters, and the list of those of the web. */
export function fontField(label: string, { value, write }: Property<string>, options: FontOptions): unknown {
  const shown = value === undefined ? 'Mixed' : value || (options.whenEmpty ?? '');
  if (value) void whenSheetReady(value);
  const open = ({ currentTarget }: Event) => pickFont(currentTarget as HTMLElement, value, write, options);
  return html`<button type="button" class="qz-field is-wide" aria-label="${label}: ${shown}" aria-haspopup="dialog" @click=${open}>
    <span class="qz-grow qz-clip ${value ? '' : 'qz-quiet'}" style=${value ? inFamily(value) : nothing}>${shown}</span>${icon('chevron-right')}
  </button>`;
}

const inFamily = (family: string) => `font-family: ${quotedFamily(family)}, sans-serif`;

/** The directory of web fonts is there a little later, or not at all. */
function pickFont(anchor: HTMLElement, present: string | undefined, take: (family: string) => void, options: FontOptions): void {
  const { whenEmpty, used = [], usedTitle, takes = () => true, takesOthers = false } = options;
  const element = popoverElement('Fonts', 'qz-fonts');
  const lifetime = openPopover(anchor, element);
  if (!lifetime) return;
  const choose = (family: string) => {
    closePopover(anchor);
    take(family);
  };
  const row = ({ family, title }: Row) => {
    if (title) return html`<h3 class="qz-group-head">${title}</h3>`;
    return html`<button type="button" class="qz-row" aria-current=${family === present ? 'true' : nothing} @click=${() => choose(family)}>
      ${family ? fontSample(family) : html`<span class="qz-clip">${whenEmpty}</span>`}
    </button>`;
  };
  const list = new LongList<Row>({ label: 'Fonts', item: row, key: (each) => JSON.stringify(each) }, lifetime);
  let [search, isWaiting] = ['', true];
  let families = [...(whenEmpty === undefined ? [] : ['']), ...(usedTitle ? [] : used)];
  const found = (names: readonly string[]) => {
    const words = search.trim();
    return names.filter((family) => matchesSearch(family || whenEmpty || '', words));
  };
  const note = () => {
    if (!takesOthers) return 'No font has this name.';
    return search.trim() ? `Press Enter to use “${search.trim()}” from Google Fonts.` : 'Type a Google Fonts name and press Enter.';
  };
  const draw = () => {
    const [ownFound, allFound] = [usedTitle ? found(used) : [], found(families)];
    const write = (text: string) => {
      search = text;
      draw();
    };
    render(
      html`<div @keydown=${useKey}>${searchField('Search fonts', { value: search, write })}</div>
        <div class="qz-scroll">
          ${list.element}${allFound.length > 0 || isWaiting ? nothing : html`<p class="qz-quiet">${note()}</p>`}
          ${isWaiting ? [html`<p class="qz-quiet">Loading fonts…</p>`, skeleton()] : nothing}
        </div>`,
      element,
    );
    const own = ownFound.map((family) => ({ family, isUsed: true }));
    const titled = own.length > 0 ? [{ family: '', title: usedTitle ?? '' }, ...own, { family: '', title: 'All fonts' }] : [];
    list.items = [...titled, ...allFound.map((family) => ({ family }))];
  };
  /** What is typed as a whole, or else the first that it is a part of. */
  const useKey = (event: KeyboardEvent) => {
    const name = search.trim();
    if (event.key !== 'Enter' || !name) return;
    event.preventDefault();
    const all = [...used, ...families];
    const known = all.find((family) => family.toLowerCase() === name.toLowerCase()) ?? found(all)[0];
    if (known !== undefined) choose(known);
    else if (takesOthers && takes(name)) choose(name);
  };
  draw();
  element.querySelector('input')?.focus();
  const add = (names: readonly string[]) => {
    isWaiting = false;
    families = [...new Set([...families, ...names.filter(takes)])];
    if (!lifetime.aborted) draw();
  };
  fetchWebFamilies().then(
    (all) => add(all.map(({ family }) => family)),
    () => add([]),
  );
}
