import type { WebSocket } from 'ws';
import type { AgentFrame, CodeEvent, ToolFrame } from '#contract/ai/agent-frames.ts';
import type { BoardFrame } from '#contract/ai/board-frames.ts';
import { Refusal } from '#service/Refusal.ts';
import type { CodeWindow } from './code/CodeSessions.ts';

type Fields<Name extends ToolFrame['t']> = Omit<Extract<ToolFrame, { t: Name }>, 't' | 'id'>;

interface Waiting {
  resolve(data: unknown): void;
  reject(reason: Error): void;
}

/** Calls have numbers of their own in all boards. */
let calls = 0;

/** An open board, by its connection. */
export class Board implements CodeWindow {
  /** What it shares with the program; its conversations are remembered by this. Empty until it was let in. */
  secret = '';
  /** The proof that lets it in. A new one is kept then, unless another has used its code. */
  awaited: { readonly secret: string; readonly proof: string; keep?(): boolean } | undefined;
  /** A file of this machine, which has no service. */
  isFile = false;
  /** The id of its project; empty for a file. */
  project = '';
  private readonly waiting = new Map<number, Waiting>();

  constructor(private readonly socket: WebSocket) {}

  get isOpen(): boolean {
    return this.socket.readyState === this.socket.OPEN;
  }

  send(frame: AgentFrame): void {
    if (this.isOpen) this.socket.send(JSON.stringify(frame));
  }

  tellCode(sid: string, event: CodeEvent): void {
    this.send({ t: 'coding', sid, event });
  }

  /** Has the board do something, and answers what came of it. It fails with the board's own reason, which an agent can read. */
  call<Name extends ToolFrame['t']>(t: Name, fields: Fields<Name>, signal: AbortSignal): Promise<unknown> {
    const id = ++calls;
    const cancel = () => this.settle(id)?.reject(signal.reason);
    signal.addEventListener('abort', cancel);
    return new Promise((resolve, reject) => {
      if (!this.isOpen) return reject(new Refusal(gone));
      this.waiting.set(id, { resolve, reject });
      this.send({ t, id, ...fields } as unknown as AgentFrame);
    }).finally(() => signal.removeEventListener('abort', cancel));
  }

  take({ id, ok, data, error = 'failed' }: Extract<BoardFrame, { t: 'result' }>): void {
    const call = this.settle(id);
    if (ok) call?.resolve(data);
    else call?.reject(new Refusal(error));
  }

  /** Nobody answers any more. */
  leave(): void {
    for (const id of [...this.waiting.keys()]) this.settle(id)?.reject(new Refusal(gone));
  }

  private settle(id: number): Waiting | undefined {
    const call = this.waiting.get(id);
    this.waiting.delete(id);
    return call;
  }
}

const gone = 'The board is closed.';
