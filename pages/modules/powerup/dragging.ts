import { noChange } from 'lit';
import { AsyncDirective } from 'lit/async-directive.js';
import { directive, type ElementPart } from 'lit/directive.js';
import Sortable from 'sortablejs';

/** Where an item was dropped, all by `data-id`: positions would be wrong after what co-editors did meanwhile. */
export interface Drop {
  readonly id: string;
  readonly listId: string;
  /** The items that follow it there, the nearest first. */
  readonly before: readonly string[];
}

export interface Dragging {
  readonly page: { readonly readonly: boolean; hold(isHeld: boolean): void };
  /** Items move between the lists of one group. */
  readonly group: string;
  /** Selectors: the items, and the part of one that drags it. */
  readonly draggable: string;
  readonly handle?: string;
  readonly drop: (drop: Drop) => void;
}

/** Puts an item into a list, as a drop says. */
export function insertAt<Item extends { id: string }>(list: Item[], item: Item, { before }: Pick<Drop, 'before'>): void {
  const following = new Set(before);
  const index = list.findIndex(({ id }) => following.has(id));
  list.splice(index < 0 ? list.length : index, 0, item);
}

let isDragOver = true;

/** From the start of a drag until the click that its end may cause has passed. */
export const wasDragged = (): boolean => !isDragOver;

class DraggingDirective extends AsyncDirective {
  private list!: HTMLElement;
  private dragging!: Dragging;
  private sortable: Sortable | undefined;

  render(_dragging: Dragging): unknown {
    return noChange;
  }

  override update({ element }: ElementPart, [dragging]: [Dragging]): unknown {
    Object.assign(this, { list: element, dragging });
    this.sortable ??= this.start();
    this.sortable.option('disabled', dragging.page.readonly);
    return noChange;
  }

  override disconnected(): void {
    this.sortable?.destroy();
    this.sortable = undefined;
  }

  private start(): Sortable {
    const { group, draggable, handle, page } = this.dragging;
    let next: Node | null = null;
    return Sortable.create(this.list, {
      ...{ group, draggable, handle, filter: 'input, textarea, button, a', preventOnFilter: false },
      // The browser's own drag would show the item at its full size, whatever the zoom.
      ...{ forceFallback: true, fallbackOnBody: true, fallbackTolerance: 3, emptyInsertThreshold: 32 },
      ...{ animation: 100, ghostClass: 'is-placeholder', fallbackClass: 'is-carried' },
      onChoose: ({ item }) => {
        next = item.nextSibling;
        page.hold(true);
      },
      onUnchoose: () => setTimeout(() => page.hold(false)),
      onStart: () => {
        isDragOver = false;
      },
      onEnd: ({ item, from, to, oldDraggableIndex, newDraggableIndex }) => {
        setTimeout(() => {
          isDragOver = true;
        });
        const ids = [...to.children].map((child) => child.getAttribute('data-id') ?? '');
        const id = item.dataset.id ?? '';
        // The template draws the new order itself, from the elements where it left them.
        from.insertBefore(item, next);
        page.hold(false);
        if (from !== to || oldDraggableIndex !== newDraggableIndex)
          this.dragging.drop({ id, listId: to.dataset.id ?? '', before: ids.slice(ids.indexOf(id) + 1) });
      },
    });
  }
}

/** Lets the user drag the children of a list, also into others: `<ul data-id=${id} ${dragging({ page, … })}>`. */
export const dragging = directive(DraggingDirective);
