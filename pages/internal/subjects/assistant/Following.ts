/** The space above an answer to whose beginning the list goes, in pixels. */
const CHAT_ANSWER_GAP_PX = 10;

/** Scrolls a list of messages along with the conversation, until the user scrolls up to read. */
export class Following {
  private isAtEnd = true;
  private lastSeen = 0;
  /** The scroll position that was set last, which is no scrolling of the user's. */
  private lastSet = -1;
  private measuring = 0;
  private left: { readonly part: Element; readonly below: number } | undefined;

  constructor(readonly list: HTMLElement) {
    list.addEventListener('scroll', () => this.noteScroll(), { passive: true });
  }

  /** The user has said something, and waits for what comes. */
  rejoin(): void {
    this.isAtEnd = true;
    this.toEnd();
  }

  /** The list goes out of sight: it will forget its place, and how high the parts above that are. */
  leave(): void {
    const parts = [...this.list.querySelectorAll(':scope > *, .qz-reply > *')];
    const part = parts.findLast((part) => this.below(part) <= 0);
    this.left = part && { part, below: this.below(part) };
  }

  restore(): void {
    const { left, list } = this;
    this.left = undefined;
    this.measure();
    if (this.isAtEnd && this.lastSet < 0) this.toEnd();
    else if (left && list.contains(left.part)) this.set(list.scrollTop + this.below(left.part) - left.below);
    else this.set(this.lastSeen);
  }

  /** Lays out all parts for two frames, so that the browser knows their heights: else each would jump when one comes near it. */
  measure(): void {
    const { classList } = this.list;
    classList.add('is-whole');
    requestAnimationFrame(() => requestAnimationFrame(() => classList.remove('is-whole')));
  }

  /** Measures as soon as there is time: words that arrive come first. */
  measureLater(): void {
    const measure = () => {
      this.measuring = 0;
      // The user may have scrolled just now.
      this.noteScroll();
      this.measure();
      this.toEnd();
    };
    this.measuring ||= requestIdleCallback(measure, { timeout: 500 });
  }

  toEnd(): void {
    if (this.isAtEnd) this.set(this.list.scrollHeight);
  }

  toStartOf(answer: Element | null | undefined): void {
    if (!this.isAtEnd) return;
    const { list } = this;
    if (!answer || !list.contains(answer)) this.toEnd();
    else this.set(list.scrollTop + this.below(answer) - CHAT_ANSWER_GAP_PX);
  }

  /** How far the part begins below the top of what is seen. */
  private below(part: Element): number {
    return part.getBoundingClientRect().top - this.list.getBoundingClientRect().top;
  }

  private set(top: number): void {
    this.list.scrollTop = top;
    this.lastSet = this.lastSeen = this.list.scrollTop;
  }

  private noteScroll(): void {
    const { scrollTop, scrollHeight, clientHeight } = this.list;
    if (clientHeight === 0) return;
    const before = this.lastSeen;
    this.lastSeen = scrollTop;
    if (Math.abs(scrollTop - this.lastSet) <= 2) return;
    if (scrollHeight - clientHeight - scrollTop <= 2) this.isAtEnd = true;
    // Compared with where it was, since an answer that grows moves the end away too.
    else if (scrollTop < before - 2) this.isAtEnd = false;
  }
}
