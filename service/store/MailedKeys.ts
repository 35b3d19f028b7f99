import type { Database, Tables } from './Database.ts';

/** So long a key waits for its mail, which may be refused, in milliseconds. */
const longestWait = 24 * 60 * 60_000;

/** A key of which its user may have several, with its mail while that waits or was refused. */
export interface MailedKey {
  readonly endDate: number;
  readonly mail: string | null;
}

/**
 * The keys that mails bring, as links or codes. A new one stands beside the earlier ones for the same thing until the mail server has taken
 * its mail: before that nobody else has it, and its time begins only then. Several may wait, also while the service starts anew.
 */
export class MailedKeys {
  constructor(private readonly database: Database) {}

  /**
   * `opens` names what the key is for, `lifetime` is in milliseconds, and `mail` is one that waits for the mail server. Where strangers can
   * ask for a key, it `endsEarlier` ones never: somebody may be about to use them.
   */
  add(opens: string, hash: string, lifetime: number, mail: string | undefined, endsEarlier = true): void {
    const now = Date.now();
    this.database.transaction(() => {
      this.database.run('DELETE FROM mailedKeys WHERE endDate <= iif(mail IS NULL, ?, ?)', now, now - longestWait);
      const sql = 'REPLACE INTO mailedKeys (hash, opens, endDate, lifetime, mail, endsEarlier) VALUES (?, ?, ?, ?, ?, ?)';
      this.database.run(sql, hash, opens, now + lifetime, lifetime, mail ?? hash, Number(endsEarlier));
      if (!mail) this.begin(hash);
    });
  }

  /** What the key opens, while it holds. */
  find(hash: string): string | undefined {
    const sql = 'SELECT opens FROM mailedKeys WHERE hash = ? AND endDate > ?';
    return this.database.get<{ opens: string }>(sql, hash, Date.now())?.opens;
  }

  /** All that open the same, also those whose time is over. */
  list(opens: string): MailedKey[] {
    return this.database.all('SELECT endDate, mail FROM mailedKeys WHERE opens = ?', opens);
  }

  /** The mail has left: the time of its key begins, and it takes the place of those that had arrived before. */
  begin(mail: string): void {
    const key = this.database.get<{ id: number; opens: string; endsEarlier: number }>(
      'UPDATE mailedKeys SET mail = NULL, endDate = max(endDate, ? + lifetime) WHERE mail = ? RETURNING rowid AS id, opens, endsEarlier',
      Date.now(),
      mail,
    );
    if (key?.endsEarlier) this.database.run('DELETE FROM mailedKeys WHERE opens = ? AND rowid < ? AND mail IS NULL', key.opens, key.id);
  }

  end(opens: string): void {
    this.database.run('DELETE FROM mailedKeys WHERE opens = ?', opens);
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
  'links to a new password are mailed keys': `
    ALTER TABLE mailedKeys ADD endsEarlier INTEGER NOT NULL DEFAULT 1;
    INSERT INTO mailedKeys (hash, opens, endDate, lifetime, mail, endsEarlier)
      SELECT hash, 'password ' || accountId, passwordResets.createDate + 3600000, 3600000, mail, 0
      FROM passwordResets JOIN users USING (username);
    DROP TABLE passwordResets;`,
};
