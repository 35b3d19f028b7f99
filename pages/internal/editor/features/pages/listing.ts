import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { type PageItem, QZ_PagePool } from '../../model/QZ_PagePool.ts';
import type { PageController } from './PageController.ts';

const prefix = 'qzPageItem';

/** The tree follows the pages of the project and the one that is open. */
export const pageListingOperations = {
  /** Builds the tree anew. What the user is renaming or dragging stays what it is. */
  listPages(): void {
    const known = new Map(this.treeview.flat().map(({ item }) => [item.id, item]));
    const keep = (item: PageItem): PageItem => Object.assign(known.get(item.id) ?? {}, item, { children: item.children?.map(keep) });
    this.treeview.items = QZ_PagePool.getMap(this.editor.isViewing).map(keep);
  },

  /** Brings the tree up to date, where it is not. */
  refreshTree(): void {
    const pages = QZ_PagePool.getPages().data;
    const entries = pages.map(({ eid, pageName, parentPage, navHide, masterPage, comments }) =>
      [eid, parentPage, navHide, masterPage, comments, pageName].join(' '),
    );
    const present = [this.editor.isViewing, ...entries].join('\n');
    if (present !== this.listed) this.listPages();
    this.listed = present;
    const { page } = this.editor;
    const { element } = this.treeview;
    if (!page || (page === this.selectedPage && element.isConnected)) return;
    this.selectPage(prefix + page.eid);
    // Only what is on the screen can scroll.
    requestAnimationFrame(() => this.treeview.reveal(page.eid));
  },

  /** Opens a page that was chosen in the tree; folders only order. */
  async pageItemClick({ page }: PageItem): Promise<void> {
    const { editor } = this;
    if (page.folder || page === editor.page) return;
    if ((editor.VIEWER || editor.PLAYMODE) && page.navHide) {
      display_ActionIndicator('This page is hidden from view');
      return;
    }
    editor.saveUnasked();
    this.selectedPage = page;
    // There the list would hide it.
    if (editor.isOnPhone) editor.foldFloatingSide();
    await editor.viewPage(page);
  },

  /** Opens a page as a viewer gets it. */
  async previewPage(item: PageItem): Promise<void> {
    await this.pageItemClick(item);
    await this.editor.switchMode();
    this.editor.playPage();
  },

  /** Marks the page with this item id as the chosen one. One that does not exist changes nothing. */
  selectPage(itemId: string): void {
    const page = this.getPagebyID(itemId);
    if (!page) return;
    this.selectedPage = page;
    this.treeview.select([page.eid]);
  },

  getPagebyID: (itemId: string): QZ_Page | null => QZ_PagePool.getPage(itemId.slice(prefix.length)),

  toggleThumbnail(): void {
    this.displayPageThumbnail = !this.displayPageThumbnail;
    this.treeview.rowHeight = this.displayPageThumbnail ? 136 : 29;
    this.editor.redraw();
  },

  /** Pages were added, deleted, renamed, hidden or moved: whatever shows them is out of date. */
  setGridChanged(): void {
    this.editor.redraw();
    if (this.shownView === 'sitemap') this.sitemapController?.followPages();
    this.overview?.redraw();
  },

  /** Redraws what shows pages after their pictures have changed. */
  showPictures(): void {
    this.treeview.redraw();
    if (this.shownView === 'sitemap') this.sitemapController?.view.drawSoon();
    this.overview?.redraw();
  },
} satisfies ThisType<PageController>;
