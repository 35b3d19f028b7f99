import { randomUUID } from 'node:crypto';
import { cutText } from '#contract/cut-text.ts';
import { type AlertRecord, refusedMail } from '#contract/records/LogRecord.ts';
import { TeamMembers } from '../managers/sharing/TeamMembers.ts';
import type { Service } from '../Service.ts';
import type { UserRow } from '../store/Accounts.ts';
import { type Database, type Tables, userColumn } from '../store/Database.ts';
import { type CheckedLog, readLogData } from './check-log.ts';

/** How many alerts each user keeps, and how many of them are of visitors, who may be many; older ones are deleted. */
const [mostAlerts, mostOfVisitors] = [200, 50];

/** Mail servers may say much. */
const longestMessage = 500;

/** The oldest go, but those of whoever has most there, and of two the one who came first: nobody can push out what others have told. */
const tooMany = `
  DELETE FROM alerts WHERE rowid IN (
    SELECT rowid FROM alerts
    WHERE receiver = $receiver AND creator = (
      SELECT creator FROM alerts WHERE receiver = $receiver GROUP BY creator ORDER BY count(*) DESC, min(rowid) LIMIT 1
    )
    ORDER BY rowid LIMIT (SELECT max(0, count(*) - $mostAlerts) FROM alerts WHERE receiver = $receiver)
  )`;
const tooManyOfVisitors = `
  DELETE FROM alerts WHERE rowid IN (SELECT rowid FROM alerts WHERE receiver = ? AND visitor <> '' ORDER BY rowid DESC LIMIT -1 OFFSET ?)`;

/** What users are told of each other's actions. */
export class Alerts {
  private readonly database: Database;

  constructor(private readonly service: Service) {
    this.database = service.database;
  }

  add(creator: UserRow, receivers: string[], log: CheckedLog): void {
    const others = receivers.filter((receiver) => receiver.toLowerCase() !== creator.username.toLowerCase());
    this.#add(others, log, creator.username, '');
  }

  /** Of somebody without an account, who is only called so. */
  addOfVisitor(visitor: string, receivers: string[], log: CheckedLog): void {
    this.#add(receivers, log, null, visitor);
  }

  /** Tells a user what somebody without an account has done, or the service: open windows show it at once, with what else is new. */
  tell(
    username: string,
    senderName: string,
    log: CheckedLog | undefined,
    about: (receiver: UserRow) => { cmd: string } = () => ({ cmd: 'notification_sync' }),
  ): void {
    if (log) this.addOfVisitor(senderName, [username], log);
    this.service.notices.tell(username, ({ user }) => ({ sessionID: '', ...about(user), ...(log && { sender: '', senderName, ...log }) }));
  }

  /** Tells whoever has sent a mail that the mail server does not take it. One that names an address is told to nobody: others may have that now. */
  tellOfMail(accountId: string, words: string): void {
    const { username } = this.database.get<{ username: string }>('SELECT username FROM users WHERE accountId = ?', accountId) ?? {};
    if (username) this.tell(username, 'Quazel', { logcmd: refusedMail, logdata: {}, message: cutText(words, longestMessage) });
  }

  /** The receiver's own address stands for that of a visitor. */
  #add(receivers: string[], { logcmd, logdata, message }: CheckedLog, creator: string | null, visitor: string): void {
    this.database.transaction(() => {
      for (const receiver of receivers) {
        this.database.run(
          `INSERT INTO alerts (id, receiver, creator, visitor, logtype, logMessage, logdata, createDate)
           SELECT ?, username, coalesce(?, username), ?, ?, ?, ?, ? FROM users WHERE username = ?`,
          randomUUID(),
          creator,
          visitor,
          logcmd,
          message,
          JSON.stringify(logdata),
          Date.now(),
          receiver,
        );
        this.database.run(tooMany, { receiver, mostAlerts });
        if (visitor) this.database.run(tooManyOfVisitors, receiver, mostOfVisitors);
      }
    });
  }

  /** The newest first, behind the seats that wait for an answer. */
  list(user: UserRow): AlertRecord[] {
    return [...this.service.use(TeamMembers).offersFor(user), ...this.listKept(user)];
  }

  private listKept({ username }: UserRow): AlertRecord[] {
    const rows = this.database.all<Omit<AlertRecord, 'createDate' | 'opened'> & { createDate: number; opened: number }>(
      `SELECT alerts.id, receiver, iif(visitor = '', creator, '') AS creator, iif(visitor = '', firstName, visitor) AS creatorName, logtype,
         logMessage, logdata, alerts.createDate, opened
       FROM alerts JOIN users ON username = creator WHERE receiver = ? ORDER BY alerts.rowid DESC`,
      username,
    );
    return rows.map((row) => {
      const { projectid = '', pageid, projectname: projectName = '', projectType = '' } = readLogData(row.logdata);
      const about = { projectid: pageid ? `${projectid}#pageid#${pageid}` : projectid, projectName, projectType };
      return { ...row, ...about, createDate: new Date(row.createDate), opened: row.opened === 1 };
    });
  }

  readAll({ username }: UserRow): void {
    this.database.run('UPDATE alerts SET opened = 1 WHERE receiver = ?', username);
  }

  /** Visitors have no address. */
  read({ username }: UserRow, creator: string, logMessage: string): void {
    this.database.run(
      "UPDATE alerts SET opened = 1 WHERE receiver = ? AND iif(visitor = '', creator, '') = ? AND logMessage = ?",
      username,
      creator,
      logMessage,
    );
  }

  empty({ username }: UserRow): void {
    this.database.run('DELETE FROM alerts WHERE receiver = ?', username);
  }
}

export const alertTables: Tables = {
  alerts: `
    CREATE TABLE alerts (
      id TEXT PRIMARY KEY,
      receiver ${userColumn},
      creator ${userColumn},
      logtype TEXT NOT NULL,
      logMessage TEXT NOT NULL,
      logdata TEXT NOT NULL,
      createDate INTEGER NOT NULL,
      opened INTEGER NOT NULL DEFAULT 0
    );
    CREATE INDEX alertsOfUser ON alerts (receiver);`,
  'alerts name visitors': "ALTER TABLE alerts ADD visitor TEXT NOT NULL DEFAULT '';",
};
