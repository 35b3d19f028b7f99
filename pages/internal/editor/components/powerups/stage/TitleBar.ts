import './title-bar.css';
import { html, type TemplateResult } from 'lit';
import { QZ_ChangeManager } from '../../../model/QZ_ChangeManager.ts';
import type { PowerUp } from '../base/PowerUp.ts';
import { Writing } from '../base/Writing.ts';

interface Titled extends PowerUp {
  /** The title that the user has given it. */
  text: string;
  /** What shows: without a title of its own, what it is. */
  readonly title: string;
}

/** The name of a drawing, on the board above it. A double click writes another one. */
export class TitleBar {
  private readonly writing: Writing;

  constructor(private readonly drawing: Titled) {
    this.writing = new Writing(drawing);
  }

  content(): TemplateResult {
    const { drawing, writing } = this;
    const { title } = drawing;
    const write = (text: string) => QZ_ChangeManager.edit([drawing], () => Object.assign(drawing, { text }));
    // For who is inside, the rest of the component is the drawing.
    const keep = (event: Event) => drawing.presence.isOpen && event.stopPropagation();
    const start = ({ detail }: MouseEvent) => detail === 2 && !drawing.isReadonly && this.edit();
    return html`<header class="drawing-title is-dark-on-page" @pointerdown=${keep} @dblclick=${keep} @contextmenu=${keep}>
      ${writing.field('title', { label: 'Title', text: title, write }) ?? html`<h2 class="qz-clip" @click=${start}>${title}</h2>`}
    </header>`;
  }

  /** Whether a double click was meant for it, which then does not lead into the drawing. */
  takes(event: MouseEvent | undefined): boolean {
    const isOnTitle = event?.target instanceof Element && event.target.closest('.drawing-title') !== null;
    if (isOnTitle) this.edit();
    return isOnTitle;
  }

  edit(): void {
    this.writing.start('title');
  }
}
