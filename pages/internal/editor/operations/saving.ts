/*
 * Writes changed pages and then the project XML to the store, when called or from a timer that
 * looks for changes every two and a half minutes.
 */
import type { EditorController } from '../EditorController.ts';
import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';
import { QZ_PagePool } from '../model/QZ_PagePool.ts';
import { writeProjectXML } from '../project-xml.ts';

/** Saving by hand and by timer. */
export const savingOperations = {
  /** Saves every changed page. */
  async saveProject(): Promise<void> {
    const { store } = this;
    const pages = QZ_PagePool.getPages().data.filter((page) => page.changed);
    // Pages are saved side by side, and the tree waits for them all. When one fails, neither the
    // tree is written nor the change flag cleared, and that page stays marked as changed.
    await Promise.all(
      pages.map(async (page) => {
        await store?.savePage(page, page.formXML());
        page.changed = false;
      }),
    );
    await this.saveTree();
    QZ_ChangeManager.CHANGED(false);
  },

  /** Writes the project XML. */
  async saveTree(): Promise<void> {
    if (!this.projectObj) return;
    this.projectObj.data = this.getProjectXML();
    await this.store?.saveProject(this.projectObj);
  },

  getProjectXML(): string {
    return writeProjectXML(this);
  },

  setUnSaveState(): void {
    this.redraw();
  },

  setSaveState(): void {
    this.redraw();
  },

  startAutoSave(): void {
    setInterval(() => {
      if (QZ_ChangeManager.getCHANGED()) void this.saveProject();
    }, 150_000);
  },
} satisfies ThisType<EditorController>;
