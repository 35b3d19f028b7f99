import { display_ActionIndicator } from '#common/utils/notices.ts';
import { type ScreenRecord, withPages } from '#contract/records/SavedComponentRecord.ts';
import { OrderedList } from '../../model/OrderedList.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { readCopy } from '../../model/saved/copy-document.ts';
import { contentOf, pageLookOf } from '../../model/saved/copy-page.ts';
import { addActivity } from '../record-activity.ts';
import type { PageController } from './PageController.ts';

/** New pages and folders. */
export const pageAddingOperations = {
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

  /** Adds a page for each screen of a template, with their links, and opens the first. An empty page that is open becomes that. */
  async addScreens(screens: readonly ScreenRecord[]): Promise<void> {
    const { editor } = this;
    const blank = editor.page?.childComponents.size() === 0 ? editor.page : null;
    const pages = screens.map((_, index) => (index === 0 && blank) || QZ_PagePool.addNewPage());
    const eids = pages.map(({ eid }) => eid);
    let outcome =
      screens.length > 1
        ? `The template has ${screens.length} screens, each on a page of its own`
        : 'The template has a page of its own, in its size';
    for (const [index, { name, width, height, data }] of screens.entries()) {
      const page = pages[index] as QZ_Page;
      const copy = await readCopy(withPages(data, eids));
      const size = { sizeType: 'custom', origWidth: width, origHeight: height, autoResize: false };
      if (page === blank) {
        if (copy) editor.editManager.addCopies(copy, [{}]);
        editor.clearSelection();
        editor.editManager.setPageSize(size);
        await this.renamePage(page, name);
        continue;
      }
      Object.assign(page, { pageName: name, parentPage: editor.page?.parentPage ?? '', overrideSize: true, ...size });
      copy?.addTo(page, {});
      if (!(await editor.savePage(page))) {
        for (const left of pages.slice(index)) QZ_PagePool.deletePage(left);
        outcome = 'Not all screens could be added. Try again';
        break;
      }
      // When it opens, the page is fetched like any that others may change, too.
      page.remove();
      this.takeNew(page, pages[index - 1]);
    }
    await this.storePages();
    const [first] = pages;
    if (first && first !== blank && QZ_PagePool.getPage(first.eid)) await editor.viewPage(first);
    editor.zoomFit();
    display_ActionIndicator(outcome);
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
    Object.assign(copy, pageLookOf(source), { pageName, parentPage, masterPage, navHide, unread: { ...source.unread } });
    addContent(copy);
    if (!(await editor.savePage(copy))) {
      QZ_PagePool.deletePage(copy);
      display_ActionIndicator('The page could not be copied. Try again');
      return false;
    }
    // When it opens, the page is fetched like any that others may change, too.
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
