import {
  applyOperation,
  isLater,
  isTakeOver,
  type Operation,
  type OperationName,
  type Operations,
} from '../../../../../../contract/powerups/code-session/operations.ts';
import {
  type BoardItem,
  decodeSession,
  emptySession,
  keepDetails,
  keyOf,
  type Mode,
  type Participant,
  readParticipant,
  readSession,
  type Session,
  storedForm,
  usualColor,
} from '../../../../../../contract/powerups/code-session/record.ts';
import { Hosting } from './Hosting.ts';

/** A larger message is not sent to everybody: whoever lacks it asks for all. In letters, as `CHUNK`. */
const SIGNAL_LIMIT = 250_000;
const CHUNK = 60_000;
/** So long somebody who comes waits for what the others know, in milliseconds. */
const SYNC_MS = 4000;
/** How soon a change is stored, and while the agent works. */
const [savedSoon, savedAtWork] = [600, 5000];
/** Nobody has missed more operations. */
const mostMissed = 100_000;

/** What a user wants of the session, wherever the agent runs. */
export type Action =
  | { readonly a: 'prompt'; readonly text: string; readonly mentions: readonly BoardItem[] }
  | { readonly a: 'context-add'; readonly c: BoardItem }
  | { readonly a: 'context-remove'; readonly cid: string }
  | {
      readonly a: 'answer';
      readonly reqId: string;
      readonly behavior: 'allow' | 'deny';
      readonly scope?: 'session';
      readonly answers?: Readonly<Record<string, string>>;
    }
  | { readonly a: 'approve' | 'withdraw'; readonly qid: string }
  | { readonly a: 'stop' | 'end' };

/** A window with this session, as its component knows it. */
export interface Place {
  readonly cid: string;
  /** As it is stored on the board. */
  readonly sessionData: string;
  /** With no undo entry; the others get it too. */
  store(text: string): void;
  readonly username: string;
  readonly me: Participant;
  readonly canEdit: boolean;
  readonly isPublic: boolean;
  /** The user name of every live connection on the board. */
  readonly online: readonly string[];
  /** Missing where nobody else could hear it. */
  readonly signal: ((to: string, data: object) => void) | undefined;
  readonly isBridgeConnected: boolean;
  engineOf(mode: Mode): Engine | undefined;
  /** Lets the user pair the bridge. */
  connect(): void;
  redraw(): void;
  tell(notice: string): void;
  /** As the layers call it. */
  boardItems(): readonly BoardItem[];
}

/** What runs agents: the bridge on the user's machine, or the service. */
export type Engine = Pick<QZ_AgentBridgeController, 'openCodeSession' | 'sendCodeSession'>;

interface Sync {
  readonly rid: string;
  readonly parts: string[];
  readonly timer: ReturnType<typeof setTimeout>;
  readonly ended: Promise<void>;
  end(): void;
}

/**
 * One session as this window knows it. Only the window in which the agent runs makes operations; all others send it requests, and follow.
 * Operations are numbered. Who has missed one, or was led by an earlier host, asks for everything.
 */
export class SharedSession {
  live: Session | undefined;
  readonly hosting = new Hosting(this);
  private parsed: string | undefined;
  private pending: Sync | undefined;
  private saving: ReturnType<typeof setTimeout> | undefined;
  /** The operations of this window are the last ones: it stores them. */
  private isWriter = false;

  constructor(public place: Place) {}

  get isHost(): boolean {
    return this.live?.host !== undefined && this.live.host.key === this.place.me.key;
  }

  get hostOnline(): boolean {
    const { host } = this.live ?? {};
    return host !== undefined && this.place.online.some((username) => keyOf(username) === host.key);
  }

  /** Brings it up to date with what is stored, which never takes anything back. */
  readState(): Session {
    const { sessionData } = this.place;
    if (this.parsed === sessionData && this.live) return this.live;
    this.parsed = sessionData;
    const stored = decodeSession(sessionData);
    const { live = emptySession() } = this;
    if (!stored) {
      this.live = live;
      return live;
    }
    if (this.live && (stored.seq < live.seq || isLater(live.taken, stored.taken))) return live;
    // Whoever has taken it over may not have been heard.
    if (this.hosting.isHere && !isLater(stored.taken, live.taken)) return live;
    if (this.hosting.isHere) this.hosting.leave();
    const hasMissed = this.live !== undefined && stored.seq > live.seq;
    keepDetails(live, stored);
    this.live = stored;
    if (hasMissed) this.askForAll();
    return stored;
  }

  /** Does it here and tells the others. For the window that runs the agent, or begins to. */
  commit<Name extends OperationName>(o: Name, fields: Operations[Name], prefix = 'o'): void {
    const live = this.readState();
    const operation: Operation = {
      ...{ o, id: prefix + crypto.randomUUID(), seq: live.seq + 1, ...(live.last !== undefined && { prev: live.last }) },
      ...(fields as object),
    };
    applyOperation(live, operation);
    this.isWriter = true;
    this.broadcast({ t: 'op', op: operation });
    this.saveSoon();
    this.place.redraw();
  }

  /** Who lacks what was too large asks for it with the next operation, or once it is stored. */
  broadcast(data: object): void {
    const { signal } = this.place;
    const payload = { ...data, k: 'message' };
    if (signal && JSON.stringify(payload).length <= SIGNAL_LIMIT) signal('*', payload);
  }

  /** Does what the user wants here, or asks the window with the agent for it. */
  act(action: Action): void {
    const { place } = this;
    if (!place.canEdit) return;
    const { name, color } = place.me;
    if (this.hosting.isHere) this.hosting.handle(action, place.me, true);
    else this.broadcast({ t: 'req', req: action, by: { name, color } });
  }

  /** From another window. `from` has really sent it. */
  applyPeerSignal(from: string, data: unknown, canEdit: boolean): void {
    if (!data) return;
    this.readState();
    const { t, op, req, by, rid, seq, text } = Object(data);
    if (t === 'op' && canEdit) this.hear(from, Object(op));
    if (t === 'req' && canEdit && this.hosting.isHere) {
      const { name, color } = readParticipant({ color: usualColor, ...Object(by) });
      const sender = { key: keyOf(from), name: name || (from.split('@')[0] ?? ''), color };
      this.hosting.handle(Object(req), sender, from === this.place.username);
    }
    if (t === 'sync' && rid && this.hosting.isHere) this.sendSnapshot(from, String(rid), Number(seq) || 0);
    if (t === 'snap') this.applySnapshot(Object(data), from);
    if (t === 'notice') this.place.tell(String(text ?? '').slice(0, 300));
  }

  private hear(from: string, operation: Operation): void {
    const { live, hosting } = this;
    if (!live) return;
    const sender = keyOf(from);
    if (isTakeOver(operation)) this.hearTakeOver(sender, operation, live);
    else if (hosting.isHere) {
      // An agent still works that was taken over.
      if (sender !== this.place.me.key) this.repeatTakeOver();
    } else if (sender === live.host?.key && this.follows(operation)) this.apply(operation);
    else this.askForAll();
  }

  /** Everybody speaks for themselves, and the last one is the host. */
  private hearTakeOver(sender: string, operation: Operation, live: Session): void {
    const { hosting } = this;
    const host = readParticipant(operation.host);
    const taken = { seq: operation.seq, id: operation.id };
    if (host.key !== sender || live.taken?.id === taken.id) return;
    if (!isLater(taken, live.taken)) {
      if (hosting.isHere) this.repeatTakeOver();
      return;
    }
    this.isWriter = false;
    hosting.leave();
    if (this.follows(operation)) this.apply(operation);
    else {
      Object.assign(live, { host, taken });
      this.askForAll();
      this.place.redraw();
    }
  }

  private apply(operation: Operation): void {
    if (this.live) applyOperation(this.live, operation);
    this.place.redraw();
  }

  private follows({ seq, prev }: Operation): boolean {
    return seq === (this.live?.seq ?? 0) + 1 && (prev === undefined || prev === this.live?.last);
  }

  private repeatTakeOver(): void {
    const { host, taken } = this.live ?? {};
    if (host && taken) this.broadcast({ t: 'op', op: { o: 'host', ...taken, host } });
  }

  // Who has just come

  /** Asks the others for what is not stored, and has the agent of this user go on. */
  requestSync(): void {
    const { place, live } = this;
    if (place.isPublic) return;
    const isAlone = new Set(place.online).size < 2;
    if (!live?.mode || live.status === 'new' || isAlone || !place.signal) this.hosting.resumeIfHost();
    else void this.sync();
  }

  /** Ends once the answer is here, or none comes. */
  sync(): Promise<void> {
    if (this.pending) return this.pending.ended;
    let resolve = () => {};
    const ended = new Promise<void>((done) => {
      resolve = done;
    });
    const rid = `y${crypto.randomUUID()}`;
    const end = () => {
      clearTimeout(timer);
      this.pending = undefined;
      resolve();
      this.hosting.resumeIfHost();
    };
    const timer = setTimeout(end, SYNC_MS);
    this.pending = { rid, parts: [], timer, ended, end };
    this.broadcast({ t: 'sync', rid, seq: this.live?.seq ?? 0 });
    return ended;
  }

  get isSyncing(): boolean {
    return this.pending !== undefined;
  }

  private askForAll(): void {
    if (this.place.signal && !this.place.isPublic && !this.hosting.isHere) void this.sync();
  }

  /** An earlier host may have counted further: what counts now has the higher number. */
  private sendSnapshot(to: string, rid: string, seq: number): void {
    const { live, place } = this;
    if (!live) return;
    if (seq > live.seq && seq < live.seq + mostMissed) live.seq = Math.trunc(seq);
    const text = encodeURIComponent(JSON.stringify(live));
    const n = Math.ceil(text.length / CHUNK);
    for (let i = 0; i < n; i++) place.signal?.(to, { t: 'snap', rid, i, n, part: text.slice(i * CHUNK, (i + 1) * CHUNK) });
  }

  private applySnapshot({ rid, i, n, part }: Record<string, unknown>, from: string): void {
    const { pending } = this;
    const [index, count] = [Number(i), Number(n)];
    if (!pending || pending.rid !== rid || !(count > 0) || !(index >= 0 && index < count)) return;
    pending.parts[index] = String(part ?? '');
    if (Array.from({ length: count }, (_, each) => pending.parts[each]).includes(undefined)) return;
    const session = decoded(pending.parts.join(''));
    const { live } = this;
    const isNewer = session && session.seq >= (live?.seq ?? 0) && !isLater(live?.taken, session.taken);
    if (isNewer && session.host?.key === keyOf(from) && !this.hosting.isHere) this.live = session;
    pending.end();
    this.place.redraw();
  }

  /** Tells one of those who take part something short. */
  notify(by: Participant, text: string): void {
    const { place } = this;
    const username = place.online.find((each) => keyOf(each) === by.key);
    if (by.key === place.me.key) place.tell(text);
    else if (username) place.signal?.(username, { t: 'notice', text });
  }

  // What stands on the board

  private saveSoon(): void {
    const isAtWork = this.live?.status === 'running';
    if (this.saving && isAtWork) return;
    clearTimeout(this.saving);
    this.saving = setTimeout(() => this.saveNow(), isAtWork ? savedAtWork : savedSoon);
  }

  saveNow(): void {
    clearTimeout(this.saving);
    this.saving = undefined;
    const { live, place } = this;
    if (!live || !this.isWriter || !place.canEdit) return;
    const text = storedForm(live);
    if (text === place.sessionData) return;
    this.parsed = text;
    place.store(text);
  }

  /** The host has gone without storing the last of it. */
  followPresence(): void {
    const { live, place } = this;
    if (!live?.host || this.hosting.isHere || this.hostOnline || !place.canEdit) return;
    if (live.seq <= (decodeSession(place.sessionData)?.seq ?? 0)) return;
    this.isWriter = true;
    this.saveSoon();
  }
}

function decoded(text: string): Session | undefined {
  try {
    return readSession(JSON.parse(decodeURIComponent(text)));
  } catch {
    return undefined;
  }
}
