import type { Database } from '../store/Database.ts';

/** What says who may do what, and what is there to work on. */
const rights = {
  projectMembers: 'type, sharePerm',
  spaceMembers: 'type, sharePerm',
  projects: 'spaceId, company, readonly, deletedon',
  spaces: 'clientid, deletedon',
  users: 'username, isActive',
};

/** What is erased for good takes its members along; until then it lay in the trash, where nobody writes. */
const owners: Record<string, string> = {
  projectMembers: 'main.projects WHERE id = old.projectid',
  spaceMembers: 'main.spaces WHERE id = old.spaceid',
};

const outside = 'NOT EXISTS (SELECT 1 FROM temp.rightsChange)';
const refuse = "BEGIN SELECT RAISE(ABORT, 'Only Rooms.changeRights takes rights away: whoever writes there finishes first.'); END";

/** Guards the rights in the database: from now on it refuses to take one away outside `changingRights`, whoever tries. */
export function guardRights(database: Database): void {
  database.run('CREATE TEMP TABLE rightsChange (isUnderWay INTEGER)');
  for (const [table, columns] of Object.entries(rights))
    database.run(`CREATE TEMP TRIGGER ${table}Change BEFORE UPDATE OF ${columns} ON main.${table} WHEN ${outside} ${refuse}`);
  for (const [table, owner] of Object.entries(owners))
    database.run(
      `CREATE TEMP TRIGGER ${table}Loss BEFORE DELETE ON main.${table} WHEN ${outside} AND EXISTS (SELECT 1 FROM ${owner}) ${refuse}`,
    );
}

/** Runs a change that may take rights away: all of `change` happens or nothing. */
export const changingRights = <Result>(database: Database, change: () => Result): Result =>
  database.transaction(() => {
    database.run('INSERT INTO temp.rightsChange VALUES (1)');
    const result = change();
    database.run('DELETE FROM temp.rightsChange');
    return result;
  });
