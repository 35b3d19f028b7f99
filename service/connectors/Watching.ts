import { type AutomationRow, Automations, readRecord } from '../automations/Automations.ts';
import { Apps, WatchGone } from '../automations/apps.ts';
import { Runner } from '../automations/Runner.ts';
import { Runs } from '../automations/Runs.ts';
import { mapGently } from '../managers/outside-tools/OutsideToolAdapter.ts';
import { Refusal } from '../Refusal.ts';
import type { Service } from '../Service.ts';

/** In milliseconds. */
const pause = 60_000;

/** Looks what has happened in the apps, for the automations that wait for it. */
export class Watching {
  private readonly looking = new Map<string, Promise<void>>();
  private readonly turns = new Map<string, Promise<unknown>>();

  constructor(private readonly service: Service) {}

  start(): void {
    const { lifetime, report } = this.service;
    const look = () => void this.look().catch((error) => lifetime.aborted || report(`Apps could not be watched: ${error.stack}`));
    const timer = setInterval(look, pause).unref();
    lifetime.addEventListener('abort', () => clearInterval(timer));
    setImmediate(look);
  }

  /** Each user has a turn of their own: nobody waits for the slow server of somebody else. */
  async look(): Promise<void> {
    if (this.service.lifetime.aborted) return;
    const sql = "SELECT * FROM automations WHERE active AND record ->> '$.when.kind' = 'app'";
    const rows = this.service.database.all<AutomationRow>(sql);
    for (const user of new Set(rows.map(({ username }) => username))) {
      if (this.turns.has(user)) continue;
      const own = rows.filter(({ username }) => username === user);
      const turn = mapGently(own, (row) => this.lookFor(row)).finally(() => this.turns.delete(user));
      this.turns.set(user, turn);
    }
    await Promise.all(this.turns.values());
  }

  /** One that was just turned on begins with what comes from now on. */
  lookFor(row: AutomationRow): Promise<void> {
    const running = this.looking.get(row.id);
    if (running) return running;
    const work = this.follow(row).finally(() => this.looking.delete(row.id));
    this.looking.set(row.id, work);
    return work;
  }

  private async follow(row: AutomationRow): Promise<void> {
    const { database, accounts, lifetime, report } = this.service;
    const { when } = readRecord(row);
    const user = accounts.find(row.username);
    if (!row.active || when.kind !== 'app' || !user?.isActive) return;
    try {
      const trigger = JSON.stringify(when);
      const known = database.get<{ place: string }>(
        'SELECT place FROM automationWatches WHERE automation = ? AND trigger = ?',
        row.id,
        trigger,
      );
      const news = await this.service.use(Apps).connectors.get(when.app)?.news?.(user, when, known?.place);
      if (!news || lifetime.aborted || news.place === known?.place) return;
      // The runs and the place that was reached are stored together: so an event starts one run, whenever the service ends.
      const isStarted = database.transaction(() => {
        const now = database.get<AutomationRow>('SELECT * FROM automations WHERE id = ?', row.id);
        if (!now?.active || JSON.stringify(readRecord(now).when) !== trigger) return false;
        database.run('INSERT OR REPLACE INTO automationWatches (automation, trigger, place) VALUES (?, ?, ?)', row.id, trigger, news.place);
        const passesOn = takesEvent(readRecord(now));
        for (const event of news.events) this.service.use(Runs).add(row.id, 'app', passesOn ? { items: [event] } : {});
        return news.events.length > 0;
      });
      if (isStarted) this.service.use(Runner).wake(row.id);
    } catch (error) {
      if (lifetime.aborted) return;
      if (error instanceof WatchGone) this.service.use(Automations).pause(row.id, error.message);
      // What cannot be reached now is asked again soon.
      else if (!(error instanceof Refusal)) report(`An app could not be watched: ${(error as Error).stack}`);
    }
  }
}

/** Whether the automation reads the event that has started it. It may read something else. */
const takesEvent = ({ make: { read, source } }: ReturnType<typeof readRecord>): boolean =>
  read ? 'fromEvent' in read : source.trim() === '';
