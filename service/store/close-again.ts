import { join } from 'node:path';
import { accountKeys } from './secrets.ts';
import { openSqlite, type Sqlite } from './sqlite.ts';

/**
 * A backup knows nothing of what came after it. Whoever has left since then stays out, also by an invitation that they had not used yet: those
 * whom `addresses` name, and who was closed in the data that the backup replaces. Sign-ins and keys that had ended there do not begin anew.
 * Passwords, members and links are those of the backup, as it may be the way back from what somebody has done to them. The service does not
 * run meanwhile. Answers what whoever runs it reads.
 */
export function closeAgain(folder: string, addresses: readonly string[], replaced = ''): string {
  const sqlite = openSqlite(join(folder, 'service.db'));
  try {
    if (replaced) sqlite.prepare('ATTACH ? AS former').run(join(replaced, 'service.db'));
    sqlite.exec('CREATE TEMP TABLE closed (username TEXT COLLATE NOCASE, closedBy TEXT)');
    const [closed, back] = sqlite.transaction(() => {
      for (const address of addresses) sqlite.prepare('INSERT INTO closed VALUES (?, NULL)').run(address);
      const back = replaced ? endAsFormerly(sqlite) : [];
      for (const table of Object.keys(accountKeys))
        sqlite.exec(`DELETE FROM main.${table} WHERE username IN (SELECT username FROM closed)`);
      sqlite.exec('DELETE FROM main.invitations WHERE userid IN (SELECT username FROM closed)');
      const close = `UPDATE main.users SET isActive = 0, closedBy = (SELECT max(closedBy) FROM closed WHERE closed.username = users.username)
        WHERE isActive AND username IN (SELECT username FROM closed) RETURNING username`;
      return [namesIn(sqlite, close), back] as const;
    })();
    const said = `Closed, as they have left since the backup was made: ${closed.join(', ') || 'nobody'}.`;
    if (back.length === 0) return said;
    return `${said}\nDeleted or renamed since, and there again: ${back.join(', ')}. "quazel close" ends those who have left.`;
  } finally {
    sqlite.close();
  }
}

/** Answers the accounts that were not there any more. In the data of another service nobody has ended anything. */
function endAsFormerly(sqlite: Sqlite): string[] {
  sqlite.exec('INSERT INTO closed SELECT username, closedBy FROM former.users WHERE NOT isActive');
  for (const [table, key] of Object.entries(accountKeys))
    sqlite.exec(`DELETE FROM main.${table}
      WHERE username IN (SELECT username FROM former.users) AND ${key} NOT IN (SELECT ${key} FROM former.${table})`);
  // With the token of a team somebody else makes accounts, and opens closed ones.
  sqlite.exec(`UPDATE main.companies SET scimHash = NULL
    WHERE id IN (SELECT id FROM former.companies) AND scimHash NOT IN (SELECT scimHash FROM former.companies WHERE scimHash IS NOT NULL)`);
  const gone = `SELECT username FROM main.users WHERE isActive AND username NOT IN (SELECT username FROM former.users)
    AND EXISTS (SELECT 1 FROM main.users JOIN former.users USING (username)) ORDER BY username`;
  return namesIn(sqlite, gone);
}

const namesIn = (sqlite: Sqlite, sql: string) => (sqlite.prepare(sql).all() as { username: string }[]).map(({ username }) => username);
