import { clamp } from '#contract/clamp.ts';
import { focusCanvas, restShortcuts, wakeShortcuts } from '../canvas-focus.ts';
import { isMenuKey } from '../menu.ts';
import type { TreeItem } from './tree-model.ts';
import { type Drop, type TreeLook, TreeView } from './tree-view.ts';

export type { TreeItem, TreeRow } from './tree-model.ts';

/** The tree reports what the user does, never what the code asks of it. */
export interface TreeOptions<Item extends TreeItem> extends TreeLook<Item> {
  /** Other items are selected now; `last` is the one that the user chose. */
  onSelect?: (items: Item[], last: Item) => void;
  /** Given, items are renamed in place, by F2 or a double click. */
  onRename?: (item: Item, name: string) => void;
  canRename?: (item: Item) => boolean;
  /** A cleared name is one too: `onRename` gets the empty text. */
  canBeUnnamed?: boolean;
  /** The user presses the key for it. */
  onDelete?: (items: Item[]) => void;
  /** Given, items move by dragging, and by Alt with an arrow key. They are in their new place when it is called. */
  onMove?: (items: Item[], parent: Item | undefined) => void;
  /** Asked when a drag starts. */
  canDrag?: (items: Item[]) => boolean;
  /** Asked for each place that the items could go to; at the root there is no parent. */
  canMove?: (items: Item[], parent: Item | undefined) => boolean;
  /** What is dropped on an item comes first in it, and not last. */
  takesFirst?: boolean;
  /** Items can be moved while a filter hides some of them, too. */
  movesFound?: boolean;
  /** The arrow keys select the next item, and not only go there. */
  selectsByArrows?: boolean;
}

/** Items in items, of which only the rows in view exist: thousands cost as little as twenty. */
export class Tree<Item extends TreeItem> extends TreeView<Item> {
  private dragged: Item[] = [];
  /** The item at which a selection by Shift begins. */
  private rangeStart: Item | undefined;
  /** Ends the renaming that goes on. Without a name the item keeps its old one. */
  private endRename: ((name?: string) => void) | undefined;

  /** Whether the active item was clicked: letters then go to the canvas. */
  private isByPointer = false;
  /** Whether the name that is written was begun from the list, by its key. */
  private isNamedByKey = false;

  constructor(private readonly options: TreeOptions<Item>) {
    super(options);
    const { element } = this;
    element.onfocus = () => {
      this.isByPointer = false;
      if (!this.active) this.activate(this.selected[0] ?? this.rows[0]?.item);
    };
    element.onkeydown = (event) => {
      if (event.target === element) this.useKey(event);
      else if (this.renamed) this.useNameKey(event);
    };
    element.onclick = (event) => this.click(event);
    element.ondblclick = (event) => !isOnControl(event) && this.rename(this.itemAt(event)?.id ?? '');
    element.ondragstart = (event) => this.startDrag(event);
    element.ondragover = (event) => this.dragOver(event);
    element.ondragleave = () => this.showDrop(undefined);
    element.ondragend = () => this.endDrag();
    element.ondrop = () => this.drop && this.move(this.dragged, this.drop.parent, this.drop.before);
  }

  override redraw(): void {
    super.redraw();
    // Somebody else may have taken the item away.
    if (this.renamed !== undefined && !this.find(this.renamed)) this.endRename?.();
  }

  /** Starts the renaming in place. */
  rename(id: string): void {
    const item = this.find(id)?.item;
    if (!item || !this.options.onRename || this.options.canRename?.(item) === false) return;
    const editing = new AbortController();
    restShortcuts();
    this.renamed = id;
    this.isNamedByKey = false;
    this.reveal(id);
    const field = this.element.querySelector('input');
    field?.select();
    this.endRename = (name) => {
      this.endRename = undefined;
      this.renamed = undefined;
      editing.abort();
      wakeShortcuts();
      // Not at once: the field may be leaving because the tree is being drawn.
      this.redraw();
      const renamed = this.find(id)?.item;
      if (name === undefined || !renamed || name === renamed.label || (name === '' && !this.options.canBeUnnamed)) return;
      renamed.label = name;
      this.options.onRename?.(renamed, name);
    };
    field?.addEventListener('blur', () => this.endRename?.(field.value.trim()), { signal: editing.signal });
  }

  /** What a pointer event is on, or the menu key, for listeners of your own on `element`. */
  itemAt(event: Event): Item | undefined {
    const { target } = event;
    if (target === this.element && isMenuKey(event as MouseEvent)) return this.active;
    const id = (target as Element).closest<HTMLElement>('[data-id]')?.dataset.id;
    return id === undefined ? undefined : this.find(id)?.item;
  }

  private click(event: MouseEvent): void {
    const item = this.itemAt(event);
    if (!item || (event.target as Element).closest('button, input')) return;
    this.isByPointer = true;
    this.activate(item);
    if (isOnControl(event) && item.children?.length) this.toggle(item, event.altKey);
    else this.choose(item, event);
  }

  /** Opens or closes an item. `isDeep`, by Alt, does so with all that lies in it. */
  private toggle(item: Item, isDeep: boolean): void {
    const isOpen = !this.isOpen(item);
    const inside = isDeep ? this.flat().filter((row) => row.item !== item && this.isWithin(row.item, [item])) : [];
    for (const each of [item, ...inside.map((row) => row.item)]) if (each.children?.length) this.setOpen(each, isOpen);
  }

  private choose(item: Item, { shiftKey, ctrlKey, metaKey }: Pick<MouseEvent, 'shiftKey' | 'ctrlKey' | 'metaKey'>): void {
    const items = this.rows.map((row) => row.item);
    // The items may have come anew since.
    const start = items.find(({ id }) => id === this.rangeStart?.id);
    const ends = [item, start ?? item].map((end) => items.indexOf(end)).sort((a, b) => a - b);
    const isRange = shiftKey && start !== undefined && !this.options.single;
    const isToggle = (ctrlKey || metaKey) && !this.options.single;
    if (!isRange) this.rangeStart = item;
    let chosen = [item];
    if (isRange) chosen = items.slice(ends[0], (ends[1] ?? 0) + 1);
    else if (isToggle) chosen = this.isSelected(item) ? this.selected.filter((other) => other !== item) : [...this.selected, item];
    this.select(chosen.map(({ id }) => id));
    this.options.onSelect?.(this.selected, item);
  }

  private useKey(event: KeyboardEvent): void {
    const { rows, active: item } = this;
    // The row under the pointer shows its buttons too, and may come first.
    if (event.key === 'Tab' && !event.shiftKey) {
      const button = this.element.querySelector<HTMLElement>('.is-active button:enabled');
      button?.focus();
      if (button?.matches(':focus')) event.preventDefault();
      return;
    }
    // In a dialog that asks for one item, Enter first chooses it, and then ends the dialog.
    if (event.key === 'Enter' && this.options.single && item && item === this.selected[0] && this.element.closest('dialog')) return;
    const at = rows.findIndex((row) => row.item === item);
    const go = (index: number) => {
      const next = rows[clamp(index, 0, rows.length - 1)]?.item;
      this.activate(next);
      if (next && (event.shiftKey || this.options.selectsByArrows)) this.choose(next, event);
    };
    const startsWithKey = (row: { item: Item }) => row.item.label.toLowerCase().startsWith(event.key.toLowerCase());
    const page = Math.floor(this.element.clientHeight / this.rowHeight);
    const keys: Record<string, () => void> = {
      ArrowDown: () => go(at + 1),
      ArrowUp: () => go(at - 1),
      PageDown: () => go(at + page),
      PageUp: () => go(at - page),
      Home: () => go(0),
      End: () => go(rows.length - 1),
      ArrowRight: () => item?.children?.length && (this.isOpen(item) ? go(at + 1) : this.setOpen(item, true)),
      ArrowLeft: () => {
        if (item?.children?.length && this.isOpen(item)) this.setOpen(item, false);
        else if (rows[at]?.parent) this.activate(rows[at].parent);
      },
      Enter: () => item && this.choose(item, event),
      ' ': () => item && this.choose(item, event),
      F2: () => {
        if (item) this.rename(item.id);
        this.isNamedByKey = true;
      },
      ...(this.options.onDelete && { Delete: () => this.options.onDelete?.(this.selected) }),
    };
    const isLetter = event.key.length === 1 && !event.ctrlKey && !event.metaKey;
    // Beside a canvas letters choose its tools, and Space moves it, until one goes through the list by keys.
    if (isLetter && this.isByPointer && this.element.closest('.qz-side')) {
      focusCanvas(this.element);
      return;
    }
    const findLetter = () => this.activate([...rows.slice(at + 1), ...rows].find(startsWithKey)?.item ?? item);
    const use = event.altKey ? this.moves()[event.key] : (keys[event.key] ?? (isLetter ? findLetter : undefined));
    // A command such as Ctrl+V is for the canvas, and so is the letter after it.
    if (!use) return;
    this.isByPointer = false;
    event.preventDefault();
    event.stopPropagation();
    use();
  }

  /** Enter keeps the new name, Escape the old one. */
  private useNameKey(event: KeyboardEvent): void {
    event.stopPropagation();
    if (event.key !== 'Enter' && event.key !== 'Escape') return;
    // Enter would also press the button of what the new name has opened.
    event.preventDefault();
    const name = event.key === 'Enter' ? (event.target as HTMLInputElement).value.trim() : undefined;
    const { endRename } = this;
    this.endRename = undefined;
    this.focus();
    endRename?.(name);
    // A user who has just named a new page goes on with the page.
    if (!this.isNamedByKey && this.element.closest('.qz-side')) focusCanvas(this.element);
  }

  /** What Alt and an arrow do: up and down among the siblings, into the one above, out behind the parent. */
  private moves(): Record<string, () => void> {
    const row = this.active && this.find(this.active.id);
    if (!row || (this.filter && !this.options.movesFound)) return {};
    const { item, parent, siblings } = row;
    const at = siblings.indexOf(item);
    const outer = parent && this.find(parent.id);
    return {
      ArrowUp: () => at > 0 && this.move([item], parent, siblings[at - 1]),
      ArrowDown: () => at < siblings.length - 1 && this.move([item], parent, siblings[at + 2]),
      ArrowRight: () => at > 0 && this.move([item], siblings[at - 1], undefined),
      ArrowLeft: () => outer && this.move([item], outer.parent, outer.siblings[outer.siblings.indexOf(outer.item) + 1]),
    };
  }

  private canMove(items: Item[], parent: Item | undefined): boolean {
    return !this.isWithin(parent, items) && this.options.canMove?.(items, parent) !== false;
  }

  private move(items: Item[], parent: Item | undefined, before: Item | undefined): void {
    this.drop = undefined;
    if (!this.options.onMove || !this.canMove(items, parent)) return;
    this.place(items, parent, before);
    this.activate(items[0]);
    this.options.onMove(items, parent);
  }

  private startDrag(event: DragEvent): void {
    const item = this.itemAt(event);
    if (!item) return;
    // What is scrolled out of view leaves the page, and its drag would end unheard.
    this.activate(item);
    const chosen = this.isSelected(item) ? this.selected : [item];
    // What lies in a dragged item moves with it.
    this.dragged = chosen.filter((each) => !this.isWithin(this.find(each.id)?.parent, chosen));
    const isHeldBack = this.filter !== undefined && !this.options.movesFound;
    const isRefused = !this.options.onMove || isHeldBack || this.options.canDrag?.(this.dragged) === false;
    if (isRefused) event.preventDefault();
    else event.dataTransfer?.setData('text/plain', this.dragged.map(({ label }) => label).join('\n'));
  }

  private endDrag(): void {
    this.dragged = [];
    this.showDrop(undefined);
  }

  private dragOver(event: DragEvent): void {
    const drop = this.dropAt(event);
    this.showDrop(drop);
    if (drop) event.preventDefault();
  }

  private showDrop(drop: Drop<Item> | undefined): void {
    if (drop?.over === this.drop?.over && drop?.side === this.drop?.side) return;
    this.drop = drop;
    this.draw();
  }

  /** The upper and lower edge of a row are places beside it, its middle is the place in it. */
  private dropAt(event: DragEvent): Drop<Item> | undefined {
    const item = this.itemAt(event);
    const row = item ? this.find(item.id) : this.rows.at(-1);
    if (!row || this.dragged.length === 0) return undefined;
    const { item: over, parent, siblings } = row;
    const allowed = (drop: Drop<Item>) => (this.canMove(this.dragged, drop.parent) ? drop : undefined);
    if (!item) return allowed({ parent: undefined, before: undefined, over, side: 'after' });

    const { top, height } = ((event.target as Element).closest('[data-id]') as Element).getBoundingClientRect();
    const share = (event.clientY - top) / height;
    const edge = this.canMove(this.dragged, over) ? 0.25 : 0.5;
    if (share < edge) return allowed({ parent, before: over, over, side: 'before' });
    if (share < 1 - edge) return { parent: over, before: this.options.takesFirst ? over.children?.[0] : undefined, over, side: 'into' };
    const isOpenParent = over.children?.length && this.isOpen(over);
    if (isOpenParent) return allowed({ parent: over, before: over.children?.[0], over, side: 'after' });
    return allowed({ parent, before: siblings[siblings.indexOf(over) + 1], over, side: 'after' });
  }
}

const isOnControl = ({ target }: Event): boolean => (target as Element).closest('button, input, .qz-tree-toggle') !== null;
