import { tellProblem } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Revision } from '#common/records/QZ_Revision.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { alert, confirm } from '#common/widgets/questions.ts';
import { operationSeparator } from '#subjects/notices/activity.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { formOf, writeAhead } from '../../model/saved/written-page.ts';
import { addActivity } from '../record-activity.ts';
import type { RevisionController } from './RevisionController.ts';

/** Revisions are listed, made, annotated and deleted, wherever the project is kept. */
export const keepingOperations = {
  /** Fetches those of the open page. */
  async listRevisions(): Promise<void> {
    const { page, store } = this.editor;
    if (!page) return;
    const turn = ++this.listings;
    if (page !== this.listedPage) {
      this.listedPage = page;
      this.listing = 'loading';
      this.revisionCollection = [];
      this.selectedRevision = null;
    }
    const found = await store?.revisions?.list(page.eid).catch(() => null);
    if (turn !== this.listings) return;
    this.listing = found ? 'ready' : 'failed';
    this.revisionCollection = found ?? [];
    this.selectedRevision = found?.find(({ id }) => id === this.selectedRevision?.id) ?? null;
    this.editor.redraw();
  },

  /** A tick of the timer. A lasting one keeps each page that has changed since its last revision; what fails is tried with the next. */
  async saveRevision(isLasting: boolean): Promise<void> {
    if (!isLasting) return;
    const listChanged = () => QZ_PagePool.getPages().data.filter((page) => page.revisionChanged && page.loaded);
    await Promise.all(listChanged().map(writeAhead));
    const changed = listChanged();
    await Promise.allSettled(changed.map((page) => this.keep(page, '', true)));
  },

  /** Keeps the open page as it is now. Nothing when that fails, which the user is told. */
  async addRevision(note = ''): Promise<QZ_Revision | undefined> {
    if (this.editor.page) await writeAhead(this.editor.page);
    const { page, pageloaded, EDITOR } = this.editor;
    if (!page || !pageloaded || !EDITOR || this.isDenied('canManageRevisions', 'add')) return undefined;
    try {
      return await this.keep(page, note.trim(), false);
    } catch (error) {
      tellProblem(error);
      return undefined;
    }
  },

  async keep(page: QZ_Page, note: string, auto: boolean, text = formOf(page)): Promise<QZ_Revision> {
    const { projectObj, store } = this.editor;
    const place = { id: guidGenerator(), pageid: page.eid, projectid: projectObj?.id, company: projectObj?.company };
    const revision = Object.assign(new QZ_Revision(), place, {
      note,
      auto,
      creator: QZ_UserSession.getUser().username,
      createDate: new Date(),
    });
    page.revisionChanged = this.revisionChanged = false;
    try {
      await store?.revisions?.add(revision, text);
    } catch (error) {
      page.revisionChanged = true;
      throw error;
    }
    if (page === this.listedPage && page === this.editor.page) await this.listRevisions();
    return revision;
  },

  /** Gives the selected revision a note; from then on it counts as made by hand. False when the note is not stored. */
  async editRevisionNote(text: string): Promise<boolean> {
    const revision = this.chosen();
    if (!revision || this.isDenied('canManageRevisions', 'edit')) return false;
    if (!text.trim()) {
      await alert('Revision note cannot be empty');
      return false;
    }
    const noted = Object.assign(new QZ_Revision(), revision, { note: text.trim(), auto: false });
    const isStored = await this.change(noted, 'updatedrevisionnote', this.editor.store?.revisions?.changeNote(noted));
    if (isStored) display_ActionIndicator('Revision note updated!');
    return isStored;
  },

  async deleteRevision(): Promise<void> {
    const revision = this.chosen();
    if (!revision || this.isDenied('canDeleteRevision', 'delete')) return;
    if (!(await confirm('Delete selected revision?', { action: 'Delete', danger: true }))) return;
    await this.change(revision, 'deletedrevision', this.editor.store?.revisions?.delete(revision));
  },

  /** The list and the activity follow a change once it is stored. */
  async change({ id, pageid, note }: QZ_Revision, verb: string, storing?: Promise<void>): Promise<boolean> {
    try {
      await storing;
    } catch (error) {
      tellProblem(error);
      return false;
    }
    const page = QZ_PagePool.getPage(pageid);
    addActivity(
      'revision',
      [verb, id, pageid].join(operationSeparator),
      [note, page?.pageName].join(operationSeparator),
      true,
      page?.thumbnailURL,
    );
    await this.listRevisions();
    return true;
  },
} satisfies ThisType<RevisionController>;
