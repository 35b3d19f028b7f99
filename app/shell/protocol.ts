import { EventEmitter } from 'node:events';
import type { Readable, Writable } from 'node:stream';

/** One message of the browser's protocol; its fields depend on the command or event that it belongs to. */
// biome-ignore lint/suspicious/noExplicitAny: the protocol has some thousand types, of which this layer reads a few fields.
export type ProtocolRecord = Record<string, any>;

/** Speaks with one browser over a pair of pipes, so that no port is open to other programs. Emits `close` with the reason. */
export class BrowserProtocol extends EventEmitter {
  readonly browser = new ProtocolSession(this);
  private readonly sessions = new Map<string, ProtocolSession>();
  private readonly pending = new Map<number, PendingCommand>();
  private received: Buffer[] = [];
  private commands = 0;
  private closed = false;

  constructor(
    private readonly output: Writable,
    input: Readable,
  ) {
    super();
    output.on('error', () => this.end());
    input.on('error', () => this.end());
    input.on('close', () => this.end());
    input.on('data', (bytes: Buffer) => this.read(bytes));
  }

  send(method: string, params: ProtocolRecord = {}, sessionId?: string): Promise<ProtocolRecord> {
    if (this.closed) return Promise.reject(new Error(`${method}: ${ended}`));
    return new Promise((resolve, reject) => {
      const id = ++this.commands;
      this.pending.set(id, { method, sessionId, resolve, reject });
      this.output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
  }

  session(id: string): ProtocolSession {
    const session = this.sessions.get(id) ?? new ProtocolSession(this, id);
    this.sessions.set(id, session);
    return session;
  }

  private read(bytes: Buffer): void {
    let start = 0;
    for (let end = bytes.indexOf(0); end !== -1; end = bytes.indexOf(0, start)) {
      this.received.push(bytes.subarray(start, end));
      const message = JSON.parse(Buffer.concat(this.received).toString());
      this.received = [];
      start = end + 1;
      if (message.id === undefined) this.tell(message);
      else this.answer(message);
    }
    if (start < bytes.length) this.received.push(bytes.subarray(start));
  }

  private answer({ id, result, error }: ProtocolRecord): void {
    const command = this.pending.get(id);
    this.pending.delete(id);
    if (error) command?.reject(new Error(`${command.method}: ${error.message}`));
    else command?.resolve(result);
  }

  private tell({ method, params, sessionId }: ProtocolRecord): void {
    (sessionId ? this.session(sessionId) : this.browser).emit(method, params);
    if (method !== 'Target.detachedFromTarget') return;
    this.sessions.delete(params.sessionId);
    this.rejectPending('the window has closed', (command) => command.sessionId === params.sessionId);
  }

  private end(): void {
    if (this.closed) return;
    this.closed = true;
    this.rejectPending(ended, () => true);
    this.emit('close');
  }

  private rejectPending(reason: string, concerns: (command: PendingCommand) => boolean): void {
    for (const [id, command] of this.pending) {
      if (!concerns(command)) continue;
      this.pending.delete(id);
      command.reject(new Error(`${command.method}: ${reason}`));
    }
  }
}

/** Commands to and events of one window, or of the browser itself. */
export class ProtocolSession extends EventEmitter {
  constructor(
    private readonly protocol: BrowserProtocol,
    private readonly id?: string,
  ) {
    super();
  }

  send(method: string, params?: ProtocolRecord): Promise<ProtocolRecord> {
    return this.protocol.send(method, params, this.id);
  }

  /** The session of another target, such as a frame of this window. */
  session(id: string): ProtocolSession {
    return this.protocol.session(id);
  }
}

interface PendingCommand {
  method: string;
  sessionId: string | undefined;
  resolve(result: ProtocolRecord): void;
  reject(reason: Error): void;
}

const ended = 'the browser has ended';
