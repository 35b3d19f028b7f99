import { html, render } from 'lit';
import { focusedElement } from '../utils/focus.ts';
import { floatingParent } from './dialog.ts';

type Edges = Pick<DOMRect, 'left' | 'top' | 'bottom'>;

/** A list of completions beside a text field. The field keeps the focus and the keys, and hands them on to `press`. */
export class OfferList<Offer> {
  private readonly element: HTMLElement;
  private offers: readonly Offer[] = [];
  private chosen = 0;
  /** The field that is written in while the list shows. */
  private field: HTMLElement | undefined;

  constructor(
    label: string,
    private readonly row: (offer: Offer) => unknown,
    private readonly take: (offer: Offer) => void,
  ) {
    this.element = Object.assign(document.createElement('div'), {
      className: 'qz-menu qz-offers qz-scroll',
      role: 'listbox',
      ariaLabel: label,
      popover: 'manual',
    });
  }

  get isOpen(): boolean {
    return this.offers.length > 0;
  }

  /** Shows the offers below these edges, or above them where the window ends. */
  show(offers: readonly Offer[], { left, top, bottom }: Edges): void {
    if (offers.length !== this.offers.length) this.chosen = 0;
    this.offers = offers;
    if (offers.length === 0) {
      this.close();
      return;
    }
    const { element } = this;
    const isNew = !element.isConnected;
    if (isNew) floatingParent().append(element);
    this.draw();
    if (isNew) element.showPopover();
    const { offsetHeight, offsetWidth } = element;
    const y = bottom + 6 + offsetHeight < innerHeight ? bottom + 6 : Math.max(8, top - 6 - offsetHeight);
    Object.assign(element.style, { left: `${Math.max(8, Math.min(left, innerWidth - offsetWidth - 8))}px`, top: `${y}px` });
  }

  close(): void {
    this.offers = [];
    this.element.remove();
    this.tell();
  }

  /** True for a key that it has used. */
  press({ key }: KeyboardEvent): boolean {
    const { offers, chosen } = this;
    const offer = offers[chosen];
    if (offer === undefined) return false;
    const step = { ArrowDown: 1, ArrowUp: -1 }[key];
    if (step) {
      this.chosen = (chosen + step + offers.length) % offers.length;
      this.draw();
      this.element.querySelector('[aria-selected="true"]')?.scrollIntoView({ block: 'nearest' });
    } else if (key === 'Enter' || key === 'Tab') this.take(offer);
    else if (key === 'Escape') this.close();
    else return false;
    return true;
  }

  private draw(): void {
    const rows = this.offers.map((offer, index) => {
      const press = (event: Event) => {
        // The text keeps the focus.
        event.preventDefault();
        this.take(offer);
      };
      return html`<div class="qz-row" role="option" aria-selected=${index === this.chosen} @pointerdown=${press} @mousedown=${keepFocus}>${this.row(offer)}</div>`;
    });
    render(rows, this.element);
    this.tell();
  }

  /** A screen reader reads the chosen offer as if it had the focus. */
  private tell(): void {
    const offer = this.element.isConnected ? this.element.querySelector('[aria-selected="true"]') : null;
    if (offer) this.field ??= (focusedElement() as HTMLElement | null) ?? undefined;
    if (!this.field) return;
    Object.assign(this.field, { ariaAutoComplete: offer && 'list', ariaActiveDescendantElement: offer });
    if (!offer) this.field = undefined;
  }
}

const keepFocus = (event: Event) => event.preventDefault();
