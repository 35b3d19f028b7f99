import { randomUUID } from 'node:crypto';
import type { App } from '#contract/automations/catalogue.ts';
import type { ConnectorAnswer } from '#contract/rooms/connected-apps.ts';
import { type AutomationRow, Automations, readRecord } from '../automations/Automations.ts';
import { Apps } from '../automations/apps.ts';
import { Runner } from '../automations/Runner.ts';
import { Configurations } from '../managers/outside-tools/Configurations.ts';
import { Refusal } from '../Refusal.ts';
import type { Service } from '../Service.ts';
import type { UserRow } from '../store/Accounts.ts';
import type { AppAdapter } from './AppAdapter.ts';
import { adapters } from './adapters.ts';

interface Row {
  readonly since: number;
  readonly isExpired: number;
}

/** The apps that users are signed in to. All that uses an app of a user shares one sign-in. */
export class Connections {
  constructor(private readonly service: Service) {}

  private row({ username }: Pick<UserRow, 'username'>, app: string): Row | undefined {
    const sql = 'SELECT since, isExpired FROM appConnections WHERE username = ? AND app = ?';
    const row = this.service.database.get<Row>(sql, username, app);
    // The import of pages may have signed in.
    return row ?? (this.service.use(Configurations).find(ownerOf({ username }, app)) ? { since: 0, isExpired: 0 } : undefined);
  }

  isConnected(user: UserRow, app: string): boolean {
    return this.row(user, app)?.isExpired === 0;
  }

  stateOf(user: UserRow, app: string): Pick<App, 'expired' | 'since' | 'signIn'> {
    const { since, isExpired } = this.row(user, app) ?? {};
    const { page } = adapterOf(app);
    return {
      ...(page && { signIn: page.isSetUp() ? ('page' as const) : ('none' as const) }),
      ...(since && { since }),
      ...(isExpired && { expired: true }),
    };
  }

  signInOf(user: UserRow, { id, name }: App): unknown {
    const row = this.row(user, id);
    if (!row) throw new Refusal(`Connect ${name}. You are not signed in to it.`);
    const kept = row.isExpired ? undefined : this.service.use(Configurations).find(ownerOf(user, id));
    if (!kept) throw new Refusal(expiredText(name));
    return kept.data;
  }

  /** Answers how many automations go on. */
  async connect(user: UserRow, id: string, fields: Readonly<Record<string, string>>): Promise<number> {
    const { app, signIn } = adapterOf(id);
    const missing = app.form?.find(({ key, required }) => required && !fields[key]?.trim());
    if (missing) throw new Refusal(`${missing.label} is missing.`);
    return this.keep(user, app, await signIn(Object.fromEntries(Object.entries(fields).map(([key, value]) => [key, value.trim()]))));
  }

  /** Answers how many automations go on. */
  keep(user: UserRow, app: App, data: unknown): number {
    const { id } = app;
    const { database } = this.service;
    database.transaction(() => {
      this.service.use(Configurations).put(ownerOf(user, id), randomUUID(), data);
      const sql = 'INSERT OR REPLACE INTO appConnections (username, app, since, isExpired) VALUES (?, ?, ?, 0)';
      database.run(sql, user.username, id, Date.now());
    });
    const resumed = this.resume(user, app);
    // One of them may be the next that is due.
    this.service.use(Runner).tick();
    this.tellWindows(user);
    return resumed;
  }

  /** Answers how many automations have to wait. */
  disconnect(user: UserRow, id: string): number {
    const { app } = adapterOf(id);
    const { database } = this.service;
    const paused = database.transaction(() => {
      this.service.use(Configurations).delete(ownerOf(user, id));
      database.run('DELETE FROM appConnections WHERE username = ? AND app = ?', user.username, id);
      return this.pause(user, id, `Connect ${app.name}. You have disconnected it.`);
    });
    this.tellWindows(user);
    return paused;
  }

  /** The app takes it no longer. */
  expire(user: UserRow, { id, name }: App): void {
    const { database } = this.service;
    database.transaction(() => {
      const sql = `INSERT INTO appConnections (username, app, since, isExpired) VALUES (?, ?, 0, 1)
        ON CONFLICT DO UPDATE SET isExpired = 1`;
      database.run(sql, user.username, id);
      this.pause(user, id, expiredText(name));
    });
    this.tellWindows(user);
  }

  /** Wherever the user sees these apps, the list is the same. */
  private tellWindows(user: UserRow): void {
    const { rooms } = this.service;
    const apps = this.service.use(Apps).listFor(user);
    for (const socket of rooms.joined)
      if (socket.data.caller.user.username === user.username)
        rooms.answer<ConnectorAnswer>(socket, { cmd: 'connectormanager', calltype: 'list', apps });
  }

  private pause(user: UserRow, app: string, reason: string): number {
    const using = this.automationsOf(user).filter((row) => row.active && uses(row, app));
    for (const { id } of using) this.service.use(Automations).pause(id, reason);
    return using.length;
  }

  /** Turns those on again that wait for this app alone. */
  private resume(user: UserRow, { id: app, name }: App): number {
    const isFor = ({ pausedReason }: AutomationRow) =>
      [`Connect ${name}. `, `Reconnect ${name}. `].some((start) => pausedReason?.startsWith(start));
    const resumes = (row: AutomationRow) => {
      try {
        return this.service.use(Automations).toggle(user, row.id, true).active;
      } catch (error) {
        if (!(error instanceof Refusal)) throw error;
        this.service.use(Automations).pause(row.id, error.message);
        return false;
      }
    };
    return this.automationsOf(user).filter((row) => !row.active && uses(row, app) && isFor(row) && resumes(row)).length;
  }

  private automationsOf({ username }: UserRow): AutomationRow[] {
    return this.service.database.all<AutomationRow>('SELECT * FROM automations WHERE username = ?', username);
  }
}

export function adapterOf(id: string): AppAdapter {
  const adapter = adapters.find(({ app }) => app.id === id);
  if (!adapter) throw new Refusal('This app is no longer there. Pick another one.');
  return adapter;
}

const ownerOf = ({ username }: Pick<UserRow, 'username'>, tool: string) => ({ username, tool, spaceid: null });

const expiredText = (name: string) => `Reconnect ${name}. It no longer accepts your sign-in.`;

function uses(row: AutomationRow, app: string): boolean {
  const { sourceApp, then } = readRecord(row);
  return sourceApp === app || then?.app === app;
}
