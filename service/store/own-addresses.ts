import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { publicAddress } from '../base/origins.ts';
import type { Service } from '../Service.ts';
import type { Tables } from './Database.ts';
import { unpackedNow } from './searched.ts';

export const addressTables: Tables = { servedAt: 'CREATE TABLE servedAt (url TEXT PRIMARY KEY) WITHOUT ROWID;' };

/**
 * Boards hold whole addresses of pictures. Data that comes from one machine to a service for many, or to another name, brings the former
 * ones along: they become those of now, once.
 */
export function followAddress({ database, folder, url, report }: Service): void {
  if (publicAddress) {
    const known = database.all<{ url: string }>('SELECT url FROM servedAt').map((row) => row.url);
    const former = new Set(known.length > 0 ? known : [`http://localhost:${keptPort(folder)}/`]);
    former.delete(url);
    database.transaction(() => {
      const changes = [...former].reduce((sum, from) => sum + replaceAll(database, `${from}files/`, `${url}files/`), 0);
      if (changes > 0) report(`${changes} texts have followed this service from ${[...former].join(' and ')}.`);
      database.run('DELETE FROM servedAt');
    });
  }
  database.run('INSERT OR IGNORE INTO servedAt VALUES (?)', url);
}

/** The application keeps it beside the data of its own service; any other has the usual one. */
function keptPort(folder: string): number {
  try {
    return Number(readFileSync(join(folder, 'port'), 'utf8')) || 8700;
  } catch {
    return 8700;
  }
}

function replaceAll(database: Service['database'], from: string, to: string): number {
  const columns = database.all<{ table: string; column: string }>(
    `SELECT tables.name AS 'table', columns.name AS column FROM sqlite_schema AS tables, pragma_table_info(tables.name) AS columns
     WHERE tables.type = 'table' AND tables.name NOT LIKE 'sqlite_%' AND columns.type = 'TEXT'`,
  );
  let changes = 0;
  for (const { table, column } of columns) {
    if (column === 'compressedData') changes += replacePacked(database, table, from, to);
    else
      changes += database.run(`UPDATE "${table}" SET "${column}" = replace("${column}", $from, $to) WHERE instr("${column}", $from)`, {
        from,
        to,
      });
  }
  return changes;
}

/** One text is in memory at a time: the revisions of a team are larger than that together. */
function replacePacked(database: Service['database'], table: string, from: string, to: string): number {
  const rows = database.all<{ rowid: number }>(`SELECT rowid FROM "${table}" WHERE compressedData <> ''`);
  return rows.filter(({ rowid }) => {
    const packed = database.get<{ compressedData: string }>(`SELECT compressedData FROM "${table}" WHERE rowid = ?`, rowid);
    const bytes = unpackedNow(packed?.compressedData ?? '');
    if (!bytes.includes(from)) return false;
    const text = Buffer.from(String(bytes).replaceAll(from, to));
    database.run(`UPDATE "${table}" SET compressedData = ? WHERE rowid = ?`, gzipSync(text).toString('base64'), rowid);
    if (table === 'pages') database.run('UPDATE pages SET size = ? WHERE rowid = ?', text.length, rowid);
    return true;
  }).length;
}
