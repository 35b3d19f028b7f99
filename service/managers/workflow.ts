/*
 * Keeps the status columns of each project and the order of the pages in them, and answers the
 * calls that list and change both. A page has at most one row in `workflowItems`; having none is
 * what "unassigned" means, so no column may use that id. Reading goes through `columnsOf` and
 * `itemsOf`, which `listBoards` combines, and visitors of a public project get the same list
 * without names and comment counts. Deleting a column takes its items along by the foreign key,
 * which leaves those pages unassigned.
 */
import { QZ_WorkflowItemManager, QZ_WorkflowManager } from '#contract/managers/QZ_WorkflowManager.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import type { WorkflowBoardRecord, WorkflowItemRecord } from '#contract/records/WorkflowRecord.ts';
import { answer, inProject, inProjectOrPublic, type Manager } from '../base/manager.ts';
import { Refusal } from '../Refusal.ts';
import type { Database } from '../store/Database.ts';

type Project = Pick<ProjectRecord, 'id' | 'company'>;
type Column = Pick<WorkflowBoardRecord, 'id' | 'name' | 'sortDate'>;

/**
 * Answers a change to a column that is no longer there, for instance because somebody else removed
 * it while this user still saw it.
 */
const deleted = 'This status was deleted.';

/** The statuses of a project, and the pages that have them. */
export default {
  tables: {
    workflow: `
      CREATE TABLE workflowBoards (
        projectid TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
        id TEXT NOT NULL CHECK (id != 'unassigned'),
        name TEXT NOT NULL,
        sortDate INTEGER NOT NULL,
        PRIMARY KEY (projectid, id)
      );
      CREATE TABLE workflowItems (
        projectid TEXT NOT NULL,
        id TEXT NOT NULL,
        boardid TEXT NOT NULL,
        sortDate INTEGER NOT NULL,
        PRIMARY KEY (projectid, id),
        FOREIGN KEY (projectid, boardid) REFERENCES workflowBoards (projectid, id) ON DELETE CASCADE
      );
      CREATE TRIGGER statusOfDeletedPage AFTER DELETE ON pages BEGIN
        DELETE FROM workflowItems WHERE projectid = old.projectid AND id = old.eid;
      END;`,
  },

  calls: {
    QZ_WorkflowManager: answer(QZ_WorkflowManager, {
      listBoards: inProjectOrPublic(
        ({ service }, project) => listBoards(service.database, project),
        // A page in the trash keeps its status, and a visitor must not learn its name.
        ({ database }, project) =>
          listBoards(database, project).map((column) => ({
            ...column,
            workflowItemList: column.workflowItemList.map((item) => ({ ...item, pageName: '', comments: 0 })),
          })),
      ),
      createDefaultBoards: inProject('Editor', ({ service: { database } }, project, { boards }) =>
        database.transaction(() => {
          // Only a project without columns gets them. The check shares the transaction with the
          // inserts, so a second call finds the columns of the first and adds nothing.
          if (columnsOf(database, project).length === 0) for (const board of boards) insert(database, project, board);
        }),
      ),
      createBoard: inProject('Editor', ({ service }, project, { board }) => insert(service.database, project, board)),
      editBoard: inProject('Editor', ({ service }, project, { board }) => {
        const sql = 'UPDATE workflowBoards SET name = ? WHERE projectid = ? AND id = ?';
        // No changed row means that the project has no such column.
        if (!service.database.run(sql, board.name, project.id, board.id)) throw new Refusal(deleted);
      }),
      deleteBoard: inProject('Editor', ({ service }, project, { board }) => {
        // Deleting a column that is already gone also ends in `success`, unlike renaming it.
        service.database.run('DELETE FROM workflowBoards WHERE projectid = ? AND id = ?', project.id, board.id);
        return 'success';
      }),
      sortBoards: inProject('Editor', ({ service: { database } }, project, { boards }) =>
        database.transaction(() => {
          const sql = 'UPDATE workflowBoards SET sortDate = ? WHERE projectid = ? AND id = ?';
          // An id that matches no column is passed over without a refusal.
          for (const { id, sortDate } of boards) database.run(sql, sortDate, project.id, id);
        }),
      ),
      listSortDate: inProject('Reviewer', ({ service }, project) =>
        columnsOf(service.database, project).map(({ id, sortDate }) => ({ [id]: sortDate })),
      ),
    }),

    QZ_WorkflowItemManager: answer(QZ_WorkflowItemManager, {
      list: inProject('Reviewer', ({ service }, project, { boardId }) => itemsOf(service.database, project, boardId)),
      move: inProject('Editor', ({ service: { database } }, project, { pageId, boardId, before }) =>
        database.transaction(() => {
          // Taking the page out first serves every case: it is all that "unassigned" needs, and it
          // keeps the page from being listed twice when it moves within its column. To move c
          // before a in a, b, c, the rest is a, b and the result c, a, b. Were c still listed, the
          // order would be c, a, b, c, and its last entry would put it back at the end.
          database.run('DELETE FROM workflowItems WHERE projectid = ? AND id = ?', project.id, pageId);
          if (boardId === 'unassigned') return;
          // The foreign key asks for an existing column anyway; checking here gives the user a
          // message that explains it.
          if (!columnsOf(database, project).some(({ id }) => id === boardId)) throw new Refusal(deleted);
          const order = itemsOf(database, project, boardId).map(({ id }) => id);
          // The page goes to the end if `before` is missing, is not in this column or is the page
          // itself, which was just taken out.
          order.splice(before && order.includes(before) ? order.indexOf(before) : order.length, 0, pageId);
          const sql = 'INSERT OR REPLACE INTO workflowItems (projectid, id, boardid, sortDate) VALUES (?, ?, ?, ?)';
          // The whole column is numbered anew from 1, so no two pages share a place. The other
          // pages already have rows under the same key, which is why the statement replaces.
          for (const [index, id] of order.entries()) database.run(sql, project.id, id, boardId, index + 1);
        }),
      ),
    }),
  },

  copyProject({ database }, from, to) {
    // Columns have to come first, because the items refer to them by project and id.
    for (const table of ['workflowBoards', 'workflowItems']) database.copyRows(table, from.id, to.id);
  },
} satisfies Manager;

const placeOf = ({ id, company }: Project) => ({ projectId: id, clientid: company });

/**
 * Runs one query for the columns and another for the items of each. A project without columns
 * gives an empty list.
 */
function listBoards(database: Database, project: Project): WorkflowBoardRecord[] {
  return columnsOf(database, project).map((column) => ({
    ...column,
    ...placeOf(project),
    workflowItemList: itemsOf(database, project, column.id),
  }));
}

function columnsOf(database: Database, project: Project): Column[] {
  // Columns with the same `sortDate` follow their `rowid`, so their order does not vary between
  // calls. The table must therefore keep its rowids.
  return database.all('SELECT id, name, sortDate FROM workflowBoards WHERE projectid = ? ORDER BY sortDate, rowid', project.id);
}

/**
 * The left join keeps an item whose page is not found and gives it an empty name. Comments are
 * counted in a subquery of their own, so several comments do not repeat the item.
 */
function itemsOf(database: Database, project: Project, boardId: string): WorkflowItemRecord[] {
  const rows = database.all<Omit<WorkflowItemRecord, 'projectId' | 'clientid'>>(
    `SELECT id, boardid, sortDate, coalesce(name, '') AS pageName,
       (SELECT count(*) FROM comments WHERE comments.projectid = item.projectid AND pageid = item.id) AS comments
     FROM workflowItems AS item
     LEFT JOIN pages ON pages.projectid = item.projectid AND eid = id WHERE item.projectid = ? AND boardid = ? ORDER BY sortDate`,
    project.id,
    boardId,
  );
  return rows.map((row) => ({ ...row, ...placeOf(project) }));
}

/**
 * An id that the project already has is ignored, and the column keeps its earlier name and place.
 * SQLite also skips a row that fails a CHECK this way, so a column called `unassigned` is left out
 * without an error.
 */
function insert(database: Database, project: Project, { id, name, sortDate }: Column): void {
  database.run('INSERT OR IGNORE INTO workflowBoards (projectid, id, name, sortDate) VALUES (?, ?, ?, ?)', project.id, id, name, sortDate);
}
