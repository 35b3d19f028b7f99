import './tile-grid.css';
import { html, nothing, render, type TemplateResult } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { icon } from '../../icons.ts';

export interface TileGroup<Item> {
  /** The heading; without it the group has no head. */
  readonly title?: string;
  readonly items: readonly Item[];
  /** Stands at the end of its head. */
  readonly action?: unknown;
  /** The least width of a tile, and its height. */
  readonly size: readonly [width: number, height: number];
}

export interface TileOptions<Item> {
  readonly label: string;
  readonly name: (item: Item) => string;
  readonly face: (item: Item) => unknown;
  /** A double click takes it once. */
  readonly take: (item: Item) => unknown;
  /** The `pointerdown` of a tile that can be dragged elsewhere. */
  readonly press?: (event: PointerEvent, item: Item) => void;
  readonly isCurrent?: (item: Item) => boolean;
  /** A small button over a tile, where it needs one. */
  readonly tool?: (item: Item) => unknown;
  /** The last tiles have come near: there may be more to fetch. */
  readonly nearEnd?: () => unknown;
}

/** A head has no items. */
interface Row<Item> {
  readonly group: TileGroup<Item>;
  readonly items: readonly Item[];
  readonly columns: number;
  readonly top: number;
  readonly height: number;
}

const headHeight = 32;
/** How far outside the view tiles are drawn, and so their pictures fetched. */
const margin = 100;

/** Thousands of small pictures in groups that fold. It scrolls itself, and only the rows near the view exist. */
export class TileGrid<Item> {
  readonly element = Object.assign(document.createElement('div'), { className: 'qz-tiles qz-scroll', role: 'group' });
  private groups: readonly TileGroup<Item>[] = [];
  private rows: Row<Item>[] = [];
  private readonly folded = new Set<string | undefined>();
  private scrolled = 0;

  constructor(private readonly options: TileOptions<Item>) {
    const { element } = this;
    element.ariaLabel = options.label;
    element.addEventListener('keydown', (event) => this.useKey(event));
    element.addEventListener('scroll', () => {
      this.scrolled = element.scrollTop;
      this.draw();
    });
    // Also when it comes back to the window, where it has lost its scroll position.
    new ResizeObserver(() => element.clientWidth > 0 && this.layOut()).observe(element);
  }

  /** Shows these from their beginning. Which groups are folded stays, unless their titles are given. */
  show(groups: readonly TileGroup<Item>[], folded?: Iterable<string>): void {
    if (folded) this.folded.clear();
    for (const title of folded ?? []) this.folded.add(title);
    this.scrolled = 0;
    this.update(groups);
  }

  /** Shows these at the place where the user is. */
  update(groups: readonly TileGroup<Item>[]): void {
    this.groups = groups;
    this.layOut();
  }

  /** Folds all groups, or opens them when all are folded. */
  toggleGroups(): void {
    const titles = this.groups.flatMap(({ title }) => title ?? []);
    if (titles.every((title) => this.folded.has(title))) this.folded.clear();
    else for (const title of titles) this.folded.add(title);
    this.layOut();
  }

  /** The `keydown` of a search field above it: the arrow leads down to the tiles, and Enter takes the first. */
  readonly followSearch = (event: KeyboardEvent): void => {
    const first = this.rows.find(({ items }) => items.length > 0);
    if (!first || !(event.target instanceof HTMLInputElement) || event.target.type !== 'search') return;
    if (event.key === 'ArrowDown') this.focus(this.rows.indexOf(first), 0);
    else if (event.key === 'Enter' && event.target.value.trim()) this.options.take(first.items[0] as Item);
    else return;
    event.preventDefault();
  };

  private layOut(): void {
    const width = this.element.clientWidth - 8;
    let top = 0;
    this.rows = [];
    const add = (row: Omit<Row<Item>, 'top'>) => {
      this.rows.push({ ...row, top });
      top += row.height;
    };
    for (const group of width > 0 ? this.groups : []) {
      const { title, items, size } = group;
      const columns = Math.max(1, Math.floor(width / size[0]));
      if (title) add({ group, items: [], columns, height: headHeight });
      if (this.folded.has(title)) continue;
      for (let at = 0; at < items.length; at += columns) add({ group, items: items.slice(at, at + columns), columns, height: size[1] });
    }
    this.draw();
    this.element.scrollTop = this.scrolled;
  }

  private draw(): void {
    const [from, to] = [this.scrolled - margin, this.scrolled + this.element.clientHeight + margin];
    const near = [...this.rows.entries()].filter(([, { top, height }]) => top + height > from && top < to);
    const [stop] = near.find(([, { top, items }]) => items.length > 0 && top >= this.scrolled) ?? [];
    const last = this.rows.at(-1);
    const rows = repeat(
      near,
      ([index, { group, items }]) => items[0] ?? group.title ?? index,
      ([index, row]) => (row.items.length > 0 ? this.tiles(row, index, index === stop) : this.head(row)),
    );
    render(html`<div style="height: ${last ? last.top + last.height + 8 : 0}px">${rows}</div>`, this.element);
    if (last && last.top < to) this.options.nearEnd?.();
  }

  private head({ group: { title, action }, top, height }: Row<Item>): TemplateResult {
    const fold = () => {
      if (!this.folded.delete(title)) this.folded.add(title);
      this.layOut();
    };
    return html`<div class="qz-tiles-row is-head" style="top: ${top}px; height: ${height}px">
      <button class="qz-row" aria-expanded=${!this.folded.has(title)} @click=${fold}>
        <span class="qz-clip">${title}</span>${icon('chevron-down')}
      </button>
      ${action ?? nothing}
    </div>`;
  }

  /** The Tab key stops at one tile, and arrow keys go on from there. */
  private tiles({ items, columns, top, height }: Row<Item>, index: number, isTabStop: boolean): TemplateResult {
    const { name, face, take, press, isCurrent, tool } = this.options;
    const tile = (item: Item, column: number) => {
      const button = tileButton(item, column);
      return tool ? html`<div class="qz-tile-place">${button}${tool(item)}</div>` : button;
    };
    const tileButton = (item: Item, column: number) =>
      html`<button
        class="qz-tile"
        data-tooltip
        aria-label=${name(item)}
        aria-current=${isCurrent?.(item) || nothing}
        tabindex=${isTabStop && column === 0 ? 0 : -1}
        @pointerdown=${(event: PointerEvent) => press?.(event, item)}
        @click=${({ detail }: MouseEvent) => detail < 2 && take(item)}
      >
        ${face(item)}
      </button>`;
    return html`<div class="qz-tiles-row" data-row=${index} style="top: ${top}px; height: ${height}px; --columns: ${columns}">${items.map(tile)}</div>`;
  }

  private useKey(event: KeyboardEvent): void {
    const holder = (event.target as HTMLElement).closest<HTMLElement>('[data-row]');
    const [down, across] = steps[event.key] ?? [];
    if (!holder || down === undefined || across === undefined) return;
    event.preventDefault();
    event.stopPropagation();
    let index = Number(holder.dataset.row);
    const column = [...holder.querySelectorAll('.qz-tile')].indexOf(event.target as Element) + across;
    const step = down || (this.rows[index]?.items[column] === undefined ? across : 0);
    do index += step;
    while (this.rows[index]?.items.length === 0);
    if (across && step) this.focus(index, across > 0 ? 0 : Infinity);
    else this.focus(index, column);
  }

  private focus(index: number, column: number): void {
    const row = this.rows[index];
    if (!row) return;
    this.scrolled = Math.min(row.top, Math.max(this.scrolled, row.top + row.height - this.element.clientHeight));
    this.element.scrollTop = this.scrolled;
    this.draw();
    this.element.querySelectorAll<HTMLElement>(`[data-row="${index}"] .qz-tile`)[Math.min(column, row.items.length - 1)]?.focus();
  }
}

const steps: Record<string, [down: number, across: number]> = {
  ArrowUp: [-1, 0],
  ArrowDown: [1, 0],
  ArrowLeft: [0, -1],
  ArrowRight: [0, 1],
};
