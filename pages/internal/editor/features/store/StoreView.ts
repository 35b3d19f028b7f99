/*
 * Draws the whole store in one dialog and resolves open() with what the user picks. The kind, the
 * search text, the categories and the filters are its state; changing them goes through
 * listTemplates, which restarts the listings concerned, and their answers come back as redraws. An
 * item's page is laid over the listing rather than replacing it. The dialog becomes known with the
 * first draw of the body, and until then redraw and close do nothing.
 */
import { html, nothing } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import { icon } from '#common/icons.ts';
import { QZ_WireframeStoreManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_Powerup } from '#common/records/catalogue.ts';
import { QZ_StoreTemplate } from '#common/records/stored-components.ts';
import { checkBox, choice, dropDown, searchField, toolButton } from '#common/widgets/controls.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { matchesSearch } from '#contract/search.ts';
import { storeOrders } from '#contract/store.ts';
import { storeCard, storeItemPicture } from './cards.ts';
import { ItemPage } from './ItemPage.ts';
import { type Integration, integrationCategories, storeIntegrationsCollection } from './integrations.ts';
import { PowerupPage } from './powerups/PowerupPage.ts';
import { PowerupShelf } from './powerups/PowerupShelf.ts';
import type { PowerupStoreController } from './powerups/PowerupStoreController.ts';
import { StoreTemplateListing } from './StoreTemplateListing.ts';

/**
 * The keys double as item types and as keys of the listings, and their order is that of the tabs.
 * StoreKind is derived from them.
 */
const kinds = { all: 'Discover', template: 'Templates', uipack: 'UI packs', powerup: 'Power-ups', integration: 'Integrations' };
export type StoreKind = keyof typeof kinds;

/** How many cards of a kind the first view shows. */
const glimpse = 8;

/** The store as it fills the window, from its opening to what the user picks. */
export class StoreView {
  isStaff = false;
  /**
   * Has to stand before the listings, since field initialisers run in order and these take it as
   * an argument. As an arrow function it can be passed on without losing its object.
   */
  readonly redraw = (): void => this.dialog?.redraw();
  private dialog: Dialog<QZ_StoreTemplate | Integration> | undefined;
  private readonly listings = {
    template: new StoreTemplateListing('template', this.redraw),
    uipack: new StoreTemplateListing('uipack', this.redraw),
  };
  /**
   * One choice for each kind, so a tab comes back with the category it was left with.
   */
  private readonly categories = { template: 'all', uipack: 'all', integration: 'all' };
  /**
   * Shared by templates and UI packs: an order set on one tab holds on the other.
   */
  private readonly filters = { order: 'new', approved: true };
  /**
   * What stands in the field; it becomes searchText, the search in effect, on Enter.
   */
  private typed = '';
  private searchText = '';
  private featured: QZ_StoreTemplate[] = [];
  private selected = 0;
  private page: ItemPage | PowerupPage | undefined;
  private readonly shelf: PowerupShelf | undefined;

  /** Without `powerups` the store offers no power-ups. A board has nothing else in this store. */
  constructor(
    public itemType: StoreKind,
    private readonly powerups?: PowerupStoreController,
  ) {
    this.shelf = powerups && new PowerupShelf(powerups, (powerup) => this.openPowerup(powerup), this.redraw);
  }

  /**
   * A board gets power-ups alone. Elsewhere their tab is left out when there is no shelf.
   */
  private get kinds(): Partial<typeof kinds> {
    if (qz_main.IDEAMODE) return { powerup: kinds.powerup };
    const { powerup: _, ...others } = kinds;
    return this.shelf ? kinds : others;
  }

  open(): Promise<QZ_StoreTemplate | Integration | undefined> {
    // The requests start before the dialog opens and are not awaited, so the store appears at once
    // and fills as they answer.
    this.refresh();
    void this.askRights();
    return openDialog({ title: 'Tradeloft', bar: () => this.bar(), body: (dialog) => this.body(dialog) });
  }

  close(): void {
    this.dialog?.close();
  }

  use(picked: QZ_StoreTemplate | Integration): void {
    this.dialog?.close(picked);
  }

  goBackHandler(): void {
    // Removing the page is enough: the listing underneath was kept, with its items and scroll
    // place.
    this.page = undefined;
    this.redraw();
  }

  /** Lists the items anew after one was changed or removed. */
  refresh(): void {
    this.listTemplates();
    if (!qz_main.IDEAMODE) void this.listFeatureImage();
  }

  /** The first view and a search go through all categories. */
  private listTemplates(): void {
    const { itemType, searchText, filters } = this;
    // The flag is true just for the first view without a search, the same condition under which
    // the template sections are cut to a glimpse.
    if (itemType === 'all' || itemType === 'powerup') void this.shelf?.list(itemType === 'all' && !searchText);
    for (const listing of Object.values(this.listings)) {
      const own = itemType === listing.itemType;
      // A category counts only on the listing's own tab and without a search.
      const category = own && !searchText ? this.categories[listing.itemType] : 'all';
      // The filter for unapproved items works on the listing's own tab alone. With approved set to
      // false, the templates tab asks for unapproved ones, while the first view still asks for
      // approved ones. The override must follow the spread, which carries the plain filter value.
      if (own || itemType === 'all') void listing.restart({ category, searchText, ...filters, approved: filters.approved || !own });
    }
    this.redraw();
  }

  /** The listings say why the service is out of reach. */
  private async listFeatureImage(): Promise<void> {
    // Being signed out and a failed request both give an empty list, and the carousel is then left
    // out.
    const rows = QZ_UserSession.isSignedIn()
      ? await QZ_WireframeStoreManager.getStoreFeaturedPacks(QZ_UserSession.getUser()).catch(() => [])
      : [];
    this.featured = rows.map((row) => new QZ_StoreTemplate().cast(row));
    // Starts at the third pack: five rows give index 2, two rows give 1. No rows give -1, where
    // the carousel finds no item.
    this.selected = Math.min(2, rows.length - 1);
    this.redraw();
  }

  private async askRights(): Promise<void> {
    // A failed question counts as no. Until the answer comes the view is drawn as for other users.
    this.isStaff =
      QZ_UserSession.isSignedIn() && (await QZ_WireframeStoreManager.isStoreStaff(QZ_UserSession.getUser()).catch(() => false));
    this.redraw();
  }

  /**
   * Changing tabs keeps the current search, while "See all" passes an empty text to end it. Text
   * typed but not sent is replaced, and an open item page closes.
   */
  private show(itemType: StoreKind, searchText = this.searchText): void {
    this.itemType = itemType;
    this.searchText = searchText;
    this.typed = searchText;
    this.page = undefined;
    this.listTemplates();
  }

  private openPowerup(powerup?: QZ_Powerup): void {
    // The add button calls this without a power-up.
    this.page = this.powerups && new PowerupPage(this, this.powerups, powerup);
    this.redraw();
  }

  /**
   * An arrow property, because the cards get it as a bare callback.
   */
  private readonly openItem = (item: QZ_StoreTemplate): void => {
    this.page = this.dialog && new ItemPage(this, item, this.dialog.lifetime);
    this.redraw();
  };

  private bar(): unknown {
    const write = (text: string) => {
      this.typed = text;
      // Emptying the field ends a search at once; other changes wait for Enter.
      if (!text && this.searchText) this.show(this.itemType, '');
    };
    const search = ({ key }: KeyboardEvent) => key === 'Enter' && this.show(this.itemType, this.typed.trim());
    const tabs = choice<StoreKind>('Kind', { value: this.itemType, write: (kind) => this.show(kind) }, this.kinds as typeof kinds);
    return html`<div class="store-kinds">${qz_main.IDEAMODE ? nothing : tabs}</div>
      <div class="store-search" @keydown=${search}>${searchField('Search the store', { value: this.typed, write })}</div>`;
  }

  /** The listing stays under an item's page, and keeps its place. */
  private body(dialog: Dialog<QZ_StoreTemplate | Integration>): unknown {
    const { itemType, searchText, page } = this;
    // Taken from the draw itself, as openDialog answers with a promise of the pick and not with
    // the dialog.
    this.dialog = dialog;
    // The listings that load more on scrolling: that of the current tab, or both during a search
    // through everything. The first view without a search shows a fixed number of cards and so
    // needs no further pages.
    const shown = Object.values(this.listings).filter((listing) => listing.itemType === itemType || (searchText && itemType === 'all'));
    const scroll = (event: Event) => {
      for (const listing of shown) listing.followScroll(event);
    };
    // The key below joins kind and search text. A change of either builds this element anew, so it
    // starts at the top; other redraws keep the element and its scroll place.
    const content = html`<div class="store-content qz-scroll" @scroll=${scroll}>${this.content()}</div>`;
    // While an item's page is open, inert keeps focus and clicks out of the listing beneath it.
    return html`<div class="store-pane" ?inert=${page !== undefined}>
        ${itemType === 'all' || searchText ? nothing : this.side(itemType)}
        <div class="qz-well">${keyed(`${itemType} ${searchText}`, content)}</div>
      </div>
      ${page ? html`<div class="store-pane is-item">${page.draw()}</div>` : nothing}`;
  }

  private side(kind: Exclude<StoreKind, 'all'>): unknown {
    const entry = ([category, name]: [string, string]) => {
      const choose = () => {
        // Power-ups keep their category in the shelf, which lists by itself. For integrations
        // listTemplates fetches nothing and merely redraws, as their collection is filtered while
        // drawing.
        if (kind === 'powerup') return this.shelf?.loadCategory(category);
        this.categories[kind] = category;
        this.listTemplates();
      };
      const chosen = kind === 'powerup' ? this.shelf?.category : this.categories[kind];
      return html`<button class="qz-row" aria-current=${category === chosen ? 'page' : nothing} @click=${choose}>${name}</button>`;
    };
    const names =
      kind === 'integration'
        ? { all: 'All', ...integrationCategories }
        : kind === 'powerup'
          ? (this.shelf?.categories ?? {})
          : this.listings[kind].categories;
    return html`<nav class="store-side qz-scroll" aria-label="Categories">${Object.entries(names).map(entry)}</nav>`;
  }

  private content(): unknown {
    const { itemType, searchText } = this;
    const wanted = (kind: StoreKind) => itemType === 'all' || itemType === kind;
    return [
      searchText ? html`<p class="store-keyword">"${searchText}"</p>` : itemType === 'all' ? this.carousel() : nothing,
      wanted('template') ? this.section(this.listings.template) : nothing,
      wanted('uipack') ? this.section(this.listings.uipack) : nothing,
      wanted('powerup') && this.shelf ? this.powerupSection(this.shelf) : nothing,
      wanted('integration') ? this.integrations() : nothing,
    ];
  }

  private powerupSection(shelf: PowerupShelf): unknown {
    const { itemType, searchText, isStaff } = this;
    // Passed on for staff only, and the head shows it on the power-ups tab but not in the first
    // view.
    const add = html`<button id="qzStoreAddPowerupBtn" class="qz-btn" @click=${() => this.openPowerup()}>${icon('plus')}Add a power-up</button>`;
    return html`${this.head('powerup', isStaff ? add : nothing)}${shelf.draw(itemType === 'all' && !searchText, searchText)}`;
  }

  private head(kind: StoreKind, tools: unknown = nothing): unknown {
    const seeAll = html`<button class="qz-btn is-plain" @click=${() => this.show(kind, '')}>See all${icon('chevron-right')}</button>`;
    // With several kinds on view the link to one kind takes the place of the tools, which affect a
    // single tab.
    return html`<div class="store-head"><h3 class="qz-heading qz-grow">${kinds[kind]}</h3>${this.itemType === 'all' ? seeAll : tools}</div>`;
  }

  private section(listing: StoreTemplateListing): unknown {
    const { filters, itemType, searchText } = this;
    const filter = (change: Partial<typeof filters>) => {
      Object.assign(filters, change);
      this.listTemplates();
    };
    // The box is the reverse of the filter: ticking it sets approved to false. Its label depends
    // on whether the user is staff.
    const tools = [
      checkBox(this.isStaff ? 'Only unapproved' : 'Mine in review', {
        value: !filters.approved,
        write: (isOn) => filter({ approved: !isOn }),
      }),
      dropDown<string>('Order', { value: filters.order, write: (order) => filter({ order }) }, storeOrders),
    ];
    // The cut is made while drawing; the listing keeps the full page it fetched.
    const items = itemType === 'all' && !searchText ? listing.items.slice(0, glimpse) : listing.items;
    return html`${this.head(listing.itemType, tools)}
      <div class="qz-cards">${items.map((item) => storeCard(item, this.openItem))}</div>
      ${listing.status()}`;
  }

  private integrations(): unknown {
    const { searchText } = this;
    const category = this.itemType === 'integration' && !searchText ? this.categories.integration : 'all';
    // The category "all" matches any integration, another one just its own members.
    const found = storeIntegrationsCollection.filter(
      (each) => ['all', each.category].includes(category) && matchesSearch(`${each.name} ${each.description}`, searchText),
    );
    // A click picks the integration and closes the store, whereas a template card opens the item's
    // page first.
    const draw = (each: Integration) => html`<button class="store-integration" @click=${() => this.use(each)}>
      ${icon(each.icon, 'large')}<span><b>${each.name}</b><span class="qz-quiet">${each.description}</span></span>
    </button>`;
    return html`${this.head('integration')}
      <div class="qz-cards">${found.map(draw)}</div>
      ${found.length === 0 ? html`<p class="store-status qz-quiet">No Results</p>` : nothing}`;
  }

  private carousel(): unknown {
    const { featured, selected } = this;
    const item = featured[selected];
    if (!item) return nothing;
    const turn = (step: number) => () => {
      // Adding the length keeps the remainder from going negative: with five packs, a step back
      // from 0 gives 4, and a step on from 4 gives 0.
      this.selected = (selected + step + featured.length) % featured.length;
      this.redraw();
    };
    const steps = html`${toolButton('Previous pack', 'chevron-left', turn(-1))}
      <span class="qz-quiet">${selected + 1} of ${featured.length}</span>${toolButton('Next pack', 'chevron-right', turn(1))}`;
    return html`<section class="store-featured" aria-label="Featured packs">
      <div>
        <span class="qz-tag">Featured pack</span>
        <h3>${item.name}</h3>
        <p>${item.description}</p>
        <div class="qz-line">
          <button class="qz-btn is-main is-large" @click=${() => this.openItem(item)}>View pack</button>
          <span class="qz-grow"></span>${featured.length > 1 ? steps : nothing}
        </div>
      </div>
      <span class="qz-card-picture" @click=${() => this.openItem(item)}>${storeItemPicture(item, item.featuredURL)}</span>
    </section>`;
  }
}
