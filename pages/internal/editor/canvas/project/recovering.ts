import { keptHere } from '#common/kept/drawer.ts';
import { throwAway } from '#common/kept/typing.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { notice } from '#common/widgets/notice.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { QZ_Page } from '../../model/QZ_Page.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { type Drafts, openDrafts, type PageDraft, startedFrom } from '../../store/Drafts.ts';
import type { EditorController } from '../EditorController.ts';
import type { WritableEditor } from '../WritableEditor.ts';

/** Drafts of pages that somebody else has changed since: the user chooses once the page shows. */
const outdated = new WeakMap<QZ_Page, PageDraft>();

/** Recovers what an outage, a crash or a lost project XML has left behind. */
export const recoveringOperations = {
  /** Asks for the saved pages that are not in the list. `restored` gives the symbols that changed meanwhile to its own new page. */
  async getOrphanedPages(pageIds: string[], restored?: QZ_Page): Promise<void> {
    this.addRecovered((await this.store?.findOrphans(pageIds)) ?? [], restored);
  },

  addRecovered(
    found: readonly { readonly eid: string; readonly name: string }[],
    restored?: Pick<QZ_Page, 'eid' | 'updatedSymbols' | 'masterPage'>,
  ): void {
    if (found.length === 0 || !this.admitsSiteMapChange()) return;
    for (const { eid, name } of found) {
      const page = Object.assign(new QZ_Page(), { eid, pageName: name });
      if (restored?.eid === eid) Object.assign(page, { updatedSymbols: restored.updatedSymbols, masterPage: restored.masterPage });
      page.createPageData();
      // No window has a place for this page in its order yet, so all of them put it last.
      qz_main.rtc?.siteMapSync('addPage', page);
      QZ_PagePool.addPage(page);
    }
    this.redraw();
    void this.storeTree();
  },
} satisfies ThisType<EditorController>;

/** Brings back pages that were saved, but that the project does not list, and what was put aside unsaved. */
export async function recoverPages(editor: EditorController): Promise<void> {
  if (!editor.EDITOR) return offerDrafts(editor);
  if (editor.rights.mayChangeSiteMap) await editor.getOrphanedPages(QZ_PagePool.getPages().data.map(({ eid }) => eid)).catch(() => {});
  await recoverDrafts(editor);
}

/** Brings back what was put aside unsaved. Where somebody else has gone on meanwhile, the user chooses. */
export async function recoverDrafts(editor: EditorController): Promise<void> {
  resumeEdits(editor);
  for (const draft of [...(editor.drafts?.left.values() ?? [])]) {
    const page = QZ_PagePool.getPage(draft.eid);
    // What is unsaved must be there to be saved, whichever page the user opens.
    if (page) await editor.loadPage(page).catch(() => {});
    else if (draft.eid) offerDraft(editor, draft);
  }
  for (const page of QZ_PagePool.getPages()) {
    const draft = outdated.get(page);
    outdated.delete(page);
    if (draft) await askWhichVersion(editor, page, draft);
  }
}

/** Another window of the user with the same project keeps the drafts until it closes. */
export async function takeDrafts(editor: WritableEditor, projectId: string): Promise<void> {
  const ahead = editor.store?.drafts;
  if (!editor.EDITOR || qz_main.FILEMODE) {
    ahead?.then(
      (drafts) => drafts?.release(),
      () => {},
    );
    return;
  }
  const taken = (ahead ?? openDrafts(projectId)).then(async (drafts) => {
    if (drafts) await takeBackOffered(drafts);
    editor.drafts = drafts;
    if (!drafts) void awaitDrafts(editor);
  });
  if (editor.store?.lacksDrafts) taken.catch(reportError);
  else await taken;
}

/** What the service does not have of an earlier window is sent now, and merges with what others have done since. */
export function resumeEdits(editor: EditorController): void {
  const { drafts } = editor;
  if (!drafts || !qz_main.rtc?.isMerging) return;
  const known = [...drafts.left.values()].filter(({ eid }) => eid === '' || QZ_PagePool.getPage(eid));
  const edits = known.flatMap(({ eid }) => drafts.takeEdits(eid));
  qz_main.rtc.takeOverEdits(edits);
  for (const eid of new Set(edits.map(({ document }) => document))) {
    const page = QZ_PagePool.getPage(eid);
    if (page?.loaded) void qz_main.rtc.fetchPage(page);
  }
  for (const draft of known) void qz_main.rtc.offerLeft(draft).catch(reportError);
}

/** The unsaved form of a page that has just been fetched, when an earlier window left one and nobody has changed the page since. */
export async function pageDraftOf(editor: EditorController, page: QZ_Page, isBeingChanged = false): Promise<string | undefined> {
  const draft = editor.drafts?.left.get(page.eid);
  editor.drafts?.left.delete(page.eid);
  if (!draft || draft.data === page.pagedata.data) return undefined;
  if (isBeingChanged || !(await startedFrom(draft, page.pagedata.data))) {
    outdated.set(page, draft);
    return undefined;
  }
  display_ActionIndicator('Your unsaved changes are back');
  QZ_ChangeManager.CHANGED(true);
  return draft.data;
}

/** For a window that has none: another one has them still, or its user may change the project only now. */
export async function awaitDrafts(editor: WritableEditor): Promise<void> {
  const drafts = await openDrafts(editor.projectObj?.id ?? '', true);
  if (drafts) await takeBackOffered(drafts);
  editor.drafts = drafts;
  if (editor.EDITOR) await recoverDrafts(editor);
}

/** Who may only look now finds in the drawer what they could not save before. The drafts wait on: the right may come back. */
async function offerDrafts(editor: EditorController): Promise<void> {
  const { rtc, VIEWER } = qz_main;
  if (!rtc || VIEWER) return;
  // The window before this one may still be closing.
  const drafts = await openDrafts(editor.projectObj?.id ?? '', true);
  for (const draft of drafts?.left.values() ?? []) {
    if (draft.offered || editor.EDITOR) continue;
    const { eid, data, edits } = draft;
    const shown = QZ_PagePool.getPage(eid);
    if (shown) await editor.loadPage(shown).catch(() => {});
    const page = eid ? await (await import('./versions.ts')).readVersion(data, eid) : null;
    const offered = edits ? rtc.giveUpWork(edits, onlyLooking, false, () => page) : page && rtc.offerShown([page], onlyLooking);
    if (offered) await drafts?.noteOffered(draft, offered);
  }
  drafts?.release();
}

const onlyLooking = 'You can only look at this project now. Your unsaved work is kept.';

/** What was offered comes back to the project, and leaves the drawer. Where it is there no more, its user has thrown it away. */
async function takeBackOffered(drafts: Drafts): Promise<void> {
  for (const { eid, offered } of [...drafts.left.values()]) {
    if (!offered) continue;
    const isKept = (await keptHere()).some(({ id }) => id === offered);
    await (isKept ? throwAway(offered) : drafts.forget(eid));
  }
}

/** Both versions stay, whichever the user chooses for the page. */
async function askWhichVersion(editor: EditorController, page: QZ_Page, draft: PageDraft): Promise<void> {
  await editor.viewPage(page);
  const { chooseVersion } = await import('./versions.ts');
  if (await chooseVersion(editor, page, draft)) await editor.drafts?.forget(page.eid);
}

/** The page was deleted elsewhere: only the user says whether the work on it comes back. */
function offerDraft(editor: EditorController, draft: PageDraft): void {
  if (!editor.rights.mayChangeSiteMap) return;
  const add = async () => {
    const { addVersion } = await import('./versions.ts');
    if (await addVersion(editor, draft.data, draft.name)) await editor.drafts?.forget(draft.eid);
  };
  notice(`“${draft.name}” was deleted, and you had unsaved work on it`, {
    action: 'Add as a new page',
    run: () => void add(),
    time: 20_000,
  });
}
