import { QZ_Activity } from '#common/records/QZ_Activity.ts';
import type { ActivityRecord } from '#contract/records/LogRecord.ts';

export type FetchActivity = (limit: number, start: number, search: string, category: string) => Promise<ActivityRecord[] | null>;

const lazyLoadLimit = 30;

/** The entries of one feed that one category and search admit, fetched page by page. Another question is another feed. */
export class ActivityFeed {
  /** The newest first. */
  activityCollection: QZ_Activity[] = [];
  lazyLoadProgress = false;
  completed = false;
  hasFailed = false;

  private lazyLoadStartPointer = 0;

  constructor(
    private readonly fetch: FetchActivity,
    private readonly redraw: () => void,
    readonly category = 'all',
    readonly search = '',
  ) {}

  /** Asks for the next page, unless one is under way or the last has come. */
  async listActivityFromServer(): Promise<void> {
    if (this.completed || this.lazyLoadProgress) return;
    this.lazyLoadProgress = true;
    this.redraw();
    const rows = await this.fetch(lazyLoadLimit, this.lazyLoadStartPointer, this.search, this.category).catch(() => null);
    this.lazyLoadProgress = false;
    this.hasFailed = !rows;
    this.redraw();
    if (!rows) return;
    this.completed = rows.length < lazyLoadLimit;
    this.lazyLoadStartPointer += rows.length;
    // Each entry that came in meanwhile has pushed one that is shown already into this page.
    const fresh = rows.filter((row) => this.isNew(row));
    this.activityCollection.push(...fresh.map((row) => new QZ_Activity().cast(row)));
    if (fresh.length === 0) await this.listActivityFromServer();
  }

  /** Takes in what was recorded without a notice, as editors do. What is shown stays, unless more than a page is missing. */
  async catchUp(): Promise<void> {
    const rows = await this.fetch(lazyLoadLimit, 0, this.search, this.category).catch(() => null);
    if (!rows?.some((row) => this.isNew(row)) || this.lazyLoadProgress) return;
    const last = rows[lazyLoadLimit - 1];
    if (last && this.isNew(last)) {
      this.activityCollection = [];
      this.lazyLoadStartPointer = lazyLoadLimit;
      this.completed = false;
    }
    const fresh = rows.filter((row) => this.isNew(row)).map((row) => new QZ_Activity().cast(row));
    this.activityCollection = [...fresh, ...this.activityCollection].sort(
      (one, other) => Number(other.createDate) - Number(one.createDate),
    );
    this.redraw();
  }

  /** An entry that came with a notice; the search does not apply to it. */
  addActivitySync(row: ActivityRecord): void {
    if (!this.isNew(row) || (this.category !== 'all' && this.category !== row.type)) return;
    this.activityCollection.unshift(new QZ_Activity().cast(row));
    this.redraw();
  }

  private isNew({ id }: ActivityRecord): boolean {
    return !this.activityCollection.some((known) => known.id === id);
  }
}
