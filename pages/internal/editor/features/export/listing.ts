import { display_ActionIndicator } from '#common/utils/notices.ts';
import { Tree } from '#common/widgets/lists/tree.ts';
import { alert } from '#common/widgets/questions.ts';
import { pageArea } from '../../canvas/sheets/sheets.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { type PageItem, QZ_PagePool } from '../../model/QZ_PagePool.ts';
import type { ExportController } from './ExportController.ts';
import type { QZ_PageExport } from './ExportState.ts';

/** How many pages are exported at once. */
const most = 80;

const tooMany = (most: number) => void alert(`Not more than ${most} pages can be exported at a time due to Server resources.`);

/** The pages that are to be exported. */
export const exportListingOperations = {
  /** Pages may have been renamed or deleted since the last time. A document is offered with all pages, and pictures with the open one. */
  startListing(): void {
    const { page } = this.editor;
    const tree = new Tree<PageItem>({ label: 'Pages', onSelect: () => this.exportImageItemClick() });
    tree.items = QZ_PagePool.getMap(this.editor.VIEWER);
    tree.expandAll();
    tree.element.addEventListener('dblclick', (event) => tree.itemAt(event) && this.addChosenPages());
    this.imagetreeview = tree;
    const chosen = this.images === this.offered ? [] : this.listedPages;
    this.images = chosen.map((each) => this.entryOf(each));
    if (!page || !QZ_PagePool.getPage(page.eid)) return;
    this.selectedPageID = page.eid;
    tree.select([page.eid]);
    if (this.images.length > 0) return;
    const all = this.exportType === 'images' ? [] : QZ_PagePool.getOffered().slice(0, most);
    for (const each of all.length > 0 ? all : [page]) this.addPage(each);
    this.offered = this.images;
  },

  /** A board has one page, until somebody adds another. */
  get isWholeBoard(): boolean {
    return qz_main.IDEAMODE === true && QZ_PagePool.getPages().size() === 1;
  },

  get listedPages(): QZ_Page[] {
    return this.images.flatMap(({ id }) => QZ_PagePool.getPage(id) ?? []);
  },

  /** What is hidden from viewers stays so. */
  canExport(page: QZ_Page): boolean {
    return !(page.navHide && this.editor.VIEWER);
  },

  entryOf({ eid, pageName }: QZ_Page): QZ_PageExport {
    const { company, id } = this.editor.projectObj ?? {};
    return { id: eid, name: pageName, path: `app/lattico/company/${company}/projects/${id}/pages/${eid}/image/${eid}.png` };
  },

  addPage(page: QZ_Page): void {
    if (page.folder || this.images.some(({ id }) => id === page.eid)) return;
    if (this.canExport(page)) this.listPageExport([...this.images, this.entryOf(page)]);
    else display_ActionIndicator('This page is not permitted for export');
  },

  /** What the button beneath the tree does. */
  addChosenPages(): void {
    const [item, other] = this.imagetreeview?.selected ?? [];
    if (item && !other && !item.page.folder) this.openAddPage2ImageHandler();
    else this.addSelectedPagesHandler();
  },

  openAddPage2ImageHandler(): void {
    const page = QZ_PagePool.getPage(this.selectedPageID);
    if (this.images.length >= 50) tooMany(50);
    else if (page) this.addPage(page);
  },

  addAllPagesHandler(): void {
    // The dialog has offered the open page by itself. Among all pages it comes in its own place.
    if (this.images === this.offered) this.images = [];
    for (const page of QZ_PagePool.getOffered()) {
      if (this.images.length >= most) {
        tooMany(most);
        return;
      }
      this.addPage(page);
    }
  },

  addSelectedPagesHandler(): void {
    const selected = this.imagetreeview?.selected ?? [];
    if (selected.length === 0) void alert('Please select a page to export.');
    for (const item of selected) {
      if (item.page.folder) this.addChildPagesInOrder(item.page);
      else this.addPage(item.page);
    }
  },

  addChildPagesInOrder({ children }: QZ_Page): void {
    for (const page of children) {
      this.addPage(page);
      this.addChildPagesInOrder(page);
    }
  },

  /** A file has no pictures of its pages, and links are chosen by looking: there the canvas shows the page. */
  exportImageItemClick(): void {
    const page = this.imagetreeview?.selected[0]?.page;
    this.dialog?.redraw();
    if (!page || page.folder) return;
    this.selectedPageID = page.eid;
    if ((qz_main.FILEMODE || this.exportType === 'interactivepdf') && this.canExport(page)) void this.editor.viewPage(page);
  },

  removePageImageClick(eid: string): void {
    this.listPageExport(this.images.filter(({ id }) => id !== eid));
  },

  listPageExport(entries: readonly QZ_PageExport[]): void {
    this.images = entries;
    this.dialog?.redraw();
  },

  toggle2xExport(isOn: boolean): void {
    const { page } = this.editor;
    const { width = 0, height = 0 } = page ? pageArea(this.editor, page) : {};
    const isTooLarge = isOn && Math.max(width, height) > 5000;
    if (isTooLarge) void alert('Page dimensions should not exceed 5000 pixels in width or height for 2x generation');
    this.include2x = isOn && !isTooLarge;
    this.dialog?.redraw();
  },
} satisfies ThisType<ExportController>;
