/*
 * Joins the comment state with the operations of the sibling files and runs the comment mode from
 * opening to cleanup. Opening loads the list of comments and, for a user who is not a public
 * visitor, watches whether visitors can read along. Page changes and changed comments come in
 * through their own methods, which fetch only while the mode is open.
 */
import './comments.css';
import { QZ_ProjectManager } from '#common/managers.ts';
import { withOperations } from '#common/with-operations.ts';
import type { Notice } from '#contract/notices/channel.ts';
import { linkCaps } from '#subjects/sharing/links.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { countComments } from '../count-comments.ts';
import { CommentState } from './CommentState.ts';
import { composerOperations } from './composer.ts';
import { markerOperations } from './markers.ts';
import { commentPanelOperations } from './panel.ts';
import { postingOperations } from './posting.ts';
import { selectingOperations } from './selecting.ts';
import { suggestedDesignOperations } from './suggesting.ts';

/** `qz_main.commentController`. Each topic is one file beside this. */
export class CommentController extends withOperations(
  CommentState,
  selectingOperations,
  postingOperations,
  markerOperations,
  commentPanelOperations,
  composerOperations,
  suggestedDesignOperations,
) {
  /** Ends with the mode. */
  private mode = new AbortController();

  constructor(editor: EditorController) {
    super(editor);
    // Bound to the life of the editor and not to the mode, so presses arrive while comments are
    // closed too.
    editor.canvas.holder.addEventListener('pointerdown', (event) => this.pressPage(event), { signal: editor.lifetime });
  }

  openCommentHandler(): void {
    this.editor.putToolsDown();
    this.editor.openSideMode('comment');
    this.editor.canvas.holder.classList.add('is-commenting');
    void this.lists.loadMore();
    if (qz_main.PUBLIC) return;
    void this.lookForVisitors();
    // Somebody else may let visitors in while the user writes for the team.
    this.mode.abort();
    this.mode = new AbortController();
    const follow = ({ cmd, project }: Notice) =>
      cmd === 'atelionproject_share' && project?.id === this.editor.projectObj?.id && void this.lookForVisitors();
    // Following stops with whichever ends first, the mode or the editor.
    qz_main.editorNotices?.follow(follow, AbortSignal.any([this.mode.signal, this.editor.lifetime]));
  }

  private async lookForVisitors(): Promise<void> {
    const { projectObj } = this.editor;
    if (!projectObj || !linkCaps(projectObj).canComments) return;
    // A failed request counts as no link, and so as not read by visitors.
    const link = await QZ_ProjectManager.getProjectPublicPermissionObj(projectObj.id, projectObj.company).catch(() => null);
    this.isReadByVisitors = link?.share === true && link.enableComments;
    this.editor.redraw();
  }

  cleanupComment(): void {
    this.mode.abort();
    this.leaveDraft();
    this.selectedId = null;
    this.editor.canvas.holder.classList.remove('is-commenting');
    this.drawMarkers();
  }

  /** One step out: of what is being written, of the selection, then of the mode. */
  stepBack(): void {
    if (this.draft) this.leaveDraft();
    else if (this.selectedId) this.selectedId = null;
    else this.editor.clearModes();
    this.editor.redraw();
  }

  /** The comments have changed. */
  async refresh(): Promise<void> {
    void countComments(this.editor);
    // While the mode is closed the lists are dropped instead of fetched, and the next opening
    // starts afresh. The count above is updated either way.
    if (!this.isOpen) return this.lists.clearAllComments();
    await this.lists.refresh();
  }

  async followPage(): Promise<void> {
    const { page } = this.editor;
    if (this.suggestion && page !== this.suggestion.copy) await this.endSuggestion();
    if (!this.isOpen) return;
    // A new comment belongs to a place on its page and is left with it, while a reply or an edit
    // survives the change.
    if (this.draft?.kind === 'new' && this.draft.pageid !== page?.eid) this.leaveDraft();
    await this.lists.getCommentsByPage();
    this.selectNotificationFeedback();
  }
}

declare global {
  interface QZ_Main {
    commentController?: CommentController;
  }
}
