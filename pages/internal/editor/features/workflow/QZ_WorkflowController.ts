/*
 * Ties the status columns to whichever view shows them. Opening a view keeps it as `host` and
 * loads the columns; closing it drops the host. Without a host, messages from co-editors and
 * reconnections are ignored and `redraw` does nothing, because the next `openView` lists
 * everything again. The board controller holds the columns and calls `redraw` when its work ends,
 * and `content` draws according to its `listing`.
 */
import './workflow.css';
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { busyLine } from '#common/widgets/progress.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { Columns } from './Columns.ts';
import { type ColumnMessage, QZ_WorkflowBoardController } from './QZ_WorkflowBoardController.ts';

/** The view that shows the workflow. */
export interface WorkflowHost {
  redraw(): void;
  open(page: QZ_Page): unknown;
}

/** The pages of the project by their status, `qz_main.workflowController`. */
export class QZ_WorkflowController {
  readonly boardController = new QZ_WorkflowBoardController(this);
  host: WorkflowHost | undefined;
  private readonly columns = new Columns(this);

  constructor(readonly editor: EditorController) {}

  /**
   * Also keeps the listing of an empty project from storing the default statuses, so that merely
   * looking writes nothing.
   */
  get viewonly(): boolean {
    return qz_main.PERMISSION === 'Reviewer' || Boolean(qz_main.PUBLIC);
  }

  /** An approver may rename, delete and order, and not add. */
  get mayAdd(): boolean {
    // Before the listing is ready, a new column would be lost from view, since `fetchColumns`
    // replaces the whole collection when its answer comes.
    return !this.viewonly && String(qz_main.PERMISSION) !== 'Approver' && this.boardController.listing === 'ready';
  }

  openView(host: WorkflowHost): void {
    this.host = host;
    void this.boardController.listBoards();
  }

  closeView(): void {
    this.host = undefined;
  }

  follow(message: ColumnMessage): void {
    if (this.host) void this.boardController.follow(message);
  }

  refresh(): void {
    if (this.host) void this.boardController.listBoards();
  }

  redraw(): void {
    this.host?.redraw();
  }

  tools(): unknown {
    if (!this.mayAdd) return nothing;
    return html`<button class="qz-btn" id="qzaddnewBoard" @click=${() => this.boardController.addNewBoard()}>${icon('plus')}Add status</button>`;
  }

  content(): unknown {
    const { boardController } = this;
    const again = html`<button class="qz-btn" @click=${() => boardController.listBoards()}>Try again</button>`;
    // Functions, so that only the entry chosen by `listing` is built.
    const contents = {
      loading: () => busyLine('Loading statuses'),
      failed: () => emptyState('The statuses could not be loaded', { icon: 'alert-circle', actions: again }),
      ready: () => this.columns.content(),
    };
    return html`<div class="qz-well" id="qzPageWorkflowView">${contents[boardController.listing]()}</div>`;
  }
}

declare global {
  interface QZ_Main {
    workflowController?: QZ_WorkflowController;
  }
}
