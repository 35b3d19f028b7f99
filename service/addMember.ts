import { join } from 'node:path';
import type { Role } from '../contract/records/ProjectRecord.ts';
import { Database } from './store/Database.ts';

/** For tests: gives a user a role in a project of a service with this data folder. */
export function addMember(data: string, projectId: string, username: string, role: Role): void {
  const database = new Database(join(data, 'service.db'), () => {});
  database.run('INSERT INTO projectMembers (projectid, userid, type) VALUES (?, ?, ?)', projectId, username, role);
  database.close();
}
