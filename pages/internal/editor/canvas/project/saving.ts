import { Unanswered } from '#common/remote.ts';
import { storeUnfinished } from '#common/unfinished.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { writeProjectXML } from '../../model/saved/project-xml.ts';
import { formOf, withoutChange, writeAhead } from '../../model/saved/written-page.ts';
import type { WritableEditor } from '../WritableEditor.ts';
import { putAside } from './file-drafts.ts';

const retryTime = 5000;

/** The pages and the project XML go to where the project is kept. */
export const pageSavingOperations = {
  /**
   * Saves the changed pages; `force` does so in every role. A save that is asked for while another runs follows it.
   * False when something could not be saved, or when the user names no file for it: that stays changed and is tried again. Unless the user
   * `isAsking`, new pictures wait for a pause.
   */
  saveProject(_page: null = null, force = false, isAsking = true): Promise<boolean> {
    if (qz_main.SUGGESTMODE || !(this.EDITOR || force)) return Promise.resolve(true);
    this.saving = this.saving.then(() => runSavePass(this, false, isAsking));
    return this.saving;
  },

  /** Saves after what is worth it, though nobody has asked for it: a user who works in a file without a name is not asked for one. */
  saveUnasked(): void {
    if (!qz_main.fileController?.isUnsavedProject) void this.saveProject(null, false, false);
  },

  /** The user asks for it, in whatever they are doing. What only they can finish is named. */
  async save(): Promise<void> {
    const { aside } = this;
    if (!aside) await this.saveNow();
    else await storeUnfinished();
    if (aside?.save) await aside.save();
    else if (aside || this.losses.length > 0) display_ActionIndicator(aside?.way ?? this.losses.join(' '));
  },

  /** Saves also what has only been typed. */
  async saveNow(): Promise<boolean> {
    await storeUnfinished();
    return this.saveProject();
  },

  /** Saves the project before something builds on it, such as a copy, with what is on its way to a page. Rejects when that fails. */
  async saveFirst(): Promise<void> {
    await this.editManager.adding;
    if (!(await this.saveProject())) throw new Error('Your latest changes could not be saved.');
  },

  /** A page that is still on its way has nothing to save, whatever was marked. */
  get changedPages(): QZ_Page[] {
    return QZ_PagePool.getPages().data.filter((page) => page.changed && page.loaded);
  },

  /** False when the page could not be saved. */
  async savePage(page: QZ_Page): Promise<boolean> {
    if (!(await isSettled(this, page.eid))) return false;
    const text = formOf(page);
    const { appliedSymbols } = page;
    page.changed = false;
    try {
      const updateDate = await this.store?.savePage(page, text);
      Object.assign(page.pagedata, { updateDate, data: text, name: page.pageName });
      page.forgetSymbolUpdates(appliedSymbols);
      return true;
    } catch (error) {
      this.savingProblem = error as Error;
      return false;
    }
  },

  /** The end of a save pass, with the pages that it saved. With `isForAll` the others get new pictures too, and all get them `isAtOnce`. */
  snapScreenshot(pages: readonly QZ_Page[], isForAll = false, isAtOnce = true): void {
    QZ_ChangeManager.CHANGED(false);
    for (const page of pages) {
      qz_main.rtc?.siteMapSync('savePage', page);
      qz_main.rtc?.editorSync('unlockEditing', page);
    }
    const others = isForAll ? QZ_PagePool.getPages().data.filter((page) => !page.folder && !pages.includes(page)) : [];
    const outdated = [...pages, ...others].map(({ eid }) => eid);
    for (const page of pages) this.unSnapPage(page, outdated);
    this.renewPictures(outdated, isAtOnce);
  },

  /** Writes the project XML at once, ahead of the pages. What fails is tried again a little later, with them. */
  async storeTree(): Promise<void> {
    if (await this.saveTree()) return;
    QZ_ChangeManager.CHANGED(true);
    retrySaving(this);
  },

  /** Writes the project XML; false when that failed. */
  async saveTree(): Promise<boolean> {
    const { projectObj, store } = this;
    if (qz_main.SUGGESTMODE || this.EDITCOMPMODE || !this.EDITOR || !projectObj || !store) return true;
    if (!(await isSettled(this, ''))) return false;
    const data = this.getProjectXML();
    if (data === projectObj.data && qz_main.rtc?.tree?.isSaved !== false) return true;
    try {
      await store.saveProject({ ...projectObj, data });
      projectObj.data = data;
      return true;
    } catch (error) {
      this.savingProblem = error as Error;
      if (error instanceof Unanswered) return false;
      return (await qz_main.rtc?.giveUpSiteMap(this.savingProblem.message)) === true && this.saveTree();
    }
  },

  /** What this window could not save, others have saved. */
  noteAllSaved(): void {
    this.failedSaves = 0;
    QZ_ChangeManager.CHANGED(false);
  },

  getProjectXML(): string {
    return writeProjectXML(this);
  },

  /** Every page that shows this one as its master, also through other masters, needs a new picture. */
  unSnapPage(page: QZ_Page, list: string[] = []): void {
    for (const user of QZ_PagePool.getPages()) {
      if (user.folder || user.masterPage !== page.eid) continue;
      user.pagedata.snapped = false;
      if (list.includes(user.eid)) continue;
      list.push(user.eid);
      this.unSnapPage(user, list);
    }
  },

  /** Shows that there is something to save, and keeps the window from closing unasked. */
  setUnSaveState(): void {
    if (!qz_main.SUGGESTMODE && !this.EDITCOMPMODE) {
      qz_main.setUnSaveState?.();
      if (this.EDITOR) this.keepSoon();
    }
    this.redraw();
  },

  setSaveState(): void {
    if (!qz_main.imageController?.fileUploadInProgress) qz_main.setSaveState?.();
    this.redraw();
  },
} satisfies ThisType<WritableEditor>;

/**
 * Saves all that has changed. With `isQuiet` nobody has asked for it: what a co-editor's change has crossed is tried again before the
 * user is told.
 */
export async function runSavePass(editor: WritableEditor, isQuiet = false, isAsking = !isQuiet): Promise<boolean> {
  await Promise.all(editor.changedPages.map(writeAhead));
  const changed = editor.changedPages;
  const { arePicturesOutdated } = editor;
  editor.arePicturesOutdated = false;
  const results = await Promise.all(changed.map((page) => editor.savePage(page)));
  const isTreeSaved = await editor.saveTree();
  const isFileSaved = await saveFile();
  const saved = changed.filter((_page, index) => isFileSaved && results[index]);
  const hasServiceFailed = !isTreeSaved || results.includes(false);
  const isProblem = hasServiceFailed && !(isQuiet && !editor.hasCrossed);
  editor.hasCrossed = hasServiceFailed && !isProblem;
  if (isProblem && editor.failedSaves === 0) tellFailure(editor.savingProblem);
  editor.failedSaves = isProblem ? editor.failedSaves + 1 : 0;
  if (!isTreeSaved) editor.arePicturesOutdated ||= arePicturesOutdated;
  editor.snapScreenshot(saved, arePicturesOutdated && isTreeSaved, isAsking);
  withoutChange(QZ_PagePool.getPages().data, () => {
    for (const page of changed) if (!saved.includes(page)) page.changed = true;
    // The user may have gone on editing while the pages travelled, on any page.
    const isUnsaved = hasServiceFailed || !isFileSaved || editor.changedPages.length > 0;
    if (isUnsaved) QZ_ChangeManager.CHANGED(true);
  });
  if (isProblem) retrySaving(editor);
  for (const page of saved) if (!page.changed) void editor.drafts?.forget(page.eid);
  await editor.keepDrafts();
  return isFileSaved && !hasServiceFailed;
}

/** Saves again soon, with a back-off: later each time that it fails. */
function retrySaving(editor: WritableEditor): void {
  clearTimeout(editor.retryTimer);
  const wait = Math.min(Math.max(editor.failedSaves, 1), 12) * retryTime;
  editor.retryTimer = window.setTimeout(() => editor.autoSaveFunc(), wait);
}

/** Whether the room lets a page, or the list of pages, be saved now. */
async function isSettled(editor: WritableEditor, document: string): Promise<boolean> {
  if ((await qz_main.rtc?.settled(document)) !== false) return true;
  editor.savingProblem = new Unanswered();
  return false;
}

export const cannotSave = 'Cannot save due to server issue. Try again';

/** Tells the user that saving has failed, with the service's reason if there is one: only they can make room on a full disk. */
function tellFailure(problem: Error | undefined): void {
  // A message over the canvas says so already.
  if (qz_main.rtc?.isSignedOut || qz_main.rtc?.refusal) return;
  if (!problem || problem instanceof Unanswered) display_ActionIndicator(cannotSave);
  else display_ActionIndicator(`${cannotSave}\n${problem.message}`, 8000);
}

/** A project of this machine goes from its folder into its file. False when that fails, or when the user names no file. */
async function saveFile(): Promise<boolean> {
  const files = qz_main.fileController;
  // Nothing else can be put aside while the user looks for a place and a name.
  if (files?.isUnsavedProject) await putAside(files);
  return (await files?.saveProject().catch(() => false)) ?? true;
}
