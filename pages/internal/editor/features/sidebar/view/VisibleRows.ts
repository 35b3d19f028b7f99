import type { SlimProject } from '../records.ts';
import type { GroupView } from '../SidebarListing.ts';

/**
 * The heights of a row, and of the head of a group, each with the room below it, as in `sidebar.css`. Beside hundreds of spaces a pixel
 * counts.
 */
const rowHeight = 29;
const headHeight = 30;
/** How far around the view rows are drawn, in pixels. What stands between the groups has room in it, too. */
const margin = 1200;
/** How far around the view rows are drawn at first: the sidebar is there sooner. */
const firstMargin = 300;
/** A list that is no longer than this is drawn as a whole. */
const fewRows = 200;

/** A row, or so many that are left out; with the place of the first among all of its group. */
export type RowEntry<Row> = { readonly index: number } & ({ readonly row: Row } | { readonly height: number });

/** Draws only the rows of the sidebar that lie near the visible ones, of thousands; a gap keeps the place of the others. */
export class VisibleRows {
  private margin = firstMargin;
  private from = 0;
  private to = Number.POSITIVE_INFINITY;
  /** The position at which the next group begins. */
  private next = 0;
  /** The row with the focus, or with an open menu. */
  private held = '';
  private wanted: readonly (string | undefined)[] = [];

  constructor(private readonly element: HTMLElement) {}

  /** Call it before the groups are drawn, from the top, below so many other rows. Rows with a `wanted` id are there wherever they lie. */
  begin(groups: readonly GroupView[], wanted: readonly (string | undefined)[], rowsAbove: number): void {
    const isLong = groups.reduce((count, { items }) => count + items.length, 0) > fewRows;
    [this.from, this.to] = [0, Number.POSITIVE_INFINITY];
    if (isLong) {
      const { scrollTop, clientHeight } = this.list;
      this.from = scrollTop - this.margin;
      this.to = scrollTop + (clientHeight || innerHeight) + this.margin;
    }
    this.next = rowsAbove * rowHeight;
    this.wanted = wanted;
    const held = isLong && this.element.querySelector<HTMLElement>('.qzWSItem:is(:focus-within, :has([aria-expanded="true"]))');
    this.held = held ? `${held.dataset.gid} ${held.dataset.id}` : '';
  }

  entriesOf({ gid, items, expanded }: GroupView): RowEntry<SlimProject>[] {
    const top = this.next + headHeight;
    // An unfolded group without rows says so in one.
    this.next = top + Math.max(items.length, Number(expanded)) * rowHeight;
    const entries: RowEntry<SlimProject>[] = [];
    let left = 0;
    for (const [index, row] of items.entries()) {
      if (this.isDrawn(gid, row.id, index, top + index * rowHeight)) {
        if (left > 0) entries.push({ index: index - left, height: left * rowHeight });
        entries.push({ index, row });
        left = 0;
      } else left += 1;
    }
    if (left > 0) entries.push({ index: items.length - left, height: left * rowHeight });
    return entries;
  }

  /** The first one always is: Enter in the search opens it. */
  private isDrawn(gid: string, id: string, index: number, place: number): boolean {
    return index === 0 || (place >= this.from && place <= this.to) || this.wanted.includes(id) || this.held === `${gid} ${id}`;
  }

  /** False when the view has come near rows that are left out. */
  get isFilled(): boolean {
    // The browser would lay out the window only to be asked.
    if (this.to === Number.POSITIVE_INFINITY) return true;
    const { scrollTop, clientHeight, scrollHeight } = this.list;
    const [top, bottom] = [Math.max(0, scrollTop - this.margin / 2), Math.min(scrollHeight, scrollTop + clientHeight + this.margin / 2)];
    return top >= this.from && bottom <= this.to;
  }

  /** Has rows drawn before one scrolls to them, from the next time on. */
  widen(): void {
    this.margin = margin;
  }

  private get list(): Pick<Element, 'scrollTop' | 'clientHeight' | 'scrollHeight'> {
    return this.element.querySelector('.qzWSBody') ?? { scrollTop: 0, clientHeight: 0, scrollHeight: 0 };
  }
}
