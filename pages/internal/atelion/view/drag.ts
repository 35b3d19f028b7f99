import { inNextFrame } from '#common/utils/next-frame.ts';
import { announce } from '#common/widgets/announce.ts';
import type { LongList } from '#common/widgets/lists/long-list.ts';

export interface DragOptions<Item> {
  /** What puts the item before or after another of the same list; nothing while the list keeps its order. */
  reorder: (item: Item, target: Item, side: Side) => (() => void) | undefined;
  /** What happens when something of another list is dropped on an item; nothing when it may not lie there. */
  receive?: (dragged: unknown, target: Item) => (() => void) | undefined;
}
/** A list may be fetched again during a drag: only the id of an item stays. */
type Listed = { id: string };
type Side = 'before' | 'after';

let dragged: { item: Listed; list: object } | undefined;

/** The item that is being dragged, for places outside of the lists that take a drop. */
export const draggedItem = (): unknown => dragged?.item;

/**
 * Lets the user drag the items of a long list, into another order and onto the items of other lists.
 * An item whose template has `draggable="true"` follows the pointer; Alt with an arrow key moves it by one.
 */
export function dragItems<Item extends Listed>(list: LongList<Item>, { reorder, receive }: DragOptions<Item>, lifetime: AbortSignal): void {
  const { element } = list;
  let marked: HTMLElement | undefined;
  const cellOf = ({ target }: Event) => (target as Element).closest<HTMLElement>('[data-index]') ?? undefined;
  const itemOf = (cell: HTMLElement | undefined) => list.items[Number(cell?.dataset.index ?? -1)];
  const mark = (cell?: HTMLElement, place = '') => {
    if (marked !== cell) delete marked?.dataset.drop;
    marked = cell;
    if (cell) cell.dataset.drop = place;
  };

  /** What a drop at this place would do, if anything. */
  const plan = (event: DragEvent): { cell: HTMLElement; place: string; run: () => void } | undefined => {
    const cell = cellOf(event);
    const target = itemOf(cell);
    if (!dragged || !cell || target === undefined || dragged.item.id === target.id) return undefined;
    if (dragged.list !== list) {
      const run = receive?.(dragged.item, target);
      return run && { cell, place: 'onto', run };
    }
    const item = dragged.item as Item;
    const side = sideOf(event, cell, element.classList.contains('qz-cards'));
    const run = reorder(item, target, side);
    return run && { cell, place: side, run };
  };

  const listeners: { [Name in 'dragstart' | 'dragover' | 'dragleave' | 'drop' | 'dragend']: (event: DragEvent) => void } = {
    dragstart(event) {
      const item = itemOf(cellOf(event));
      if (item === undefined) return;
      dragged = { item, list };
      if (event.dataTransfer) event.dataTransfer.effectAllowed = 'move';
    },
    dragover(event) {
      const planned = plan(event);
      mark(planned?.cell, planned?.place);
      if (planned) event.preventDefault();
    },
    dragleave({ relatedTarget }) {
      if (!element.contains(relatedTarget as Node)) mark();
    },
    drop(event) {
      event.preventDefault();
      plan(event)?.run();
      mark();
      dragged = undefined;
    },
    dragend() {
      dragged = undefined;
    },
  };
  for (const [type, listener] of Object.entries(listeners)) element.addEventListener(type, listener as EventListener, { signal: lifetime });

  const useKey = (event: KeyboardEvent) => {
    const step = event.altKey ? { ArrowUp: -1, ArrowLeft: -1, ArrowDown: 1, ArrowRight: 1 }[event.key] : undefined;
    const at = Number(cellOf(event)?.dataset.index);
    const [item, target] = [list.items[at], list.items[at + (step ?? 0)]];
    if (!step || item === undefined || target === undefined) return;
    const run = reorder(item, target, step > 0 ? 'after' : 'before');
    if (!run) return;
    event.preventDefault();
    run();
    announce(`Moved to ${at + step + 1} of ${list.items.length}`);
    const follow = () => {
      const { activeElement } = document;
      const focused = itemOf(activeElement?.closest<HTMLElement>('[data-index]') ?? undefined);
      // An element that changes its place may lose the focus. Whoever has gone elsewhere meanwhile stays there.
      if (focused?.id === item.id || activeElement === document.body) list.focusItem(list.items.findIndex(({ id }) => id === item.id));
    };
    inNextFrame(() => inNextFrame(follow));
  };
  element.addEventListener('keydown', useKey, { signal: lifetime });
}

/** The list with the item taken out and put beside the target. */
export function placeBeside<Item extends Listed>(items: readonly Item[], item: Item, target: Item, side: Side): Item[] {
  const others = items.filter(({ id }) => id !== item.id);
  const place = others.findIndex(({ id }) => id === target.id) + (side === 'after' ? 1 : 0);
  return others.toSpliced(place, 0, ...items.filter(({ id }) => id === item.id));
}

function sideOf({ clientX, clientY }: DragEvent, cell: HTMLElement, isBesideOthers: boolean): Side {
  const { left, top, width, height } = cell.getBoundingClientRect();
  const isInFirstHalf = isBesideOthers ? clientX < left + width / 2 : clientY < top + height / 2;
  return isInFirstHalf ? 'before' : 'after';
}
