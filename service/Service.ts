import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { Mails } from './Mails.ts';
import { EditLog } from './rooms/EditLog.ts';
import type { Rooms } from './rooms/Rooms.ts';
import { Accounts } from './store/Accounts.ts';
import { Database } from './store/Database.ts';
import { Files } from './store/Files.ts';
import { Pages } from './store/Pages.ts';
import { Projects } from './store/Projects.ts';
import { SavedComponents } from './store/SavedComponents.ts';
import { Spaces } from './store/Spaces.ts';

/** All that the service keeps in one data folder. */
export class Service {
  readonly database;
  readonly mails;
  readonly accounts;
  readonly spaces;
  readonly projects;
  readonly pages;
  readonly savedComponents;
  readonly files;
  readonly edits;
  /** There once the service listens. */
  declare rooms: Rooms;
  /** Where the service listens, with a slash at its end. */
  url = '';

  /** `report` gets each sentence that the person who runs the service should read. */
  constructor(
    folder: string,
    readonly report: (sentence: string) => void,
  ) {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    this.database = new Database(join(folder, 'service.db'), report);
    this.mails = new Mails(join(folder, 'outbox'), report);
    this.spaces = new Spaces(this.database);
    this.accounts = new Accounts(this.database, this.mails);
    this.projects = new Projects(this.database, () => `${this.url}files/`);
    this.pages = new Pages(this.database);
    this.savedComponents = new SavedComponents(this.database);
    this.files = new Files(this.database, join(folder, 'files'));
    this.edits = new EditLog(this.database);
  }

  close(): void {
    this.database.close();
  }
}
