import { QZ_DesignFileManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_DesignFileCommentMarker as Marker, QZ_DesignFileCommentMessage as Message } from '#common/records/design-files.ts';
import { uploadFile } from '#common/remote.ts';
import { quotedWords } from '#common/utils/text.ts';
import { notice } from '#common/widgets/notice.ts';
import { confirm } from '#common/widgets/questions.ts';
import { mayShare } from '../../sharing/open.ts';
import { logs } from '../../workspaces/attempt.ts';
import { audienceOf } from '../announce.ts';
import type { DesignFilesController } from '../DesignFilesController.ts';
import { CommentDrafts } from './CommentDrafts.ts';

const user = QZ_UserSession.getUser();

/** The comments on the shown version. What the user is writing is kept here, so no redrawing and no change by others loses it. */
export class CommentsController {
  COMMENT_MODE = false;
  /** The position of the open box in its stored form: that of its thread, or of a new comment. Empty while none is open. */
  place = '';
  /** The message that is being rewritten. */
  onEdit?: { id: string; message: string };
  isSending = false;

  private markerOnView = '';
  private readonly drafts: CommentDrafts;

  constructor(readonly file: DesignFilesController) {
    this.drafts = new CommentDrafts(file);
  }

  /** What the open box holds and has not sent yet: a reply to its thread, or a new comment. */
  get draft(): string {
    return this.drafts.read(this.markerOnView);
  }

  set draft(text: string) {
    this.drafts.write(this.markerOnView, text);
  }

  get markers(): Marker[] {
    return this.file.selectedDesignFileVersion.comments;
  }

  /** The open thread. When others delete it, a reply that is being written becomes a new comment at its place. */
  get thread(): Marker | undefined {
    return this.markers.find(({ id }) => id === this.markerOnView);
  }

  get isAdding(): boolean {
    return this.place !== '' && !this.thread && (!this.markerOnView || this.draft !== '');
  }

  get commentEditEnabled(): boolean {
    return this.isAdding || Boolean(this.thread && (this.draft || this.onEdit));
  }

  openCommentMode(): void {
    const { file } = this;
    file.displayViewMode();
    this.COMMENT_MODE = true;
    if (file.project.category === 'video') file.showsSide = true;
    else if (this.markers.length === 0) notice('Click on the image to add comments');
  }

  /** The drafts stay for the next time. */
  closeCommentMode(): void {
    this.COMMENT_MODE = false;
    this.closeThread();
  }

  closeThread(): void {
    this.show('', '');
  }

  cancel(): void {
    this.draft = '';
    this.closeThread();
  }

  viewMessage({ id, marker }: Marker): void {
    this.show(id, marker);
  }

  openAddComment(place: string): void {
    this.drafts.offerReplyWithoutThread();
    this.show('', place);
  }

  isOwn(message: Message | undefined): boolean {
    return QZ_UserSession.isUser(message?.creator ?? null);
  }

  mayMove({ messages }: Marker): boolean {
    return this.isOwn(messages[0]) || this.file.canUserModify;
  }

  mayDelete(message: Message): boolean {
    return this.isOwn(message) || mayShare(this.file.project);
  }

  /** Posts the draft: into the open thread, or as a new one at `place`, with the video's picture there. */
  async send(place = this.place, frame?: Promise<File>): Promise<void> {
    const { file, thread, markerOnView, draft } = this;
    if (!draft.trim() || this.isSending) return;
    const id = this.drafts.idOf(markerOnView);
    const { id: designfileversionid, designfileid } = file.selectedDesignFileVersion;
    const marker = { id: thread?.id ?? id, designfileid, designfileversionid, marker: thread?.marker ?? place };
    const message = { id, message: draft };
    const post = async () => {
      await (thread ? QZ_DesignFileManager.saveReplyComments : QZ_DesignFileManager.saveComments)(user, marker, message);
      // The comment stands without its picture.
      await frame?.then((picture) => uploadFile('designframeupload', { designfileid, markerid: id }, picture)).catch(() => {});
    };
    this.isSending = true;
    const isSaved = await file.change('atelion_designfileaddcomment', post(), () => this.about(marker));
    this.isSending = false;
    file.redraw();
    if (!isSaved) return;
    this.drafts.write(markerOnView, '');
    if (this.COMMENT_MODE) this.show(marker.id, marker.marker);
    await this.alertMembers(draft, Boolean(thread));
  }

  async editCommentSubmitHandler(): Promise<void> {
    const { file, thread, onEdit: edit } = this;
    const message = thread?.messages.find(({ id }) => id === edit?.id);
    this.onEdit = undefined;
    file.redraw();
    if (!thread || !message || !edit?.message.trim() || edit.message === message.message) return;
    message.message = edit.message;
    const call = QZ_DesignFileManager.updateComment(user, thread, edit);
    if (!(await file.change('atelion_designfileeditcomment', call, () => this.about(thread)))) this.onEdit ??= edit;
  }

  async editCommentMarker(id: string, place: string): Promise<void> {
    const marker = this.markers.find((each) => each.id === id);
    if (!marker) return;
    marker.marker = place;
    await this.file.change('atelion_designfileeditcommentmarker', QZ_DesignFileManager.updateCommentMarker(user, marker), () =>
      this.about(marker),
    );
  }

  /** What was taken back is repeated nowhere: neither the activity nor the notice has its text. */
  async deleteCommentHandler(marker: Marker, message: Message): Promise<void> {
    const detail = message.isparent && marker.messages.length > 1 ? 'Its replies go with it.' : undefined;
    if (!(await confirm('Delete this comment?', { action: 'Delete', detail, danger: true }))) return;
    await this.file.change(
      'atelion_designfiledeletecomment',
      QZ_DesignFileManager.deleteComments(user, marker, { ...message, id: message.id ?? '' }),
      () => ({
        ...this.about(marker),
        commentMessage: { ...message, message: '' },
        activity: this.file.record(['deletecomment', marker.designfileid, 'message', '']),
      }),
    );
  }

  private show(markerOnView: string, place: string): void {
    this.markerOnView = markerOnView;
    this.place = place;
    this.onEdit = undefined;
    this.file.redraw();
  }

  private about(marker: object): object {
    return { spaceId: this.file.project.spaceId, commentMarker: { ...marker, messages: [] } };
  }

  private async alertMembers(message: string, isReply: boolean): Promise<void> {
    const { project } = this.file;
    const audience = await audienceOf(project);
    const logcmd = isReply ? 'DESIGNFILE-COMMENT-ADDREPLY' : 'DESIGNFILE-COMMENT-ADD';
    const activity = isReply ? undefined : this.file.record(['addcomment', project.id]);
    const logdata = { words: quotedWords(message) };
    logs().announceItem('notification_sync', project, audience, { logcmd, logdata, activity, notifyCollaborators: audience.ids });
  }
}
