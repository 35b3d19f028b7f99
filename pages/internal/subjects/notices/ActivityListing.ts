import { html, type TemplateResult } from 'lit';
import { dropDown } from '#common/widgets/fields/choices.ts';
import { searchField } from '#common/widgets/fields/text-fields.ts';
import { ActivityFeed, type FetchActivity } from './ActivityFeed.ts';

/** The feed that the user's category and search ask for, with the two controls. */
export class ActivityListing {
  /** Nothing until it is first asked for. */
  feed?: ActivityFeed;
  category = 'all';
  search = '';

  private timer = 0;

  constructor(
    private readonly fetch: FetchActivity,
    private readonly redraw: () => void,
  ) {}

  filterActivities(category: string): void {
    this.category = category;
    this.restart();
  }

  /** Once the user pauses in typing. */
  searchActivity(text: string): void {
    this.search = text;
    clearTimeout(this.timer);
    this.timer = window.setTimeout(() => this.restart(), 200);
  }

  /** Lists from the newest entry on. What is still under way goes to the feed before, which nobody sees. */
  restart(): ActivityFeed {
    clearTimeout(this.timer);
    this.feed = new ActivityFeed(this.fetch, this.redraw, this.category, this.search.trim());
    void this.feed.listActivityFromServer();
    return this.feed;
  }

  /** `categories` are the types of entries with their texts. */
  drawFilters(categories: Record<string, string>): TemplateResult {
    const category = { value: this.category, write: (chosen: string) => this.filterActivities(chosen) };
    return html`${searchField('Search activity', { value: this.search, write: (text) => this.searchActivity(text) })}
      ${dropDown<string>('Category', category, { all: 'Everything', ...categories }, { id: 'qzActivityListSelect' })}`;
  }
}
