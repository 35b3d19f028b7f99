import { codeOf, openSqlite } from './sqlite.ts';

/** One that is just ending lets go within this time. */
const patience = 5000;

/** Keeps a data folder for one service: a lock that the system takes back when the process ends, however that happens. */
export class DataLock {
  readonly #lock;

  constructor(path: string, folder: string) {
    this.#lock = openSqlite(path, { timeout: patience });
    try {
      this.#lock.exec('BEGIN EXCLUSIVE');
    } catch (error) {
      this.#lock.close();
      if (codeOf(error) !== 'SQLITE_BUSY') throw error;
      throw new Error(`Another Quazel service is at work in ${folder}. Close the application or service that runs there, or use that one.`);
    }
  }

  release(): void {
    this.#lock.close();
  }
}
