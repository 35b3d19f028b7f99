/*
 * Fetches a page's workflow status and comment threads once, on construction, and renders both as
 * parts of the sitemap's panel. The two requests run side by side, and one redraw follows when
 * both have settled. A status that the user picks stays in this object until `saveStatus` moves
 * the page to that board; picking alone sends nothing. Pressing a comment leaves the sitemap for
 * the page and opens the thread there.
 */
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
  private workflow: QZ_WorkflowBoardController | undefined;
  private statuses: Record<string, string> = {};
  /** The id of the status that the user has chosen. */
  private chosen: string | undefined;
  private threads: QZ_Feedback[] = [];

  constructor(
    private readonly sitemap: SitemapController,
    private readonly page: QZ_Page,
  ) {
    // `allSettled` lets one part show although the other request failed. The failed part keeps its
    // empty start value and renders nothing.
    void Promise.allSettled([this.fetchStatuses(), this.fetchThreads()]).then(() => sitemap.redraw());
  }

  /** The user has chosen another status. */
  get isChanged(): boolean {
    const column = this.workflow?.getBoardById(this.chosen);
    return column !== undefined && column !== this.current;
  }

  async saveStatus(): Promise<void> {
    const { workflow, chosen, current, page } = this;
    const column = workflow?.getBoardById(chosen);
    // Boards are compared by identity, so choosing another status and then the first one again
    // moves nothing.
    if (column && column !== current) await workflow?.moveItem(page.eid, column, null);
  }

  status(disabled: boolean): unknown {
    const column = this.workflow?.getBoardById(this.chosen) ?? this.current;
    if (!column) return nothing;
    const choose = (id: string) => {
      this.chosen = id;
      this.sitemap.redraw();
    };
    const status = column === this.workflow?.unassignedBoard ? 'none' : column.id;
    return html`<div class="qz-line">
      <span class="qz-label qz-grow">Status</span><i id="qzNodeCurrentStatusColor" data-status=${status} style="background: ${column.color}"></i>
      ${dropDown('Status', { value: column.id, write: choose }, this.statuses, { disabled })}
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
    // Looked up at each use rather than stored, so it follows the boards. Undefined until
    // `fetchStatuses` has set the workflow.
    return this.workflow?.boardCollection.find(({ id }) => this.workflow?.getItemByBoard(id, this.page.eid));
  }

  private async openThread(id: string): Promise<void> {
    const { pages } = this.sitemap;
    await pages.goToPage(this.page);
    // The user may have gone to another page during the wait; the thread then stays closed.
    if (pages.editor.page === this.page) await (await pages.editor.use('commentController'))?.openThread(id);
  }

  private async fetchStatuses(): Promise<void> {
    const workflow = (await this.sitemap.pages.editor.use('workflowController'))?.boardController;
    await workflow?.listBoards();
    // Without a complete listing `workflow` stays unset, so no status shows and `saveStatus` does
    // nothing.
    if (workflow?.listing !== 'ready') return;
    workflow.listUnAssignedItems();
    this.workflow = workflow;
    this.statuses = Object.fromEntries(workflow.boardCollection.map(({ id, name }) => [id, name]));
  }

  private async fetchThreads(): Promise<void> {
    const { company = '', id = '' } = this.sitemap.pages.editor.projectObj ?? {};
    const comments = await QZ_FeedbackManager.listByPage(QZ_UserSession.getUser(), false, company, id, this.page.eid, false);
    // Replies are dropped, so each row stands for a whole thread.
    this.threads = (comments ?? []).map((comment) => new QZ_Feedback().cast(comment)).filter(({ reply }) => !reply);
  }
}
