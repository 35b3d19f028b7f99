import { join } from 'node:path';
import type { Page } from 'playwright';
import { onTestFinished } from 'vitest';
import { openSqlite } from '#service/store/sqlite.ts';
import type { Application } from '../harness/start-application.ts';

/** Answers whether the service has a word, in whatever table, until the test ends. Making the questions takes far longer than asking them. */
export function searchService({ profileFolder }: Application): (word: string) => boolean {
  const sqlite = openSqlite(join(profileFolder, 'service', 'service.db'), { readOnly: true });
  onTestFinished(() => sqlite.close());
  const tables = sqlite.prepare("SELECT name FROM sqlite_master WHERE type = 'table'").all() as { name: string }[];
  const searches = tables.map(({ name }) => {
    const columns = (sqlite.prepare(`PRAGMA table_info("${name}")`).all() as { name: string }[]).map((column) => `"${column.name}"`);
    return sqlite.prepare(`SELECT 1 FROM "${name}" WHERE instr(concat_ws(' ', ${columns}), ?) LIMIT 1`);
  });
  return (word) => searches.some((search) => search.get(word) !== undefined);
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
