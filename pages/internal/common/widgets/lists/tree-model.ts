import type { IconName } from '../../icons.ts';

/** Extend it with what your tree keeps of an item: `interface PageItem extends TreeItem { page: QZ_Page }`. */
export interface TreeItem {
  readonly id: string;
  label: string;
  icon?: IconName;
  children?: this[];
}

export interface TreeRow<Item> {
  readonly item: Item;
  /** Missing at the root. */
  readonly parent: Item | undefined;
  readonly depth: number;
  /** The siblings, the item included. */
  readonly siblings: Item[];
}

/** The items of a tree, with those that are open, selected and active. */
export abstract class TreeModel<Item extends TreeItem> {
  /** The item that keys act on. */
  protected active: Item | undefined;
  private ownItems: Item[] = [];
  private ownFilter: ((item: Item) => boolean) | undefined;
  /** The ids of items whose children do not show, also while the item itself is not in the tree. */
  closedIds = new Set<string>();
  private selectedIds = new Set<string>();

  private allRows: Map<string, TreeRow<Item>> | undefined;
  private openRows: TreeRow<Item>[] | undefined;

  protected abstract drawLater(): void;

  /** Shows the tree anew with the next frame; call it after a change inside `items`. */
  redraw(): void {
    this.allRows = undefined;
    this.openRows = undefined;
    this.drawLater();
  }

  get items(): Item[] {
    return this.ownItems;
  }
  /** What was selected, closed or active stays so where its id comes again. */
  set items(items: Item[]) {
    this.ownItems = items;
    this.redraw();
    this.active = this.active && this.find(this.active.id)?.item;
  }

  get filter(): ((item: Item) => boolean) | undefined {
    return this.ownFilter;
  }
  /** What matches shows with the items around it, closed or not. */
  set filter(matches: ((item: Item) => boolean) | undefined) {
    this.ownFilter = matches;
    this.redraw();
  }

  get selected(): Item[] {
    return this.flat()
      .map(({ item }) => item)
      .filter((item) => this.isSelected(item));
  }

  /** Selects these items, and no others. */
  select(ids: Iterable<string>): void {
    this.selectedIds = new Set(ids);
    this.redraw();
  }

  /** Every item in display order. */
  flat(): TreeRow<Item>[] {
    return [...this.index.values()];
  }

  find(id: string): TreeRow<Item> | undefined {
    return this.index.get(id);
  }

  expandAll(): void {
    this.closedIds.clear();
    this.redraw();
  }

  collapseAll(): void {
    for (const { item } of this.flat()) this.closedIds.add(item.id);
    this.redraw();
  }

  isSelected({ id }: Item): boolean {
    return this.selectedIds.has(id);
  }

  isOpen({ id }: Item): boolean {
    return this.filter !== undefined || !this.closedIds.has(id);
  }

  setOpen({ id }: Item, isOpen: boolean): void {
    if (isOpen) this.closedIds.delete(id);
    else this.closedIds.add(id);
    this.redraw();
  }

  /** What closed items hold, and what the filter leaves out, is missing. */
  protected get rows(): TreeRow<Item>[] {
    this.openRows ??= rowsOf(this.items, (item) => this.isOpen(item), this.filter);
    return this.openRows;
  }

  private get index(): Map<string, TreeRow<Item>> {
    this.allRows ??= new Map(rowsOf(this.items, () => true).map((row) => [row.item.id, row]));
    return this.allRows;
  }

  /** Puts the items before one of the parent's, or at its end. */
  protected place(moved: Item[], parent: Item | undefined, before: Item | undefined): void {
    const target: Item[] = parent ? childrenOf(parent) : this.items;
    const next = before && target.slice(target.indexOf(before)).find((item) => !moved.includes(item));
    for (const { item, siblings } of this.flat()) if (moved.includes(item)) siblings.splice(siblings.indexOf(item), 1);
    target.splice(next ? target.indexOf(next) : target.length, 0, ...moved);
    if (parent) this.setOpen(parent, true);
    this.redraw();
  }

  /** An item cannot lie in itself. */
  protected isWithin(item: Item | undefined, outer: Item[]): boolean {
    for (let inner = item; inner; inner = this.find(inner.id)?.parent) if (outer.includes(inner)) return true;
    return false;
  }
}

function childrenOf<Item extends TreeItem>(item: Item): Item[] {
  item.children ??= [];
  return item.children;
}

function rowsOf<Item extends TreeItem>(items: Item[], isOpen: (item: Item) => boolean, matches?: (item: Item) => boolean): TreeRow<Item>[] {
  const rows: TreeRow<Item>[] = [];
  const add = (siblings: Item[], parent: Item | undefined, depth: number) => {
    for (const item of siblings) {
      const count = rows.push({ item, parent, depth, siblings });
      if (item.children && isOpen(item)) add(item.children, item, depth + 1);
      if (matches && rows.length === count && !matches(item)) rows.pop();
    }
  };
  add(items, undefined, 0);
  return rows;
}
