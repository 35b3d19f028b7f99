import { QZ_Permission } from '../../../common/QZ_Permission.ts';
import { QZ_UserSession } from '../../../common/QZ_UserSession.ts';
import { display_ActionIndicator } from '../../../common/utils/notices.ts';
import { confirm } from '../../../common/widgets/questions.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { QZ_Page } from '../../model/QZ_Page.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { digest, openDrafts } from '../../store/Drafts.ts';
import type { EditorController } from '../EditorController.ts';

/** What an outage, a crash or a lost project XML left behind comes back. */
export const recoveringOperations = {
  /** Another window of the user with the same project keeps the drafts until it closes. */
  async takeDrafts(projectId: string): Promise<void> {
    // What a password protects is not put aside in the clear.
    if (!this.EDITOR || qz_main.WIRE_ENCRYPTED) return;
    const { username } = QZ_UserSession.getUser();
    this.drafts = await openDrafts(username, projectId);
    if (this.drafts) return;
    void openDrafts(username, projectId, true).then((drafts) => {
      if (!qz_main.WIRE_ENCRYPTED) this.drafts = drafts;
    });
  },

  /** Pages that were saved, or put aside unsaved, but that the project does not list. */
  async recoverPages(): Promise<void> {
    if (!this.EDITOR) return;
    if (!QZ_Permission.deny(this.projectObj, 'canChangeSiteMap'))
      await this.getOrphanedPages(QZ_PagePool.getPages().data.map(({ eid }) => eid)).catch(() => {});
    const drafts = (await this.drafts?.list()) ?? [];
    this.addRecovered(drafts.filter(({ eid }) => !QZ_PagePool.getPage(eid)));
    // What is unsaved must be there to be saved, whichever page the user opens.
    for (const { eid } of drafts) await this.loadPage(QZ_PagePool.getPage(eid) as QZ_Page).catch(() => {});
  },

  /** Asks for the saved pages that are not in the list. `restored` gives the symbols that changed meanwhile to its own new page. */
  async getOrphanedPages(pageIds: string[], restored?: QZ_Page): Promise<void> {
    this.addRecovered((await this.store?.findOrphans(pageIds)) ?? [], restored);
  },

  addRecovered(
    found: readonly { readonly eid: string; readonly name: string }[],
    restored?: Pick<QZ_Page, 'eid' | 'updatedSymbols' | 'masterPage'>,
  ): void {
    for (const { eid, name } of found) {
      const page = Object.assign(new QZ_Page(), { eid, pageName: name });
      if (restored?.eid === eid) Object.assign(page, { updatedSymbols: restored.updatedSymbols, masterPage: restored.masterPage });
      page.createPageData();
      // It has no place in the order yet: everybody puts it last.
      qz_main.rtc?.siteMapSync('addPage', page);
      QZ_PagePool.addPage(page);
    }
    if (found.length === 0) return;
    this.redraw();
    void this.saveTree();
  },

  /** The unsaved form of a page that has just been fetched, when this machine holds one that the user wants. */
  async draftOf(page: QZ_Page, isBeingChanged = false): Promise<string | undefined> {
    const draft = (await this.drafts?.list())?.find(({ eid }) => eid === page.eid);
    if (!draft || draft.data === page.pagedata.data) return undefined;
    const isNewest = !isBeingChanged && draft.base === (await digest(page.pagedata.data));
    const question = `“${page.pageName}” was changed elsewhere after your last unsaved work on it.`;
    if (!isNewest && !(await confirm(question, { action: 'Take my version' }))) {
      await this.drafts?.forget(page.eid);
      return undefined;
    }
    display_ActionIndicator('Your unsaved changes are back');
    QZ_ChangeManager.CHANGED(true);
    return draft.data;
  },
} satisfies ThisType<EditorController>;
