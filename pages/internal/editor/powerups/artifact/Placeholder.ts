import { html, nothing, render } from 'lit';
import { progressBar } from '#common/widgets/progress.ts';

/** An application that never says that it has painted shows after so long all the same, in milliseconds. */
const fallback = 12_000;
/** How long a picture waits for the application, in milliseconds. Whoever takes it gives up sooner, and says that something is missing. */
const pictureFallback = 120_000;

/** Lies over an application until that has drawn itself, and while the AI writes one. */
export class Placeholder {
  private readonly element = Object.assign(document.createElement('div'), { className: 'artifact-placeholder', hidden: true });
  private timer = 0;
  private ticking = 0;
  private writing: { caption: string; readonly start: number; letters: number; share?: number | undefined } | undefined;

  /** What it says where the AI is not at work; empty when there is nothing to say. */
  private caption = '';
  /** The caption says why there is nothing to wait for. */
  private isLasting = false;
  private waiting: (() => void)[] = [];

  constructor(
    holder: HTMLElement,
    /** What it covers is shown for a picture alone, which would have what still fades. */
    private readonly isPicture = () => false,
    private readonly patience = fallback,
  ) {
    this.element.setAttribute('role', 'status');
    holder.append(this.element);
  }

  show(caption: string, isLasting = false): void {
    this.caption = caption;
    this.isLasting = isLasting;
    if (isLasting) this.endWaiting();
    this.raise();
    if (!this.writing) this.draw(caption);
    if (!isLasting) this.timer = window.setTimeout(() => this.hide(), this.isPicture() ? pictureFallback : this.patience);
  }

  /** What it covers has begun: it is there soon, or hangs, also where a picture would wait longer for it to come. */
  hurry(): void {
    if (this.element.hidden || this.isLasting) return;
    clearTimeout(this.timer);
    this.timer = window.setTimeout(() => this.hide(), this.patience);
  }

  private raise(): void {
    clearTimeout(this.timer);
    this.element.hidden = false;
    this.element.classList.remove('is-leaving');
  }

  whenHidden(): Promise<void> {
    return new Promise((resolve) => (this.element.hidden || this.isLasting ? resolve() : this.waiting.push(resolve)));
  }

  hide(immediate = this.isPicture()): void {
    clearTimeout(this.timer);
    this.caption = '';
    if (this.writing) return;
    if (this.element.hidden) return;
    this.element.classList.add('is-leaving');
    // The application is there.
    if (!immediate) this.endWaiting();
    this.timer = window.setTimeout(
      () => {
        this.element.hidden = true;
        this.endWaiting();
      },
      immediate ? 0 : 260,
    );
  }

  private endWaiting(): void {
    for (const tell of this.waiting.splice(0)) tell();
  }

  /** The AI is at work, until `endWriting`. */
  startWriting(caption: string): void {
    clearInterval(this.ticking);
    this.writing = { caption, start: Date.now(), letters: 0 };
    this.raise();
    this.renderGenCaption();
    this.ticking = window.setInterval(() => this.renderGenCaption(), 1000);
  }

  /** A phase may say what is being done, and how much of all is done, from 0 to 1. */
  noteLetters(letters: number, caption?: string, share?: number): void {
    if (this.writing) Object.assign(this.writing, { letters, share, ...(caption && { caption }) });
    this.renderGenCaption();
  }

  endWriting(): void {
    clearInterval(this.ticking);
    this.writing = undefined;
    // What the AI has written may still load.
    if (this.caption) this.show(this.caption, this.isLasting);
    else this.hide();
  }

  private renderGenCaption(): void {
    if (!this.writing) return;
    const { caption, start, letters, share } = this.writing;
    const seconds = Math.floor((Date.now() - start) / 1000);
    const time = seconds >= 60 ? `${Math.floor(seconds / 60)}m ${seconds % 60}s` : `${seconds}s`;
    this.draw(
      [caption, letters >= 1024 && `${Math.round(letters / 1024)} kB`, seconds >= 5 && time].filter(Boolean).join(' · '),
      true,
      share,
    );
  }

  private draw(caption: string, hasBar = false, share?: number): void {
    render(html`<p>${caption}</p>${hasBar ? progressBar('Progress', share) : nothing}`, this.element);
  }
}
