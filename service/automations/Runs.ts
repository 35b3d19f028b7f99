import { randomUUID } from 'node:crypto';
import type { HistoryFilter } from '#contract/automations/calls.ts';
import type { AutomationRun, TriggerKind } from '#contract/automations/run.ts';
import type { Service } from '../Service.ts';
import type { UserRow } from '../store/Accounts.ts';
import type { ReadItem } from './apps.ts';

/** A run as it is kept. Dates are milliseconds. */
export interface RunRow {
  readonly id: string;
  readonly automation: string;
  readonly triggerKind: TriggerKind;
  readonly status: AutomationRun['status'];
  readonly stage: AutomationRun['stage'] | null;
  readonly reason: string | null;
  readonly createdAt: number;
  readonly startedAt: number | null;
  readonly finishedAt: number | null;
  /** The board that the run makes. Its id is chosen with the run, so that there is never a second. */
  readonly boardId: string | null;
  readonly boardTitle: string | null;
  /** JSON. */
  readonly itemIds: string;
  readonly thenStatus: AutomationRun['thenStatus'] | null;
  readonly thenReason: string | null;
  readonly mayHaveArrived: number;
  readonly thenRef: string | null;
  readonly credits: number;
  /** JSON of a `Cause`. */
  readonly cause: string;
  /** JSON of what the window draws, once that is made. */
  readonly made: string | null;
  readonly picture: Uint8Array | null;
  /** The window that draws, and until when it is its. */
  readonly claim: string | null;
  readonly lease: number;
  /** How many windows have begun to draw it. */
  readonly tries: number;
}

/** What has started a run. */
export interface Cause {
  /** What the event passes on. */
  readonly items?: readonly ReadItem[];
  /** What a Quazel event is about. */
  readonly boardId?: string;
  readonly spaceId?: string;
}

/** How many runs of an automation are kept, besides those that its monthly cap counts. */
const most = 200;

const underWay = "(status IN ('queued', 'running') OR thenStatus = 'sending')";

/** The SQL for runs of this month that count. What was skipped has not run. */
const counts = "startedAt >= $month AND status <> 'skipped'";

/** What has become of each run. */
export class Runs {
  /** The controllers that end the work on a run, by their automations. */
  private readonly ends = new Map<string, AbortController>();

  constructor(private readonly service: Service) {}

  list(automation: string, filter: HistoryFilter, length = most): AutomationRun[] {
    const wanted =
      filter === 'failed' ? "(status = 'failed' OR thenStatus = 'failed')" : filter === 'waiting' ? "thenStatus = 'waiting'" : '';
    const condition = wanted || (filter ? 'status = $filter' : 'true');
    const sql = `SELECT * FROM automationRuns WHERE automation = $automation AND ${condition} ORDER BY rowid DESC LIMIT $length`;
    return this.service.database.all<RunRow>(sql, { automation, length, ...(condition.includes('$') && { filter }) }).map(toRun);
  }

  find(id: string): RunRow | undefined {
    return this.service.database.get<RunRow>('SELECT * FROM automationRuns WHERE id = ?', id);
  }

  /** The next one of an automation: they go one after another. */
  current(automation: string): RunRow | undefined {
    return this.service.database.get<RunRow>(
      `SELECT * FROM automationRuns WHERE automation = ? AND ${underWay} ORDER BY rowid LIMIT 1`,
      automation,
    );
  }

  add(automation: string, triggerKind: TriggerKind, cause: Cause = {}): string {
    const id = randomUUID();
    this.service.database.run(
      "INSERT INTO automationRuns (id, automation, triggerKind, status, createdAt, cause) VALUES (?, ?, ?, 'queued', ?, ?)",
      id,
      automation,
      triggerKind,
      Date.now(),
      JSON.stringify(cause),
    );
    this.service.database.run(
      `DELETE FROM automationRuns WHERE automation = $automation AND NOT ${underWay} AND (${counts}) IS NOT TRUE AND rowid <= (
         SELECT rowid FROM automationRuns WHERE automation = $automation ORDER BY rowid DESC LIMIT 1 OFFSET ${most})`,
      { automation, month: startOfMonth() },
    );
    return id;
  }

  /** Ends when the automation is turned off while its run is being made. */
  whileWanted(automation: string): AbortSignal {
    const end = new AbortController();
    this.ends.set(automation, end);
    return end.signal;
  }

  /** What an automation that is turned off has not finished. A window that draws it hears that it is no longer its own. */
  drop(automation: string): void {
    const sql = `UPDATE automationRuns SET status = 'skipped', finishedAt = ?, made = NULL, claim = NULL,
      reason = iif(status = 'queued', 'It was turned off before this run began.', 'It was turned off before this run had ended.')
      WHERE automation = ? AND status IN ('queued', 'running')`;
    this.service.database.run(sql, Date.now(), automation);
    this.ends.get(automation)?.abort();
    this.ends.delete(automation);
  }

  change(id: string, fields: Partial<Omit<RunRow, 'id' | 'automation'>>): void {
    const names = Object.keys(fields);
    this.service.database.run(`UPDATE automationRuns SET ${names.map((name) => `${name} = $${name}`).join()} WHERE id = $id`, {
      ...fields,
      id,
    });
  }

  /** How many runs of this month count. */
  countOf(automation: string): number {
    return this.count('automation = $automation', { automation });
  }

  countOfUser({ username }: UserRow): number {
    return this.count('automation IN (SELECT id FROM automations WHERE username = $username)', { username });
  }

  private count(condition: string, values: object): number {
    const sql = `SELECT count(*) AS count FROM automationRuns WHERE ${condition} AND ${counts}`;
    return this.service.database.get<{ count: number }>(sql, { ...values, month: startOfMonth() })?.count ?? 0;
  }
}

function startOfMonth(): number {
  const now = new Date();
  return new Date(now.getFullYear(), now.getMonth(), 1).getTime();
}

export function toRun(row: RunRow): AutomationRun {
  const { id, status, stage, thenStatus, thenReason, thenRef, reason, boardId, boardTitle, triggerKind, credits } = row;
  const date = (time: number | null) => (time === null ? undefined : new Date(time).toISOString());
  // Until it is drawn there may be no such board.
  const isThere = boardTitle !== null;
  return {
    id,
    status,
    triggerKind,
    credits,
    createdAt: new Date(row.createdAt).toISOString(),
    ...known({ stage, thenStatus, thenReason, thenRef, reason, startedAt: date(row.startedAt), finishedAt: date(row.finishedAt) }),
    ...(row.mayHaveArrived === 1 && { mayHaveArrived: true }),
    ...(isThere && boardId && { boardId, boardTitle, itemIds: JSON.parse(row.itemIds) }),
  };
}

/** The fields that say something. */
const known = <Fields extends object>(fields: Fields) =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== null && value !== undefined)) as {
    [Name in keyof Fields]?: NonNullable<Fields[Name]>;
  };
