import { cutText } from '#contract/cut-text.ts';
import {
  applyOperation,
  isLater,
  isTakeOver,
  type OperationName,
  type Operations,
  type SessionOperation,
} from '#contract/powerups/code-session/operations.ts';
import {
  decodeSession,
  emptySession,
  keepDetails,
  type MentionedItem,
  participantKey,
  type QueuedPrompt,
  readParticipant,
  readSession,
  type Session,
  type SessionItem,
  type SessionMode,
  type SessionParticipant,
  storedSession,
  usualColor,
} from '#contract/powerups/code-session/record.ts';
import { isSame } from '#editor/model/values.ts';
import { Hosting } from './Hosting.ts';

/** A larger message is not sent to everybody: whoever lacks it asks for all. In letters, as `CHUNK`. */
const SIGNAL_LIMIT = 250_000;
const CHUNK = 60_000;
/** How long a new window waits for what the others know, and then for each part of it, in milliseconds. */
const SYNC_MS = 1500;
/** How soon a change is stored, and while the agent works. */
const [savedSoon, savedAtWork] = [600, 5000];
/** A prompt or an answer that nobody has taken is sent again, so often and after so many milliseconds. */
const [mostTries, nextTry] = [6, 2000];
/** Nobody has missed more operations. */
const mostMissed = 100_000;

/** An action of a user in the session, wherever the agent runs. */
export type SessionAction =
  | { readonly a: 'prompt'; readonly text: string; readonly mentions: readonly MentionedItem[]; readonly id?: string }
  | { readonly a: 'context-add'; readonly c: MentionedItem }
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

type Answer = Extract<SessionAction, { a: 'answer' }>;

/** The consent that a user has given on this machine. The stored session is no proof of it: every editor can write that. */
export interface SessionConsent {
  /** The session for which the user's agent may work. */
  readonly session?: string;
  /** The agent may be told these prompts. */
  readonly prompts: readonly string[];
}

/** A window with this session, as its component knows it. */
export interface SessionWindow {
  consent: SessionConsent;
  readonly cid: string;
  /** The session as it is stored on the board. */
  readonly sessionData: string;
  /** Stores the session without an undo entry; the others get it too. */
  store(text: string): void;
  readonly username: string;
  readonly me: SessionParticipant;
  readonly canEdit: boolean;
  readonly isPublic: boolean;
  /** The user name of every live connection on the board. */
  readonly online: readonly string[];
  /** What the service calls somebody on the board. */
  nameOf(username: string): string;
  /** Missing where nobody else could hear it. */
  readonly signal: ((to: string, data: object) => void) | undefined;
  readonly isBridgeConnected: boolean;
  /** The bridge can start a coding agent. */
  readonly hasWorkspace: boolean;
  engineOf(mode: SessionMode): Engine | undefined;
  /** Lets the user pair the bridge. */
  connect(): void;
  redraw(): void;
  tell(notice: string): void;
  /** Words that could not be sent. */
  giveBack(text: string): void;
  /** The items of the board by the names that the layers have for them. */
  boardItems(): readonly MentionedItem[];
}

/** The engine that runs agents: the bridge on the user's machine, or the service. */
export type Engine = Pick<QZ_AgentBridgeController, 'isConnected' | 'openCodeSession' | 'sendCodeSession'>;

interface Sync {
  readonly rid: string;
  readonly parts: string[];
  timer: ReturnType<typeof setTimeout>;
  readonly ended: Promise<void>;
  end(): void;
}

/**
 * One session as this window knows it. Only the window in which the agent runs makes operations; all others send it requests, and follow.
 * Operations are numbered. A window that has missed one, or was led by an earlier host, asks for everything.
 */
export class SharedSession {
  live: Session | undefined;
  readonly hosting = new Hosting(this);
  private parsed: string | undefined;
  private pending: Sync | undefined;
  /** This window has learnt what is stored by now, and has asked the others for the rest. */
  private hasAsked = false;
  private saving: ReturnType<typeof setTimeout> | undefined;
  private doubting: ReturnType<typeof setTimeout> | undefined;
  /** The operations of this window are the last ones: it stores them. */
  private isWriter = false;
  /** The prompts of this window that no agent has taken yet. */
  private readonly unheard = new Set<string>();
  /** The last answer of this window to each question of the agent, until that has it, and the question as it was shown. */
  private readonly answers = new Map<string, { readonly answer: Answer; readonly asked: SessionItem | undefined }>();
  /** What the host has wanted while the agent was in no window, and the prompt that it is about: it is done once the agent is back in this one. */
  private early: { readonly action: SessionAction; readonly prompt: QueuedPrompt | undefined }[] = [];

  constructor(public place: SessionWindow) {}

  get isHost(): boolean {
    return this.live?.host !== undefined && this.live.host.key === this.place.me.key;
  }

  /** Whether the host is there. The user of this window is, also before the room has told who is online. */
  get hostOnline(): boolean {
    const { host } = this.live ?? {};
    return this.isHost || (host !== undefined && this.place.online.some((username) => participantKey(username) === host.key));
  }

  /** Brings it up to date with what is stored, which takes nothing back unless somebody else has become the host. */
  readState(): Session {
    const { sessionData } = this.place;
    const { live } = this;
    if (this.parsed === sessionData && live) return live;
    this.parsed = sessionData;
    const stored = decodeSession(sessionData);
    if (!stored || !live) {
      this.live = stored ?? live ?? emptySession();
      return this.live;
    }
    const isTaken = isLater(stored.taken, live.taken);
    if (!isTaken && this.hosting.isHere) return live;
    if (!isTaken && isBehind(stored, live)) {
      this.doubtSoon();
      return live;
    }
    if (isTaken) this.yield();
    keepDetails(live, stored);
    this.live = stored;
    if (isTaken || stored.seq > live.seq) this.askForAll();
    return stored;
  }

  /** Another window runs the agent now, and stores what happens. */
  yield(): void {
    this.isWriter = false;
    this.early = [];
    this.hosting.leave();
  }

  /**
   * What is stored comes a little later than what happens. Where it stays behind, the host has lost something, and counts again; or somebody
   * else runs the agent than this window has heard.
   */
  private doubtSoon(): void {
    this.doubting ??= setTimeout(() => {
      this.doubting = undefined;
      const stored = decodeSession(this.place.sessionData);
      if (this.live && (!stored || isBehind(stored, this.live))) this.askForAll();
    }, savedAtWork + 1000);
  }

  private get storedSeq(): number {
    return decodeSession(this.place.sessionData)?.seq ?? 0;
  }

  /** Does it here and tells the others. For the window that runs the agent, or begins to. */
  commit<Name extends OperationName>(o: Name, fields: Operations[Name], prefix = 'o'): void {
    const live = this.readState();
    const operation: SessionOperation = {
      o,
      id: prefix + crypto.randomUUID(),
      seq: live.seq + 1,
      ...(live.last !== undefined && { prev: live.last }),
      ...(fields as object),
    };
    applyOperation(live, operation);
    this.isWriter = true;
    this.broadcast({ t: 'op', op: operation });
    this.saveSoon();
    this.place.redraw();
  }

  /**
   * Sends a message to all windows. One that is too large is left out: they notice by the next operation, or once it is stored, and ask for
   * it.
   */
  broadcast(data: object): void {
    const { signal } = this.place;
    const payload = { ...data, k: 'message' };
    if (signal && JSON.stringify(payload).length <= SIGNAL_LIMIT) signal('*', payload);
  }

  /** Does what the user wants here, or asks the window with the agent for it. */
  act(action: SessionAction): void {
    const { place } = this;
    if (!place.canEdit) return;
    const { isHere } = this.hosting;
    if (isHere && action.a !== 'answer') this.hosting.handle(action, place.me, true);
    else if (!isHere && !this.hostOnline) {
      place.tell(`${this.live?.host?.name || 'The host'} is away, and so is the agent.`);
      if (action.a === 'prompt') place.giveBack(action.text);
    } else if (action.a === 'prompt') {
      const id = `q${crypto.randomUUID()}`;
      this.hosting.allow({ id, text: action.text.trim() });
      this.unheard.add(id);
      this.insist({ ...action, id }, mostTries);
    } else if (action.a === 'answer') {
      this.answers.set(action.reqId, { answer: action, asked: this.openAsk(action.reqId) });
      this.insistOnAnswer(action, mostTries);
    } else if (this.isHost && this.isOnlyWindow) this.early.push({ action, prompt: this.promptOf(action) });
    else this.request(action);
  }

  /** No other one of this user is open, in which their agent could run. */
  get isOnlyWindow(): boolean {
    const { online, username } = this.place;
    return online.filter((each) => each === username).length < 2;
  }

  /** The agent is in this window from now on. */
  doEarly(): void {
    for (const { action, prompt } of this.early.splice(0))
      if (isSame(prompt, this.promptOf(action))) this.hosting.handle(action, this.place.me, true);
  }

  private promptOf(action: SessionAction): QueuedPrompt | undefined {
    return 'qid' in action ? this.live?.queue.find(({ id }) => id === action.qid) : undefined;
  }

  private request(req: SessionAction): void {
    const { name, color } = this.place.me;
    this.broadcast({ t: 'req', req, by: { name, color } });
  }

  /** The agent may only just come back, as after a reload of its window. */
  private insist(prompt: Extract<SessionAction, { a: 'prompt' }>, tries: number): void {
    const { id = '', text } = prompt;
    if (!this.unheard.has(id)) return;
    if (tries > 0 && this.hosting.isHere) this.hosting.handle(prompt, this.place.me, true);
    else if (tries > 0) this.request(prompt);
    else {
      this.unheard.delete(id);
      this.place.giveBack(text);
      this.place.tell('No agent has taken your prompt. Try again in a moment.');
    }
    if (this.unheard.has(id)) setTimeout(() => this.insist(prompt, tries - 1), nextTry);
  }

  /** Another window takes none while the agent only just comes back to it. A user who has answered otherwise since then means that. */
  private insistOnAnswer(answer: Answer, tries: number): void {
    const { reqId } = answer;
    if (!this.openAsk(reqId) || this.answers.get(reqId)?.answer !== answer) return;
    if (this.hosting.isHere) this.giveAnswer(reqId);
    else if (tries > 0) {
      this.request(answer);
      setTimeout(() => this.insistOnAnswer(answer, tries - 1), nextTry);
    } else if (!this.isHost) {
      this.answers.delete(reqId);
      this.place.tell('No agent has taken your answer. Try again in a moment.');
    }
  }

  private openAsk(reqId: string): SessionItem | undefined {
    return this.live?.items.find((item) => item.k === 'ask' && item.reqId === reqId && item.state === 'open');
  }

  /** The agent in this window asks, and its user may have answered before it was back. What they have not read they have not allowed. */
  giveAnswer(reqId: string): void {
    const { answer, asked } = this.answers.get(reqId) ?? {};
    if (answer && isSame(asked, this.openAsk(reqId))) this.hosting.handle(answer, this.place.me, true);
    else this.forgetAnswer(reqId);
  }

  /** The agent has it, or the question was another one. */
  forgetAnswer(reqId: string): void {
    this.answers.delete(reqId);
  }

  /** Somebody has it now. */
  wasHeard(ids: Iterable<string>): void {
    for (const id of ids) this.unheard.delete(id);
  }

  /** Takes a signal from another window. `from` has really sent it. */
  applyPeerSignal(from: string, data: unknown, canEdit: boolean): void {
    if (!data) return;
    this.readState();
    const { t, op, req, by, rid, text } = Object(data);
    if (t === 'op' && canEdit) this.hear(from, Object(op));
    if (t === 'req' && canEdit && this.hosting.isHere) {
      // Whose prompt it is decides whether the host allows it: nobody says that of themselves.
      const { color } = readParticipant({ color: usualColor, ...Object(by) });
      const sender = { key: participantKey(from), name: cutText(this.place.nameOf(from), 80), color };
      this.hosting.handle(Object(req), sender, from === this.place.username);
    }
    if (t === 'sync' && rid && this.hosting.isHere && this.staysHost(Object(data), canEdit)) this.sendSnapshot(from, String(rid));
    if (t === 'snap') this.applySnapshot(Object(data), from);
    if (t === 'notice') this.place.tell(cutText(String(text ?? ''), 300));
  }

  private hear(from: string, operation: SessionOperation): void {
    const { live, hosting } = this;
    if (!live) return;
    const sender = participantKey(from);
    if (isTakeOver(operation)) this.hearTakeOver(sender, operation, live);
    else if (hosting.isHere) {
      // An agent still works that was taken over.
      if (sender !== this.place.me.key) this.repeatTakeOver();
    } else if (sender === live.host?.key && this.follows(operation)) this.apply(operation);
    else this.askForAll();
  }

  /** Everybody speaks for themselves, and the last one is the host. */
  private hearTakeOver(sender: string, operation: SessionOperation, live: Session): void {
    const { hosting } = this;
    const host = readParticipant(operation.host);
    const taken = { seq: operation.seq, id: operation.id };
    if (host.key !== sender || live.taken?.id === taken.id) return;
    if (!isLater(taken, live.taken)) {
      if (hosting.isHere) this.repeatTakeOver();
      return;
    }
    this.yield();
    if (this.follows(operation)) this.apply(operation);
    else {
      Object.assign(live, { host, taken });
      this.askForAll();
      this.place.redraw();
    }
  }

  private apply(operation: SessionOperation): void {
    const { live } = this;
    if (live) applyOperation(live, operation);
    if (operation.o === 'queue') this.wasHeard([String(Object(operation.prompt).id)]);
    this.place.redraw();
  }

  private follows({ seq, prev }: SessionOperation): boolean {
    return seq === (this.live?.seq ?? 0) + 1 && (prev === undefined || prev === this.live?.last);
  }

  private repeatTakeOver(): void {
    const { host, taken } = this.live ?? {};
    if (host && taken) this.broadcast({ t: 'op', op: { o: 'host', ...taken, host } });
  }

  // Windows that have just opened

  /** Asks the others for what is not stored, and has the agent of this user go on. */
  requestSync(): void {
    const { place, live } = this;
    if (place.isPublic) return;
    this.hasAsked = true;
    // Nobody else can have the agent.
    const isAlone = new Set(place.online).size < 2 || (this.isHost && this.isOnlyWindow);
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
      clearTimeout(this.pending?.timer);
      this.pending = undefined;
      resolve();
      this.hosting.resumeIfHost();
    };
    this.pending = { rid, parts: [], timer: setTimeout(end, SYNC_MS), ended, end };
    const { seq = 0, taken, host } = this.live ?? {};
    this.broadcast({ t: 'sync', rid, seq, ...(taken && { taken }), ...(host && { host }) });
    return ended;
  }

  /** An agent that went on from an old state would have all forget what came after. */
  get isSyncing(): boolean {
    return !this.hasAsked || this.pending !== undefined;
  }

  private askForAll(): void {
    if (this.place.signal && !this.place.isPublic && !this.hosting.isHere) void this.sync();
  }

  /**
   * Decides whether this window stays the host when another one asks. That may have followed another host, who has counted further: then
   * ours takes the higher number. If that host is still there, their agent may work too, and this window was only not told.
   */
  private staysHost({ seq, taken, host }: Record<string, unknown>, canEdit: boolean): boolean {
    const { live, place } = this;
    if (!live || !canEdit) return live !== undefined;
    const isNear = (number: unknown): number is number => typeof number === 'number' && number < live.seq + mostMissed;
    if (isNear(seq) && seq > live.seq) {
      live.seq = Math.trunc(seq);
      this.saveSoon();
    }
    const other = { seq: Object(taken).seq, id: String(Object(taken).id) };
    if (!isNear(other.seq) || !isLater(other, live.taken)) return true;
    const { key } = readParticipant(host);
    if (key !== place.me.key && place.online.some((username) => participantKey(username) === key)) {
      void this.sync().then(() => this.outdo(other));
      return false;
    }
    this.outdo(other);
    return true;
  }

  /** Unless the other host has answered, whose agent works then. */
  private outdo(other: { readonly seq: number; readonly id: string }): void {
    const { live } = this;
    if (!live || !this.hosting.isHere || !isLater(other, live.taken)) return;
    live.seq = Math.max(live.seq, Math.trunc(other.seq)) + 1;
    live.taken = { seq: live.seq, id: live.taken?.id ?? '' };
    this.saveSoon();
  }

  private sendSnapshot(to: string, rid: string): void {
    const { live, place } = this;
    if (!live) return;
    const text = encodeURIComponent(JSON.stringify(live));
    const n = Math.ceil(text.length / CHUNK);
    for (let i = 0; i < n; i++) place.signal?.(to, { t: 'snap', rid, i, n, part: text.slice(i * CHUNK, (i + 1) * CHUNK) });
  }

  private applySnapshot({ rid, i, n, part }: Record<string, unknown>, from: string): void {
    const { pending } = this;
    const [index, count] = [Number(i), Number(n)];
    if (!pending || pending.rid !== rid || !(count > 0) || !(index >= 0 && index < count)) return;
    pending.parts[index] = String(part ?? '');
    clearTimeout(pending.timer);
    pending.timer = setTimeout(pending.end, SYNC_MS);
    if (Array.from({ length: count }, (_, each) => pending.parts[each]).includes(undefined)) return;
    const session = decoded(pending.parts.join(''));
    const { live } = this;
    const isNewer = session && session.seq >= (live?.seq ?? 0) && !isLater(live?.taken, session.taken);
    const isTaken = isLater(session?.taken, live?.taken);
    if (isNewer && session.host?.key === participantKey(from) && (isTaken || !this.hosting.isHere)) {
      if (isTaken) this.yield();
      this.live = session;
      this.wasHeard(session.queue.map(({ id }) => id));
    }
    pending.end();
    this.place.redraw();
  }

  /** Tells one of those who take part something short. */
  notify(by: SessionParticipant, text: string): void {
    const { place } = this;
    const username = place.online.find((each) => participantKey(each) === by.key);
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
    if (!live || !(this.isWriter || this.hosting.isHere) || !place.canEdit) return;
    const text = storedSession(live);
    if (text === place.sessionData || this.storedSeq > live.seq) return;
    this.parsed = text;
    place.store(text);
  }

  /**
   * The agent may run in another window of its user, which is only known now. And the host may have gone without storing the last of it, as a
   * browser ends a busy window at once: it is stored before they are back, and go on from there.
   */
  followPresence(): void {
    if (!this.isOnlyWindow) for (const { action } of this.early.splice(0)) this.request(action);
    const live = this.readState();
    const isLeft = live.host !== undefined && !this.hosting.isHere && !this.hostOnline;
    if (isLeft && this.place.canEdit && this.storedSeq < live.seq) this.place.store(storedSession(live));
    this.place.redraw();
  }
}

/** Whether a session is older than the other, by its number or because somebody else has taken the session over since. */
const isBehind = (one: Session, other: Session): boolean => one.seq < other.seq || isLater(other.taken, one.taken);

function decoded(text: string): Session | undefined {
  try {
    return readSession(JSON.parse(decodeURIComponent(text)));
  } catch {
    return undefined;
  }
}
