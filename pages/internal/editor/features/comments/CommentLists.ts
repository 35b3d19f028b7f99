import { QZ_FeedbackManager } from '#common/managers.ts';
import { problemText } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Feedback } from '#common/records/QZ_Feedback.ts';
import type { FeedbackFilter } from '#contract/managers/QZ_FeedbackManager.ts';
import type { FeedbackRecord } from '#contract/records/FeedbackRecord.ts';
import { returnFromInside } from '#subjects/return-from-inside.ts';
import type { EditorController } from '../../canvas/EditorController.ts';

const allCommentsOffset = 30;

/** The comments that the window has fetched: those of each page that was shown, and those of all pages, slice by slice. */
export class CommentLists {
  readonly cachedPageComments = new Map<string, QZ_Feedback[]>();
  /** Undefined until the first slice has come. */
  allCommentCollection: QZ_Feedback[] | undefined;
  loadedAllComments = false;
  filter: FeedbackFilter = 'all';
  /** Why the last request has failed. */
  problem = '';
  /** The request under way; the answer to an older one is dropped. */
  private slicing: object | null = null;
  private readonly fetching = new Map<string, object>();

  constructor(private readonly editor: EditorController) {}

  get listAllCommentsLoading(): boolean {
    return this.slicing !== null;
  }

  /** The comments of the open page that the filter lets through; undefined until they have come. */
  get commentCollection(): QZ_Feedback[] | undefined {
    const comments = this.cachedPageComments.get(this.editor.page?.eid ?? '');
    return comments?.filter(({ resolved }) => this.filter === 'all' || Boolean(resolved) === (this.filter === 'resolved'));
  }

  getCommentbyID(id: string | null | undefined): QZ_Feedback | undefined {
    const ofPage = this.cachedPageComments.get(this.editor.page?.eid ?? '') ?? [];
    return [...ofPage, ...(this.allCommentCollection ?? [])].find((comment) => comment.id === id);
  }

  async getCommentsByPage(pageid = this.editor.page?.eid ?? '', anew = false): Promise<void> {
    if (!anew && this.cachedPageComments.has(pageid)) return;
    const request = {};
    this.fetching.set(pageid, request);
    const comments = await this.cast(QZ_FeedbackManager.listByPage(...this.about, pageid, false));
    if (comments && this.fetching.get(pageid) === request) this.cachedPageComments.set(pageid, comments);
    this.editor.redraw();
  }

  /** The next slice. A comment that was posted meanwhile pushes one into it that is listed already. */
  async loadMore(): Promise<void> {
    if (!this.slicing && !this.loadedAllComments) await this.fetchSlice(this.allCommentCollection ?? [], allCommentsOffset);
  }

  setFilter(filter: FeedbackFilter): Promise<void> {
    this.filter = filter;
    this.allCommentCollection = undefined;
    this.loadedAllComments = false;
    return this.fetchSlice([], allCommentsOffset);
  }

  /** Loads the lists anew after a change. What shows stays until the new lists are there, and they reach as far as before. */
  async refresh(): Promise<void> {
    const pageid = this.editor.page?.eid;
    for (const other of this.cachedPageComments.keys()) if (other !== pageid) this.cachedPageComments.delete(other);
    this.fetching.clear();
    const length = Math.max(allCommentsOffset, (this.allCommentCollection?.length ?? 0) + 1);
    await Promise.all([this.getCommentsByPage(pageid, true), this.fetchSlice([], length)]);
  }

  clearAllComments(): void {
    this.cachedPageComments.clear();
    this.fetching.clear();
    this.allCommentCollection = undefined;
    this.loadedAllComments = false;
    this.slicing = null;
  }

  private async fetchSlice(before: QZ_Feedback[], length: number): Promise<void> {
    const request = {};
    this.slicing = request;
    this.editor.redraw();
    const slice = await this.cast(QZ_FeedbackManager.listAll(...this.about, false, before.length, length, this.filter));
    if (this.slicing !== request) return;
    this.slicing = null;
    this.editor.redraw();
    if (!slice && this.problem) return;
    const known = new Set(before.map(({ id }) => id));
    this.allCommentCollection = [...before, ...(slice ?? []).filter(({ id }) => !known.has(id))];
    this.loadedAllComments = (slice?.length ?? 0) < length;
  }

  private get about() {
    const { company = '', id = '' } = this.editor.projectObj ?? {};
    return [QZ_UserSession.getUser(), qz_main.PUBLIC ?? false, company, id] as const;
  }

  private async cast(answer: Promise<FeedbackRecord[] | null>): Promise<QZ_Feedback[] | undefined> {
    try {
      const records = await answer;
      this.problem = '';
      return records?.map((record) => new QZ_Feedback().cast(record));
    } catch (error) {
      this.problem = problemText(error);
      returnFromInside(error);
      return undefined;
    }
  }
}
