import type { EditorController } from '../EditorController.ts';
import { loadPage } from '../model/load-page.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { QZ_PageData } from '../model/QZ_PageData.ts';
import { QZ_PagePool } from '../model/QZ_PagePool.ts';
import { readProjectXML } from '../project-xml.ts';
import type { ProjectStore } from '../store/ProjectStore.ts';

/** The project and its pages come to the canvas. */
export const loadingOperations = {
  async openProject(store: ProjectStore): Promise<void> {
    this.store = store;
    this.projectObj = await store.open();
    this.loadProjectXML(this.projectObj.data ?? '');
    await this.viewPage(this.get1stPage());
  },

  /** Reads the settings and the pages of the project. */
  loadProjectXML(text: string): void {
    readProjectXML(text, this);
  },

  get1stPage(): QZ_Page {
    return QZ_PagePool.getPages().data.find(({ folder }) => !folder) ?? QZ_PagePool.addNewPage();
  },

  /** Shows a page. The open one is drawn again with `force`, and fetched again with `reload`. */
  async viewPage(page: QZ_Page, force = false, reload = false): Promise<void> {
    if (page === this.page && !force && !reload) return;
    if (reload) page.remove();
    this.page = page;
    this.loadedPages = [page];
    this.pageloaded = false;
    this.redraw();
    await this.loadPage(page);
    if (this.page !== page) return;
    this.canvas.pages.replaceChildren(page.element);
    this.pageloaded = true;
    this.resizePage();
    this.redraw();
  },

  /** Fetches a page that is not loaded, with the code of its components. */
  async loadPage(page: QZ_Page): Promise<void> {
    if (page.loaded) return;
    const answer = await this.store?.loadPage(page.eid);
    if (answer) page.pagedata = Object.assign(new QZ_PageData(), answer);
    else page.createPageData();
    await loadPage(page, page.pagedata.data);
  },
} satisfies ThisType<EditorController>;
