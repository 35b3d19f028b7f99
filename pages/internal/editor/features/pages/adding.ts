import { display_ActionIndicator } from '#common/utils/notices.ts';
import { OrderedList } from '../../model/OrderedList.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { contentOf, lookOf } from '../../model/saved/copy-page.ts';
import { addActivity } from '../record-activity.ts';
import type { PageController } from './PageController.ts';

/** New pages and folders. */
export const addingOperations = {
  /** Adds an empty page into the selected folder, or beside the selected page, and opens it. With `names` the user names it at once. */
  async openAddPageDialog({ names = false } = {}): Promise<void> {
    if (!this.editor.admitsSiteMapChange()) return;
    const selected = this.treeview.selected[0]?.page;
    const page = QZ_PagePool.addNewPage();
    page.parentPage = (selected?.folder ? selected.eid : selected?.parentPage) ?? '';
    this.takeNew(page);
    if (names) this.treeview.rename(page.eid);
    await this.editor.viewPage(page, true);
    await this.storePages();
  },

  /** Adds an empty page of this name beside the open one, and leaves that open. Nothing where the user may not. */
  async addNamedPage(pageName: string): Promise<QZ_Page | undefined> {
    if (!this.editor.rights.mayChangeSiteMap) return undefined;
    const page = QZ_PagePool.addNewPage();
    Object.assign(page, { pageName, parentPage: this.editor.page?.parentPage ?? '' });
    this.takeNew(page);
    await this.storePages();
    return page;
  },

  /** Adds a folder beside the selected page or folder. */
  async openAddFolderDialog({ names = false } = {}): Promise<void> {
    if (!this.editor.admitsSiteMapChange()) return;
    const selected = this.treeview.selected[0]?.page;
    const folder = QZ_PagePool.addNewFolder();
    folder.parentPage = selected?.parentPage ?? '';
    this.takeNew(folder);
    if (names) this.treeview.rename(folder.eid);
    await this.storePages();
  },

  /** Adds a copy of a page, with all that is on it, behind the page, and opens it. With `names` the user names it at once. */
  async duplicatePage(page: QZ_Page, { names = false } = {}): Promise<void> {
    await this.editor.loadPage(page);
    const isAdded = await this.addCopy(page, page, `${page.pageName} copy`);
    if (names && isAdded && this.editor.page) this.treeview.rename(this.editor.page.eid);
  },

  /** Adds a page with the content of `source` behind `page`, and opens it. False when that fails, which the user is told. */
  async addCopy(source: QZ_Page, page: QZ_Page, pageName: string, { opens = true } = {}): Promise<boolean> {
    const { editor } = this;
    if (!editor.admitsSiteMapChange()) return false;
    const { parentPage, masterPage, navHide } = page;
    const addContent = await contentOf(source);
    const copy = QZ_PagePool.addNewPage();
    Object.assign(copy, lookOf(source), { pageName, parentPage, masterPage, navHide, unread: { ...source.unread } });
    addContent(copy);
    if (!(await editor.savePage(copy))) {
      QZ_PagePool.deletePage(copy);
      display_ActionIndicator('The page could not be copied. Try again');
      return false;
    }
    // It is fetched like any page that others may change too.
    copy.remove();
    this.takeNew(copy, page);
    if (opens) await editor.viewPage(copy);
    await this.storePages();
    return true;
  },

  /** Gives a new entry its place in the order, at the end of its siblings or behind one of them, and tells the others. */
  takeNew(page: QZ_Page, sibling?: QZ_Page): void {
    const pages = QZ_PagePool.getPages().data.filter((other) => other !== page);
    const before = sibling ?? QZ_PagePool.getPage(page.parentPage);
    const last = before ? Math.max(...withAllBeneath(before).map((each) => pages.indexOf(each))) : pages.length - 1;
    QZ_PagePool.setPages(new OrderedList(pages.toSpliced(last + 1, 0, page)));
    QZ_PagePool.mapPages();
    qz_main.rtc?.siteMapSync('addPage', page);
    const { treeview } = this;
    this.find('');
    this.refreshTree();
    treeview.reveal(page.eid);
    if (!page.folder) addActivity('page', `new--__--${page.eid}`, page.pageName, true, page.thumbnailURL);
  },
} satisfies ThisType<PageController>;

const withAllBeneath = (page: QZ_Page): QZ_Page[] => [page, ...page.children.data.flatMap(withAllBeneath)];
