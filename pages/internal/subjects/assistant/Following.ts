/** Above an answer to whose beginning the list goes, in pixels. */
const CHAT_ANSWER_GAP_PX = 10;

/** Lets a list of messages follow what is said, until the user scrolls up to read. */
export class Following {
  private isAtEnd = true;
  private lastSeen = 0;
  /** Where it was put last, which is no scrolling of the user's. */
  private lastSet = -1;

  constructor(readonly list: HTMLElement) {
    list.addEventListener('scroll', () => this.noteScroll(), { passive: true });
  }

  /** The user has said something, and waits for what comes. */
  rejoin(): void {
    this.isAtEnd = true;
    this.toEnd();
  }

  /** A list that was out of sight has forgotten its place. */
  restore(): void {
    if (this.isAtEnd && this.lastSet < 0) this.toEnd();
    else this.set(this.lastSeen);
  }

  toEnd(): void {
    if (this.isAtEnd) this.set(this.list.scrollHeight);
  }

  toStartOf(answer: Element | null | undefined): void {
    if (!this.isAtEnd) return;
    const { list } = this;
    if (!answer || !list.contains(answer)) this.toEnd();
    else this.set(list.scrollTop + answer.getBoundingClientRect().top - list.getBoundingClientRect().top - CHAT_ANSWER_GAP_PX);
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
