import { html, nothing, render } from 'lit';
import { icon } from '../icons.ts';
import { searchField } from '../widgets/controls.ts';
import type { Property } from '../widgets/fields/property.ts';
import { LongList } from '../widgets/lists/long-list.ts';
import { closePopover, openPopover, popoverElement } from '../widgets/popover.ts';
import { skeleton } from '../widgets/progress.ts';
import { quotedFamily, whenSheetReady } from './local-fonts.ts';
import { fetchWebFamilies } from './web-fonts.ts';

interface FontOptions {
  /** What an empty family stands for. */
  readonly whenEmpty: string;
  /** Offered first. */
  readonly used?: readonly string[];
  /** Which families of the directory are offered; without it, all. */
  readonly takes?: (family: string) => boolean;
}

/** A family, in its own letters, and the list of those of the web. */
export function fontField(label: string, { value, write }: Property<string>, options: FontOptions): unknown {
  const shown = value === undefined ? 'Mixed' : value || options.whenEmpty;
  if (value) void whenSheetReady(value);
  const open = ({ currentTarget }: Event) => pickFont(currentTarget as HTMLElement, value, write, options);
  return html`<button type="button" class="qz-field is-wide" aria-label="${label}: ${shown}" aria-haspopup="dialog" @click=${open}>
    <span class="qz-grow qz-clip ${value ? '' : 'qz-quiet'}" style=${value ? inFamily(value) : nothing}>${shown}</span>${icon('chevron-right')}
  </button>`;
}

const inFamily = (family: string) => `font-family: ${quotedFamily(family)}, sans-serif`;

/** The directory of web fonts is there a little later, or not at all. */
function pickFont(
  anchor: HTMLElement,
  present: string | undefined,
  take: (family: string) => void,
  { whenEmpty, used = [], takes = () => true }: FontOptions,
): void {
  const element = popoverElement('Fonts', 'qz-fonts');
  const lifetime = openPopover(anchor, element);
  if (!lifetime) return;
  const choose = (family: string) => {
    closePopover(anchor);
    take(family);
  };
  const row = (family: string) => {
    if (family) void whenSheetReady(family);
    const style = family ? inFamily(family) : nothing;
    return html`<button type="button" class="qz-row" aria-current=${family === present ? 'true' : nothing} @click=${() => choose(family)}>
      <span class="qz-clip" style=${style}>${family || whenEmpty}</span>
    </button>`;
  };
  const list = new LongList<string>({ label: 'Fonts', item: row, key: (family) => family }, lifetime);
  let [search, isWaiting] = ['', true];
  let families = ['', ...used];
  const draw = () => {
    const words = search.trim().toLowerCase();
    const found = families.filter((family) => (family || whenEmpty).toLowerCase().includes(words));
    const write = (text: string) => {
      search = text;
      draw();
    };
    const note = found.length > 0 || isWaiting ? nothing : html`<p class="qz-quiet">No font has this name.</p>`;
    render(
      html`${searchField('Search fonts', { value: search, write })}
        <div class="qz-scroll">${note}${list.element}${isWaiting ? skeleton() : nothing}</div>`,
      element,
    );
    list.items = found;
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
