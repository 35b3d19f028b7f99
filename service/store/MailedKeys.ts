import type { Database, Tables } from './Database.ts';

/**
 * The keys that mails bring, as links or codes. A new one stands beside the earlier ones for the same thing until the mail server has taken
 * its mail: before that nobody else has it. Several may wait, also while the service starts anew.
 */
export class MailedKeys {
  constructor(private readonly database: Database) {}

  /** `opens` names what the key is for, `lifetime` is in milliseconds, and `mail` is one that waits for the mail server. */
  add(opens: string, hash: string, lifetime: number, mail: string | undefined): void {
    const now = Date.now();
    this.database.transaction(() => {
      this.database.run('DELETE FROM mailedKeys WHERE endDate <= ?', now);
      const sql = 'REPLACE INTO mailedKeys (hash, opens, endDate, mail) VALUES (?, ?, ?, ?)';
      this.database.run(sql, hash, opens, now + lifetime, mail ?? hash);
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
      'UPDATE mailedKeys SET mail = NULL WHERE mail = ? RETURNING rowid AS id, opens',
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
};
