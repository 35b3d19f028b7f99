import { QZ_DashboardTemplateManager, QZ_PowerupManager, QZ_WireframeStoreManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import type { GalleryQuery } from '#contract/managers/QZ_DashboardTemplateManager.ts';
import { PagedListing } from '../PagedListing.ts';
import { findStarts, kitStart, powerupStart, type Start, siteMapStart, templateStart } from './starts.ts';

const pageSize = 30;

type Page = { items: Start[]; isLast: boolean };

/** A search looks in the picked category; to pick another one ends it. */
export abstract class StartListing extends PagedListing<Start> {
  category = 'all';
  /** Whatever it has listed so far, by id: the categories on offer are theirs. */
  readonly seen = new Map<string, Start>();

  filter(category: string): void {
    this.category = category;
    this.typed = '';
    void this.restart();
  }

  protected async fetchPage(): Promise<Page> {
    const page = await this.fetchStarts();
    for (const start of page.items) this.seen.set(start.id, start);
    return page;
  }

  protected abstract fetchStarts(): Promise<Page>;
}

/** The templates of one editor: the order "ideamode" lists those of boards. Each search picks all categories. */
export class StartTemplateListing extends StartListing {
  constructor(
    private readonly order: string,
    redraw: () => void,
  ) {
    super(redraw);
  }

  override search(typed: string, pause?: number): void {
    if (typed.trim() !== this.searchText) this.category = 'all';
    super.search(typed, pause);
  }

  protected async fetchStarts(): Promise<Page> {
    const { category, order, startIndex, searchText } = this;
    const { username } = QZ_UserSession.getUser();
    const paging = [startIndex, pageSize, searchText !== '', searchText] as const;
    const rows = await QZ_WireframeStoreManager.getTemplatesByOrder(category, order, username, true, ...paging, 'template');
    return { items: rows.map(templateStart), isLast: rows.length < pageSize };
  }
}

/** Sites whose pages are there already, and empty. */
export class SiteMapListing extends StartListing {
  protected async fetchStarts(): Promise<Page> {
    const { startIndex, searchText } = this;
    const rows = await QZ_WireframeStoreManager.getSiteMapTemplates(startIndex, pageSize, searchText !== '', searchText, 'template');
    return { items: rows.map(siteMapStart), isLast: rows.length < pageSize };
  }
}

/** The UI kits, which are fetched once and filtered here. A search looks at all of them; after it the picked category shows again. */
export class KitListing extends StartListing {
  private kits?: Start[];
  private picked = 'all';

  override search(typed: string): void {
    this.category = typed.trim() ? 'all' : this.picked;
    super.search(typed, 0);
  }

  override filter(category: string): void {
    this.picked = category;
    super.filter(category);
  }

  protected async fetchStarts(): Promise<Page> {
    this.kits ??= await fetchKits();
    return { items: findStarts(this.kits, this.category, this.searchText), isLast: true };
  }
}

/** The power-ups of the store, for projects that are nothing else. */
export class PowerupListing extends StartListing {
  private powerups?: Start[];

  override search(typed: string): void {
    super.search(typed, 0);
  }

  protected async fetchStarts(): Promise<Page> {
    this.powerups ??= (await QZ_PowerupManager.listAllPowerups(QZ_UserSession.getUser(), null)).map(powerupStart);
    return { items: findStarts(this.powerups, this.category, this.searchText), isLast: true };
  }
}

/** The templates of both editors. Each search and each pick is a paging session of its own. */
export class GalleryListing extends StartListing {
  allItemFilter: GalleryQuery['tag'] = 'all';
  private sessionId = '';

  filterByTag(tag: GalleryQuery['tag']): void {
    this.allItemFilter = tag;
    this.filter('all');
  }

  protected async fetchStarts(): Promise<Page> {
    if (this.pages === 0) {
      if (this.sessionId) QZ_DashboardTemplateManager.clearSession(this.sessionId).catch(() => {});
      this.sessionId = guidGenerator();
    }
    const query = { tag: this.allItemFilter, category: this.category, searchText: this.searchText };
    const rows = await QZ_DashboardTemplateManager.listTemplates(
      QZ_UserSession.getUser(),
      this.sessionId,
      query,
      this.startIndex,
      pageSize,
    );
    const items = rows.map((row) => templateStart({ ...row, type: row.catType, modeType: row.appType }));
    return { items, isLast: rows.length < pageSize };
  }
}

async function fetchKits(): Promise<Start[]> {
  const { username } = QZ_UserSession.getUser();
  const kits: Start[] = [];
  for (const count = 200; ; ) {
    const rows = await QZ_WireframeStoreManager.getTemplatesByOrder('all', 'new', username, true, kits.length, count, false, '', 'uipack');
    kits.push(...rows.map(kitStart));
    if (rows.length < count) return kits;
  }
}
