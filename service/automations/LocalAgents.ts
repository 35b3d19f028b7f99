import { createHash, randomBytes, randomUUID } from 'node:crypto';
import { z } from 'zod';
import type { AgentWork } from '#contract/automations/agent-work.ts';
import { check, type FillRequest, Model } from '../ai/model/Model.ts';
import { ModelRefusal } from '../ai/model/problems.ts';
import { Refusal } from '../Refusal.ts';
import type { Service } from '../Service.ts';
import { type Tables, userColumn } from '../store/Database.ts';

export const agentTables: Tables = {
  automationAgents: `CREATE TABLE automationAgents (digest TEXT PRIMARY KEY, username ${userColumn}, createDate INTEGER NOT NULL);`,
};

/** How long an agent waits for work before it asks anew, and how long it may be silent until it counts as gone, in milliseconds. */
const [waiting, patience] = [25_000, 40_000];
/** How long an agent has for an answer, in milliseconds. */
const answerTime = 10 * 60_000;
const missing = 'No local agent is connected. Let Quazel AI make it, or connect yours.';

interface Job {
  readonly work: AgentWork;
  end(answer: string | Error): void;
  readonly isTaken?: () => unknown;
}

/** The agents that users have brought, which write what their automations make. They ask for work with a token of their user. */
export class LocalAgents {
  private readonly jobs = new Map<string, Job[]>();
  private readonly begun = new Map<string, Job>();
  /** When each user's agent was last heard. */
  private readonly heard = new Map<string, number>();
  private readonly calls = new EventTarget();

  constructor(private readonly service: Service) {}

  issue(username: string): string {
    const token = randomBytes(32).toString('base64url');
    const { database } = this.service;
    database.run('INSERT INTO automationAgents (digest, username, createDate) VALUES (?, ?, ?)', digestOf(token), username, Date.now());
    // Each paired window has one.
    const newest = 'SELECT digest FROM automationAgents WHERE username = ? ORDER BY createDate DESC LIMIT 20';
    database.run(`DELETE FROM automationAgents WHERE username = ? AND digest NOT IN (${newest})`, username, username);
    return token;
  }

  /** Takes an answer, and gives the next work as soon as there is some. Without any the agent asks again, unless it has gone meanwhile. */
  async next(
    token: string,
    done: { readonly id: string; readonly answer?: string | undefined; readonly error?: string | undefined } | undefined,
    hasGone: () => boolean,
  ) {
    const key = this.userOf(token);
    this.heard.set(key, Date.now());
    const job = done && this.begun.get(done.id);
    if (job && job.work.username === key) job.end(done.answer ?? new ModelRefusal('unusable', done.error || undefined));
    if (!this.jobs.get(key)?.length) await this.callFor(key);
    // It may have been disconnected while it waited.
    this.userOf(token);
    const next = hasGone() ? undefined : this.jobs.get(key)?.shift();
    if (!next) return {};
    this.begun.set(next.work.id, next);
    next.isTaken?.();
    const { username: _, ...work } = next.work;
    return { work };
  }

  list(username: string): { id: number; createDate: Date }[] {
    const sql = 'SELECT rowid AS id, createDate FROM automationAgents WHERE username = ? ORDER BY createDate';
    const rows = this.service.database.all<{ id: number; createDate: number }>(sql, username);
    return rows.map(({ id, createDate }) => ({ id, createDate: new Date(createDate) }));
  }

  disconnect(username: string, id: number): void {
    this.service.database.run('DELETE FROM automationAgents WHERE username = ? AND rowid = ?', username, id);
  }

  private userOf(token: string): string {
    const row = this.service.database.get<{ username: string }>('SELECT username FROM automationAgents WHERE digest = ?', digestOf(token));
    if (!row) throw new Refusal('This agent has to be connected again.', 401);
    return row.username.toLowerCase();
  }

  /** Refuses where the user's agent is not there. `isTaken` hears when it begins with the work. */
  modelOf(username: string, isTaken?: () => unknown): Model {
    const key = username.toLowerCase();
    if (Date.now() - (this.heard.get(key) ?? 0) > patience) throw new Refusal(missing);
    return new AgentModel((work, signal) => this.ask({ ...work, id: randomUUID(), username: key }, signal, isTaken));
  }

  private ask(work: AgentWork, signal: AbortSignal, isTaken?: () => unknown): Promise<string> {
    return new Promise((resolve, reject) => {
      const end = (answer: string | Error) => {
        clearTimeout(timer);
        this.begun.delete(work.id);
        const jobs = this.jobs.get(work.username) ?? [];
        this.jobs.set(
          work.username,
          jobs.filter((each) => each !== job),
        );
        if (answer instanceof Error) reject(answer);
        else resolve(answer);
      };
      const job: Job = { work, end, ...(isTaken && { isTaken }) };
      const timer = setTimeout(end, answerTime, new Refusal('Your local agent did not answer in time.'));
      signal.addEventListener('abort', () => end(signal.reason), { once: true });
      this.jobs.set(work.username, [...(this.jobs.get(work.username) ?? []), job]);
      this.calls.dispatchEvent(new Event(work.username));
    });
  }

  private callFor(key: string): Promise<void> {
    return new Promise((resolve) => {
      const end = () => {
        clearTimeout(timer);
        this.calls.removeEventListener(key, end);
        resolve();
      };
      const timer = setTimeout(end, waiting).unref();
      this.calls.addEventListener(key, end);
    });
  }
}

/** Has a user's own agent answer in the place of a model. */
class AgentModel extends Model {
  constructor(private readonly ask: (work: Omit<AgentWork, 'id' | 'username'>, signal: AbortSignal) => Promise<string>) {
    super({ QZ_AI: 'off' });
  }

  override async fill<Answer>(shape: z.ZodType<Answer>, request: FillRequest): Promise<Answer> {
    const { instructions, words, content, examples = [], signal } = request;
    const { $schema: _, ...schema } = z.toJSONSchema(shape);
    const checked = check(shape, await this.ask({ schema: JSON.stringify(schema), instructions, words, content, examples }, signal));
    if ('reason' in checked) throw new ModelRefusal('unusable');
    return checked.answer;
  }
}

const digestOf = (token: string) => createHash('sha256').update(token).digest('hex');
