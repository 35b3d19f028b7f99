import { QZ_WorkflowItemManager, QZ_WorkflowManager } from '#common/managers.ts';
import { tellProblem } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { confirm } from '#common/widgets/questions.ts';
import { taskQueue } from '#contract/task-queue.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { addActivity } from '../record-activity.ts';
import type { QZ_WorkflowController } from './QZ_WorkflowController.ts';
import { DEFCOLORS, QZ_WorkflowBoard, QZ_WorkflowItem, unassigned } from './records.ts';

/** A message from a co-editor about a change that the service has stored. */
export interface ColumnMessage {
  cmd: string;
  boardid: string;
  name?: string;
  sortDate?: number;
  srcBoardID?: string;
  dstBoardID?: string;
}

const defaultNames = ['Not Started', 'In Progress', 'Completed', 'Approved Design', 'Implemented Design'];

const user = QZ_UserSession.getUser;

/** The statuses and their pages. A change shows at once, and co-editors hear of it when the service has it; one that fails is taken back. */
export class QZ_WorkflowBoardController {
  readonly unassignedBoard = new QZ_WorkflowBoard().cast({ id: unassigned, name: 'Unassigned' });
  /** The columns in their order, the unassigned pages first. */
  boardCollection = [this.unassignedBoard];
  listing: 'loading' | 'failed' | 'ready' = 'loading';
  /** The status whose name is being typed. */
  editBoard: QZ_WorkflowBoard | null = null;
  /** Ends when all that was asked of the service is done: no answer overtakes a change. */
  private readonly queue = taskQueue();

  constructor(private readonly workflow: QZ_WorkflowController) {}

  listBoards(): Promise<void> {
    return this.inTurn(() => this.fetchColumns());
  }

  getBoardById(id: string | undefined): QZ_WorkflowBoard | undefined {
    return this.boardCollection.find((column) => column.id === id);
  }

  getItemByBoard(boardId: string, itemId: string): QZ_WorkflowItem | undefined {
    return this.getBoardById(boardId)?.workflowItemList.find(({ id }) => id === itemId);
  }

  /** The colour of a column by its place, which also becomes its `color`. */
  getBoardColor(column: QZ_WorkflowBoard): string {
    column.color = DEFCOLORS[Math.max(0, this.boardCollection.indexOf(column) - 1) % DEFCOLORS.length] as string;
    return column.color;
  }

  /** Cards follow their pages, and the pages without one are unassigned, the last of the tree first. */
  listUnAssignedItems(): void {
    const cards = new Map(this.boardCollection.slice(1).flatMap(({ workflowItemList }) => workflowItemList.map((item) => [item.id, item])));
    const free: QZ_WorkflowItem[] = [];
    for (const { eid: id, pageName, navHide, folder } of QZ_PagePool.getPages().data.toReversed()) {
      if (folder) continue;
      const card =
        cards.get(id) ?? Object.assign(new QZ_WorkflowItem(), this.place, { id, boardid: unassigned, sortDate: free.length + 1 });
      Object.assign(card, { pageName, navHide });
      if (!cards.has(id)) free.push(card);
    }
    this.unassignedBoard.workflowItemList = free;
  }

  async addNewBoard(): Promise<void> {
    const name = 'Double-Click here to Edit Status';
    const column = new QZ_WorkflowBoard().cast({ ...this.place, id: guidGenerator(), name, sortDate: this.boardCollection.length + 1 });
    this.getBoardColor(column);
    this.boardCollection.push(column);
    await this.store(async () => {
      await QZ_WorkflowManager.createBoard(user(), column);
      qz_main.rtc?.boardSync('addboard', column.id, column);
      addActivity('workflow', `newboard--__--${column.id}`, name, true);
      await this.storeOrder();
      this.editBoard = column;
    });
  }

  /** An empty name, and the one that it has, change nothing. */
  async saveBoardTitle(text: string): Promise<void> {
    const { editBoard: column } = this;
    this.editBoard = null;
    this.workflow.redraw();
    if (!column || !text.trim() || text.trim() === column.name) return;
    const before = column.name;
    column.name = text.trim();
    await this.store(async () => {
      await QZ_WorkflowManager.editBoard(user(), column);
      qz_main.rtc?.boardSync('editboard', column.id, column);
      addActivity('workflow', `editboard--__--${column.id}`, before, true);
    });
  }

  async deleteBoard(column: QZ_WorkflowBoard): Promise<void> {
    if (this.workflow.viewonly || column === this.unassignedBoard) return;
    const detail = 'Note: This will only delete this status and not any wireframes\n\nContinue?';
    if (!(await confirm(`Do you want to permanently delete this status '${column.name}' .`, { detail, action: 'Delete', danger: true })))
      return;
    this.remove(column.id);
    await this.store(async () => {
      const { creator = '' } = this.workflow.editor.projectObj ?? {};
      const answer = await QZ_WorkflowManager.deleteBoard(
        user(),
        column,
        column.clientid,
        creator,
        `${user().firstName} ${user().lastName}`,
      );
      if (answer === 'fail') throw new Error('The status could not be deleted.');
      qz_main.rtc?.boardSync('deleteboard', column.id);
      addActivity('workflow', `deleteboard--__--${column.id}`, column.name, true);
    });
  }

  /** Puts a column before another, or last. The unassigned pages stay first. */
  async moveColumn(column: QZ_WorkflowBoard, before: QZ_WorkflowBoard | undefined): Promise<void> {
    const others = this.boardCollection.filter((other) => other !== column);
    const index = before ? others.indexOf(before) : others.length;
    if (index < 1 || this.boardCollection.indexOf(column) < 1 || this.boardCollection[index] === column) return;
    this.boardCollection = others.toSpliced(index, 0, column);
    await this.store(async () => {
      await this.storeOrder();
      qz_main.rtc?.boardSync('sortboard', '');
    });
  }

  /** Puts a page into a column, before another card or last. */
  async moveItem(pageId: string, to: QZ_WorkflowBoard, before: string | null): Promise<void> {
    const from = this.boardCollection.find(({ id }) => this.getItemByBoard(id, pageId));
    const item = from && this.getItemByBoard(from.id, pageId);
    if (!item || pageId === before || (from === to && to === this.unassignedBoard)) return;
    from.workflowItemList = from.workflowItemList.filter((other) => other !== item);
    const index = to.workflowItemList.findIndex(({ id }) => id === before);
    to.workflowItemList.splice(index < 0 ? to.workflowItemList.length : index, 0, Object.assign(item, { boardid: to.id }));
    await this.store(async () => {
      await QZ_WorkflowItemManager.move(user(), this.place.projectId, this.place.clientid, pageId, to.id, before);
      if (from === to) qz_main.rtc?.boardSync('sortworkflowItem', to.id);
      else qz_main.rtc?.boardSync('moveworkflowItem', to.id, { srcBoard: from.id, dstBoard: to.id });
      // An answer that was under way knew nothing of this move.
      await this.fetchItems([from.id, to.id]);
    });
  }

  /** A co-editor has changed something. Statuses that this window does not know change nothing. */
  follow({ cmd, boardid, name = '', sortDate, srcBoardID, dstBoardID }: ColumnMessage): Promise<void> {
    return this.inTurn(async () => {
      const column = this.getBoardById(boardid);
      if (cmd === 'addboard' && !column)
        this.boardCollection.push(new QZ_WorkflowBoard().cast({ ...this.place, id: boardid, name, sortDate }));
      if (cmd === 'editboard' && column && boardid !== unassigned) this.getBoardColor(Object.assign(column, { name }));
      if (cmd === 'deleteboard') this.remove(boardid);
      if (cmd === 'sortboard') await this.fetchOrder();
      if (cmd === 'sortworkflowItem') await this.fetchItems([boardid]);
      if (cmd === 'moveworkflowItem') await this.fetchItems([srcBoardID, dstBoardID]);
    });
  }

  private get place(): { projectId: string; clientid: string } {
    const { id = '', company = '' } = this.workflow.editor.projectObj ?? {};
    return { projectId: id, clientid: company };
  }

  private async fetchColumns(): Promise<void> {
    const { projectId, clientid } = this.place;
    const list = () => QZ_WorkflowManager.listBoards(user(), projectId, clientid, qz_main.PUBLIC ?? false);
    let records = await list();
    if (records?.length === 0 && !this.workflow.viewonly) {
      const columns = defaultNames.map((name, index) =>
        new QZ_WorkflowBoard().cast({ ...this.place, id: guidGenerator(), name, sortDate: index + 1 }),
      );
      await QZ_WorkflowManager.createDefaultBoards(user(), columns, projectId);
      records = await list();
    }
    this.listing = 'ready';
    if (!records) return;
    this.editBoard = null;
    // Another service may have stored the column of the unassigned pages with the order.
    const columns = records.filter(({ id }) => id !== unassigned).map((record) => new QZ_WorkflowBoard().cast(record));
    this.boardCollection = [this.unassignedBoard, ...columns];
    for (const column of columns) this.getBoardColor(column);
  }

  private async fetchOrder(): Promise<void> {
    const places = new Map((await QZ_WorkflowManager.listSortDate(this.place.projectId, this.place.clientid)).flatMap(Object.entries));
    const columns = this.boardCollection.slice(1);
    for (const column of columns) column.sortDate = Number(places.get(column.id) ?? column.sortDate);
    this.boardCollection = [this.unassignedBoard, ...columns.sort((one, other) => one.sortDate - other.sortDate)];
  }

  /** Fetches the pages of these columns, which then show together. A page stands only where it was heard of last. */
  private async fetchItems(ids: (string | undefined)[]): Promise<void> {
    const { projectId, clientid } = this.place;
    const columns = this.boardCollection.slice(1).filter(({ id }) => ids.includes(id));
    const lists = await Promise.all(columns.map(({ id }) => QZ_WorkflowItemManager.list(id, projectId, clientid)));
    for (const [index, column] of columns.entries()) {
      const items = (lists[index] ?? []).map((item) => new QZ_WorkflowItem().cast(item));
      const isElsewhere = ({ id }: QZ_WorkflowItem) => items.some((item) => item.id === id);
      for (const other of this.boardCollection) other.workflowItemList = other.workflowItemList.filter((item) => !isElsewhere(item));
      column.workflowItemList = items;
    }
  }

  private storeOrder(): Promise<void> {
    for (const [index, column] of this.boardCollection.entries()) column.sortDate = index + 1;
    return QZ_WorkflowManager.sortBoards(user(), this.place.projectId, this.place.clientid, this.boardCollection);
  }

  private remove(boardId: string): void {
    this.boardCollection = this.boardCollection.filter(({ id }) => id !== boardId || id === unassigned);
  }

  private store(change: () => Promise<void>): Promise<void> {
    this.workflow.redraw();
    return this.inTurn(() =>
      change().catch((error) => {
        tellProblem(error);
        return this.fetchColumns();
      }),
    );
  }

  /** When a fetch fails, what shows is no longer known to be true. */
  private inTurn(work: () => Promise<void>): Promise<void> {
    const fail = () => {
      this.listing = 'failed';
    };
    return this.queue(work)
      .catch(fail)
      .then(() => this.workflow.redraw());
  }
}
