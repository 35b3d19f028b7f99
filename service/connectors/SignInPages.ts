import { createHash, randomBytes } from 'node:crypto';
import { automationsPath } from '#contract/automations/address.ts';
import type { AutomationAnswers } from '#contract/automations/calls.ts';
import { isOnThisMachine } from '#contract/records/ProviderRecord.ts';
import { Refusal, sentenceOf } from '../Refusal.ts';
import type { Service } from '../Service.ts';
import type { UserRow } from '../store/Accounts.ts';
import { adapterOf, Connections } from './Connections.ts';

interface Attempt {
  readonly username: string;
  readonly app: string;
  readonly verifier: string;
  /** The address at which the application waits for the browser. */
  readonly back: string;
  readonly until: number;
}

/** How long a page may wait for its user, in milliseconds. */
const patience = 10 * 60_000;

/**
 * Sign-ins on the page of an app. Its answer comes to the service, with a state that is good once, and the browser goes on to the machine of
 * who has begun: only with what it brings there does the sign-in count. So nobody can have somebody else sign in for them.
 */
export class SignInPages {
  private readonly attempts = new Map<string, Attempt>();
  private readonly answers = new Map<string, Attempt & { readonly code: string }>();

  constructor(private readonly service: Service) {}

  private get redirect(): string {
    return `${this.service.url}${automationsPath.slice(1)}signedin`;
  }

  /** The address of the page, for the user's browser. */
  begin({ username }: UserRow, app: string, back: string): string {
    const { page, app: record } = adapterOf(app);
    if (!page?.isSetUp()) throw new Refusal(`${record.name} is not set up on this service.`);
    if (!URL.canParse(back) || new URL(back).protocol !== 'http:' || !isOnThisMachine(new URL(back)))
      throw new Refusal('Connect this app in the application on your computer.');
    for (const [state, attempt] of this.attempts)
      if (attempt.until < Date.now() || (attempt.username === username && attempt.app === app)) this.attempts.delete(state);
    const [state, verifier] = [newSecret(), newSecret()];
    this.attempts.set(state, { username, app, verifier, back, until: Date.now() + patience });
    return page.address({ state, redirect: this.redirect, challenge: createHash('sha256').update(verifier).digest('base64url') });
  }

  /** The browser comes back. Answers where it goes on; nothing for a sign-in that is over. */
  comeBack({ state, code }: { readonly state: string; readonly code: string }): string | undefined {
    const attempt = this.attempts.get(state);
    this.attempts.delete(state);
    for (const [ticket, { until }] of this.answers) if (until < Date.now()) this.answers.delete(ticket);
    if (!attempt || attempt.until < Date.now()) return undefined;
    const [ticket, back] = [newSecret(), new URL(attempt.back)];
    this.answers.set(ticket, { ...attempt, code });
    back.searchParams.set('ticket', ticket);
    return back.href;
  }

  /** Ends the sign-in that this ticket belongs to, once. */
  async finish(user: UserRow, app: string, ticket: string): Promise<AutomationAnswers['check']> {
    const answer = this.answers.get(ticket);
    if (!answer || answer.app !== app || answer.username !== user.username) return { connected: false };
    this.answers.delete(ticket);
    const { page, app: record } = adapterOf(app);
    const { code, verifier } = answer;
    try {
      if (!code || !page) throw new Refusal('You have not given access.');
      const signIn = await page.finish({ code, redirect: this.redirect, verifier });
      return { connected: true, resumed: this.service.use(Connections).keep(user, record, signIn) };
    } catch (problem) {
      if (!(problem instanceof Refusal)) this.service.report(`A sign-in failed: ${(problem as Error).stack}`);
      return { connected: false, error: sentenceOf(problem) };
    }
  }
}

const newSecret = () => randomBytes(32).toString('base64url');
