import { html, nothing } from 'lit';
import { QZ_WireframeStoreManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_StoreTemplate } from '#common/records/stored-components.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { storeCategories } from '#contract/store.ts';
import { PagedListing } from '#subjects/workspaces/PagedListing.ts';

export interface StoreQuery {
  category: string;
  order: string;
  approved: boolean;
  searchText: string;
}

const pageSize = 48;

/** The items of one kind that a query finds in the store, fetched page by page. */
export class StoreTemplateListing extends PagedListing<QZ_StoreTemplate> {
  query: StoreQuery = { category: 'all', order: 'new', approved: true, searchText: '' };
  /** The categories that have items; unknown until all of the kind was listed. */
  private stocked: Set<string> | undefined;

  constructor(
    readonly itemType: QZ_StoreTemplate['itemType'],
    redraw: () => void,
  ) {
    super(redraw);
  }

  /** Starts again from the first page; an answer that is still on its way is dropped. */
  override restart(changes: Partial<StoreQuery> = {}): Promise<void> {
    this.query = { ...this.query, ...changes };
    return super.restart();
  }

  /** The categories, but for those that would show nothing. What waits for review may be of any. */
  get categories(): Record<string, string> {
    const { stocked, query } = this;
    const isOffered = ([key]: [string, string]) => !stocked || !query.approved || stocked.has(key) || key === query.category;
    return { all: 'All', ...Object.fromEntries(Object.entries(storeCategories).filter(isOffered)) };
  }

  /** Stands after the items: that more are coming, why they are not, or that there are none. */
  status(): unknown {
    const again = html`<button class="qz-btn" @click=${() => this.listNext()}>Try again</button>`;
    if (this.problem) return emptyState('The store could not be reached', { icon: 'wifi-off', text: this.problem, actions: again });
    if (this.isLoading) return html`<div class="store-status">${busyLine('Loading')}</div>`;
    if (this.items.length > 0) return nothing;
    return html`<p class="store-status qz-quiet">${this.query.searchText ? 'No Results' : 'No Items Found'}</p>`;
  }

  protected async fetchPage(): Promise<{ items: QZ_StoreTemplate[]; isLast: boolean }> {
    if (!QZ_UserSession.isSignedIn()) throw new Error('Sign in to use the store.');
    const { category, order, approved, searchText } = this.query;
    const { username } = QZ_UserSession.getUser();
    const { startIndex } = this;
    const page = [startIndex, pageSize, searchText !== '', searchText] as const;
    const rows = await QZ_WireframeStoreManager.getTemplatesByOrder(category, order, username, approved, ...page, this.itemType);
    const items = (rows ?? []).map((row) => new QZ_StoreTemplate().cast(row));
    const isLast = items.length < pageSize;
    if (isLast && startIndex === 0 && category === 'all' && approved && !searchText)
      this.stocked = new Set(items.flatMap(({ type }) => type?.toLowerCase().replaceAll(' ', '').split(',') ?? []));
    return { items, isLast };
  }
}
