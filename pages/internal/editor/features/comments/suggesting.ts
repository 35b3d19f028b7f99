/*
 * Lets a user draw a proposed change on a copy of the open page and post it as a comment, with the
 * copy's XML as the design and a PNG of it as the attached file. Between start and end,
 * `suggestion` holds the draft and the copy, and the bar is drawn only while it is set. Posting
 * and cancelling both leave through the same steps: the project's own page is shown again, the
 * copy is removed and comment mode reopens. Opening a posted suggestion for comparison is separate
 * and needs none of this state.
 */
import { html, nothing } from 'lit';
import type { QZ_Feedback } from '#common/records/QZ_Feedback.ts';
import { deleteCookie, getCookie, setCookie } from '#common/utils/cookies.ts';
import { checkBox } from '#common/widgets/controls.ts';
import { openDialog } from '#common/widgets/dialog.ts';
import { helpVideo } from '#common/widgets/help-video.ts';
import { alert } from '#common/widgets/questions.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { centerOnPlace } from '../../canvas/view/page-layer.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import type { CommentController } from './CommentController.ts';
import type { CommentDraft } from './CommentDraft.ts';
import { copyOf, drawPagePicture } from './picture.ts';

/**
 * The value "yes" means that the help stays away; anything else, or no cookie, shows it.
 */
const helpCookie = 'inapphelp_suggestdesign';

/** Showing a change instead of describing it. The user draws on a copy of the page, which no save, draft or co-editor ever sees. */
export const suggestedDesignOperations = {
  async makeSuggestionHandler(draft: CommentDraft): Promise<void> {
    const { editor } = this;
    if (!editor.EDITOR) {
      const detail = 'For Reviewers this function will be available soon';
      return alert('Suggesting design changes visually is only available for Creator, Admin and Editor permissions.', { detail });
    }
    // A reply may have been begun on another page.
    if (draft.comment) await this.viewCommentItem(draft.comment);
    const { page } = editor;
    // If the comment's page could not be opened, another page is still showing and its id differs
    // from the draft's. Nothing has been changed by then.
    if (!page?.loaded || page.eid !== draft.pageid) return;
    // Nothing is saved while the user suggests.
    await editor.saveProject();
    const copy = await copyOf(page);
    // Saving and copying take time, in which the user may have closed the draft or turned to
    // another page. This is checked before any mode is switched.
    if (this.draft !== draft || editor.page !== page) return;
    // A file chosen earlier gives way: a comment carries one attachment, and it will be the
    // picture of the suggestion.
    draft.file = undefined;
    await editor.switchMode();
    editor.setSuggestMode();
    // Keeps its own hold on the draft, so that it can be given back whatever leaving comment mode
    // has done with `this.draft`.
    this.suggestion = { draft, copy };
    await showInPlace(editor, copy);
    if (getCookie(helpCookie) !== 'yes') await showSuggestHelp();
  },

  suggestionBar(): unknown {
    if (!this.suggestion) return nothing;
    const { draft } = this.suggestion;
    const post = () => this.postSuggestionHandler();
    // When the user decides to keep the drawing, `mayDropAside` answers false and the suggestion
    // goes on.
    const cancel = async () => (await this.editor.mayDropAside()) && this.leaveSuggestion(draft);
    // Inert while posting, so that neither button can be used a second time before the answer is
    // in.
    return html`<div class="comment-suggestion" ?inert=${draft.isPosting}>
      ${this.messageBox(draft, 'Say what you have changed', post)}
      <button class="qz-btn" @click=${cancel}>Cancel</button>
      <button class="qz-btn is-main" @click=${post}>${draft.isPosting ? 'Posting…' : 'Post suggestion'}</button>
    </div>`;
  },

  async postSuggestionHandler(): Promise<void> {
    if (!this.suggestion) return;
    const { draft, copy } = this.suggestion;
    if (!draft.message.trim()) return alert('Comment cannot be empty');
    this.editor.putToolsDown();
    // Run by `postComment` once the draft is marked as posting, and inside its error handling, so
    // a picture that fails is told like any failed post. It must set `draft.file` before it
    // returns, because the upload comes right after; the XML it answers is what marks the comment
    // as "suggest".
    const prepare = async () => {
      const design = copy.formXML();
      draft.file = new File([await drawPagePicture(this.editor, copy)], 'suggestion.png', { type: 'image/png' });
      return design;
    };
    // After a failure the copy and the bar stay, and the user can post again.
    if (!(await this.postComment(draft, prepare))) return;
    // Null, because the draft is posted and must not come back as an open one.
    await this.leaveSuggestion(null);
    await this.openThread(draft.id);
  },

  /** Back to the comments, with the draft that is left. */
  async leaveSuggestion(draft: CommentDraft | null): Promise<void> {
    await this.endSuggestion();
    this.openCommentHandler();
    // Otherwise the draft would be open and among the left ones at once, and a later comment of
    // the same kind could take it up again.
    if (draft) this.forgetLeft(draft.id);
    // The picture goes, as it belongs to a drawing that is given up; the words and the id stay.
    this.draft = draft && Object.assign(draft, { file: undefined });
  },

  async endSuggestion(): Promise<void> {
    const { editor } = this;
    if (!this.suggestion) return;
    const { copy } = this.suggestion;
    // Cleared before anything is awaited, so a second call meanwhile returns at once.
    this.suggestion = null;
    // A text that is still being written is stored as it is left, and must not reach the room.
    editor.putToolsDown();
    editor.closeSuggestMode();
    // The copy has the same id as its original, which is how the page is found again; if that page
    // is gone, the first one is shown. When the user is no longer on the copy, the view is left
    // alone.
    const shown = editor.page === copy && showInPlace(editor, QZ_PagePool.getPage(copy.eid) ?? editor.get1stPage());
    copy.remove();
    // Sets the flag anew from what is really pending: changed pages of the project, or saves that
    // failed.
    QZ_ChangeManager.CHANGED(editor.changedPages.length > 0 || editor.failedSaves > 0);
    await shown;
  },

  async openSuggestHandler(comment: QZ_Feedback): Promise<void> {
    // The comparison code is loaded on demand while the comment's page opens; both must be done
    // before the design is.
    const [{ ComparePageController }] = await Promise.all([import('./ComparePageController.ts'), this.viewCommentItem(comment)]);
    await new ComparePageController(this, comment).openDesign();
  },
} satisfies ThisType<CommentController>;

async function showInPlace(editor: EditorController, page: QZ_Page): Promise<void> {
  // Measured before the page changes, so that the same spot can be centred afterwards: an area
  // from 100 with a width of 800 gives 500.
  const { x, y, width, height } = editor.areaAround(0);
  await editor.viewPage(page);
  // Centring comes after the sides have settled.
  await editor.whenSidesRest();
  centerOnPlace(editor, x + width / 2, y + height / 2);
  editor.keepInView(editor.boxToFit, { x: editor.canvas.holder.getBoundingClientRect().left, y: 0 });
}

function showSuggestHelp(): Promise<unknown> {
  // Takes effect as soon as the box is ticked or cleared, not when the dialog closes.
  const write = (isOff: boolean) => (isOff ? setCookie(helpCookie, 'yes', { days: 365 }) : deleteCookie(helpCookie));
  return openDialog({
    title: 'Suggest design changes',
    width: 460,
    body: () =>
      html`${helpVideo('lattico/inapphelp/suggest-design-help.webm')}
        <p>Instead of just making text comment, Communicate your requirements visually without altering original design.</p>`,
    footer: (dialog) =>
      html`<span class="qz-grow">${checkBox("Don't show this again", { value: getCookie(helpCookie) === 'yes', write })}</span>
        <button class="qz-btn is-main is-large" autofocus @click=${() => dialog.close()}>Start</button>`,
  });
}
