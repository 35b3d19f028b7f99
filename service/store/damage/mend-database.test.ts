/*
 * Builds an SQLite database in a temporary folder, together with an earlier copy and a log,
 * overwrites pages of it and compares what `mendDatabase` brings back with the rows as they were.
 * The set-up runs once and leaves the undamaged bytes in `whole`, the current rows in `now` and
 * those of the copy in `before`. The tests write their damage over the same `damaged` file, so
 * they must run one after another.
 */
import { copyFileSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { openSqlite } from '../sqlite.ts';
import { mendDatabase } from './mend-database.ts';

const folder = mkdtempSync(join(tmpdir(), 'quazel-damage-'));
afterAll(() => rmSync(folder, { recursive: true }));
const [original, copy, damaged, mended] = ['original', 'copy', 'damaged', 'mended'].map((name) => join(folder, name)) as [
  string,
  string,
  string,
  string,
];

/** Repeatable chance, so that a failure can be looked at. */
function chance(seed: number): (below: number) => number {
  let state = seed;
  return (below) => {
    state = (Math.imul(state, 1103515245) + 12345) >>> 0;
    // The low bits of such a generator repeat after a short cycle, so the lowest eight are
    // dropped. The answer lies between 0 and `below` - 1.
    return (state >>> 8) % below;
  };
}

/** Each row says on every page that it takes which one it is. */
const text = (row: number, version: string, length: number) =>
  `<${version}${row}>`.repeat(Math.ceil(length / 8)).slice(0, Math.max(length, 10));
const rowsOf = (path: string, table: string, order: string) => {
  const database = openSqlite(path, { readOnly: true });
  const rows = database.prepare(`SELECT * FROM ${table} ORDER BY ${order}`).all() as Record<string, string | number | null>[];
  database.close();
  return new Map(
    rows.map((row) => [
      order
        .split(',')
        .map((name) => row[name])
        .join(' '),
      JSON.stringify(row),
    ]),
  );
};
const tables = { pages: 'id', members: 'project,user', messages: 'seq' };

const random = chance(7);
const database = openSqlite(original);
database.pragma('journal_mode = WAL');
// The tables differ in what orders them: `pages` has a hidden rowid because its key is text,
// `members` has only its primary key, and `seq` in `messages` is the rowid itself.
database.exec(`
  CREATE TABLE pages (id TEXT PRIMARY KEY, size INTEGER NOT NULL, data TEXT NOT NULL);
  CREATE TABLE members (project TEXT NOT NULL, user TEXT NOT NULL COLLATE NOCASE, type TEXT, PRIMARY KEY (project, user)) WITHOUT ROWID;
  CREATE INDEX projectsOfUser ON members (user);
  CREATE TABLE messages (seq INTEGER PRIMARY KEY AUTOINCREMENT, content BLOB NOT NULL);
  CREATE TRIGGER counted AFTER INSERT ON messages BEGIN DELETE FROM members WHERE type = 'never'; END;`);
const write = (from: number, to: number, version: string) => {
  for (let row = from; row < to; row++) {
    const length = random(8) === 0 ? random(20_000) : random(900);
    // Every fiftieth row gets a size such as 300.5, which SQLite keeps as a fraction even in an
    // INTEGER column.
    database
      .prepare('REPLACE INTO pages (id, size, data) VALUES (?, ?, ?)')
      .run(`page ${row}`, row % 50 ? length : length + 0.5, text(row, version, length));
    database
      .prepare('REPLACE INTO members VALUES (?, ?, ?)')
      .run(`project ${row}`, `user${version}${row}@example.com`, text(row, version, 20));
    database.prepare('INSERT INTO messages (content) VALUES (?)').run(Buffer.from(text(row, version, 60)));
  }
};
write(0, 500, 'a');
// The rows before this step lack the column.
database.exec("ALTER TABLE pages ADD note TEXT NOT NULL DEFAULT ''");
write(500, 1500, 'a');
database.pragma('wal_checkpoint(TRUNCATE)');
copyFileSync(original, copy);
database.exec("DELETE FROM pages WHERE size % 7 = 3; DELETE FROM members WHERE project LIKE '%3'");
// Rows 1200 to 1499 are in the copy in version a, while 1500 to 1899 are unknown to it.
write(1200, 1900, 'b');
database.pragma('wal_checkpoint(TRUNCATE)');
write(1900, 1930, 'c');
// The last thirty rows went to the log after the checkpoint, so it is copied too, and before the
// database is closed, which would fold it into the main file.
for (const ending of ['', '-wal']) copyFileSync(original + ending, damaged + ending);
const whole = readFileSync(damaged);
const pageCount = whole.length / 4096;
const now = Object.entries(tables).map(([table, order]) => [table, rowsOf(original, table, order)] as const);
const before = Object.entries(tables).map(([table, order]) => rowsOf(copy, table, order));
database.close();

test.each(Array.from({ length: 12 }, (_, seed) => seed))('all that the overwritten pages did not hold is there (%i)', (seed) => {
  const random = chance(seed);
  const bytes = Buffer.from(whole);
  // One to twelve pages, perhaps the same one twice. Index 0 is left out, as the next test covers
  // it.
  const hits = Array.from({ length: 1 + random(12) }, () => 1 + random(pageCount - 1));
  const lost = Buffer.concat(hits.map((page) => whole.subarray(page * 4096, (page + 1) * 4096))).toString('latin1');
  for (const page of hits) {
    const byte = random(2) ? () => 0 : () => random(256);
    for (let at = 0; at < 4096; at++) bytes[page * 4096 + at] = byte();
  }
  writeFileSync(damaged, bytes);
  expect(mendDatabase(damaged, copy, mended)).toBeDefined();
  now.forEach(([table, rows], index) => {
    const found = rowsOf(mended, table, tables[table as keyof typeof tables]);
    const missing: string[] = [];
    for (const [key, row] of rows) {
      // A BLOB becomes a list of bytes in JSON, where no mark can be found, so the start of the
      // content is decoded instead.
      const marks = row.match(/<\w+>/) ?? [
        Buffer.from(JSON.parse(row).content?.data ?? [])
          .toString()
          .slice(0, 6),
      ];
      // A row whose mark stood on an overwritten page may be absent or old; any other must come
      // back exactly.
      if (!lost.includes(marks[0])) if (found.get(key) !== row) missing.push(`${table} ${key}`);
    }
    // Rows from the copy are allowed even if they were changed or deleted since, because a lost
    // page may have held them.
    const invented = [...found].filter(([key, row]) => rows.get(key) !== row && before[index]?.get(key) !== row).map(([key]) => key);
    expect({ missing, invented }, table).toEqual({ missing: [], invented: [] });
  });
  const result = openSqlite(mended, { readOnly: true });
  expect(result.pragma('integrity_check', { simple: true })).toBe('ok');
  result.close();
});

test('if the first page is hit, the copy says how to read the rest', () => {
  writeFileSync(damaged, Buffer.from(whole).fill(0, 0, 4096));
  mendDatabase(damaged, copy, mended);
  for (const [table, rows] of now) expect(rowsOf(mended, table, tables[table as keyof typeof tables]).size).toBe(rows.size);
});
