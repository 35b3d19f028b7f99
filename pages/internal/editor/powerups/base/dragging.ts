import { areOverlapping } from '#common/utils/geometry.ts';
import type { ListDrop } from '#contract/powerups/lists.ts';
import { type Gesture, runGesture, type ScreenPoint } from '#stage/run-gesture.ts';
import type { PowerUp } from './PowerUp.ts';
import { boxInside, placeInside } from './places.ts';

/** How the items of a power-up are dragged: within which lists, and by which change they are dropped. */
export interface Dragging {
  /** The one of the `changes` that takes a `ListDrop`. */
  readonly change: string;
  /** Selectors of the items, and of the lists that they may go to; both carry their `data-id`. */
  readonly items: string;
  readonly lists: string;
  /** The one way in which it scrolls at an edge. */
  readonly scrolls?: 'y';
}

/** In milliseconds: what gives way, and what was dropped, moves to its place. */
const duration = 100;
/** How near to the edge of a list a dragged item scrolls it, in pixels of the list. */
const edge = 30;

/** Drags an item from its `pointerdown` on. */
export function dragItem(powerUp: PowerUp, press: PointerEvent, dragging: Dragging): void {
  const pressed = press.target as Element;
  const item = pressed.closest<HTMLElement>(dragging.items);
  if (!item || press.button !== 0 || powerUp.isReadonly || pressed.closest('button, input, textarea, a')) return;
  runGesture(press, powerUp.editor.lifetime, (from) => carryItem(powerUp, item, from, dragging));
}

/**
 * The item follows the pointer, its place shows in the list, and the drop is one change to the document as it is by then. `powerUp.heldId`
 * names the item meanwhile.
 */
export function carryItem(powerUp: PowerUp, item: HTMLElement, from: ScreenPoint, { change, items, lists, scrolls }: Dragging): Gesture {
  const { ground } = powerUp;
  const id = item.dataset.id ?? '';
  const all = (selector: string, within: Element = ground) => Array.from(within.querySelectorAll<HTMLElement>(selector));
  const present = () => all(items).find((each) => each.dataset.id === id);

  const carried = carryCopy(powerUp, item, from);
  let last = from;
  let drop: ListDrop | undefined;
  powerUp.heldId = id;
  const show = () => {
    const next = dropAt(powerUp, last, id, all(lists), (list) => all(items, list));
    if (!next || !present() || JSON.stringify(next) === JSON.stringify(drop)) return;
    drop = next;
    gliding(all(items), () => {
      powerUp.preview(change, next as never);
      powerUp.redrawNow();
    });
  };
  const scrolling = setInterval(() => scrollAtEdges(powerUp, last, scrolls) && show(), 16);
  const finish = (isKept: boolean) => {
    clearInterval(scrolling);
    if (isKept && drop) powerUp.change(change, drop as never);
    powerUp.endPreview();
    powerUp.redrawNow();
    carried.end(present(), () => {
      powerUp.heldId = '';
      powerUp.redraw();
    });
  };
  const move = (event: ScreenPoint) => {
    last = event;
    carried.move(event);
    show();
  };
  return { cursor: 'grabbing', move, end: (isReset?: boolean) => finish(!isReset), cancel: () => finish(false) };
}

/** The position that the item would get under the pointer: in the nearest list, before all whose middle comes after it. */
function dropAt(
  powerUp: PowerUp,
  at: ScreenPoint,
  id: string,
  lists: readonly HTMLElement[],
  itemsOf: (list: HTMLElement) => HTMLElement[],
): ListDrop | undefined {
  const place = placeInside(powerUp, at);
  const boxes = lists.map((list) => ({ list, ...boxInside(powerUp, list) }));
  const across = isRow(boxes) ? 'x' : 'y';
  const distance = (box: (typeof boxes)[number], axis: 'x' | 'y') =>
    Math.max(box[axis] - place[axis], place[axis] - box[axis] - box[axis === 'x' ? 'width' : 'height'], 0);
  const [nearest] = boxes.sort((one, other) => distance(one, across) - distance(other, across));
  if (!nearest) return undefined;
  const items = itemsOf(nearest.list).map((item) => ({ id: item.dataset.id ?? '', ...boxInside(powerUp, item) }));
  const [along, size] = isRow(items) ? (['x', 'width'] as const) : (['y', 'height'] as const);
  const isPast = (item: (typeof items)[number]) => item[along] + item[size] / 2 > place[along];
  // In a list with several rows, items of lower rows come after the pointer, too, and those of higher ones before.
  const isWrapped = along === 'x' && items.some(({ y }) => y >= (items[0]?.y ?? 0) + (items[0]?.height ?? 0));
  const isAfter = (item: (typeof items)[number]) =>
    isWrapped ? item.y > place.y || (item.y + item.height > place.y && isPast(item)) : isPast(item);
  const before = items.filter((item) => item.id !== id && isAfter(item)).map((item) => item.id);
  return { id, listId: nearest.list.dataset.id ?? '', before };
}

function isRow([one, other]: readonly { readonly x: number; readonly y: number }[]): boolean {
  return one !== undefined && other !== undefined && Math.abs(other.x - one.x) > Math.abs(other.y - one.y);
}

/** A copy of the item that follows the pointer over the whole window, with all that its look comes from. */
export function carryCopy({ editor, ground, angle, presence }: PowerUp, item: HTMLElement, from: ScreenPoint) {
  let copy = item.cloneNode(true) as HTMLElement;
  Object.assign(copy.style, { width: `${item.offsetWidth}px`, height: `${item.offsetHeight}px`, left: '0', top: '0' });
  copy.classList.add('is-carried');
  for (let around = item.parentElement; around && around !== ground.parentElement; around = around.parentElement) {
    const outer = around.cloneNode(false) as HTMLElement;
    outer.style.display = 'contents';
    outer.append(copy);
    copy = outer;
  }
  const { x, y, width, height } = item.getBoundingClientRect();
  const corner = { x: x + (width - item.offsetWidth) / 2, y: y + (height - item.offsetHeight) / 2 };
  const holder = Object.assign(document.createElement('div'), { className: 'powerup-carried', inert: true });
  holder.dataset.theme = 'light';
  holder.classList.toggle('is-lightened', item.closest('.is-lightened') !== null);
  Object.assign(holder.style, {
    left: `${corner.x}px`,
    top: `${corner.y}px`,
    rotate: presence.isFocused ? '' : `${angle}deg`,
    scale: String(editor.SCALE),
  });
  holder.append(copy);
  document.body.append(holder);
  return {
    move({ clientX, clientY }: ScreenPoint): void {
      holder.style.translate = `${clientX - from.clientX}px ${clientY - from.clientY}px`;
    },
    /** Ends when it lies where the item does now. */
    end(target: HTMLElement | undefined, ended: () => void): void {
      const now = target?.getBoundingClientRect();
      const way = now && { translate: `${now.x + now.width / 2 - x - width / 2}px ${now.y + now.height / 2 - y - height / 2}px` };
      const finish = () => {
        holder.remove();
        ended();
      };
      if (way) holder.animate(way, duration).finished.then(finish, finish);
      else finish();
    },
  };
}

/** What the drawing moves glides there, in and out of sight too; of the rest, hundreds of gliding elements would take long to paint. */
function gliding(elements: readonly HTMLElement[], draw: () => void): void {
  const placeOf = (element: HTMLElement) => ({ element, left: element.offsetLeft, top: element.offsetTop });
  const before = elements.map(placeOf);
  draw();
  const moved = elements.map(placeOf).flatMap(({ element, left, top }, index) => {
    const [dx, dy] = [(before[index]?.left ?? 0) - left, (before[index]?.top ?? 0) - top];
    return (dx || dy) && isSeen(element, dx, dy) ? [{ element, translate: [`${dx}px ${dy}px`, '0px 0px'] }] : [];
  });
  for (const { element, translate } of moved) element.animate({ translate }, duration);
}

/** Whether the element is in view where it lies, or after a move by so many of its own pixels. */
function isSeen(element: HTMLElement, dx: number, dy: number): boolean {
  const { x, y, width, height } = element.getBoundingClientRect();
  const scale = width / element.offsetWidth || 0;
  const around = element.closest('.qz-scroll')?.getBoundingClientRect();
  return [0, scale].some((part) => {
    const box = { x: x + dx * part, y: y + dy * part, width, height };
    return areOverlapping(box, { x: 0, y: 0, width: innerWidth, height: innerHeight }) && (!around || areOverlapping(box, around));
  });
}

export function scrollAtEdges(powerUp: PowerUp, at: ScreenPoint, only?: 'y'): boolean {
  const place = placeInside(powerUp, at);
  const step = (near: number, far: number) => (near < edge ? -1 : far < edge ? 1 : 0) * 8;
  let hasScrolled = false;
  for (const scroller of powerUp.ground.querySelectorAll<HTMLElement>('.qz-scroll')) {
    const { x, y, width, height } = boxInside(powerUp, scroller);
    const [left, top] = [place.x - x, place.y - y];
    if (left < 0 || top < 0 || left > width || top > height) continue;
    const { scrollLeft, scrollTop } = scroller;
    scroller.scrollBy({ left: only ? 0 : step(left, width - left), top: step(top, height - top), behavior: 'instant' });
    hasScrolled ||= scroller.scrollLeft !== scrollLeft || scroller.scrollTop !== scrollTop;
  }
  return hasScrolled;
}
