import type { Database, Tables } from './Database.ts';

/** So long a key waits for its mail, which may be refused, in milliseconds. */
const longestWait = 24 * 60 * 60_000;

/**
 * The keys that mails bring, as links or codes. A new one stands beside the earlier ones for the same thing until the mail server has taken
 * its mail: before that nobody else has it, and its time begins only then. Several may wait, also while the service starts anew.
 */
export class MailedKeys {
  constructor(private readonly database: Database) {}

  /** `opens` names what the key is for, `lifetime` is in milliseconds, and `mail` is one that waits for the mail server. */
  add(opens: string, hash: string, lifetime: number, mail: string | undefined): void {
    const now = Date.now();
    this.database.transaction(() => {
      this.database.run('DELETE FROM mailedKeys WHERE endDate <= iif(mail IS NULL, ?, ?)', now, now - longestWait);
      const sql = 'REPLACE INTO mailedKeys (hash, opens, endDate, lifetime, mail) VALUES (?, ?, ?, ?, ?)';
      this.database.run(sql, hash, opens, now + lifetime, lifetime, mail ?? hash);
      if (!mail) this.endEarlier(hash);
    });
  }

  /** What the key opens, while it holds. */
  find(hash: string): string | undefined {
    const sql = 'SELECT opens FROM mailedKeys WHERE hash = ? AND endDate > ?';
    return this.database.get<{ opens: string }>(sql, hash, Date.now())?.opens;
  }

  /** The mail has left: its key takes the place of those that had arrived before. */
  endEarlier(mail: string): void {
    const key = this.database.get<{ id: number; opens: string }>(
      'UPDATE mailedKeys SET mail = NULL, endDate = max(endDate, ? + lifetime) WHERE mail = ? RETURNING rowid AS id, opens',
      Date.now(),
      mail,
    );
    if (key) this.database.run('DELETE FROM mailedKeys WHERE opens = ? AND rowid < ? AND mail IS NULL', key.opens, key.id);
  }
}

export const mailedKeyTables: Tables = {
  mailedKeys: `
    CREATE TABLE mailedKeys (
      hash TEXT PRIMARY KEY,
      opens TEXT NOT NULL,
      endDate INTEGER NOT NULL,
      mail TEXT
    );
    CREATE INDEX mailedKeysByMail ON mailedKeys (mail);
    CREATE INDEX mailedKeysByThing ON mailedKeys (opens);
    INSERT INTO mailedKeys (hash, opens, endDate) SELECT codeHash, hash, codeDate + 600000 FROM credentials WHERE codeHash IS NOT NULL;`,
  'mailed keys know how long they hold': 'ALTER TABLE mailedKeys ADD lifetime INTEGER NOT NULL DEFAULT 0;',
};
