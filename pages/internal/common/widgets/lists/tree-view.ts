import { html, nothing, render, type TemplateResult } from 'lit';
import { classMap } from 'lit/directives/class-map.js';
import { repeat } from 'lit/directives/repeat.js';
import { icon } from '../../icons.ts';
import { inNextFrame, notInNextFrame } from '../../utils/next-frame.ts';
import { type TreeItem, TreeModel, type TreeRow } from './tree-model.ts';

export interface TreeLook<Item> {
  /** Names the tree to a screen reader. */
  label: string;
  /** Small buttons behind the label, on the row under the pointer and the active one; those with `aria-pressed="true"` always show. */
  tools?: (item: Item) => unknown;
  /** Stands under the label where `rowHeight` leaves room, such as a picture. */
  below?: (item: Item) => unknown;
  /** Marks the item that shows elsewhere, such as the open page, whatever is selected. */
  isCurrent?: (item: Item) => boolean;
  /** Only one item can be selected. */
  single?: boolean;
  /** How many letters can be typed for a name. */
  nameLength?: number;
}

/** The target of a drag in a tree: before one of the parent's items, or at its end. */
export interface Drop<Item> {
  readonly parent: Item | undefined;
  readonly before: Item | undefined;
  readonly over: Item;
  readonly side: 'before' | 'after' | 'into';
}

const lineHeight = 29;
const margin = 4;
let treeCount = 0;

/** Draws the rows in view, whatever their number. */
export abstract class TreeView<Item extends TreeItem> extends TreeModel<Item> {
  /** Put it into the page; it scrolls, so what holds it gives it its height. */
  readonly element = document.createElement('div');
  protected drop: Drop<Item> | undefined;
  /** The id of the item whose name is being typed, also when the items come anew meanwhile. */
  protected renamed: string | undefined;
  private hinted: string | undefined;
  private readonly number = ++treeCount;
  private height = lineHeight;
  private readonly drawDue = () => this.draw();

  constructor(private readonly look: TreeLook<Item>) {
    super();
    const { element } = this;
    element.className = 'qz-tree qz-scroll';
    element.role = 'tree';
    element.ariaLabel = look.label;
    element.ariaMultiSelectable = String(!look.single);
    element.tabIndex = 0;
    element.onscroll = () => this.draw();
    new ResizeObserver(() => this.draw()).observe(element);
  }

  /** In pixels, for rows that hold more than a line. */
  get rowHeight(): number {
    return this.height;
  }
  set rowHeight(height: number) {
    this.height = height;
    this.redraw();
  }

  protected drawLater(): void {
    inNextFrame(this.drawDue);
  }

  /** Marks the row of an item that is pointed at elsewhere. */
  hint(id: string | undefined): void {
    if (id === this.hinted) return;
    this.hinted = id;
    this.drawLater();
  }

  get isRenaming(): boolean {
    return this.renamed !== undefined;
  }

  focus(): void {
    this.element.focus({ preventScroll: true });
  }

  /** Opens what is around the item, scrolls to it and makes it the one that keys act on. */
  reveal(id: string): void {
    const found = this.find(id);
    for (let parent = found?.parent; parent; parent = this.find(parent.id)?.parent) this.setOpen(parent, true);
    if (found) this.activate(found.item);
  }

  protected activate(item: Item | undefined): void {
    this.active = item;
    const top = this.rows.findIndex((row) => row.item === item) * this.height;
    const { element } = this;
    // The scroll range may still be that of fewer rows.
    this.draw();
    if (top >= 0) element.scrollTop = Math.min(top, Math.max(element.scrollTop, top + this.height + margin - element.clientHeight));
  }

  protected draw(): void {
    notInNextFrame(this.drawDue);
    const { element, rows, height, active } = this;
    const first = Math.floor(element.scrollTop / height) - 8;
    const last = Math.ceil((element.scrollTop + element.clientHeight) / height) + 8;
    const isShown = (row: TreeRow<Item>, index: number) => (index >= first && index <= last) || row.item === active;
    const shown = rows.flatMap((row, index) => (isShown(row, index) ? [{ row, index }] : []));
    const list = repeat(
      shown,
      ({ row }) => row.item.id,
      ({ row, index }) => this.row(row, index),
    );
    const none = this.filter && rows.length === 0 ? html`<p class="qz-quiet" role="none">Nothing found</p>` : nothing;
    render(html`<div role="none" style="height: ${rows.length * height}px">${list}</div>${none}`, element);
    if (active && shown.some(({ row }) => row.item === active)) element.setAttribute('aria-activedescendant', this.idOf(active));
    else element.removeAttribute('aria-activedescendant');
  }

  /** Two trees may show the same items. */
  private idOf({ id }: Item): string {
    return `qz-tree${this.number}-${id}`;
  }

  private row({ item, depth, siblings }: TreeRow<Item>, index: number): TemplateResult {
    const { drop, height, look } = this;
    const hasChildren = (item.children?.length ?? 0) > 0;
    const marks = {
      'is-active': item === this.active,
      'is-hinted': item.id === this.hinted,
      [`is-drop-${drop?.side}`]: drop?.over === item,
    };
    return html`<div
      class="qz-tree-item ${classMap(marks)}"
      id=${this.idOf(item)}
      role="treeitem"
      aria-label=${item.label}
      aria-level=${depth + 1}
      aria-setsize=${siblings.length}
      aria-posinset=${siblings.indexOf(item) + 1}
      aria-selected=${this.isSelected(item)}
      aria-current=${look.isCurrent?.(item) ? 'page' : nothing}
      aria-expanded=${hasChildren ? this.isOpen(item) : nothing}
      draggable=${item.id !== this.renamed}
      data-id=${item.id}
      style="top: ${index * height}px; height: ${height - 1}px; --depth: ${depth}"
    >
      <div class="qz-row">
        <i class="qz-tree-toggle">${hasChildren ? icon('chevron-down') : nothing}</i>${item.icon ? icon(item.icon) : nothing}
        ${item.id === this.renamed ? html`<input aria-label="Name" value=${item.label} maxlength=${look.nameLength ?? nothing} spellcheck="false" />` : html`<span class="qz-clip">${item.label}</span>`}
        ${look.tools?.(item)}
      </div>
      ${height > lineHeight ? look.below?.(item) : nothing}
    </div>`;
  }
}
