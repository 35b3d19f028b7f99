import type { AgentFrame } from '#contract/ai/agent-frames.ts';
import type { Generation } from '#contract/ai/board-frames.ts';
import type { AIAnswer } from '#contract/ai/requests.ts';
import type { AgentLink } from './AgentLink.ts';

type Answer = Omit<AIAnswer, 'cmd' | 'reqid'>;

interface Turn {
  readonly id: string;
  readonly request: Generation;
  /** Ends the turn; without an answer the service has to do it. */
  end(answer?: Answer | Error): void;
}

/** How long a turn waits for its end, in milliseconds, whatever became of the program. */
const patience = 15 * 60_000;

/**
 * The contents that the agent writes for components, one after the other. It goes on when the connection is lost, and the answer comes with
 * the next one.
 */
export class Writings {
  private readonly turns: Turn[] = [];

  constructor(private readonly link: AgentLink) {}

  /** The turn that the agent works on. */
  get current(): string | undefined {
    return this.turns[0]?.id;
  }

  write(request: Generation, signal?: AbortSignal): Promise<Answer | undefined> {
    return new Promise((resolve, reject) => {
      const turn: Turn = {
        id: crypto.randomUUID(),
        request,
        end: (answer) => {
          clearTimeout(timer);
          signal?.removeEventListener('abort', cancel);
          this.leave(turn);
          if (answer instanceof Error) reject(answer);
          else resolve(answer);
        },
      };
      const cancel = () => {
        this.link.send({ t: 'cancel', id: turn.id });
        turn.end(signal?.reason);
      };
      const timer = setTimeout(() => {
        this.link.send({ t: 'cancel', id: turn.id });
        turn.end(new Error('Your local agent did not answer in time.'));
      }, patience);
      signal?.addEventListener('abort', cancel);
      this.turns.push(turn);
      if (this.turns.length === 1) this.send(turn);
    });
  }

  take({ id, ok, answer, error, fallback, isUnknown }: Extract<AgentFrame, { t: 'generated' }>): void {
    const turn = this.turns.find((each) => each.id === id);
    if (!turn) return;
    // The program was started anew meanwhile.
    if (isUnknown) this.send(turn);
    else if (fallback) turn.end();
    else turn.end(ok && answer ? answer : new Error(error));
  }

  /** The user has switched the agent off. */
  giveUp(): void {
    for (const turn of [...this.turns]) turn.end();
  }

  private send({ id, request }: Turn): void {
    this.link.send({ t: 'generate', id, request });
  }

  private leave(turn: Turn): void {
    const wasFirst = this.turns[0] === turn;
    this.turns.splice(this.turns.indexOf(turn), 1);
    const [next] = this.turns;
    if (wasFirst && next) this.send(next);
  }
}
