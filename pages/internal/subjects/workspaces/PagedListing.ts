import { html, nothing, type TemplateResult } from 'lit';
import { problemText } from '#common/problems.ts';
import { busyLine } from '#common/widgets/progress.ts';

/** A list of the service that arrives page by page, and starts anew with each search. */
export abstract class PagedListing<Item extends { id: string }> {
  items: Item[] = [];
  /** The search as it stands in its field. */
  typed = '';
  isFullyLoaded = false;
  /** Why the last page did not come. */
  problem = '';

  /** How many pages have come, and how many rows they had. */
  protected pages = 0;
  protected startIndex = 0;
  private request?: AbortController;
  private timer = 0;

  constructor(private readonly redraw: () => void) {}

  get searchText(): string {
    return this.typed.trim();
  }

  get isLoading(): boolean {
    return this.request !== undefined;
  }

  /** Fetches only the first time, or after a failure. */
  open(): void {
    if (this.pages === 0) void this.listNext();
  }

  /** Searches once the user has paused for so many milliseconds. */
  search(typed: string, pause = 400): void {
    const isSame = typed.trim() === this.searchText;
    this.typed = typed;
    if (isSame) return;
    this.forget();
    // The listing shows as loading during the pause too.
    this.request = new AbortController();
    this.timer = window.setTimeout(() => this.restart(), pause);
    this.redraw();
  }

  restart(): Promise<void> {
    this.forget();
    return this.listNext();
  }

  /** Fetches anew what has changed. What shows stays until then. */
  protected fetchAgain(): Promise<void> {
    const { items } = this;
    this.forget();
    this.items = items;
    return this.listNext();
  }

  async listNext(): Promise<void> {
    if (this.isLoading || this.isFullyLoaded) return;
    this.request = new AbortController();
    const { signal } = this.request;
    this.problem = '';
    this.redraw();
    const page = await this.fetchPage(signal).catch(problemText);
    if (signal.aborted) return;
    this.request = undefined;
    if (typeof page === 'string') this.problem = page;
    else {
      const before = this.pages === 0 ? [] : this.items;
      this.pages++;
      this.startIndex += page.items.length;
      this.isFullyLoaded = page.isLast;
      this.items = [...new Map([...before, ...page.items].map((item) => [item.id, item])).values()];
    }
    this.redraw();
  }

  /** Listens to the scrolling of what holds the list. */
  readonly followScroll = ({ currentTarget }: Event): void => {
    const { scrollTop, clientHeight, scrollHeight } = currentTarget as Element;
    if (!this.problem && scrollTop + clientHeight > scrollHeight - 200) void this.listNext();
  };

  /** Handles the keys of the search field: Enter takes the best match. */
  takeFirst(use: (item: Item) => unknown): (event: KeyboardEvent) => void {
    return (event) => {
      const [first] = this.items;
      if (event.key !== 'Enter' || !first || this.isLoading) return;
      event.preventDefault();
      use(first);
    };
  }

  /** What stands under the items; `none` says that there are none. */
  drawFoot(none: string): TemplateResult | typeof nothing {
    const foot = (content: unknown) => html`<div class="qz-line" style="justify-content: center; padding: var(--qz-6)">${content}</div>`;
    const more = (text: string) => html`<button class="qz-btn" @click=${() => this.listNext()}>${text}</button>`;
    if (this.problem) return foot([html`<span class="qz-quiet" role="alert">${this.problem}</span>`, more('Try again')]);
    if (this.isLoading) return foot(busyLine(this.busyText));
    if (this.items.length === 0) return foot(html`<span class="qz-quiet" role="status">${none}</span>`);
    return this.isFullyLoaded ? nothing : foot(more('Show more'));
  }

  protected get busyText(): string {
    return 'Loading';
  }

  protected abstract fetchPage(signal: AbortSignal): Promise<{ items: Item[]; isLast: boolean }>;

  /** An answer that is still on its way is dropped. */
  private forget(): void {
    clearTimeout(this.timer);
    this.request?.abort();
    this.request = undefined;
    this.items = [];
    this.pages = 0;
    this.startIndex = 0;
    this.isFullyLoaded = false;
    this.problem = '';
  }
}
