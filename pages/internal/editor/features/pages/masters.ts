/*
 * Lets the user choose another page as the background of the open one, or none. The dialog shows a
 * second tree of the pages, separate from the one in the panel. Both buttons and a double click
 * end in `setMaster`, which records the undo step, changes the page, tells co-editors, shows the
 * page again and saves.
 */
import { html } from 'lit';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { openDialog } from '#common/widgets/dialog.ts';
import { Tree } from '#common/widgets/lists/tree.ts';
import { alert } from '#common/widgets/questions.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { type PageItem, QZ_PagePool } from '../../model/QZ_PagePool.ts';
import type { PageController } from './PageController.ts';

/** A page can have another one as its background. */
export const masterOperations = {
  async openMasterChoice(): Promise<void> {
    // Checked before the dialog is built: with the open page as the only entry, nothing would be
    // left to choose.
    const items = without(this.editor.page, QZ_PagePool.getMap());
    if (items.length === 0) return display_ActionIndicator('Add another page first: this one can then have it as its master');
    const tree = new Tree<PageItem>({ label: 'Master page', single: true });
    tree.items = items;
    tree.select([this.editor.page?.masterPage ?? '']);
    // The panel may have several pages selected, but `setMaster` changes only the open one, so the
    // text says so.
    const several = `What is on it shows beneath “${this.editor.page?.pageName}”, which is open. The other selected pages keep their master.`;
    const about = this.treeview.selected.length > 1 ? several : 'What is on it shows beneath this page.';
    const choose = () => this.selectMasterHandler(tree.selected[0]?.page);
    // A double click beside the rows hits no item and chooses nothing.
    tree.element.addEventListener('dblclick', (event) => tree.itemAt(event) && choose());
    await openDialog({
      title: 'Master page',
      width: 400,
      body: () => html`<p class="qz-quiet">${about}</p><div class="pages-masters">${tree.element}</div>`,
      footer: () => html`<button class="qz-btn is-large" @click=${() => this.removeMasterHandler()}>No master</button>
        <button class="qz-btn is-large is-main" @click=${choose}>Use as master</button>`,
    });
  },

  async selectMasterHandler(master: QZ_Page | undefined): Promise<void> {
    if (!master) return alert('No Page Selected');
    if (master.folder) return display_ActionIndicator('Cannot select folder');
    // Still needed although `without` filters the list: the open page stays in it when other pages
    // lie in it.
    if (master === this.editor.page) return display_ActionIndicator('Cannot set same page as background');
    await this.setMaster(master.eid);
  },

  removeMasterHandler(): Promise<void> {
    return this.setMaster('');
  },

  async setMaster(eid: string): Promise<void> {
    const { editor } = this;
    const { page } = editor;
    if (!page || !editor.admitsSiteMapChange()) return;
    const { masterPage: before } = page;
    // Undoing runs this method again, which records a step of its own. Going from master A to B
    // notes A; undoing that sets A and notes B.
    QZ_ChangeManager.addUndo({ undoChange: () => void this.setMaster(before) });
    // The new master must be on the page before the calls below, which all work from the page and
    // are not given the id.
    page.masterPage = eid;
    editor.setMasterPage();
    qz_main.closeDialog?.();
    qz_main.rtc?.siteMapSync('masterPage', page);
    await editor.viewPage(page, true);
    await this.storePages();
  },
} satisfies ThisType<PageController>;

/** A page cannot be its own master; it only stands there for what lies in it. */
const without = (page: QZ_Page | null, items: readonly PageItem[]): PageItem[] =>
  items.flatMap((item) => {
    // Children are filtered first, so the page is judged by what remains in it. If the open page P
    // holds C, P stays as the row above C; without C it is dropped.
    const children = without(page, item.children ?? []);
    return item.page === page && children.length === 0 ? [] : { ...item, children };
  });
