/*
 * Draws the what's-new card and keeps what the user has done in it. `show` takes the record and
 * picks an entry, `draw` gives the template for the current state, and each change of that state
 * asks the editor for a redraw. `close` drops the record, after which `draw` gives nothing, and
 * hands the day up to which the news is read to the `closed` callback. The same card can be shown
 * again later: its notes and finished actions stay, held by the index of their entry.
 */
import { html, nothing } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import { icon } from '#common/icons.ts';
import { focusCanvas } from '#common/widgets/canvas-focus.ts';
import type { WhatsNewEntry, WhatsNewRecord } from '#contract/records/LandingRecord.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import { isWatching } from '#editor/window/presenting.ts';
import { isNew } from './is-new.ts';
import { placeNews } from './place-news.ts';
import { QZ_ShowMe } from './QZ_ShowMe.ts';

/** New features, one at a time, in a corner of the canvas. */
export class QZ_WhatsNewCard {
  private data?: WhatsNewRecord;
  private index = 0;
  private busy = false;
  /** Why the action of an entry cannot run now, or that it has run, by the place of the entry. */
  private readonly notes = new Map<number, string>();
  private readonly done = new Set<number>();
  private readonly observer = new ResizeObserver(placeNews);

  constructor(
    private readonly editor: EditorController,
    private readonly closed: (day: string) => void,
  ) {
    editor.lifetime.addEventListener('abort', () => this.observer.disconnect());
  }

  /**
   * Also serves to open the card again: `close` has disconnected the observer, so the holder must
   * be observed anew.
   */
  show(data: WhatsNewRecord, index = 0): void {
    this.data = data;
    this.observer.observe(this.editor.canvas.holder);
    this.turnTo(index);
  }

  /** A clock that is behind would bring the same news again. */
  close(): void {
    // Days written as year, month and day sort as text in order of time. With a clock at
    // 2026-03-04 and an entry of 2026-03-05, the last one is 2026-03-05, and `isNew` no longer
    // finds that entry newer.
    const days = [new Date().toISOString().slice(0, 10), ...(this.data?.entries.map(({ day }) => day) ?? [])];
    this.closed(days.sort().at(-1) as string);
    this.data = undefined;
    this.observer.disconnect();
    focusCanvas(document.body);
    this.editor.redraw();
  }

  draw(): unknown {
    const { data, index } = this;
    // An index outside the list, or one that is not a number, finds no entry, and then no card is
    // drawn.
    const entry = data?.entries[index];
    // A user who plays a page or follows a presentation sees nothing else.
    if (!data || !entry || this.editor.PLAYMODE || isWatching()) return nothing;
    const { title, text, image, link } = entry;
    const useKey = (event: KeyboardEvent) => {
      event.stopPropagation();
      if (event.key === 'Escape') this.close();
    };
    // A picture that fails to load is taken out of the document by hand, behind lit's back.
    // `keyed` makes a new element for another address, so the next entry does not get the removed
    // one.
    const dropPicture = ({ target }: Event) => (target as Element).remove();
    // The caller renders the template only after this returns, so the card can be measured no
    // sooner than in a microtask.
    queueMicrotask(placeNews);
    return html`<section id="qzWhatsNew" data-index=${index} aria-label="What's new" tabindex="-1" @keydown=${useKey}>
      <header class="qz-line">
        <span class="qz-quiet">What's new</span>${isNew(entry, data) ? html`<span class="qz-tag">New</span>` : nothing}<span class="qz-grow"></span>
        <button id="qzWhatsNewClose" class="qz-tool is-small" aria-label="Close" @click=${() => this.close()}>${icon('x')}</button>
      </header>
      ${image ? keyed(image, html`<img src=${image} alt="" @error=${dropPicture} />`) : nothing}
      <h2 class="qz-heading">${title}</h2>
      <p class="qz-quiet">${text}</p>
      ${link ? html`<button id="qzWhatsNewRead" class="qz-btn is-plain" @click=${() => qz_main.openURL?.(link)}>Read more</button>` : nothing}
      ${this.notes.has(index) ? html`<p role="status">${this.notes.get(index)}</p>` : nothing}
      ${this.foot(entry, data.entries.length)}
    </section>`;
  }

  private foot({ action }: WhatsNewEntry, total: number): unknown {
    const { index } = this;
    const step = (by: number, label: string, name: 'chevron-left' | 'chevron-right') => {
      // With 3 entries at index 2, a step of 1 gives 3 >= 3, the end. `aria-disabled` does not
      // stop clicks, so the handler checks `isEnd` itself.
      const isEnd = index + by < 0 || index + by >= total;
      return html`<button class="qz-tool is-small qzWhatsNewStep" aria-label=${label} aria-disabled=${isEnd} @click=${() => isEnd || this.turnTo(index + by)}>${icon(name)}</button>`;
    };
    const pager = html`${step(-1, 'Previous', 'chevron-left')}<span class="qz-count">${index + 1} of ${total}</span>${step(1, 'Next', 'chevron-right')}`;
    const isDone = this.done.has(index);
    const showMe =
      action && QZ_ShowMe.check(this.editor, action).visible
        ? html`<button id="qzWhatsNewShow" class="qz-btn" aria-disabled=${isDone || this.busy} @click=${() => this.showMe(action)}>
            ${isDone ? icon('check') : nothing}Show me
          </button>`
        : nothing;
    return total > 1 || showMe !== nothing
      ? html`<footer class="qz-line">${total > 1 ? pager : nothing}<span class="qz-grow"></span>${showMe}</footer>`
      : nothing;
  }

  private turnTo(index: number): void {
    this.index = index;
    this.editor.redraw();
  }

  private async showMe(action: NonNullable<WhatsNewEntry['action']>): Promise<void> {
    // The index is held from before the wait: the user may turn to another entry meanwhile, and
    // the result belongs to the one whose button was pressed.
    const { index, editor } = this;
    if (this.busy || this.done.has(index)) return;
    const { allowed, message } = QZ_ShowMe.check(editor, action);
    if (allowed) {
      this.busy = true;
      this.notes.delete(index);
      // A failure is reported here and goes no further, so that `busy` is released in either case.
      await QZ_ShowMe.run(editor, action).catch(reportError);
      this.busy = false;
      this.done.add(index);
    } else {
      this.notes.set(index, message);
    }
    editor.redraw();
  }
}
