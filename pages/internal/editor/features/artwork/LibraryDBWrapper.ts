/*
 * Keeps the entries of one table in IndexedDB and answers a few SQL-like queries from there. The
 * constructor starts opening the database, `loadFromCSV` fills it if it is empty, and `all` turns
 * the query text into a `Query` that `run` answers after both have finished. A failure of either
 * therefore reaches the callback of each query.
 */
import { type ArtworkEntry, searchArtwork } from '#contract/artwork.ts';

type Query =
  { type: 'search_with_limit'; searchTerm: string; categoryLimit: number } | { type: 'simple_select'; setid: string; limit?: number };

/** The entries of an icon library in the browser's own store, so that they can be searched without the service. */
export class LibraryDBWrapper {
  db: IDBDatabase | undefined;
  isReady = false;
  readonly initPromise: Promise<IDBDatabase>;
  dataLoadPromise: Promise<void> | undefined;

  constructor(
    readonly dbName: string,
    readonly storeName: string,
  ) {
    this.initPromise = this.initialize();
    // A failure is told by each query, which awaits the same promise.
    this.initPromise.catch(() => {});
  }

  async initialize(): Promise<IDBDatabase> {
    const opening = indexedDB.open(this.dbName, 1);
    opening.onupgradeneeded = () => {
      // The database and its store are made here, before the opening succeeds.
      if (opening.result.objectStoreNames.contains(this.storeName)) return;
      const store = opening.result.createObjectStore(this.storeName, { keyPath: 'id' });
      for (const name of ['setid', 'tags', 'l', 'n']) store.createIndex(name, name);
    };
    this.db = await resultOf(opening);
    this.isReady = true;
    return this.db;
  }

  /** Fills an empty store from a table whose first line names the fields. Queries wait for it. */
  loadFromCSV(readTable: () => Promise<string>): Promise<void> {
    this.dataLoadPromise = this.initPromise.then(async (db) => {
      // A store with any entry counts as filled, so the table is not even read.
      if ((await resultOf(db.transaction(this.storeName).objectStore(this.storeName).count())) > 0) return;
      const [names = [], ...rows] = readCSV(await readTable());
      // Opened only after the table has been read, since a transaction without pending requests
      // would end during that wait. All rows share it, so a failure leaves the store empty and a
      // later load starts afresh.
      const filling = db.transaction(this.storeName, 'readwrite');
      for (const row of rows)
        filling.objectStore(this.storeName).put(Object.fromEntries(names.map((name, column) => [name, row[column] ?? ''])));
      await new Promise((resolve, reject) => Object.assign(filling, { oncomplete: resolve, onabort: () => reject(filling.error) }));
    });
    return this.dataLoadPromise;
  }

  /** Asked like a relational database, of which it knows three queries. */
  all(query: string, params: readonly unknown[], callback: (error: unknown, rows: ArtworkEntry[]) => void): void {
    this.run(parseQuery(query, params)).then(
      (rows) => callback(null, rows),
      (error) => {
        console.error(error);
        callback(error, []);
      },
    );
  }

  close(): void {
    this.db?.close();
    this.isReady = false;
  }

  private async run(query: Query): Promise<ArtworkEntry[]> {
    const db = await this.initPromise;
    // Undefined if no load was begun, and then there is nothing to wait for.
    await this.dataLoadPromise;
    const store = db.transaction(this.storeName).objectStore(this.storeName);
    if (query.type === 'simple_select') return resultOf(store.index('setid').getAll(query.setid, query.limit));
    const counts = new Map<string, number>();
    // The limit holds for each `setid` and keeps the order of the search: with a limit of 1, hits
    // from b, a, a leave the first of b and the first of a.
    return searchArtwork<ArtworkEntry>(await resultOf(store.getAll()), query.searchTerm).filter(({ setid }) => {
      const count = (counts.get(setid) ?? 0) + 1;
      counts.set(setid, count);
      return count <= query.categoryLimit;
    });
  }
}

/**
 * Only a few phrases are looked for, in either case of letters; the table named in the query is
 * ignored. A search takes its text from the first parameter, `%house%` becoming `house`, and its
 * limit from the third.
 */
function parseQuery(query: string, [first = '', second, third]: readonly unknown[]): Query {
  const has = (words: string) => query.toLowerCase().includes(words);
  if (has('row_number() over'))
    return { type: 'search_with_limit', searchTerm: String(first).replaceAll('%', ''), categoryLimit: Number(third) };
  // Without both phrases no limit is set, and every entry of the set is returned.
  return { type: 'simple_select', setid: String(first), ...(has('where setid = ?') && has('limit ?') && { limit: Number(second) }) };
}

const resultOf = <Result>(request: IDBRequest<Result>) =>
  new Promise<Result>((resolve, reject) =>
    Object.assign(request, { onsuccess: () => resolve(request.result), onerror: () => reject(request.error) }),
  );

/** No field holds a line break. */
const readCSV = (table: string) =>
  table
    .split(/\r?\n/)
    .filter((line) => line !== '')
    .map((line) =>
      Array.from(line.matchAll(/(?:^|,)(?:"((?:[^"]|"")*)"|([^,]*))/g), ([, quoted, plain = '']) => quoted?.replaceAll('""', '"') ?? plain),
    );
