import type { EditorController } from '../EditorController.ts';
import { readCopy } from '../model/copy-document.ts';
import { updateInstances } from '../model/symbols.ts';

/** Instances of symbols whose masters changed while their page was closed. */
export const symbolOperations = {
  /** Brings the instances on the open page up to date, or one of them. Without the service, as far as the masters are known. */
  async applySymbolUpdates(gid?: string): Promise<void> {
    const { page } = this;
    if (!page?.updatedSymbols || (this.EDITCOMPMODE && !gid)) return;
    const ids = page.updatedSymbols.split(',').filter((id) => page.pagedata.data.includes(id));
    const missing = ids.filter((id) => !this.UPDATESYMBOLS_DATA.has(id));
    const fetched = missing.length > 0 ? await this.store?.loadSymbols?.(missing).catch(() => []) : [];
    for (const { id, data } of fetched ?? []) this.UPDATESYMBOLS_DATA.set(id, data);
    const masters = await Promise.all(ids.map((id) => readCopy(this.UPDATESYMBOLS_DATA.get(id) ?? '')));
    const group = gid ? page.groupManager.getGroupByID(gid) : null;

    this.UPDATESYMBOLMODE = true;
    try {
      for (const [index, id] of ids.entries()) if (masters[index]) updateInstances(id, masters[index], page, group ? [group] : undefined);
    } finally {
      this.UPDATESYMBOLMODE = false;
    }
  },
} satisfies ThisType<EditorController>;
