import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Group } from '../../model/QZ_Group.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { type Copy, readCopy } from '../../model/saved/copy-document.ts';
import { resetInstance, updateInstances } from '../../model/symbols.ts';
import type { EditorController } from '../EditorController.ts';
import type { WritableEditor } from '../WritableEditor.ts';

/** The instances of symbols follow their masters. */
export const symbolInstanceOperations = {
  /** Brings the instances on a page that was just fetched up to date with the masters that changed since it was saved. */
  async applySymbolUpdates(page: QZ_Page): Promise<void> {
    if (!page.updatedSymbols || this.EDITCOMPMODE) return;
    const updated = page.updatedSymbols.split(',');
    const used = updated.filter((id) => page.pagedata.data.includes(id));
    const masters = await this.readMasters(used);
    this.updateSymbols(() => {
      for (const [id, master] of masters) updateInstances(id, master, page);
      page.appliedSymbols = updated.filter((id) => masters.has(id) || !used.includes(id));
    });
  },

  /** What `work` does to instances is no step that somebody could undo. */
  updateSymbols(work: () => void): void {
    this.UPDATESYMBOLMODE = true;
    try {
      work();
    } finally {
      this.UPDATESYMBOLMODE = false;
    }
  },

  /** Takes back what was changed inside an instance, as one step. False when its master cannot be fetched. */
  async resetInstance(group: QZ_Group): Promise<boolean> {
    const { page } = this;
    const { symbolid } = group;
    const master = (await this.readMasters([symbolid])).get(symbolid);
    if (!master || !page || page !== this.page) return false;
    QZ_ChangeManager.edit([group], () => resetInstance(group, master, page));
    return true;
  },

  /** The masters of symbols by their ids; without the service, those that are known. */
  async readMasters(ids: readonly string[]): Promise<Map<string, Copy>> {
    const known = this.UPDATESYMBOLS_DATA;
    const missing = ids.filter((id) => !known.has(id));
    const fetched = missing.length > 0 && !qz_main.OFFLINE ? await this.store?.loadSymbols?.(missing).catch(() => []) : [];
    for (const { id, data } of fetched ?? []) known.set(id, data);
    const masters = new Map<string, Copy>();
    for (const id of ids) {
      const master = await readCopy(known.get(id) ?? '');
      if (master) masters.set(id, master);
    }
    return masters;
  },
} satisfies ThisType<WritableEditor>;

/** The symbols of a copied text that this project does not have. None while nobody can tell. */
export async function findLackingSymbols(editor: EditorController, text: string): Promise<ReadonlySet<string>> {
  const used = new Set(Array.from(text.matchAll(/ symbolid="([^"]+)"/g), ([, id = '']) => id));
  const unknown = [...used].filter((id) => !editor.UPDATESYMBOLS_DATA.has(id));
  const found = unknown.length > 0 && !qz_main.OFFLINE ? await editor.store?.loadSymbols?.(unknown).catch(() => undefined) : undefined;
  return new Set(found && unknown.filter((id) => !found.some((each) => each.id === id)));
}
