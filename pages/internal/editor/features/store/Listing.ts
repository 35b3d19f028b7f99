import { html, nothing } from 'lit';
import { QZ_WireframeStoreManager } from '../../../common/managers.ts';
import { problemText } from '../../../common/problems.ts';
import { QZ_UserSession } from '../../../common/QZ_UserSession.ts';
import { QZ_StoreTemplate } from '../../../common/records/stored-components.ts';
import { emptyState } from '../../../common/widgets/empty-state.ts';
import { busyLine } from '../../../common/widgets/progress.ts';

export interface Query {
  category: string;
  order: string;
  approved: boolean;
  searchText: string;
}

const pageSize = 48;
/** In pixels: so near to its end a list asks for more. */
const nearEnd = 50;

/** The items of one kind that a query finds in the store, fetched page by page. */
export class Listing {
  items: QZ_StoreTemplate[] = [];
  query: Query = { category: 'all', order: 'new', approved: true, searchText: '' };
  private problem = '';
  private isExhausted = false;
  /** The request whose answer counts. */
  private request: unknown;

  constructor(
    readonly itemType: QZ_StoreTemplate['itemType'],
    private readonly redraw: () => void,
  ) {}

  /** Starts again from the first page; an answer that is still on its way is dropped. */
  restart(changes: Partial<Query> = {}): Promise<void> {
    Object.assign(this, { query: { ...this.query, ...changes }, items: [], isExhausted: false, request: undefined });
    return this.fetchPage();
  }

  async fetchPage(): Promise<void> {
    if (this.request || this.isExhausted) return;
    const request = this.ask();
    Object.assign(this, { request, problem: '' });
    this.redraw();
    const answer = await request.catch((error: unknown) => problemText(error));
    if (this.request !== request) return;
    this.request = undefined;
    if (typeof answer === 'string') this.problem = answer;
    else {
      this.items = [...this.items, ...answer.map((row) => new QZ_StoreTemplate().cast(row))];
      this.isExhausted = answer.length < pageSize;
    }
    this.redraw();
  }

  readonly onScroll = ({ currentTarget }: Event): void => {
    const { scrollTop, clientHeight, scrollHeight } = currentTarget as Element;
    if (scrollTop > 10 && !this.problem && scrollTop + clientHeight >= scrollHeight - nearEnd) void this.fetchPage();
  };

  /** Stands after the items: that more are coming, why they are not, or that there are none. */
  status(): unknown {
    const again = html`<button class="qz-btn" @click=${() => this.fetchPage()}>Try again</button>`;
    if (this.problem) return emptyState('The store could not be reached', { icon: 'wifi-off', text: this.problem, actions: again });
    if (this.request) return html`<div class="store-status">${busyLine('Loading')}</div>`;
    if (this.items.length > 0) return nothing;
    return html`<p class="store-status qz-quiet">${this.query.searchText ? 'No Results' : 'No Items Found'}</p>`;
  }

  private async ask() {
    if (!QZ_UserSession.isSignedIn()) throw new Error('Sign in to use the store.');
    const { category, order, approved, searchText } = this.query;
    const { username } = QZ_UserSession.getUser();
    const page = [this.items.length, pageSize] as const;
    return (
      (await QZ_WireframeStoreManager.getTemplatesByOrder(
        category,
        order,
        username,
        approved,
        ...page,
        searchText !== '',
        searchText,
        this.itemType,
      )) ?? []
    );
  }
}
