import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Gate } from './base/Gate.ts';
import type { Registry } from './base/Registry.ts';
import { Mails } from './Mails.ts';
import type { MeetingSockets } from './meetings/MeetingSockets.ts';
import { Alerts } from './notices/Alerts.ts';
import { letJoin } from './notices/let-join.ts';
import type { Notices } from './notices/Notices.ts';
import { EditLog, editRepairs, editTables } from './rooms/EditLog.ts';
import type { Rooms } from './rooms/Rooms.ts';
import { accountChangeTables } from './store/AccountChanges.ts';
import { Accounts, accountRepairs, accountTables } from './store/Accounts.ts';
import { Backups } from './store/Backups.ts';
import { Database } from './store/Database.ts';
import { DataLock } from './store/DataLock.ts';
import { Files, fileTables } from './store/Files.ts';
import { MailedKeys, mailedKeyTables } from './store/MailedKeys.ts';
import { addressTables } from './store/own-addresses.ts';
import { Pages, pageTables } from './store/Pages.ts';
import { Projects, projectRepairs, projectTables } from './store/Projects.ts';
import { Spaces, spaceRepairs, spaceTables } from './store/Spaces.ts';

/** What every manager may build on; theirs are made after these. */
const commonTables = [
  accountTables,
  spaceTables,
  projectTables,
  pageTables,
  fileTables,
  editTables,
  accountChangeTables,
  addressTables,
  mailedKeyTables,
];

/** What others refer to comes first. */
const repairs = [...accountRepairs, ...projectRepairs, ...spaceRepairs, ...editRepairs];

/** All that the service keeps in one data folder. Its members are what all managers share; a manager's own store comes from `use`. */
export class Service {
  readonly database;
  readonly mails;
  readonly mailedKeys;
  readonly accounts;
  readonly spaces;
  readonly projects;
  readonly pages;
  readonly files;
  readonly edits;
  /** The rooms, which are there once the service listens. */
  declare rooms: Rooms;
  declare notices: Notices;
  declare meetingSockets: MeetingSockets;
  declare gate: Gate;
  /** The address of the service, with a slash at its end. */
  url = '';
  readonly #life = new AbortController();
  readonly #lock;
  readonly #used = new Map<unknown, unknown>();

  /** `report` gets each sentence that the person who runs the service should read. */
  constructor(
    readonly folder: string,
    readonly report: (sentence: string) => void,
    readonly registry: Registry,
    /** The folder of the built pages. */
    readonly pagesFolder?: string,
    /** A call has met damage. The next start mends it. */
    onDamage?: () => void,
  ) {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    const tables = [...commonTables, ...registry.managers.map((manager) => manager.tables ?? {})];
    this.#lock = new DataLock(join(folder, 'lock.db'), folder);
    this.database = new Database(join(folder, 'service.db'), { tables, repairs, report, onDamage });
    this.mailedKeys = new MailedKeys(this.database);
    this.mails = new Mails(join(folder, 'outbox'), report, {
      taken: (mail) => this.lifetime.aborted || this.mailedKeys.begin(mail),
      failed: (...mail) => this.lifetime.aborted || this.use(Alerts).tellOfMail(...mail),
    });
    this.spaces = new Spaces(this.database);
    this.accounts = new Accounts(this.database, this.mails, this.mailedKeys, report, (...change) => letJoin(this, ...change));
    this.projects = new Projects(this.database, () => `${this.url}files/`);
    this.pages = new Pages(this.database);
    this.files = new Files(this.database, join(folder, 'files'));
    this.edits = new EditLog(this.database);
  }

  /** Ends before the data is closed. */
  get lifetime(): AbortSignal {
    return this.#life.signal;
  }

  /** This service's one object of a class, made when it is first used. */
  use<Store>(Class: new (service: Service) => Store): Store {
    if (!this.#used.has(Class)) this.#used.set(Class, new Class(this));
    return this.#used.get(Class) as Store;
  }

  /** One manager that fails does not hold up the others. */
  tidy(): void {
    for (const manager of this.registry.managers) {
      try {
        manager.tidy?.(this);
      } catch (error) {
        this.report(`Tidying failed: ${(error as Error).stack}`);
      }
    }
    void this.mails.sendWaiting();
    // A service that ends breaks them off; the next start makes them.
    const tell = (problem: string) => (error: Error) => error.name === 'AbortError' || this.report(`${problem}: ${error.message}`);
    this.use(Backups).makeDue().catch(tell('There is no backup of today'));
    this.database.keepCopy().catch(tell('The database could not be copied'));
  }

  close(): void {
    this.#life.abort();
    this.files.close();
    this.database.close();
    this.#lock.release();
  }
}
