import { isRecord } from '../../plain-data.ts';
import {
  type AgentCommand,
  type AskItem,
  type AskState,
  type Input,
  type MentionedItem,
  numberOrZero,
  type QueuedPrompt,
  type Repository,
  readBoardItem,
  readCommands,
  readItem,
  readParticipant,
  readQueued,
  readRepository,
  type Session,
  type SessionItem,
  type SessionMode,
  type SessionParticipant,
  type ToolItem,
  textValuesOf,
  wordOf,
} from './record.ts';

/** All that can happen in a session, by the name of the operation, with what it carries. */
export interface Operations {
  /** The session begins, or begins again. */
  start: { readonly mode: SessionMode; readonly host: SessionParticipant; readonly repo?: Repository };
  /** Somebody else runs the agent from now on. */
  host: { readonly host: SessionParticipant };
  /** A prompt of the queue goes to the agent. */
  sent: { readonly qid: string; readonly by: SessionParticipant; readonly text: string; readonly at: number };
  /** A turn goes on that this session had lost sight of. */
  busy: object;
  error: { readonly fatal: boolean; readonly text: string };
  queue: { readonly prompt: QueuedPrompt };
  approve: { readonly qid: string };
  /** A prompt waits for the host after all. */
  hold: { readonly qid: string };
  withdraw: { readonly qid: string };
  /** The agent writes on. */
  text: { readonly item: string; readonly add: string };
  /** A call of a tool begins, or more is known of it. */
  tool: { readonly item: string } & Partial<Omit<ToolItem, 'id' | 'k'>>;
  ask: {
    readonly reqId: string;
    readonly kind: string;
    readonly tool: string;
    readonly input?: Input;
    readonly summary: string;
    readonly description: string;
  };
  answered: {
    readonly reqId: string;
    readonly state: Exclude<AskState, 'open'>;
    readonly scope?: 'session';
    readonly by?: string;
    readonly answers?: Readonly<Record<string, string>>;
  };
  result: { readonly ok: boolean; readonly interrupted: boolean; readonly durationMs: number };
  sys: { readonly text: string };
  pin: { readonly c: MentionedItem };
  unpin: { readonly cid: string };
  /** The agent names its session. */
  agent: { readonly claudeSessionId: string };
  commands: { readonly commands: readonly AgentCommand[] };
  end: object;
}

export type OperationName = keyof Operations;
export type SessionOperation = { readonly o: string; readonly id: string; readonly seq: number; readonly prev?: string } & Readonly<
  Record<string, unknown>
>;

type Given = Readonly<Record<string, unknown>>;

/** Whether an operation makes somebody the host of the session. */
export const isTakeOver = ({ o }: { readonly o?: unknown }): boolean => o === 'start' || o === 'host';

const changes: { readonly [Name in OperationName]: (session: Session, given: Given, id: string) => void } = {
  start(session, { mode, host, repo }, id) {
    const repository = readRepository(repo);
    takeOver(session, host, id);
    session.mode = mode === 'cloud' ? 'cloud' : 'local';
    if (repository) session.repo = repository;
    else delete session.repo;
  },

  host: (session, { host }, id) => takeOver(session, host, id),

  sent(session, { qid, by, text, at }, id) {
    session.queue = session.queue.filter((prompt) => prompt.id !== qid);
    finishTexts(session);
    add(session, { id, k: 'prompt', by, text, at });
    session.status = 'running';
  },

  busy(session) {
    session.status = 'running';
  },

  error(session, { fatal, text }, id) {
    if (fatal === true) settle(session);
    add(session, { id, k: 'error', text, fatal });
  },

  queue(session, { prompt }) {
    if (isRecord(prompt)) session.queue = [...session.queue, readQueued(prompt)];
  },

  approve(session, { qid }) {
    session.queue = session.queue.map(({ approved, ...prompt }) =>
      prompt.id === qid || approved !== false ? prompt : { ...prompt, approved },
    );
  },

  hold(session, { qid }) {
    session.queue = session.queue.map((prompt) => (prompt.id === qid ? { ...prompt, approved: false } : prompt));
  },

  withdraw(session, { qid }) {
    session.queue = session.queue.filter(({ id }) => id !== qid);
  },

  text(session, { item, add: words }) {
    const said = session.items.findLast(({ id }) => id === item);
    if (said?.k === 'text') replace(session, { ...said, text: said.text + wordOf(words), live: true });
    else if (!said) {
      finishTexts(session);
      add(session, { id: item, k: 'text', text: words, live: true });
    }
  },

  tool(session, { item: id, o: _, seq: _seq, prev: _prev, ...given }) {
    const known = session.items.findLast((item) => item.id === id);
    if (known?.k === 'tool') replace(session, readItem({ ...known, ...given, id, k: 'tool' }) as SessionItem);
    else if (!known) {
      finishTexts(session);
      add(session, { ...given, id, k: 'tool' });
    }
  },

  ask(session, given, id) {
    const open = session.items.find((item) => item.k === 'ask' && item.reqId === given.reqId && item.state === 'open');
    const item = { ...given, id: open?.id ?? id, k: 'ask', state: 'open' };
    finishTexts(session);
    // The agent tells it anew, in its own words.
    if (open) replace(session, readItem(item) as SessionItem);
    else add(session, item);
  },

  answered(session, { reqId, state, scope, by, answers }) {
    const open = session.items.find((item): item is AskItem => item.k === 'ask' && item.reqId === reqId && item.state === 'open');
    if (!open) return;
    const given = { state, ...(scope === 'session' && { scope }), ...(by !== undefined && { by }) };
    replace(session, readItem({ ...open, ...given, ...(isRecord(answers) && { answers: textValuesOf(answers) }) }) as SessionItem);
  },

  result(session, { ok, interrupted, durationMs }, id) {
    settle(session);
    add(session, { id, k: 'result', ok, interrupted, durationMs });
  },

  sys: (session, { text }, id) => add(session, { id, k: 'sys', text }),

  pin(session, { c }) {
    const item = readBoardItem(Object(c));
    if (item.cid && session.context.every(({ cid }) => cid !== item.cid)) session.context = [...session.context, item];
  },

  unpin(session, { cid }) {
    session.context = session.context.filter((item) => item.cid !== cid);
  },

  agent(session, { claudeSessionId }) {
    session.claudeSessionId = wordOf(claudeSessionId);
  },

  commands(session, { commands }) {
    session.commands = readCommands(commands);
  },

  end(session) {
    settle(session);
    session.status = 'ended';
  },
};

/** What it does to a session is the same in every window. One that this version does not know only counts. */
export function applyOperation(session: Session, operation: SessionOperation): void {
  const { o, id, seq } = operation;
  session.seq = numberOrZero(seq);
  session.last = wordOf(id);
  if (Object.hasOwn(changes, o)) changes[o as OperationName](session, operation, wordOf(id));
}

/** Says which of two hosts took the session over last: that one has it, in whatever order the messages came. */
export const isLater = (one: Session['taken'], other: Session['taken']): boolean =>
  one !== undefined && (!other || one.seq > other.seq || (one.seq === other.seq && one.id > other.id));

function takeOver(session: Session, host: unknown, id: string): void {
  settle(session);
  const next = readParticipant(host);
  session.host = next;
  // What nobody has allowed on this machine yet.
  session.queue = session.queue.map(({ approved: _, ...prompt }) => (prompt.by.key === next.key ? prompt : { ...prompt, approved: false }));
  session.taken = { seq: session.seq, id };
  session.status = 'idle';
}

/** The turn is over: nothing of it goes on, and nobody waits for an answer any more. */
function settle(session: Session): void {
  finishTexts(session);
  session.items = session.items.map((item) => (item.k === 'ask' && item.state === 'open' ? { ...item, state: 'stale' } : item));
  if (session.status === 'running') session.status = 'idle';
}

function finishTexts(session: Session): void {
  if (session.items.some((item) => item.k === 'text' && item.live))
    session.items = session.items.map((item) => (item.k === 'text' && item.live ? { ...item, live: false } : item));
}

function add(session: Session, given: Record<string, unknown>): void {
  const item = readItem(given);
  if (item) session.items = [...session.items, item];
}

function replace(session: Session, item: SessionItem): void {
  session.items = session.items.map((old) => (old.id === item.id ? item : old));
}
