import { mostPersonas, type PersonaCategory, type PersonaRow, type PersonaShelf } from '#contract/personas.ts';
import type { NoticeChannel } from '../notices/NoticeChannel.ts';
import { PagedListing } from '../workspaces/PagedListing.ts';
import { rankIdea } from './matching.ts';

export interface ShelfPage {
  readonly shelf: PersonaShelf;
  readonly category: string;
  readonly limit: number;
  readonly offset: number;
  /** All that the shelf has, to be ranked here. */
  readonly isForMatching: boolean;
}

/** The source of the personas on the shelves, with the wording for its categories. */
export interface ShelfSource {
  list(page: ShelfPage): Promise<readonly PersonaRow[]>;
  /** What an idea is compared with. */
  categoryText(category: string): string;
  /** Stands over the personas of a category. */
  categoryTitle(category: string): string;
}

const pageSize = 30;

/** The personas of a shelf: by category, or those that fit an idea. */
export class Shelves extends PagedListing<PersonaRow> {
  shelf: PersonaShelf = 'public';
  /** What was picked of the public shelf; without it the categories themselves show. */
  category: PersonaCategory | 'all' | undefined;
  /** The idea that is in effect; what is typed follows after a pause. */
  idea = '';
  best: PersonaRow | undefined;
  private pause = 0;
  /** All personas of a shelf, fetched once. An answer belongs to its shelf, whichever shows by then. */
  private readonly pools = new Map<PersonaShelf, Promise<readonly PersonaRow[]>>();

  constructor(
    private readonly drawAgain: () => void,
    readonly source: ShelfSource,
  ) {
    super(drawAgain);
  }

  override get searchText(): string {
    return this.idea;
  }

  get showsOverview(): boolean {
    return this.shelf === 'public' && !this.category && !this.idea;
  }

  override search(typed: string): void {
    clearTimeout(this.pause);
    this.typed = typed;
    this.drawAgain();
    this.pause = window.setTimeout(() => {
      if (typed.trim() === this.idea) return;
      this.idea = typed.trim();
      void this.restart();
    }, 250);
  }

  turnTo(shelf: PersonaShelf): void {
    if (shelf === this.shelf) return;
    this.shelf = shelf;
    void this.restart();
  }

  /** Opens a category; without one, the list of categories. */
  openCategory(category?: PersonaCategory | 'all'): void {
    clearTimeout(this.pause);
    this.category = category;
    this.typed = '';
    this.idea = '';
    void this.restart();
  }

  /** Begins with the categories, and with what there is by now: the user may have come into another team. */
  begin(): void {
    this.pools.clear();
    this.openCategory();
  }

  /** Keeps up with what others save and delete. */
  follow(channel: NoticeChannel): void {
    channel.follow({ conceptbuilders_changed: () => void this.renew() });
    channel.onJoin((isAgain) => isAgain && void this.renew());
  }

  /** The library has changed. */
  renew(): Promise<void> {
    this.pools.clear();
    return this.fetchAgain();
  }

  protected async fetchPage(): Promise<{ items: PersonaRow[]; isLast: boolean }> {
    const { shelf, idea, source, startIndex } = this;
    if (this.showsOverview) return { items: [], isLast: true };
    if (idea) {
      const pool = await this.poolOf(shelf);
      const { personas, best } = rankIdea(pool, idea, source.categoryText);
      // Another idea may have taken the place of this one meanwhile.
      if (idea === this.idea && shelf === this.shelf) this.best = best;
      return { items: [...personas], isLast: true };
    }
    // Only the public shelf is sorted by categories.
    const category = (shelf === 'public' && this.category) || 'all';
    const rows = await source.list({ shelf, category, limit: pageSize, offset: startIndex, isForMatching: false });
    return { items: [...rows], isLast: rows.length < pageSize };
  }

  private poolOf(shelf: PersonaShelf): Promise<readonly PersonaRow[]> {
    const known = this.pools.get(shelf);
    if (known) return known;
    const pool = this.source.list({ shelf, category: 'all', limit: mostPersonas, offset: 0, isForMatching: true });
    this.pools.set(shelf, pool);
    // The next idea asks again.
    pool.catch(() => this.pools.get(shelf) === pool && this.pools.delete(shelf));
    return pool;
  }
}
