import './beside-panel.css';
import { render, type TemplateResult } from 'lit';
import { closeWithThing } from '#common/widgets/lost-words.ts';
import { closePopover, openPopover, popoverElement } from '#common/widgets/popover.ts';
import { type Follower, followers, type Redrawable } from '#editor/model/render-queue.ts';

/** The distance between the panel and what it is about, and between it and the edges of the window, in pixels. */
const [gap, edge] = [12, 8];

/** The place of a panel: right of the thing that it is about, or left of it where the window ends. */
export function placePanelBeside(thing: DOMRect, size: { width: number; height: number }, room: { width: number; height: number }) {
  const right = thing.right + gap;
  const left = right + size.width > room.width - edge ? thing.left - size.width - gap : right;
  const within = (place: number, length: number, all: number) => Math.max(edge, Math.min(place, all - length - edge));
  return { left: within(left, size.width, room.width), top: within(thing.top, size.height, room.height) };
}

/** The fields of one thing in a power-up, beside it. They follow the document, and close once the thing is gone. */
export abstract class BesidePanel<PowerUp extends Redrawable & { readonly isReadonly: boolean; redrawNow(): void }> implements Follower {
  protected element: HTMLElement | undefined;
  private opened: HTMLElement | undefined;

  constructor(protected readonly powerUp: PowerUp) {}

  /** The element beside which the panel stands, as it is drawn now. */
  protected abstract readonly anchor: HTMLElement | null | undefined;

  /** Nothing once the thing is gone. */
  protected abstract rows(): TemplateResult | undefined;

  get followed(): readonly Redrawable[] {
    return [this.powerUp];
  }

  get isOpen(): boolean {
    return this.element !== undefined;
  }

  /** The signal ends with the panel. */
  protected open(label: string, className = ''): AbortSignal | undefined {
    this.close();
    this.powerUp.redrawNow();
    const { anchor } = this;
    if (!anchor || this.powerUp.isReadonly || !this.rows()) return undefined;
    const element = popoverElement(label, `beside-panel ${className}`);
    this.element = element;
    this.opened = anchor;
    this.renderNow();
    const signal = openPopover(anchor, element);
    if (!signal) return undefined;
    followers.add(this);
    signal.addEventListener('abort', () => {
      if (this.element !== element) return;
      this.element = undefined;
      followers.delete(this);
    });
    addEventListener('resize', () => this.place(), { signal });
    this.place();
    return signal;
  }

  close(): void {
    if (this.element && this.opened) closePopover(this.opened);
  }

  renderNow(): void {
    const { element } = this;
    const { isReadonly } = this.powerUp;
    const rows = isReadonly ? undefined : this.rows();
    if (!rows && !isReadonly && element) closeWithThing(() => this.close());
    else if (!rows) this.close();
    else if (element) render(rows, element);
    if (element?.isConnected) this.place();
  }

  private place(): void {
    const { anchor, element } = this;
    if (!anchor || !element) return;
    const size = { width: element.offsetWidth, height: element.offsetHeight };
    const { left, top } = placePanelBeside(anchor.getBoundingClientRect(), size, { width: innerWidth, height: innerHeight });
    Object.assign(element.style, { left: `${left}px`, top: `${top}px` });
  }
}
