import { join } from 'node:path';
import type { Page } from 'playwright';
import { openSqlite } from '#service/store/sqlite.ts';
import type { Application } from '../harness/start-application.ts';

/** Whether the service has this word, in whatever table. */
export function isStored({ profileFolder }: Application, word: string): boolean {
  const sqlite = openSqlite(join(profileFolder, 'service', 'service.db'), { readOnly: true });
  try {
    const tables = sqlite.prepare("SELECT name FROM sqlite_master WHERE type = 'table'").all() as { name: string }[];
    return tables.some(({ name }) => {
      const columns = (sqlite.prepare(`PRAGMA table_info("${name}")`).all() as { name: string }[]).map((column) => `"${column.name}"`);
      return sqlite.prepare(`SELECT 1 FROM "${name}" WHERE instr(concat_ws(' ', ${columns}), ?) LIMIT 1`).get(word) !== undefined;
    });
  } finally {
    sqlite.close();
  }
}

/** Whether it lies on this machine, among what was typed and not stored. */
export async function isInDrawer(page: Page, word: string): Promise<boolean> {
  const look = async (word: string) => {
    const answer = <Value>(request: IDBRequest<Value>) =>
      new Promise<Value>((resolve, reject) =>
        Object.assign(request, { onsuccess: () => resolve(request.result), onerror: () => reject(request.error) }),
      );
    const database = await answer(indexedDB.open('kept'));
    const isMade = database.objectStoreNames.contains('kept');
    const kept = isMade ? await answer<{ words: string }[]>(database.transaction('kept').objectStore('kept').getAll()) : [];
    database.close();
    return kept.some(({ words }) => words.includes(word));
  };
  return page.evaluate(look, word).catch(() => false);
}
