import { problemText, tellProblem } from '#common/problems.ts';
import type { QZ_Revision } from '#common/records/QZ_Revision.ts';
import { counted } from '#common/utils/amounts.ts';
import { giveWay } from '#common/utils/next-frame.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { notice } from '#common/widgets/notice.ts';
import { alert } from '#common/widgets/questions.ts';
import { readVersion } from '../../canvas/project/versions.ts';
import { admitsDrawing } from '../../generating/obstacle.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { isReadable } from '../../model/saved/load-page.ts';
import { formOf, isAsWritten, keepForm, writeAhead } from '../../model/saved/written-page.ts';
import type { RevisionController } from './RevisionController.ts';
import { RevisionPreview } from './RevisionPreview.ts';

const noteBefore = 'Before a revision was restored';

/** Previews, restores and manages the selected revision. */
export const usingOperations = {
  async previewRevision(): Promise<void> {
    const revision = this.chosen();
    const page = revision && (await this.load(revision));
    if (page) await new RevisionPreview(this, revision).open(page);
  },

  /** Shows a revision of the open page that something else names. */
  async previewByID(id: string): Promise<void> {
    await this.listRevisions();
    this.selectedRevision = this.getRevisionByHTMLID(`qzRevisionItem${id}`);
    if (this.selectedRevision) await this.previewRevision();
    else display_ActionIndicator('Revision not found');
  },

  /** The page gets the content of the revision as one step that can be undone, and keeps its comments. What it held stays as a revision too. */
  async restoreRevision(): Promise<void> {
    const revision = this.chosen();
    if (!revision || !this.editor.isEditing) return;
    const restoring = this.restore(revision);
    this.editor.editManager.expect(restoring, { isFetched: true, loss: 'The revision is not restored yet.' });
    await restoring.catch(tellProblem);
  },

  /** False when the page stays as it is, which the user is told. */
  async restore(revision: QZ_Revision): Promise<boolean> {
    const { editor } = this;
    const earlier = await this.load(revision);
    const { page } = editor;
    if (earlier && page?.eid !== revision.pageid) tellLeft();
    if (!earlier || page?.eid !== revision.pageid || !admitsDrawing(editor)) return false;
    editor.putToolsDown();
    await writeAhead(page);
    // As if made by hand: automatic ones give way to newer ones.
    const kept = formOf(page);
    await this.keep(page, noteBefore, false, kept);
    const lost = await editor.editManager.replaceContent(page.eid, earlier, (replaced) => {
      // Others have gone on until then.
      if (replaced !== kept) this.keep(page, noteBefore, false, replaced).catch(tellProblem);
    });
    const restored = 'The revision is restored';
    if (lost) notice(`${restored}. ${counted(lost, 'comment')} on what it does not have: see “${noteBefore}”.`, { time: 10_000 });
    else if (lost === 0) display_ActionIndicator(restored);
    else if (editor.page !== page) tellLeft();
    // A co-editor may have taken the page meanwhile.
    else admitsDrawing(editor);
    return lost !== undefined;
  },

  async saveRevisionAsPage(): Promise<void> {
    const { editor, listedPage } = this;
    const revision = this.chosen();
    const earlier = revision && editor.isEditing && (await this.load(revision));
    if (!earlier || !listedPage) return;
    await (await editor.use('pageController'))?.addCopy(earlier, listedPage, `${listedPage.pageName} (${revision.note || 'revision'})`);
  },

  /** The page as it was, apart from the project. Nothing when it cannot be had, which the user is told. */
  async load(revision: QZ_Revision): Promise<QZ_Page | undefined> {
    if (this.isDenied('canPreviewRevision', 'preview')) return undefined;
    try {
      const text = await this.editor.store?.revisions?.read(revision);
      if (text === undefined) throw new Error('Selected revision does not exist. It may have been deleted.');
      if (!text || !isReadable(text)) throw new Error('This revision is damaged and cannot be read.');
      // That alone has taken as long as to read some of it.
      await giveWay();
      const page = await readVersion(text, revision.pageid);
      // So has putting all that was read onto the page.
      await giveWay();
      // To restore it would else take another text as long.
      if (isAsWritten(page, text)) keepForm(page, text);
      return page;
    } catch (error) {
      void alert(problemText(error));
      return undefined;
    }
  },
} satisfies ThisType<RevisionController>;

/** Restoring begins once the revision is read and the page kept, which takes a moment with large ones. */
const tellLeft = () => notice('The revision was not restored, as you had opened another page before that began.', { time: 10_000 });
