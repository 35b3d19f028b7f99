import { createCipheriv, createDecipheriv, createHmac, randomBytes } from 'node:crypto';
import { join } from 'node:path';
import type { Service } from '../../Service.ts';
import { type Tables, userColumn } from '../../store/Database.ts';
import { readKeyFile } from '../../store/secrets.ts';

/** The owner of a configuration, with its tool and place. `spaceid` is null outside of workspaces. */
export interface ConfigurationOwner {
  username: string;
  tool: string;
  spaceid: string | null;
}

const isOwners = 'username = $username AND tool = $tool AND spaceid IS $spaceid';

/** What users have set up for outside tools. The key lies beside the database, so a copy of that alone gives no token away. */
export class Configurations {
  readonly #key: Buffer;

  constructor(private readonly service: Service) {
    this.#key = readKeyFile(join(service.folder, 'tools.key'));
  }

  /** What another key has sealed is as good as none. */
  find(owner: ConfigurationOwner): { id: string; data: unknown } | undefined {
    const row = this.service.database.get<{ id: string; sealed: Uint8Array }>(
      `SELECT id, sealed FROM toolConfigurations WHERE ${isOwners}`,
      owner,
    );
    if (!row) return undefined;
    try {
      const cipher = createDecipheriv('aes-256-gcm', this.#key, row.sealed.subarray(0, 12)).setAuthTag(row.sealed.subarray(12, 28));
      return { id: row.id, data: JSON.parse(Buffer.concat([cipher.update(row.sealed.subarray(28)), cipher.final()]).toString()) };
    } catch {
      return undefined;
    }
  }

  put(owner: ConfigurationOwner, id: string, data: unknown): void {
    const { database } = this.service;
    const start = randomBytes(12);
    const cipher = createCipheriv('aes-256-gcm', this.#key, start);
    const secret = Buffer.concat([cipher.update(JSON.stringify(data)), cipher.final()]);
    const row = { ...owner, id, sealed: Buffer.concat([start, cipher.getAuthTag(), secret]) };
    database.transaction(() => {
      database.run(`DELETE FROM toolConfigurations WHERE ${isOwners}`, owner);
      database.run(
        'INSERT INTO toolConfigurations (id, username, tool, spaceid, sealed) VALUES ($id, $username, $tool, $spaceid, $sealed)',
        row,
      );
      // Connected apps sign in with the same configuration.
      const sql = 'UPDATE appConnections SET isExpired = 0 WHERE username = ? AND app = ?';
      if (owner.spaceid === null) database.run(sql, owner.username, owner.tool);
    });
  }

  delete(owner: ConfigurationOwner): void {
    this.service.database.run(`DELETE FROM toolConfigurations WHERE ${isOwners}`, owner);
  }

  /** Tells nothing of the token, and stands for it only in the configuration that holds it. */
  readonly standIn = (token: string): string => `kept:${createHmac('sha256', this.#key).update(token).digest('base64url').slice(0, 20)}`;
}

export const configurationTables: Tables = {
  toolConfigurations: `
    CREATE TABLE toolConfigurations (
      id TEXT NOT NULL,
      username ${userColumn},
      tool TEXT NOT NULL,
      spaceid TEXT REFERENCES spaces (id) ON DELETE CASCADE,
      sealed BLOB NOT NULL
    );
    CREATE INDEX configurationsOfUser ON toolConfigurations (username, tool);`,
};
