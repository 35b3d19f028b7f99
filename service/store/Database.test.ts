import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { accountTables } from './Accounts.ts';
import { Database } from './Database.ts';

test('a damaged database is kept aside, and a new one takes its place', () => {
  const folder = mkdtempSync(join(tmpdir(), 'quazel-database-'));
  const path = join(folder, 'service.db');
  writeFileSync(path, 'no database at all, but somebody’s work');
  const reports: string[] = [];
  new Database(path, [accountTables], (sentence) => reports.push(sentence)).close();

  const kept = readdirSync(folder).find((name) => name.includes('damaged')) as string;
  expect(readFileSync(join(folder, kept), 'utf8')).toBe('no database at all, but somebody’s work');
  expect(reports).toEqual([expect.stringContaining(join(folder, kept))]);

  const reopened = new Database(path, [accountTables], (sentence) => reports.push(sentence));
  expect(reopened.all('SELECT * FROM users')).toEqual([]);
  expect(reports).toHaveLength(1);
  reopened.close();
  rmSync(folder, { recursive: true });
});
