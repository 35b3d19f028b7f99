import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { accountTables } from './Accounts.ts';
import { Database } from './Database.ts';

test('what is no database at all is kept aside, and an empty one takes its place', () => {
  const folder = mkdtempSync(join(tmpdir(), 'quazel-database-'));
  const path = join(folder, 'service.db');
  writeFileSync(path, 'no database at all, but somebody’s work');
  const options = { tables: [accountTables], report: () => {} };
  const database = new Database(path, options);
  database.close();

  const kept = readdirSync(folder).find((name) => name.includes('damaged')) as string;
  expect(readFileSync(join(folder, kept), 'utf8')).toBe('no database at all, but somebody’s work');
  expect(database.damage).toContain(join(folder, kept));

  const reopened = new Database(path, options);
  expect(reopened.all('SELECT * FROM users')).toEqual([]);
  expect(reopened.damage).toBeUndefined();
  reopened.close();
  rmSync(folder, { recursive: true });
});
