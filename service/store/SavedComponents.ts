import type { ProjectRecord } from '../../contract/records/ProjectRecord.ts';
import type { SavedComponentRecord } from '../../contract/records/SavedComponentRecord.ts';
import type { Database } from './Database.ts';

/** The components that projects keep, of projects that `Caller.project` has allowed. */
export class SavedComponents {
  constructor(readonly database: Database) {}

  list(project: ProjectRecord): SavedComponentRecord[] {
    return this.database.all('SELECT id, name, data FROM savedComponents WHERE projectid = ? ORDER BY rowid DESC', project.id);
  }

  save(project: ProjectRecord, { id, name, data }: SavedComponentRecord): void {
    this.database.run(
      `INSERT INTO savedComponents (projectid, id, name, data) VALUES (?, ?, ?, ?)
       ON CONFLICT DO UPDATE SET name = excluded.name, data = excluded.data`,
      ...[project.id, id, name, data],
    );
  }

  copy(from: ProjectRecord, to: ProjectRecord): void {
    this.database.run(
      'INSERT INTO savedComponents (projectid, id, name, data) SELECT ?, id, name, data FROM savedComponents WHERE projectid = ? ORDER BY rowid',
      ...[to.id, from.id],
    );
  }

  delete(project: ProjectRecord, id: string): void {
    this.database.run('DELETE FROM savedComponents WHERE projectid = ? AND id = ?', project.id, id);
  }
}
