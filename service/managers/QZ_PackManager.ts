/*
 * Keeps saved components in a table of its own and serves them by project. The wrappers check the
 * role before any query runs, and each query is bound to the id of the checked project. The order
 * of the rows carries meaning: lists show the highest rowid first, and saving and copying both
 * take care to preserve it.
 */
import { QZ_PackManager } from '../../contract/managers/QZ_PackManager.ts';
import type { SavedComponentRecord } from '../../contract/records/SavedComponentRecord.ts';
import { answer, inProject, inProjectOrPublic, type Manager } from '../base/manager.ts';
import type { Service } from '../Service.ts';

/** The components that projects keep. */
export default {
  tables: {
    savedComponents: `
      CREATE TABLE savedComponents (
        projectid TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
        id TEXT NOT NULL,
        name TEXT NOT NULL,
        data TEXT NOT NULL,
        PRIMARY KEY (projectid, id)
      )`,
  },

  calls: {
    QZ_PackManager: answer(QZ_PackManager, {
      listComponents: inProject('Reviewer', ({ service }, project) =>
        service.database.all('SELECT id, name, data FROM savedComponents WHERE projectid = ? ORDER BY rowid DESC', project.id),
      ),
      loadSymbols: inProjectOrPublic(
        ({ service }, { id }, { ids }) => findSymbols(service, id, ids),
        (service, { id }, { ids }) => findSymbols(service, id, ids),
      ),
      saveComponent: inProject('Editor', ({ service }, project, { component }) => {
        // A known id is updated in place and keeps its rowid, so saving a component again does not
        // move it in the list. The projectid stands after the spread, so one that came with the
        // component cannot replace that of the checked project.
        service.database.run(
          `INSERT INTO savedComponents (projectid, id, name, data) VALUES ($projectid, $id, $name, $data)
           ON CONFLICT DO UPDATE SET name = excluded.name, data = excluded.data`,
          { ...component, projectid: project.id },
        );
      }),
      deleteComponent: inProject('Editor', ({ service }, project, { item }) => {
        // The id arrives in the field n. One that matches no row deletes nothing and raises no
        // error.
        service.database.run('DELETE FROM savedComponents WHERE projectid = ? AND id = ?', project.id, item.n);
      }),
    }),
  },

  // Runs inside the transaction that duplicates a project. Reading by rowid gives the new rows
  // ascending rowids in the same order, so the copy lists its components as the original does.
  copyProject({ database }, from, to) {
    database.run(
      'INSERT INTO savedComponents (projectid, id, name, data) SELECT ?, id, name, data FROM savedComponents WHERE projectid = ? ORDER BY rowid',
      ...[to.id, from.id],
    );
  },
} satisfies Manager;

/**
 * The ids travel as one JSON parameter, so the statement is the same for any number of them. An
 * empty list finds nothing, and unknown ids are left out of the result.
 */
const findSymbols = ({ database }: Service, projectId: string, ids: string[]) =>
  database.all<Pick<SavedComponentRecord, 'id' | 'data'>>(
    'SELECT id, data FROM savedComponents WHERE projectid = ? AND id IN (SELECT value FROM json_each(?))',
    ...[projectId, JSON.stringify(ids)],
  );
