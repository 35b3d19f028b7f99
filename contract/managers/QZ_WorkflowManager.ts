import { z } from 'zod';
import type { WorkflowBoardRecord, WorkflowItemRecord } from '../records/WorkflowRecord.ts';
import { type Calls, call, company, count, flag, id, projectId, text, unread, user } from '../shapes.ts';

const newBoard = z.object({ id, name: text, sortDate: count });
const board = newBoard.extend({ projectId });

/** The statuses of a project's pages. */
export const QZ_WorkflowManager = {
  /** Lists the boards in the order of their columns. */
  listBoards: call({ user }, { projectId }, { company }, { isPublic: flag }).answers<WorkflowBoardRecord[] | null>(),
  /** Does nothing when the project has statuses by now. */
  createDefaultBoards: call({ user }, { boards: z.array(newBoard).max(100) }, { projectId }).answers(),
  createBoard: call({ user }, { board }).answers(),
  editBoard: call({ user }, { board }).answers(),
  /** Deletes a status; its pages have none afterwards. Answers "fail" when it stays. */
  deleteBoard: call({ user }, { board }, { company }, { creator: unread<string>() }, { userName: unread<string>() }).answers<string>(),
  sortBoards: call({ user }, { projectId }, { company }, { boards: z.array(z.object({ id, sortDate: count })) }).answers(),
  /** The position of each status, by its id. */
  listSortDate: call({ projectId }, { company }).answers<Record<string, number>[]>(),
};
export type QZ_WorkflowManager = Calls<typeof QZ_WorkflowManager>;

/** Which page has which status. */
export const QZ_WorkflowItemManager = {
  list: call({ boardId: id }, { projectId }, { company }).answers<WorkflowItemRecord[]>(),
  /** Puts a page into a column, before another one or last; "unassigned" takes its status from it. */
  move: call({ user }, { projectId }, { company }, { pageId: id }, { boardId: id }, { before: id.nullable() }).answers(),
};
export type QZ_WorkflowItemManager = Calls<typeof QZ_WorkflowItemManager>;
