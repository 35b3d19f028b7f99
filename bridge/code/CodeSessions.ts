import type { CodeEvent } from '#contract/ai/agent-frames.ts';
import type { CodeRequest } from '#contract/ai/code-requests.ts';
import { CodeAgent } from './CodeAgent.ts';

/** A window with a session. */
export interface CodeWindow {
  readonly isOpen: boolean;
  tellCode(sid: string, event: CodeEvent): void;
}

interface Options<Window> {
  readonly command: string;
  readonly folder: string;
  /** The address of the tools of the board that shows in this window, until the signal ends. */
  openTools?(window: () => Window, signal: AbortSignal): string;
  /** The last of them has ended. */
  ended?(): void;
}

interface Session<Window> {
  readonly sid: string;
  readonly agent: CodeAgent;
  readonly lifetime: AbortController;
  window: Window;
  /** Ends it when no window comes back. */
  timer?: NodeJS.Timeout | undefined;
  /** The last of what was said since the window has come, how much that was in all, and how much of it was sent. */
  said: CodeEvent[];
  count: number;
  sent: number;
}

/** How long an agent works on while its window is away, as during a reload, in milliseconds. */
const patience = 60_000;

/** How many events are kept for a window that has lost its connection. */
const mostSaid = 5000;

/** The coding agents at work, each for one session and one window. */
export class CodeSessions<Window extends CodeWindow> {
  private readonly sessions = new Map<string, Session<Window>>();

  constructor(private readonly options: Options<Window>) {}

  take(window: Window, project: string, request: CodeRequest): void {
    if (request.t === 'code-open') {
      this.open(window, `${project} ${request.sid}`, request);
      return;
    }
    // Only the window that has the agent may say what it does.
    const [key, session] = [...this.sessions].find(([, each]) => each.window === window && each.sid === request.sid) ?? [];
    if (!key || !session) return;
    const { agent } = session;
    if (request.t === 'code-prompt') agent.prompt(request.text);
    else if (request.t === 'code-answer') agent.answer(request);
    else if (request.t === 'code-stop') agent.stop();
    else this.end(key);
  }

  /** Ends the sessions of a window that does not come back, as it does after a reload. */
  leave(window: Window): void {
    for (const [key, session] of this.sessions)
      if (session.window === window) session.timer ??= setTimeout(() => this.end(key), patience).unref();
  }

  endAll(): void {
    for (const key of [...this.sessions.keys()]) this.end(key);
  }

  private open(window: Window, key: string, { sid, resume, heard }: Extract<CodeRequest, { t: 'code-open' }>): void {
    const running = this.sessions.get(key);
    if (running) {
      if (running.window !== window) running.window.tellCode(sid, { e: 'moved' });
      clearTimeout(running.timer);
      const missing = running.count - (heard ?? running.sent);
      const missed = missing > 0 ? running.said.slice(-missing) : [];
      Object.assign(running, { window, timer: undefined, said: [], count: 0, sent: 0 });
      // A turn that has ended meanwhile ends only now for the board.
      const hasEnded = missed.some(({ e }) => e === 'result');
      const [ready, ...news] = running.agent.describe();
      if (ready?.e === 'ready') this.tell(key, sid, hasEnded ? { ...ready, isRunning: true } : ready);
      for (const event of [...missed.filter(({ e }) => e !== 'ready'), ...news]) this.tell(key, sid, event);
      return;
    }
    const lifetime = new AbortController();
    const windowNow = () => this.sessions.get(key)?.window ?? window;
    const agent = new CodeAgent({
      ...this.options,
      tools: this.options.openTools?.(windowNow, lifetime.signal) ?? '',
      tell: (event) => this.tell(key, sid, event),
    });
    this.sessions.set(key, { sid, agent, lifetime, window, said: [], count: 0, sent: 0 });
    void agent.start(resume);
  }

  private tell(key: string, sid: string, event: CodeEvent): void {
    const session = this.sessions.get(key);
    if (!session) return;
    session.said.push(event);
    session.count++;
    if (session.said.length > mostSaid) session.said.shift();
    if (session.window.isOpen) {
      session.window.tellCode(sid, event);
      session.sent = session.count;
    }
    if (event.e === 'end') this.end(key);
  }

  private end(key: string): void {
    const session = this.sessions.get(key);
    this.sessions.delete(key);
    clearTimeout(session?.timer);
    session?.lifetime.abort();
    session?.agent.end();
    if (session && this.sessions.size === 0) this.options.ended?.();
  }
}
