import { html, nothing, type TemplateResult } from 'lit';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { ScreenPoint } from '#stage/run-gesture.ts';
import { FieldWriting } from './FieldWriting.ts';
import type { PowerUp } from './PowerUp.ts';
import { placeInside } from './places.ts';

/** How high the strip above a drawing is that carries its title, in pixels of the board. */
export const TITLEBAR = 28;

interface Titled extends PowerUp {
  /** What the user has called it; empty for nothing. */
  text: string;
  /** What shows while it is empty, too. */
  getFrameTitle(): string;
}

/** The title above a drawing. A double click on the strip writes another one. */
export class TitleBar {
  private readonly writing: FieldWriting;

  constructor(private readonly titled: Titled) {
    this.writing = new FieldWriting(titled);
  }

  /** Draws the strip with the title. It has `tools` at its end, and is missing in focus mode, where the drawing has all the room. */
  draw(tools: unknown = nothing): TemplateResult | typeof nothing {
    const { titled } = this;
    if (titled.presence.isFocused) return nothing;
    const shown = titled.getFrameTitle();
    const write = (text: string) => this.write(text);
    // What is pressed here is not meant for the drawing.
    const keep = (event: Event) => titled.presence.isEntered && event.stopPropagation();
    // The title has no button, as the Tab key leads from a drawing to its tools.
    const start = ({ detail }: MouseEvent) => detail === 2 && this.editTitle();
    return html`<header class="powerup-titlebar" @pointerdown=${keep} @dblclick=${keep} @focusout=${() => this.giveKeysBack()}>
      ${this.writing.field('title', { label: 'Title', text: shown, write }) ?? html`<h2 class="powerup-title qz-clip ${titled.text ? 'is-given' : ''}" @click=${start}>${shown}</h2>`}${tools}
    </header>`;
  }

  /** Whether a double click on the component was meant for its title, which is written then. */
  takes(event?: ScreenPoint): boolean {
    const isMeant = event !== undefined && !this.titled.presence.isFocused && placeInside(this.titled, event).y <= TITLEBAR;
    if (isMeant) this.editTitle();
    return isMeant;
  }

  editTitle(): void {
    if (this.titled.isReadonly) return;
    this.titled.editor.stopEditingText();
    this.writing.start('title');
  }

  private write(text: string): void {
    const { titled } = this;
    if (text === titled.getFrameTitle()) return;
    QZ_ChangeManager.edit([titled], () => {
      titled.text = text;
    });
  }

  /** Gives the keys back to the board, unless the user is inside the component. */
  private giveKeysBack(): void {
    const { presence, ground } = this.titled;
    queueMicrotask(() => {
      if (!presence.isInUse && document.activeElement === ground) presence.takeKeys();
    });
  }
}
