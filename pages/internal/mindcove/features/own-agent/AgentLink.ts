import { shared } from '#common/shell.ts';
import { readStored, writeStored } from '#common/utils/storage.ts';
import type { AgentFrame } from '#contract/ai/agent-frames.ts';
import type { BoardFrame } from '#contract/ai/board-frames.ts';
import { pairingName, prove, secretOf } from '#contract/ai/pairing-proof.ts';
import { TOKEN_KEY } from './token-key.ts';

/** The first wait before a new connection, in milliseconds; each further one is twice as long. */
export const RECONNECT_MIN_MS = 1000;
/** How long a wait gets, and how many attempts in a row may find nobody: whoever has asked for the agent sits and waits for it. */
const [unasked, asked] = [
  { longestWait: 15_000, most: 5 },
  { longestWait: 3000, most: 300 },
];

/** The state of the connection to the user's agent. With "pairing" the program waits for its code. */
export type AgentLinkStatus = 'disconnected' | 'connecting' | 'pairing' | 'connected';

interface Told {
  frame(frame: AgentFrame): void;
  /** The status is another one. */
  changed(): void;
  opened(): void;
  closed(): void;
  /** The code that the user has typed did not pair this browser. */
  refused(why: string): void;
}

/** What the program is to prove that it knows. */
interface Proving {
  /** Our word of this connection, which it signs. */
  readonly word: string;
  /** The user has typed a code for it. */
  readonly isNew?: boolean;
  /** Throws on a word that is none. */
  tokenWith(theirs: string): string;
}

/** The socket to the program that brings the user's agent, opened anew whenever it was lost. */
export class AgentLink {
  status: AgentLinkStatus = 'disconnected';
  /** The user wants the agent. */
  isEnabled = false;
  /** The user has asked for it in this window, or has had it. */
  isWanted = false;
  /** Counts them. */
  connection = 0;
  private socket: WebSocket | null = null;
  private delay = RECONNECT_MIN_MS;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private coldFailures = 0;
  private proving: Proving | undefined;
  /** What it has proved to know. */
  private proven = '';

  constructor(private readonly told: Told) {}

  get hasSocket(): boolean {
    return this.socket !== null;
  }

  get isOpen(): boolean {
    return this.socket?.readyState === WebSocket.OPEN;
  }

  enable(): void {
    this.isEnabled = true;
    if (!this.socket) this.start();
  }

  disable(): void {
    this.isEnabled = false;
    clearTimeout(this.timer);
    this.socket?.close();
    this.become('disconnected');
  }

  /** Tries at once, and again as often as at first. */
  start(): void {
    clearTimeout(this.timer);
    this.delay = RECONNECT_MIN_MS;
    this.coldFailures = 0;
    void this.open();
  }

  /** Nothing of the board goes to a program that has not proved to be the user's own. */
  send(frame: BoardFrame): void {
    if (this.status === 'connected') this.write(frame);
  }

  /** The user has typed the code that their program has printed. */
  async pair(code: string): Promise<void> {
    const { socket } = this;
    const { halfOf } = await import('#contract/ai/pairing-code.ts');
    if (this.socket !== socket) return;
    this.proving = { ...halfOf(code), isNew: true };
    this.write({ t: 'pair', word: this.proving.word });
  }

  /** A board that was paired before only says which it is. */
  async greet(): Promise<void> {
    const { socket } = this;
    const token = readStored<string>(TOKEN_KEY);
    const word = crypto.randomUUID();
    const name = token && (await pairingName(await secretOf(token)));
    if (this.socket !== socket) return;
    this.proving = token ? { word, tokenWith: () => token } : undefined;
    this.write({ t: 'hello', ...(name && { name, word }) });
  }

  private write(frame: BoardFrame): void {
    if (this.isOpen) this.socket?.send(JSON.stringify(frame));
  }

  /** Whether the frame may be heard. Anybody on this machine can listen at the port while the user's program does not. */
  private async admits(frame: AgentFrame): Promise<boolean> {
    if (frame.t === 'proof') {
      await this.check(frame);
      return false;
    }
    if (frame.t === 'refused') {
      if (this.proving?.isNew) this.told.refused(tooManyCodes);
      return false;
    }
    if (frame.t === 'code') this.proven = '';
    // From now on it lets this browser in.
    if (frame.t === 'paired' && this.proven && this.proven !== readStored(TOKEN_KEY)) writeStored(TOKEN_KEY, this.proven);
    return this.status === 'connected' || frame.t === 'code' || (this.proven !== '' && frame.t === 'paired');
  }

  /** Only a program that knows what this browser knows gets the same proof of it. */
  private async check({ proof, word }: Extract<AgentFrame, { t: 'proof' }>): Promise<void> {
    const { proving, socket } = this;
    this.proving = undefined;
    if (!proving) return;
    const words = [proving.word, word] as const;
    const token = readToken(proving, word);
    const secret = await secretOf(token);
    const [expected, answer] = await Promise.all([
      prove(secret, 'program', shared.bridgePort, words),
      prove(secret, 'board', shared.bridgePort, words),
    ]);
    if (this.socket !== socket) return;
    if (!token || proof !== expected) {
      if (proving.isNew) this.told.refused(wrongCode);
      return;
    }
    this.proven = token;
    this.write({ t: 'proof', proof: answer });
  }

  become(status: AgentLinkStatus): void {
    if (status === this.status) return;
    this.status = status;
    if (status === 'connected') this.isWanted = true;
    this.told.changed();
  }

  private async open(): Promise<void> {
    const socket = new WebSocket(`ws://127.0.0.1:${shared.bridgePort}/`);
    let hasOpened = false;
    this.socket = socket;
    this.proven = '';
    this.connection++;
    this.become('connecting');
    // What checks the frames is there before the first of them.
    const shapes = import('#contract/ai/agent-frames.ts');
    socket.onopen = () => {
      hasOpened = true;
      this.delay = RECONNECT_MIN_MS;
      this.coldFailures = 0;
      this.told.opened();
      void this.greet();
    };
    socket.onmessage = async ({ data }) => {
      const { agentFrame } = await shapes;
      const { data: frame, error } = agentFrame.safeParse(JSON.parse(data));
      if (this.socket !== socket) return;
      if (error) console.error('[agent] A frame that cannot be read:', error);
      else if ((await this.admits(frame)) && this.socket === socket) this.told.frame(frame);
    };
    socket.onclose = () => {
      if (this.socket !== socket) return;
      this.socket = null;
      this.told.closed();
      this.become('disconnected');
      if (this.isEnabled) this.scheduleReconnect(hasOpened);
    };
  }

  private scheduleReconnect(hasOpened: boolean): void {
    if (!hasOpened) this.coldFailures++;
    const { longestWait, most } = this.isWanted ? asked : unasked;
    if (this.coldFailures >= most) return;
    clearTimeout(this.timer);
    this.timer = setTimeout(() => void this.open(), this.delay);
    this.delay = Math.min(this.delay * 2, longestWait);
  }
}

const wrongCode = 'This code is not right. Look at the newest one in your bridge terminal.';
const tooManyCodes = 'Too many wrong codes. Wait a minute, then enter the newest one in your bridge terminal.';

/** Nothing from a word that is none. */
function readToken({ tokenWith }: Proving, word: string): string {
  try {
    return tokenWith(word);
  } catch {
    return '';
  }
}
