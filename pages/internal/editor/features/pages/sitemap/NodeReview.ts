import { html, nothing } from 'lit';
import { QZ_FeedbackManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { formatAgo } from '#common/records/dates.ts';
import { QZ_Feedback } from '#common/records/QZ_Feedback.ts';
import { dropDown } from '#common/widgets/controls.ts';
import type { QZ_Page } from '#editor/model/QZ_Page.ts';
import type { QZ_WorkflowBoardController } from '../../workflow/QZ_WorkflowBoardController.ts';
import type { SitemapController } from './SitemapController.ts';

/** The status that a node's page has in the workflow, and the comments on it. Each shows once the service has answered. */
export class NodeReview {
  private boards: QZ_WorkflowBoardController | undefined;
  private statuses: Record<string, string> = {};
  /** The id of the board that the user has chosen. */
  private chosen: string | undefined;
  private threads: QZ_Feedback[] = [];

  constructor(
    private readonly sitemap: SitemapController,
    private readonly page: QZ_Page,
  ) {
    void Promise.allSettled([this.fetchStatuses(), this.fetchThreads()]).then(() => sitemap.redraw());
  }

  /** The user has chosen another status. */
  get isChanged(): boolean {
    const board = this.boards?.getBoardById(this.chosen);
    return board !== undefined && board !== this.current;
  }

  async saveStatus(): Promise<void> {
    const { boards, chosen, current, page } = this;
    const board = boards?.getBoardById(chosen);
    if (board && board !== current) await boards?.moveItem(page.eid, board, null);
  }

  status(disabled: boolean): unknown {
    const board = this.boards?.getBoardById(this.chosen) ?? this.current;
    if (!board) return nothing;
    const choose = (id: string) => {
      this.chosen = id;
      this.sitemap.redraw();
    };
    const status = board === this.boards?.unassignedBoard ? 'none' : board.id;
    return html`<div class="qz-line">
      <span class="qz-label qz-grow">Status</span><i id="qzNodeCurrentStatusColor" data-status=${status} style="background: ${board.color}"></i>
      ${dropDown('Status', { value: board.id, write: choose }, this.statuses, { disabled })}
    </div>`;
  }

  comments(): unknown {
    if (this.threads.length === 0) return nothing;
    const row = ({ id, message, creatorName, createDate }: QZ_Feedback) =>
      html`<li><button class="qz-entry" @click=${() => this.openThread(id ?? '')}>
        <span class="qz-grow">${message}<small>${creatorName} · ${formatAgo(createDate)}</small></span>
      </button></li>`;
    return html`<div>
      <span class="qz-label">Comments</span>
      <ul id="qzNodeSidebarComments" aria-label="Comments">${this.threads.map(row)}</ul>
    </div>`;
  }

  private get current() {
    return this.boards?.boardCollection.find(({ id }) => this.boards?.getItemByBoard(id, this.page.eid));
  }

  private async openThread(id: string): Promise<void> {
    const { pages } = this.sitemap;
    await pages.goToPage(this.page);
    if (pages.editor.page === this.page) await (await pages.editor.use('commentController'))?.openThread(id);
  }

  private async fetchStatuses(): Promise<void> {
    const boards = (await this.sitemap.pages.editor.use('workflowController'))?.boardController;
    await boards?.listBoards();
    if (boards?.listing !== 'ready') return;
    boards.listUnAssignedItems();
    this.boards = boards;
    this.statuses = Object.fromEntries(boards.boardCollection.map(({ id, name }) => [id, name]));
  }

  private async fetchThreads(): Promise<void> {
    const { company = '', id = '' } = this.sitemap.pages.editor.projectObj ?? {};
    const comments = await QZ_FeedbackManager.listByPage(QZ_UserSession.getUser(), false, company, id, this.page.eid, false);
    this.threads = (comments ?? []).map((comment) => new QZ_Feedback().cast(comment)).filter(({ reply }) => !reply);
  }
}
