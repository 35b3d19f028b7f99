import { html, nothing } from 'lit';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { quotedWords } from '#common/utils/text.ts';
import { notice } from '#common/widgets/notice.ts';
import { alert, confirm } from '#common/widgets/questions.ts';
import { OrderedList } from '../../model/OrderedList.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { type PageItem, QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { askLine } from '../../window/ask-line.ts';
import type { PageController } from './PageController.ts';
import { tellPins } from './pins.ts';

const notRenamed = 'Permission denied to rename existing page';

/** What a new page or folder is called until somebody names it. */
const firstName = /^New (page|folder)$| copy$/;

/** A page with its parent in the tree. */
interface PagePlace {
  readonly page: QZ_Page;
  readonly parentPage: string;
}

/** Changes pages and folders. Co-editors hear of it, and it is saved at once. */
export const pageChangingOperations = {
  async renamePage(page: QZ_Page, name: string): Promise<void> {
    if (!this.editor.admitsSiteMapChange(notRenamed)) return this.listPages();
    page.pageName = name;
    qz_main.rtc?.siteMapSync('renamePage', page);
    await this.storePages();
  },

  /**
   * Renames a page as the user wishes: undoing gives it the name that somebody else or they gave it before, unless it has got another one
   * since.
   */
  async giveName(page: QZ_Page, name: string, isFirst = firstName.test(page.pageName)): Promise<void> {
    const { pageName } = page;
    if (!QZ_PagePool.getPage(page.eid)) return;
    const undoChange = () => {
      if (page.pageName === name) void this.giveName(page, pageName, false);
    };
    if (this.canChangePages && !isFirst) QZ_ChangeManager.addUndo({ undoChange });
    await this.renamePage(page, name);
  },

  /** The button that renames what is selected. */
  async pageEditHandler(): Promise<void> {
    const [item, other] = this.treeview.selected;
    if (qz_main.SUGGESTMODE) return;
    if (!this.editor.admitsSiteMapChange(notRenamed)) return;
    if (other) return display_ActionIndicator('Please select only one page/folder to edit');
    if (!item) return display_ActionIndicator('No page selected');
    await this.editPageTitle(item.page);
  },

  async editPageTitle(page: QZ_Page): Promise<void> {
    const kind = page.folder ? 'Folder' : 'Page';
    const openSize = async () => {
      qz_main.closeDialog?.();
      await this.editor.viewPage(page);
      await (await this.editor.use('pageSetupController'))?.open();
    };
    const more = page.folder ? nothing : html`<button class="qz-btn is-large is-plain" @click=${openSize}>Page size</button>`;
    await askLine(`${kind} name`, { label: 'Name', value: page.pageName, action: 'Rename', more }, async (text) => {
      if (text.trim()) void this.giveName(page, text.trim());
      else await alert(`${kind} name cannot be empty`);
      return text.trim() !== '';
    });
  },

  /** Hides a page from the navigation of viewers, or shows it there again. */
  async toggleNavHideHandler(page: QZ_Page): Promise<void> {
    if (!this.editor.admitsSiteMapChange()) return;
    page.navHide = !page.navHide;
    display_ActionIndicator(`This page has been made ${page.navHide ? 'hidden' : 'visible'} in viewer`);
    qz_main.rtc?.siteMapSync('navHide', page);
    await this.storePages();
  },

  /** Takes over the order and the parents that the tree has after a move. */
  async onDragEnd(moved: readonly PageItem[]): Promise<void> {
    if (!this.editor.admitsSiteMapChange()) return this.listPages();
    const places = this.treeview.flat().map(({ item, parent }) => ({ page: item.page, parentPage: parent?.id ?? '' }));
    const pages = moved.map(({ page }) => page);
    await this.placePages(places, pages);
  },

  async placePages(places: readonly PagePlace[], moved: readonly QZ_Page[]): Promise<void> {
    const before = placesNow();
    if (!this.canChangePages || !moved.some((page) => before.some((place) => place.page === page))) return;
    QZ_ChangeManager.addUndo({ undoChange: () => void this.placePages(before, moved) });
    await this.arrangePages(places, moved);
  },

  async arrangePages(places: readonly PagePlace[], moved: readonly QZ_Page[]): Promise<void> {
    const present = QZ_PagePool.getPages().data;
    // Co-editors may have added and deleted pages since.
    const known = places.filter(({ page }) => present.includes(page));
    for (const { page, parentPage } of known) page.parentPage = QZ_PagePool.getPage(parentPage) ? parentPage : '';
    const pages = new Set([...known.map(({ page }) => page), ...present]);
    QZ_PagePool.setPages(new OrderedList([...pages]));
    QZ_PagePool.mapPages();
    for (const page of moved) if (present.includes(page)) qz_main.rtc?.siteMapSync('updatePageParent', page);
    await this.storePages();
  },

  /** A page that comes right back out of the trash lies where it was `before`, and holds again what lay in it. */
  async placeAgain(eid: string, before: readonly PagePlace[]): Promise<void> {
    const page = QZ_PagePool.getPage(eid);
    const index = before.findIndex((place) => place.page.eid === eid);
    const { parentPage } = before[index] ?? {};
    if (!page || parentPage === undefined || !this.canChangePages) return;
    const others = QZ_PagePool.getPages().data.filter((other) => other !== page);
    const earlier = new Set(before.slice(0, index).map((place) => place.page));
    const ownBefore = new Set(before.filter((place) => place.parentPage === eid).map((place) => place.page));
    const own = others.filter((other) => ownBefore.has(other) && other.parentPage === parentPage);
    const places = others.map((other) => ({ page: other, parentPage: own.includes(other) ? eid : other.parentPage }));
    places.splice(others.findLastIndex((other) => earlier.has(other)) + 1, 0, { page, parentPage });
    await this.arrangePages(places, [page, ...own]);
  },

  /** Asks, and deletes a page or a folder. What lies in it moves to where it was. */
  async deletePage(page: QZ_Page): Promise<void> {
    const { editor } = this;
    if (!editor.admitsSiteMapChange()) return;
    const isOnly = !page.folder && !QZ_PagePool.getPages().data.some((other) => other !== page && !other.folder);
    if (isOnly) return alert('A project needs at least one page');
    const detail = page.children.size() > 0 ? `What lies in this ${page.folder ? 'folder' : 'page'} stays.` : undefined;
    if (await confirm(`Delete “${quotedWords(page.pageName)}”?`, { action: 'Delete', danger: true, detail })) await this.removePage(page);
  },

  /** Puts a page into the trash, with a notice that brings it back. */
  async removePage(page: QZ_Page): Promise<void> {
    const { editor } = this;
    if (!QZ_PagePool.getPage(page.eid) || !editor.admitsSiteMapChange()) return;
    try {
      // The trash keeps the page as it is now, and no save under way may bring it back.
      this.deletion = this.moveToTrash(page);
      await this.deletion;
    } catch {
      display_ActionIndicator('The page could not be deleted. Try again');
      return;
    }
    const { eid, pageName: name, pagedata } = page;
    const before = placesNow();
    this.deletePageServer(page);
    if (editor.projectObj) tellPins(editor.projectObj, eid, 'delete').catch(reportError);
    const restore = {
      action: 'Restore',
      run: () => void this.restorePage({ eid, name, data: pagedata.data }).then(() => this.placeAgain(eid, before)),
    };
    if (!page.folder && editor.store?.restorePage) notice(`“${quotedWords(name)}” is in the trash`, restore);
    await this.storePages();
  },

  async moveToTrash(page: QZ_Page): Promise<void> {
    const { editor } = this;
    // A project without a file lies in its folder, and its trash too: nobody is asked for a name.
    if (qz_main.fileController?.isUnsavedProject) await editor.keepFileDraft();
    else if (!(await editor.saveProject()) && page.changed && !qz_main.FILEMODE) throw new Error('The page could not be saved.');
    if (!page.folder) await editor.store?.deletePage?.(page.eid, page.pageName);
  },

  /** Takes a deleted page out of the project. When it was open, the first page opens. */
  deletePageServer(page: QZ_Page): void {
    const { editor } = this;
    if (!editor.admitsSiteMapChange()) return;
    const children = [...page.children];
    for (const child of children) child.parentPage = page.parentPage;
    QZ_PagePool.deletePage(page);
    QZ_PagePool.mapPages();
    for (const child of children) qz_main.rtc?.siteMapSync('updatePageParent', child);
    qz_main.rtc?.siteMapSync('delPage', page);
    void editor.drafts?.forget(page.eid);
    if (page === editor.page) void editor.viewPage(editor.get1stPage(), true);
    else editor.followMasters();
  },

  async storePages(): Promise<void> {
    QZ_ChangeManager.CHANGED(true);
    this.editor.redraw();
    this.resetSpaceCachedPowerup();
    await this.editor.storeTree();
  },

  /** Power-ups of the project's workspace keep lists of its pages. */
  resetSpaceCachedPowerup(): void {
    const spaceId = this.editor.projectObj?.spaceId;
    if (!spaceId || spaceId === 'default' || qz_main.OFFLINE) return;
    const collaborators = qz_main.rtc?.memberCollection.data.map(({ userid }) => userid) ?? [];
    qz_main.dashboardRtcController?.spacePowerupPageSync('atelion_pagesync', { collaborators, spaceId });
  },
} satisfies ThisType<PageController>;

const placesNow = (): PagePlace[] => QZ_PagePool.getPages().data.map((page) => ({ page, parentPage: page.parentPage }));
