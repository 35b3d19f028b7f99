import type { Database, Tables } from '../../store/Database.ts';
import { userColumn } from '../../store/Database.ts';
import { lastTurns, type Past, type Turn } from './Memory.ts';

export const memoryTables: Tables = {
  'what was said with the assistant': `
    CREATE TABLE assistantTalks (
      id INTEGER PRIMARY KEY,
      username ${userColumn},
      session TEXT NOT NULL,
      projectid TEXT REFERENCES projects (id) ON DELETE CASCADE,
      numbers TEXT NOT NULL,
      lastDate INTEGER NOT NULL,
      UNIQUE (username, session)
    );
    CREATE INDEX talksOfProject ON assistantTalks (projectid);
    CREATE TABLE assistantTurns (
      seq INTEGER PRIMARY KEY AUTOINCREMENT,
      talk INTEGER NOT NULL REFERENCES assistantTalks (id) ON DELETE CASCADE,
      said TEXT NOT NULL,
      picture BLOB
    );
    CREATE INDEX turnsOfTalk ON assistantTurns (talk, seq);`,
};

/** The conversations of a user that are remembered: those that they have gone on with last. */
const mostTalks = 200;

/** What was said in each conversation until it is reset, also before the service was started. Users know only their own. */
export class KeptMemory {
  constructor(private readonly database: Database) {}

  /** A conversation about a project goes with that. */
  of(username: string, session: string, projectId: string): Past {
    const row = this.find(username, session);
    const numbers = new Map<string, number>(JSON.parse(row?.numbers ?? '[]'));
    return {
      numbers,
      recall: (tokens) => (row ? lastTurns(this.turnsOf(row.id), tokens) : []),
      add: ({ said, picture = null }) =>
        this.database.transaction(() => {
          this.database.run(
            `INSERT INTO assistantTalks (username, session, projectid, numbers, lastDate) VALUES (?, ?, ?, ?, ?)
              ON CONFLICT (username, session) DO UPDATE SET numbers = excluded.numbers, lastDate = excluded.lastDate`,
            username,
            session,
            projectId || null,
            JSON.stringify([...numbers]),
            Date.now(),
          );
          const id = this.find(username, session)?.id;
          this.database.run('INSERT INTO assistantTurns (talk, said, picture) VALUES (?, ?, ?)', id, JSON.stringify(said), picture);
          const older = 'SELECT id FROM assistantTalks WHERE username = ? ORDER BY lastDate DESC, id DESC LIMIT -1 OFFSET ?';
          this.database.run(`DELETE FROM assistantTalks WHERE id IN (${older})`, username, mostTalks);
        }),
    };
  }

  forget(username: string, session: string): void {
    this.database.run('DELETE FROM assistantTalks WHERE username = ? AND session = ?', username, session);
  }

  private find(username: string, session: string) {
    const find = 'SELECT id, numbers FROM assistantTalks WHERE username = ? AND session = ?';
    return this.database.get<{ readonly id: number; readonly numbers: string }>(find, username, session);
  }

  /** From the last one, each only read when it is needed: they may hold long documents. */
  private *turnsOf(talk: number): Generator<Turn> {
    const find = 'SELECT seq, said, picture FROM assistantTurns WHERE talk = ? AND seq < ? ORDER BY seq DESC LIMIT 1';
    for (let before = Number.MAX_SAFE_INTEGER; ; ) {
      const row = this.database.get<{ seq: number; said: string; picture: Uint8Array | null }>(find, talk, before);
      if (!row) return;
      yield { said: JSON.parse(row.said), picture: row.picture ?? undefined };
      before = row.seq;
    }
  }
}
