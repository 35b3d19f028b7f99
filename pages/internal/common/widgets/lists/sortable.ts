import { noChange } from 'lit';
import { AsyncDirective } from 'lit/async-directive.js';
import { directive, type ElementPart } from 'lit/directive.js';
import Sortable from 'sortablejs';
import { focusedElement, isTextField } from '../../utils/focus.ts';
import { pressAsUser } from '../../utils/keys.ts';
import { inNextFrame } from '../../utils/next-frame.ts';
import { announce } from '../announce.ts';

/**
 * A press that moves no further, in pixels, and lasts no longer, in milliseconds, is a click that slipped. To the browser it is a drag
 * after four pixels.
 */
const [farthestSlip, longestSlip] = [10, 400];

/** Changes the order of the records, then shows them. */
export type Reorder = (from: number, to: number) => void;

/** The library's types leave out the event of the browser. */
type SortEnd = Sortable.SortableEvent & { originalEvent?: Event };

class SortableDirective extends AsyncDirective {
  private list: HTMLElement | undefined;
  private reorder: Reorder = () => {};
  private dragging: Sortable | undefined;
  private end = new AbortController();

  render(_reorder: Reorder, _options?: { handle?: string }): unknown {
    return noChange;
  }

  override update(part: ElementPart, [reorder, { handle } = {}]: Parameters<this['render']>): unknown {
    this.reorder = reorder;
    if (!this.list) {
      this.list = part.element as HTMLElement;
      this.start(handle);
    }
    return noChange;
  }

  override disconnected(): void {
    this.end.abort();
    this.dragging?.destroy();
  }

  override reconnected(): void {
    this.start(this.dragging?.options.handle);
  }

  private start(handle: string | undefined): void {
    const { list } = this;
    if (!list) return;
    let before: ChildNode | null = null;
    let press: PointerEvent | undefined;
    this.end = new AbortController();
    list.addEventListener('keydown', (event) => this.useKey(event), { signal: this.end.signal });
    const keep = (event: PointerEvent) => {
      press = event;
    };
    list.addEventListener('pointerdown', keep, { capture: true, signal: this.end.signal });
    this.dragging = Sortable.create(list, {
      handle,
      animation: 160,
      ghostClass: 'is-dragged',
      onStart: ({ item }) => {
        before = item.previousSibling;
      },
      onUnchoose: ({ originalEvent: release }: SortEnd) => {
        // On a busy page the release may come before the drag has begun here: then it has no end either.
        if (!Sortable.active && press && release instanceof DragEvent && isSlip(press, release)) click(press, release);
      },
      onEnd: ({ item, originalEvent: release }: SortEnd) => {
        const { previousElementSibling: above, nextElementSibling: below } = item;
        // Somebody else has deleted it meanwhile: the template has cleared its place, and does not find it elsewhere.
        if (before && before.parentNode !== list) return item.remove();
        // The template draws the new order itself, from the elements where it left them.
        if (before) before.after(item);
        else list.prepend(item);
        if (press && release instanceof DragEvent && isSlip(press, release)) return click(press, release);
        // Others may have come or gone while it was dragged.
        const from = [...list.children].indexOf(item);
        const others = [...list.children].filter((other) => other !== item);
        const to = above && others.includes(above) ? others.indexOf(above) + 1 : below ? others.indexOf(below) : from;
        if (to >= 0 && from !== to) this.reorder(from, to);
      },
    });
  }

  private useKey(event: KeyboardEvent): void {
    const { list } = this;
    const step = event.altKey ? { ArrowUp: -1, ArrowDown: 1 }[event.key] : undefined;
    if (!list || !step) return;
    event.preventDefault();
    event.stopPropagation();
    const focused = event.target as HTMLElement;
    const from = [...list.children].findIndex((item) => item.contains(focused));
    const to = from + step;
    if (from < 0 || to < 0 || to >= list.children.length) return;
    this.reorder(from, to);
    announce(`Moved to ${to + 1} of ${list.children.length}`);
    // An element that changes its place loses the focus. Whoever has gone elsewhere meanwhile stays there.
    inNextFrame(() => {
      const present = focusedElement();
      if (present !== focused && (isTextField(present) || list.contains(present))) return;
      const item = list.children[to];
      if (item?.contains(focused)) focused.focus();
      else item?.querySelector<HTMLElement>('a, button, [tabindex="0"]')?.focus();
    });
  }
}

const isSlip = (press: MouseEvent, release: MouseEvent): boolean =>
  release.timeStamp - press.timeStamp < longestSlip &&
  Math.hypot(release.clientX - press.clientX, release.clientY - press.clientY) < farthestSlip;

/** Repeats the click that the browser took for a drag, with the keys that were held: they open a row in a window of its own. */
function click({ target, shiftKey, ctrlKey, metaKey, altKey }: MouseEvent, { clientX, clientY, screenX, screenY }: MouseEvent): void {
  const keys = { shiftKey, ctrlKey, metaKey, altKey };
  const options = { bubbles: true, cancelable: true, detail: 1, clientX, clientY, screenX, screenY, ...keys };
  pressAsUser(() => target?.dispatchEvent(new MouseEvent('click', options)));
}

/**
 * Lets the user put the children of a list in order, by dragging or by Alt with an arrow key:
 * `<ul ${sortable((from, to) => …)}>`. With a `handle`, a selector, only that part of an item drags it.
 */
export const sortable = directive(SortableDirective);
