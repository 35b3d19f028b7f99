import { LastQuestion } from '#common/utils/LastQuestion.ts';
import { doAllThatIsDue } from '#common/utils/next-frame.ts';
import { matchesSearch } from '#contract/search.ts';
import type { LibraryItem, LibraryPack, LibraryPage, LibraryRequest, LibraryTab } from '../../components/library/LibraryProvider.ts';

export interface Shop {
  list(request: LibraryRequest): LibraryPage | Promise<LibraryPage>;
  take(item: LibraryItem): unknown;
  tabChosen(tab: string): void;
  packChosen(pack: string, tab: string): void;
  redraw(): void;
}

export interface LibraryGroup {
  readonly title: string;
  readonly items: readonly LibraryItem[];
}

/** In milliseconds, from the last letter to the search. */
const typingPause = 250;

const noTab: LibraryTab = { id: '', label: '', packs: [], tile: { size: [0, 0], hasCaption: true } };

/** The state of a library panel: the tab, pack and search that the user is in, and the items that it shows. */
export class LibraryBrowser {
  tabs: readonly LibraryTab[] = [];
  tab: LibraryTab = noTab;
  pack = '';
  search = '';
  searchesAll = false;
  /** Nothing while they are fetched. */
  items: readonly LibraryItem[] | undefined;
  problem: Error | undefined;
  /** Counts the listings, of which each shows from its beginning. */
  listing = 0;
  private readonly packsByTab = new Map<string, string>();
  private readonly question = new LastQuestion();
  private last = { query: '', allPacks: false };
  private next: string | undefined;
  private isFetchingMore = false;
  private takesFirst = false;
  private timer = 0;

  constructor(private readonly shop: Shop) {}

  /** A pack that some tab has opens that tab, whichever was to show. */
  start(tabs: readonly LibraryTab[], savedTab = '', savedPack = ''): void {
    this.packsByTab.clear();
    this.tabs = tabs;
    const owner = savedPack ? tabs.find(({ packs }) => packs.some(({ id }) => id === savedPack)) : undefined;
    if (owner) this.packsByTab.set(owner.id, savedPack);
    const first = owner ?? tabs.find(({ id }) => id === savedTab) ?? tabs[0];
    if (first) this.openTab(first);
  }

  /** Nothing shows, and what is on its way is lost. */
  stop(): void {
    clearTimeout(this.timer);
    this.question.drop();
    this.tabs = [];
    this.tab = noTab;
    this.pack = '';
    this.items = undefined;
    this.problem = undefined;
    this.takesFirst = false;
  }

  chooseTab(id: string): void {
    const tab = this.tabs.find((each) => each.id === id);
    if (!tab || tab === this.tab) return;
    this.shop.tabChosen(id);
    this.openTab(tab);
  }

  choosePack(id: string): void {
    this.showPack(id);
    this.shop.packChosen(id, this.tab.id);
  }

  get shownPack(): LibraryPack | undefined {
    return this.tab.packs.find(({ id }) => id === this.pack);
  }

  /** What a search finds in all packs shows as large as in most of them. */
  get tile(): LibraryTab['tile'] {
    return (!this.last.allPacks && this.shownPack?.tile) || this.tab.tile;
  }

  private openTab(tab: LibraryTab): void {
    this.tab = tab;
    const isThere = (id: string | undefined) => tab.packs.some((pack) => pack.id === id);
    const wanted = [this.packsByTab.get(tab.id), tab.savedPack].find(isThere);
    this.showPack(wanted ?? tab.packs[0]?.id ?? '');
  }

  private showPack(pack: string): void {
    this.packsByTab.set(this.tab.id, pack);
    this.pack = pack;
    this.search = '';
    this.searchesAll = this.tab.searchServer === 'all';
    void this.request('', false);
  }

  // Searching

  type(search: string): void {
    this.search = search;
    clearTimeout(this.timer);
    this.timer = window.setTimeout(() => this.find(), typingPause);
    this.shop.redraw();
  }

  /** Searches at once, and not after a pause in typing, for keys that go on to what is found. */
  findNow(): void {
    if (!this.timer) return;
    this.find();
    doAllThatIsDue();
  }

  searchAll(searchesAll: boolean): void {
    this.searchesAll = searchesAll;
    this.find();
  }

  /** Puts the first match into the frame, once it is there. */
  takeFirst(): void {
    if (!this.search.trim()) return;
    this.find();
    if (this.items) this.takeFirstShown();
    else this.takesFirst = true;
  }

  private find(): void {
    clearTimeout(this.timer);
    this.timer = 0;
    const term = this.search.trim();
    const allPacks = Boolean(this.tab.searchServer) && this.searchesAll && term !== '';
    const query = this.tab.searchRemote || allPacks ? term : '';
    if (query !== this.last.query || allPacks !== this.last.allPacks) void this.request(query, allPacks);
    else {
      this.listing++;
      this.shop.redraw();
    }
  }

  private takeFirstShown(): void {
    this.takesFirst = false;
    const [first] = this.groups[0]?.items ?? [];
    if (first) this.shop.take(first);
  }

  // What shows

  /** The provider has searched already, or the names are compared here. */
  get groups(): LibraryGroup[] {
    const term = this.last.query ? '' : this.search.trim();
    const groups = new Map<string, LibraryItem[]>();
    for (const item of this.items ?? []) {
      if (term && !matchesSearch(item.label, term)) continue;
      const { group = '' } = item;
      const members = groups.get(group);
      if (members) members.push(item);
      else groups.set(group, [item]);
    }
    return Array.from(groups, ([title, items]) => ({ title, items }));
  }

  /** Asks again for what did not come. */
  readonly retry = (): void => {
    if (this.items) void this.fetchMore(true);
    else void this.request(this.last.query, this.last.allPacks);
  };

  /** The user has come near the end of what is there. */
  readonly fetchMore = async (again = false): Promise<void> => {
    if (!this.next || !this.items || this.isFetchingMore || (this.problem && !again)) return;
    this.isFetchingMore = true;
    this.problem = undefined;
    const { next, items } = this;
    const page = await this.question.ask(() => this.shop.list({ ...this.place, next }));
    // Another listing has taken its place.
    if (!page) return;
    this.isFetchingMore = false;
    if (page instanceof Error) this.problem = page;
    else {
      this.items = [...items, ...page.items];
      this.next = page.next;
    }
    this.shop.redraw();
  };

  private get place() {
    return { tab: this.tab.id, pack: this.pack, ...this.last };
  }

  private async request(query: string, allPacks: boolean): Promise<void> {
    clearTimeout(this.timer);
    this.last = { query, allPacks };
    this.items = undefined;
    this.problem = undefined;
    this.next = undefined;
    this.isFetchingMore = false;
    this.takesFirst = false;
    this.shop.redraw();
    const page = await this.question.ask(() => this.shop.list(this.place));
    if (!page) return;
    if (page instanceof Error) this.problem = page;
    else {
      this.items = page.items;
      this.next = page.next;
    }
    this.listing++;
    this.shop.redraw();
    if (this.takesFirst) this.takeFirstShown();
  }
}
