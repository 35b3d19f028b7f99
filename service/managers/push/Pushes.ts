import type { PushData } from '#contract/notices/push.ts';
import { postOutside } from '../../base/fetch-outside.ts';
import type { Service } from '../../Service.ts';
import type { UserRow } from '../../store/Accounts.ts';
import { type Tables, userColumn } from '../../store/Database.ts';

export interface Subscription {
  endpoint: string;
  keys: { p256dh: string; auth: string };
}

/** How many subscriptions each user has; older ones are deleted. */
const mostSubscriptions = 20;
/** In seconds: a call that could not be delivered by then is stale. */
const lifetime = 120;

/** The browsers that want to hear of a user's projects while no window is open. */
export class Pushes {
  constructor(private readonly service: Service) {}

  /** The keys from the settings. Without them nothing is pushed. */
  get keys(): { subject: string; publicKey: string; privateKey: string } | undefined {
    const { QZ_PUSH_CONTACT: subject, QZ_PUSH_KEY: publicKey, QZ_PUSH_PRIVATE_KEY: privateKey } = process.env;
    return subject && publicKey && privateKey ? { subject, publicKey, privateKey } : undefined;
  }

  subscribe(username: string, { endpoint, keys }: Subscription): void {
    const { database } = this.service;
    database.run(
      'INSERT OR REPLACE INTO pushes (endpoint, username, p256dh, auth, lastUse) VALUES (?, ?, ?, ?, ?)',
      endpoint,
      username,
      keys.p256dh,
      keys.auth,
      Date.now(),
    );
    database.run(
      'DELETE FROM pushes WHERE rowid IN (SELECT rowid FROM pushes WHERE username = ? ORDER BY rowid DESC LIMIT -1 OFFSET ?)',
      username,
      mostSubscriptions,
    );
  }

  unsubscribe(username: string, endpoint: string): void {
    this.service.database.run('DELETE FROM pushes WHERE username = ? AND endpoint = ?', username, endpoint);
  }

  /** Each window that opens in a browser subscribes again. */
  list(username: string): { id: number; lastUse: Date | null }[] {
    const sql = 'SELECT rowid AS id, lastUse FROM pushes WHERE username = ? ORDER BY rowid';
    const rows = this.service.database.all<{ id: number; lastUse: number }>(sql, username);
    return rows.map(({ id, lastUse }) => ({ id, lastUse: lastUse ? new Date(lastUse) : null }));
  }

  disconnect(username: string, id: number): void {
    this.service.database.run('DELETE FROM pushes WHERE username = ? AND rowid = ?', username, id);
  }

  /** The secret of the old subscription proves who asks: only its browser and we know it. */
  rotate(oldEndpoint: string, oldAuth: string, subscription: Subscription): boolean {
    const sql = 'SELECT username FROM pushes WHERE endpoint = ? AND auth = ?';
    const { username } = this.service.database.get<{ username: string }>(sql, oldEndpoint, oldAuth) ?? {};
    if (!username) return false;
    this.unsubscribe(username, oldEndpoint);
    this.subscribe(username, subscription);
    return true;
  }

  /** Sends a push to all who may open the project, but the sender. */
  async sendToMembers(projectId: string, sender: UserRow, data: PushData): Promise<void> {
    const { keys: vapidDetails, service } = this;
    if (!vapidDetails) return;
    const rows = service.database
      .all<UserRow & Subscription['keys'] & { endpoint: string }>(
        'SELECT * FROM pushes JOIN users USING (username) WHERE username != ?',
        sender.username,
      )
      .filter((user) => service.projects.find(user, projectId));
    const { generateRequestDetails } = await import('web-push');
    const send = async ({ username, endpoint, p256dh, auth }: (typeof rows)[number]) => {
      const options = { vapidDetails, TTL: lifetime, urgency: 'high' } as const;
      const { headers, body } = generateRequestDetails({ endpoint, keys: { p256dh, auth } }, JSON.stringify(data), options);
      const status = await postOutside(endpoint, { headers, body });
      if (status === 404 || status === 410) this.unsubscribe(username, endpoint);
      else if (status >= 300) throw new Error(`It was answered with status ${status}.`);
    };
    await Promise.all(rows.map((row) => send(row).catch(({ message }) => service.report(`A push to ${row.username} failed: ${message}`))));
  }
}

export const pushTables: Tables = {
  pushes: `CREATE TABLE pushes (endpoint TEXT PRIMARY KEY, username ${userColumn}, p256dh TEXT NOT NULL, auth TEXT NOT NULL);`,
  'browsers that hear of calls have an age': 'ALTER TABLE pushes ADD lastUse INTEGER NOT NULL DEFAULT 0;',
};
