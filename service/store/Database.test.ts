/*
 * Opens databases in temporary folders and checks what becomes of the data when the file is
 * damaged, lost, empty or from a newer version, how a text with a NUL is stored, and how copying
 * is broken off. The entries in tables are steps, so a list with one more stands for a later
 * version. Most of it works by closing a database and opening the same path again, since damage is
 * found out at opening.
 */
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

  // The new file is sound, so damage is told once, by the opening that met it.
  const reopened = new Database(path, options);
  expect(reopened.all('SELECT * FROM users')).toEqual([]);
  expect(reopened.damage).toBeUndefined();
  reopened.close();
  rmSync(folder, { recursive: true });
});

test.each([
  ['is gone', (path: string) => rmSync(path)],
  ['is empty', (path: string) => writeFileSync(path, '')],
])('a database that %s comes back from its copies', async (_, lose) => {
  const folder = mkdtempSync(join(tmpdir(), 'quazel-database-'));
  const path = join(folder, 'service.db');
  const options = { tables: [{ notes: 'CREATE TABLE notes (text TEXT)' }], report: () => {} };
  const first = new Database(path, options);
  first.run('INSERT INTO notes VALUES (?)', 'a year of work');
  first.close();
  // Another step makes a copy, which holds the row.
  const later = { ...options, tables: [...options.tables, { more: 'CREATE TABLE more (text TEXT)' }] };
  new Database(path, later).close();
  lose(path);

  const database = new Database(path, later);
  expect(database.all('SELECT text FROM notes')).toEqual([{ text: 'a year of work' }]);
  expect(database.damage).toContain('All that could be read is back');
  database.close();
  expect(new Database(path, later).damage).toBeUndefined();
  rmSync(folder, { recursive: true });
});

test('what a newer version has stored is refused, and stays as it is', () => {
  const folder = mkdtempSync(join(tmpdir(), 'quazel-database-'));
  const path = join(folder, 'service.db');
  const notes = { notes: 'CREATE TABLE notes (text TEXT)' };
  const newer = new Database(path, { tables: [{ ...notes, packed: 'ALTER TABLE notes ADD packedText TEXT' }], report: () => {} });
  // The text goes only into the added column: a version without that step would see an empty note
  // here, which is why it must not open the file.
  newer.run('INSERT INTO notes VALUES (?, ?)', '', 'a year of work');
  newer.close();
  // Read after close(), when SQLite has no more to write, so that a refusal which changes even one
  // byte shows.
  const stored = readFileSync(path);
  expect(() => new Database(path, { tables: [notes], report: () => {} })).toThrow('please update this one');
  expect(readFileSync(path).equals(stored)).toBe(true);
  rmSync(folder, { recursive: true });
});

test('a text with a NUL is stored whole, and never taken for the part before it', () => {
  const folder = mkdtempSync(join(tmpdir(), 'quazel-database-'));
  const database = new Database(join(folder, 'service.db'), { tables: [{ notes: 'CREATE TABLE notes (text TEXT)' }], report: () => {} });
  database.run('INSERT INTO notes VALUES (?)', 'ada\0byron');
  // Values given by place and by name are both tried; cut at the NUL, either row would hold just
  // ada and be found below.
  database.run('INSERT INTO notes VALUES ($text)', { text: 'ada\0king' });
  expect(database.all('SELECT text FROM notes')).toEqual([{ text: 'ada\uFFFDbyron' }, { text: 'ada\uFFFDking' }]);
  expect(database.get('SELECT text FROM notes WHERE text = ?', 'ada')).toBeUndefined();
  database.close();
  rmSync(folder, { recursive: true });
});

test('the database can be closed while it is being copied, and while another copy is about to begin', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quazel-database-'));
  const database = new Database(join(folder, 'service.db'), { tables: [{ notes: 'CREATE TABLE notes (text TEXT)' }], report: () => {} });
  database.transaction(() => {
    // 4000 rows of 10,000 characters are about 40 MB, enough that the copy is still under way when
    // it is ended.
    for (let count = 0; count < 4000; count++) database.run('INSERT INTO notes VALUES (?)', 'x'.repeat(10_000));
  });
  // The expectation is attached at once and awaited last, so a copy that fails in between is no
  // unhandled rejection.
  const isBrokenOff = (name: string) => expect(database.copyTo(join(folder, name))).rejects.toMatchObject({ name: 'AbortError' });
  const first = isBrokenOff('first.db');
  const ending = database.endCopies();
  // The ending is not awaited yet, so this copy is asked for while the first is being broken off,
  // and has to end the same way.
  const second = isBrokenOff('second.db');
  await ending;
  database.close();
  await Promise.all([first, second]);
  rmSync(folder, { recursive: true });
});
