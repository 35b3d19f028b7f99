import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import type { ChatHistory, ChatMessage } from '#contract/rooms/chat.ts';
import type { Caller } from '../../base/Caller.ts';
import type { Service } from '../../Service.ts';
import type { UserRow } from '../../store/Accounts.ts';
import { authorColumn, type Database, type Tables, userColumn } from '../../store/Database.ts';
import { sinceWhen, sinceWhenAll } from '../sharing/Members.ts';

const pageSize = 50;

interface Row {
  seq: number;
  id: string;
  /** None of who has no account any more. */
  creator: string | null;
  creatorFirstName: string;
  createDate: number;
  content: string;
}

const selection = `SELECT chatMessages.*, coalesce(firstName, creatorName) AS creatorFirstName
  FROM chatMessages LEFT JOIN users ON username = creator`;

/** The messages of the team chats, in the order in which they came. */
export class Chats {
  private readonly database: Database;

  constructor(private readonly service: Service) {
    this.database = service.database;
  }

  /** `since` is the date of the oldest message that it may draw on, if that is another: only who may read that one reads it. */
  add(projectId: string, { id, creator, creatorFirstName, createDate, ...content }: ChatMessage, since?: number): void {
    this.database.run(
      'INSERT INTO chatMessages (projectid, id, creator, creatorName, createDate, content, since) VALUES (?, ?, ?, ?, ?, ?, ?)',
      projectId,
      id,
      creator,
      creatorFirstName,
      Date.parse(createDate),
      JSON.stringify(content),
      since ?? null,
    );
  }

  find(projectId: string, id: string): ChatMessage | undefined {
    const row = this.database.get<Row>(`${selection} WHERE projectid = ? AND chatMessages.id = ?`, projectId, id);
    return row && messageOf(row);
  }

  historyFor(caller: Caller, projectId: string, before?: string | null): ChatHistory {
    return this.#history(projectId, before, this.#beginningFor(caller.user, caller.project(projectId)));
  }

  /** Whether the user may read what was said there at that time. */
  mayRead(user: UserRow, projectId: string, date: number): boolean {
    const project = this.service.projects.find(user, projectId);
    return project !== undefined && this.#beginningFor(user, project) <= date;
  }

  /** The newest messages that everybody there may read: what is made of them reaches all. */
  historyForAll(projectId: string): ChatHistory {
    return this.#history(projectId, null, sinceWhenAll(this.service, projectId));
  }

  /** The date of the oldest message among these, and among those that they may draw on. */
  oldestOf(projectId: string, messages: readonly ChatMessage[]): number {
    const sql = `SELECT min(coalesce(since, createDate)) AS oldest FROM chatMessages
      WHERE projectid = ? AND id IN (SELECT value FROM json_each(?))`;
    return this.database.get<{ oldest: number | null }>(sql, projectId, JSON.stringify(messages.map(({ id }) => id)))?.oldest ?? 0;
  }

  #history(projectId: string, before: string | null | undefined, since: number): ChatHistory {
    const end = Number(before) || Number.MAX_SAFE_INTEGER;
    const rows = this.database.all<Row>(
      `${selection} WHERE projectid = ? AND seq < ? AND coalesce(since, chatMessages.createDate) >= ? ORDER BY seq DESC LIMIT ?`,
      projectId,
      end,
      since,
      pageSize + 1,
    );
    const page = rows.slice(0, pageSize).reverse();
    return { before, messages: page.map(messageOf), cursor: page[0] ? String(page[0].seq) : null, hasOlder: rows.length > pageSize };
  }

  /** Whoever may not see earlier versions reads what was said since they were invited: perhaps the rest was said because they were to come. */
  #beginningFor(user: UserRow, { id, sharePerm }: ProjectRecord): number {
    return sharePerm?.canPreviewRevision === false ? sinceWhen(this.service, user, id) : 0;
  }
}

/** An answer of Veka's is kept with whoever asked for it. */
function messageOf({ id, creator, creatorFirstName, createDate, content }: Row): ChatMessage {
  const message = JSON.parse(content) as ChatMessage;
  const author = message.halvoro ? vekaAuthor : { creator: creator ?? '', creatorFirstName };
  return { ...message, ...author, id, createDate: new Date(createDate).toISOString() };
}

export const vekaAuthor = { creator: 'halvoro', creatorFirstName: 'Veka' };

export const chatTables: Tables = {
  chatMessages: `
    CREATE TABLE chatMessages (
      seq INTEGER PRIMARY KEY AUTOINCREMENT,
      projectid TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
      id TEXT NOT NULL,
      creator ${userColumn},
      createDate INTEGER NOT NULL,
      content TEXT NOT NULL,
      UNIQUE (projectid, id)
    );
    CREATE INDEX chatOfProject ON chatMessages (projectid, seq);`,
  'messages of chats stay without their author': `
    CREATE TABLE keptChat (
      seq INTEGER PRIMARY KEY AUTOINCREMENT,
      projectid TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
      id TEXT NOT NULL,
      creator ${authorColumn},
      creatorName TEXT NOT NULL,
      createDate INTEGER NOT NULL,
      content TEXT NOT NULL,
      UNIQUE (projectid, id)
    );
    INSERT INTO keptChat SELECT seq, projectid, id, creator, firstName, chatMessages.createDate, content
      FROM chatMessages JOIN users ON username = creator;
    DROP TABLE chatMessages;
    ALTER TABLE keptChat RENAME TO chatMessages;
    CREATE INDEX chatOfProject ON chatMessages (projectid, seq);`,
  'answers in a chat are for who may read what they draw on': 'ALTER TABLE chatMessages ADD since INTEGER;',
};
