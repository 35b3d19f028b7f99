import { html, render } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { clamp } from '#contract/clamp.ts';

export interface LongListOptions<Item> {
  /** Names the list to a screen reader. */
  label: string;
  /** The first control in it opens the item: arrow keys go from one to the next. */
  item: (item: Item) => unknown;
  /** What stays when an item is fetched again, so that the focus stays on it. */
  key?: (item: Item) => unknown;
  /** Side by side instead of below each other. */
  cards?: boolean;
}

const control = 'a, button, [tabindex="0"]';

/**
 * Thousands of items of one height, of which only those in view exist. Put its `element` into the page,
 * below or above other things: it follows whatever scrolls.
 */
export class LongList<Item> {
  readonly element = document.createElement('div');
  readonly #options: LongListOptions<Item>;
  #items: readonly Item[] = [];
  #itemHeight = 0;
  #drawn = '';

  constructor(options: LongListOptions<Item>, lifetime: AbortSignal) {
    this.#options = options;
    const { element } = this;
    element.className = options.cards ? 'qz-long-list qz-cards' : 'qz-long-list';
    element.role = 'list';
    element.ariaLabel = options.label;
    element.addEventListener('keydown', (event) => this.#useKey(event), { signal: lifetime });
    document.addEventListener('scroll', () => String(this.#range) !== this.#drawn && this.redraw(), {
      capture: true,
      passive: true,
      signal: lifetime,
    });
    const observer = new ResizeObserver(() => this.redraw());
    observer.observe(element);
    lifetime.addEventListener('abort', () => observer.disconnect());
  }

  get items(): readonly Item[] {
    return this.#items;
  }
  set items(items: readonly Item[]) {
    const at = this.#focusedIndex;
    const focused = this.#items[at];
    this.#items = items;
    this.redraw();
    if (focused === undefined || this.#focusedIndex >= 0) return;
    // The focus follows its item, or goes to the one that takes its place.
    const place = items.findIndex((item) => this.#key(item) === this.#key(focused));
    this.#focus(place < 0 ? at : place);
  }

  redraw(): void {
    if (!this.element.checkVisibility()) return;
    this.#draw();
    const height = this.element.firstElementChild?.clientHeight;
    if (!height || height === this.#itemHeight) return;
    this.#itemHeight = height;
    this.#draw();
  }

  /** Scrolls to the item and gives it the focus. */
  focusItem(index: number): void {
    this.#focus(index)?.scrollIntoView({ block: 'nearest' });
  }

  #focus(index: number): Element | null {
    const at = clamp(index, 0, this.#items.length - 1);
    this.#draw(at);
    const element = this.element.querySelector(`[data-index="${at}"]`);
    element?.querySelector<HTMLElement>(control)?.focus({ preventScroll: true });
    return element;
  }

  #key(item: Item): unknown {
    return this.#options.key ? this.#options.key(item) : item;
  }

  get #columns(): number {
    if (!this.#options.cards) return 1;
    const widths = getComputedStyle(this.element).gridTemplateColumns.split(' ');
    return widths.filter((width) => width !== '0px').length;
  }

  /** The first item in view and the one after the last, with two rows more on both sides. */
  get #range(): [first: number, end: number] {
    const columns = this.#columns;
    const { top } = this.element.getBoundingClientRect();
    const rowHeight = (this.#itemHeight || 200) + (Number.parseFloat(getComputedStyle(this.element).rowGap) || 0);
    const first = Math.max(0, Math.floor(-top / rowHeight) - 2) * columns;
    return [first, Math.max(1, Math.ceil((innerHeight - top) / rowHeight) + 2) * columns];
  }

  /** `kept` is drawn in any case, like the item with the focus. */
  #draw(kept = this.#focusedIndex): void {
    const items = this.#items;
    const columns = this.#columns;
    const [first, end] = this.#range;
    this.#drawn = String([first, end]);
    const shown = items.slice(first, end).map((item, index) => ({ item, index: first + index }));
    const keptItem = items[kept];
    if (keptItem !== undefined && kept < first) shown.unshift({ item: keptItem, index: kept });
    if (keptItem !== undefined && kept >= end) shown.push({ item: keptItem, index: kept });

    const { item: template } = this.#options;
    const place = (index: number) => `grid-area: ${Math.floor(index / columns) + 1} / ${(index % columns) + 1}`;
    const cell = ({ item, index }: { item: Item; index: number }) =>
      html`<div role="listitem" aria-setsize=${items.length} aria-posinset=${index + 1} data-index=${index} style=${place(index)}>
        ${template(item)}
      </div>`;
    const rows = Math.ceil(items.length / columns);
    this.element.style.gridTemplateRows = rows > 0 ? `repeat(${rows}, ${this.#itemHeight || 200}px)` : 'none';
    render(
      repeat(shown, ({ item }) => this.#key(item), cell),
      this.element,
    );
  }

  get #focusedIndex(): number {
    const item = this.element.contains(document.activeElement) && document.activeElement?.closest<HTMLElement>('[data-index]');
    return item ? Number(item.dataset.index) : -1;
  }

  #useKey(event: KeyboardEvent): void {
    const at = this.#focusedIndex;
    const isOnItem = event.target === this.element.querySelector(`[data-index="${at}"]`)?.querySelector(control);
    const columns = this.#columns;
    const targets: Record<string, number> = {
      ArrowRight: at + 1,
      ArrowLeft: at - 1,
      ArrowDown: at + columns,
      ArrowUp: at - columns,
      Home: 0,
      End: this.#items.length - 1,
    };
    const target = targets[event.key];
    if (!isOnItem || target === undefined || event.altKey) return;
    event.preventDefault();
    event.stopPropagation();
    if (target >= 0 && target < this.#items.length) this.focusItem(target);
  }
}
