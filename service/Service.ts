import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { Mails } from './Mails.ts';
import { Accounts } from './store/Accounts.ts';
import { Database } from './store/Database.ts';

/** All that the service keeps in one data folder. */
export class Service {
  readonly database;
  readonly accounts;

  /** `report` gets each sentence that the person who runs the service should read. */
  constructor(
    folder: string,
    readonly report: (sentence: string) => void,
  ) {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    this.database = new Database(join(folder, 'service.db'), report);
    this.accounts = new Accounts(this.database, new Mails(join(folder, 'outbox'), report));
  }

  close(): void {
    this.database.close();
  }
}
