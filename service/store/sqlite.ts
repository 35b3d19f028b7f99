import { backup, DatabaseSync, type DatabaseSyncOptions, type EnhancedDatabaseSync, enhance } from '@photostructure/sqlite';

export type Sqlite = EnhancedDatabaseSync<InstanceType<typeof DatabaseSync>>;
export type Statement = ReturnType<Sqlite['prepare']>;

/** In milliseconds: another process that has the file locked is done by then. */
const patience = 5000;

export const openSqlite = (path: string, options?: DatabaseSyncOptions): Sqlite =>
  enhance(new DatabaseSync(path, { timeout: patience, allowUnknownNamedParameters: true, ...options }));

/**
 * Others go on meanwhile. What another process writes has the copy begin anew, unless it is made in one step. Whoever closes the database
 * ends the copy before, and waits for that: otherwise the process crashes or hangs.
 */
export async function copySqlite(sqlite: Sqlite, path: string, isOneStep = false, lifetime?: AbortSignal): Promise<void> {
  lifetime?.throwIfAborted();
  try {
    await backup(sqlite as unknown as InstanceType<typeof DatabaseSync>, path, {
      ...(isOneStep && { rate: 2 ** 31 - 1 }),
      progress: () => lifetime?.throwIfAborted(),
    });
  } catch (error) {
    // What is thrown inside comes out as a plain error.
    lifetime?.throwIfAborted();
    throw error;
  }
}

/** SQLite's own name of what went wrong, as "SQLITE_FULL"; undefined for all other errors. */
export const codeOf = (error: unknown): string | undefined => (error as { sqliteCodeName?: string } | null)?.sqliteCodeName;

/**
 * A text would end at its first NUL, and be taken for the shorter one: another sign takes its place, as in HTML. Values with names come
 * before those without.
 */
export function bindable(values: unknown[]): unknown[] {
  const named = values.filter(isNamed).map(mapValues);
  return [...named, ...values.filter((value) => !isNamed(value)).map(withoutNul)];
}

const withoutNul = (value: unknown) => (typeof value === 'string' ? value.replaceAll('\0', '\uFFFD') : value);

const mapValues = (values: object) => Object.fromEntries(Object.entries(values).map(([name, value]) => [name, withoutNul(value)]));

const isNamed = (value: unknown): value is object => typeof value === 'object' && value !== null && !ArrayBuffer.isView(value);
