import { QZ_FeedbackManager } from '#common/managers.ts';
import { tellProblem } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Feedback } from '#common/records/QZ_Feedback.ts';
import { fetchFromService, uploadFile } from '#common/remote.ts';
import { downloadWithNotice } from '#common/utils/download.ts';
import type { Point } from '#common/utils/geometry.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { keepWords, readStored } from '#common/utils/storage.ts';
import { quotedWords } from '#common/utils/text.ts';
import { confirm } from '#common/widgets/questions.ts';
import { getLogMessage } from '#contract/notices/log-messages.ts';
import { operationSeparator } from '#subjects/notices/activity.ts';
import { addActivity } from '../record-activity.ts';
import type { CommentController } from './CommentController.ts';
import { CommentDraft, markerOffset, writePlace } from './CommentDraft.ts';

type Command = 'addComment' | 'editComment' | 'delComment' | 'resolveComment';

const user = QZ_UserSession.getUser;

/** The service is asked first; then the room and the workspace are told. After a failure what was typed is still there. */
export const postingOperations = {
  /** Begins a comment with what was typed for the same thread before. */
  beginDraft(draft: CommentDraft): CommentDraft {
    const left = this.leftDrafts.find(({ kind, comment }) => kind === draft.kind && comment?.id === draft.comment?.id);
    if (!left) return Object.assign(draft, qz_main.PUBLIC && { message: readStored<string>(this.visitorKey(draft)) ?? draft.message });
    const { id, message, file, attached } = left;
    this.forgetLeft(id);
    return Object.assign(draft, { id, message, file, attached });
  },

  /** Keeps the words of a comment that its user leaves, perhaps only to look at something else. */
  leaveDraft(): void {
    if (this.draft?.message.trim() && !this.draft.isPosting) this.leftDrafts.push(this.draft);
    this.draft = null;
  },

  forgetLeft(id: string): void {
    this.leftDrafts = this.leftDrafts.filter((left) => left.id !== id);
  },

  /**
   * Where the browser of a visitor keeps what they write. A link whose address or key has changed takes no comment: the words wait for the
   * next page that shows the project.
   */
  visitorKey({ kind, comment }: CommentDraft): string {
    return `qzVisitorWords ${kind === 'edit' ? 'edit ' : ''}${comment?.id ?? this.editor.projectObj?.id}`;
  },

  cancelDraft(): void {
    if (this.draft && qz_main.PUBLIC) keepWords(this.visitorKey(this.draft), '');
    this.draft = null;
    this.editor.redraw();
  },

  /** Opens the box for a reply or an edit; the same button again closes it. */
  toggleDraft(kind: 'reply' | 'edit', comment: QZ_Feedback): void {
    const isOpen = this.draft?.kind === kind && this.draft.comment?.id === comment.id;
    this.leaveDraft();
    if (!isOpen) this.draft = this.beginDraft(new CommentDraft(kind, comment.pageid ?? '', this.placeOf(comment), comment));
    void this.viewCommentItem(comment);
    // The box takes the very next key.
    this.editor.view?.renderNow();
  },

  async postCommentHandler(draft: CommentDraft): Promise<void> {
    if (qz_main.PUBLIC && !user().firstName?.trim()) return display_ActionIndicator('Name is required');
    if (!draft.message.trim()) return display_ActionIndicator('Message cannot be empty');
    if (!(await this.postComment(draft))) return;
    if (this.draft === draft) {
      this.draft = null;
      this.selectedId = draft.id;
    }
    this.scrollToItem(draft.id);
  },

  /** `prepare` makes the picture of a suggestion, and answers its page. False when it is not posted. */
  async postComment(draft: CommentDraft, prepare?: () => Promise<string>): Promise<boolean> {
    if (draft.isPosting) return false;
    draft.isPosting = true;
    this.editor.redraw();
    try {
      const design = await prepare?.();
      const feedback = this.recordOf(draft, design ? 'suggest' : draft.file ? extensionOf(draft.file) : draft.attached);
      if (draft.file) await this.uploadAttachment(draft, draft.file);
      if (draft.kind === 'edit') await QZ_FeedbackManager.updateFeedback(user(), feedback);
      else await QZ_FeedbackManager.addFeedback(user(), feedback, design);
      // The draft may have been left for a moment, to draw a suggestion: the next comment is another one.
      this.forgetLeft(draft.id);
      if (qz_main.PUBLIC) keepWords(this.visitorKey(draft), '');
      await this.announce(draft.kind === 'edit' ? 'editComment' : 'addComment', feedback);
      return true;
    } catch (error) {
      tellProblem(error);
      return false;
    } finally {
      draft.isPosting = false;
      this.editor.redraw();
    }
  },

  /** Posts a comment without a place on the page. False when that fails. */
  addForPage(pageid: string, message: string, file?: File): Promise<boolean> {
    return this.postComment(Object.assign(new CommentDraft('new', pageid, undefined), { message, file }));
  },

  /** Posts a comment at a place of the open page. Answers its id; nothing when it is not posted, which the user is told. */
  async commentAt(place: Point, message: string): Promise<string | undefined> {
    const draft = Object.assign(new CommentDraft('new', this.editor.page?.eid ?? '', place), { message });
    return (await this.postComment(draft)) ? draft.id : undefined;
  },

  /** The comments of the open page whose threads stand at such a place. */
  async commentsAt(isMeant: (place: Point) => boolean): Promise<QZ_Feedback[]> {
    const { page } = this.editor;
    await this.lists.getCommentsByPage();
    return (this.lists.cachedPageComments.get(page?.eid ?? '') ?? []).filter((comment) => {
      const place = this.placeOf(comment);
      return place !== undefined && isMeant(place);
    });
  },

  recordOf({ id, kind, pageid, message, place, arrow, comment, thread }: CommentDraft, attached: string | null) {
    const { username, firstName, lastName } = user();
    const { id: projectid = '', company: clientid = '' } = this.editor.projectObj ?? {};
    const made = { creator: username, creatorName: `${firstName} ${lastName}`, createDate: new Date(), resolved: false };
    const where = { pos: kind === 'new' ? writePlace(place, markerOffset) : null, reply: thread };
    const written = { id, projectid, clientid, pageid, message: message.trim(), arrow: writePlace(arrow), attached };
    return Object.assign(new QZ_Feedback().cast(kind === 'edit' && comment ? comment : { ...made, ...where }), written);
  },

  async uploadAttachment({ id: feedbackid, pageid }: CommentDraft, file: File): Promise<void> {
    const { id: projectid = '', company = '' } = this.editor.projectObj ?? {};
    const ext = extensionOf(file);
    const described = { company, type: /^(png|gif|jpg)$/.test(ext) ? 'image' : 'file', ext, size: String(Math.floor(file.size / 1024)) };
    const fields = { ...described, username: user().username, projectid, mime: file.type, uid: guidGenerator(), pageid, feedbackid };
    await uploadFile('attach', fields, file);
  },

  async commentResolveUpdate(comment: QZ_Feedback): Promise<void> {
    const feedback = Object.assign(new QZ_Feedback().cast(comment), idsOf(comment), { resolved: !comment.resolved });
    await QZ_FeedbackManager.resolveFeedback(user(), feedback).then(() => this.announce('resolveComment', feedback), tellProblem);
  },

  async deleteCommentHandler(comment: QZ_Feedback): Promise<void> {
    const detail = comment.reply ? undefined : 'Its replies are deleted with it.';
    if (!(await confirm('Delete this comment?', { action: 'Delete', danger: true, detail }))) return;
    await QZ_FeedbackManager.deleteFeedback(user(), idsOf(comment)).then(() => this.announce('delComment', comment), tellProblem);
  },

  async openAttachmentHandler({ attachURL, attached }: QZ_Feedback): Promise<void> {
    const response = await fetchFromService(attachURL).catch(() => null);
    if (response?.ok) downloadWithNotice(await response.blob(), attached === 'suggest' ? 'suggested-design.png' : `attachment.${attached}`);
    else display_ActionIndicator('The attachment could not be fetched');
  },

  announce(cmd: Command, feedback: QZ_Feedback): Promise<void> {
    qz_main.rtc?.commentSync(cmd, feedback);
    if (cmd !== 'resolveComment' && !qz_main.PUBLIC) void this.tellWorkspace(cmd, feedback);
    return this.refresh();
  },

  /** Only a new comment alerts. */
  async tellWorkspace(cmd: Command, feedback: QZ_Feedback): Promise<void> {
    const { editorNotices, logController } = qz_main;
    const { id: projectid, title: projectname } = this.editor.projectObj ?? {};
    const words = quotedWords(feedback.message);
    const logdata = { projectid, projectname, pageid: feedback.pageid ?? '', feedbackid: feedback.id ?? '', words };
    const collaborators = (await editorNotices?.getCollaborators()) ?? [];
    if (cmd !== 'addComment') return editorNotices?.commentSync(cmd, feedback, { collaborators, logdata });
    const logcmd = feedback.reply ? 'ADD-COMMENT-REPLY' : 'ADD-COMMENT';
    const messageStr = getLogMessage(logcmd, logdata);
    editorNotices?.commentSync(cmd, feedback, { collaborators, logcmd, logdata, messageStr });
    logController?.logSpaceAction(logcmd, messageStr, logdata, collaborators);
    addActivity('comment', ['new', feedback.id, feedback.pageid].join(operationSeparator), words, true);
  },
} satisfies ThisType<CommentController>;

export const idsOf = ({ id, projectid }: QZ_Feedback) => ({ id: id ?? '', projectid: projectid ?? '' });

/** The stored name needs one, and "suggest" means something else. */
function extensionOf({ name }: File): string {
  const extension = /\.(\w{1,16})$/.exec(name)?.[1]?.toLowerCase();
  return extension && extension !== 'suggest' ? extension : 'bin';
}
