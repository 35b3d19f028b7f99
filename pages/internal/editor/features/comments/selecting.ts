import type { QZ_Feedback } from '#common/records/QZ_Feedback.ts';
import type { Point } from '#common/utils/geometry.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { centerOnPlace } from '../../canvas/view/page-layer.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import type { CommentController } from './CommentController.ts';
import { markerOffset, readPlace, threadOf } from './CommentDraft.ts';

/** The selection in comment mode: one comment at a time, whose thread has its marker ringed and its arrow shown. */
export const selectingOperations = {
  get selectedComment(): QZ_Feedback | undefined {
    return this.lists.getCommentbyID(this.selectedId);
  },

  /** A reply lies where its thread does. */
  placeOf(comment: QZ_Feedback): Point | undefined {
    return readPlace(comment.pos ?? this.lists.getCommentbyID(threadOf(comment))?.pos, markerOffset);
  },

  /** A second click lets go of it. */
  commentItemClick(comment: QZ_Feedback): void {
    if (!this.draft?.message.trim()) this.draft = null;
    if (this.selectedId === comment.id) this.selectedId = null;
    else void this.viewCommentItem(comment);
    this.editor.redraw();
  },

  /** Selects it, on its page and with its marker in view. */
  async viewCommentItem(comment: QZ_Feedback): Promise<void> {
    const { editor } = this;
    const page = QZ_PagePool.getPage(comment.pageid ?? '');
    this.selectedId = comment.id;
    editor.redraw();
    if (!page || (editor.VIEWER && page.navHide && page !== editor.page)) return display_ActionIndicator("That page isn't available");
    await editor.viewPage(page);
    const place = this.placeOf(comment);
    if (!place || editor.page !== page) return;
    const { x, y, width, height } = editor.areaAround(-40);
    if (place.x < x || place.y < y || place.x > x + width || place.y > y + height) centerOnPlace(editor, place.x, place.y, 'smooth');
  },

  markerItemClick({ id }: QZ_Feedback): void {
    if (!this.draft?.message.trim()) this.draft = null;
    this.selectedId = id;
    this.commentFilter = 'page';
    this.scrollToItem(id, 'start');
  },

  scrollToItem(id: string | null, block: ScrollLogicalPosition = 'nearest'): void {
    this.editor.view?.renderNow();
    document.querySelector(`.comment[data-id="${CSS.escape(id ?? '')}"]`)?.scrollIntoView({ block, behavior: 'smooth' });
  },

  /** Opens the thread of a notice, whose page is the open one. */
  async openThread(id: string): Promise<void> {
    this.feedbackId = id;
    this.lists.filter = 'all';
    if (!this.isOpen) {
      await this.editor.switchMode();
      this.openCommentHandler();
    }
    await this.lists.refresh();
    this.selectNotificationFeedback();
  },

  selectNotificationFeedback(): void {
    const comment = this.lists.commentCollection?.find(({ id }) => id === this.feedbackId);
    if (!comment) return;
    this.feedbackId = null;
    this.markerItemClick(comment);
    void this.viewCommentItem(comment);
  },
} satisfies ThisType<CommentController>;
