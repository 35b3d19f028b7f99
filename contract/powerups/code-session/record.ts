import { cutText } from '../../cut-text.ts';
import { isRecord } from '../../plain-data.ts';
import { decodeDocument, encodeDocument } from '../document.ts';

/** Somebody who takes part. The key follows from the sign-in name and does not show it. */
export interface SessionParticipant {
  readonly key: string;
  readonly name: string;
  readonly color: string;
}

/** Something on the board that a prompt names. */
export interface MentionedItem {
  readonly cid: string;
  readonly label: string;
  readonly type: string;
}

export interface QueuedPrompt {
  readonly id: string;
  readonly by: SessionParticipant;
  readonly text: string;
  readonly mentions: readonly MentionedItem[];
  /** False while it waits for the host. */
  approved?: boolean;
}

/** What the agent can be told after a "/". */
export interface AgentCommand {
  readonly lead: string;
  readonly description: string;
  readonly builtin?: boolean;
}

export type Input = Readonly<Record<string, unknown>>;

interface Of<Kind extends string> {
  readonly id: string;
  readonly k: Kind;
}

export interface TextItem extends Of<'text'> {
  text: string;
  live: boolean;
}
export interface PromptItem extends Of<'prompt'> {
  readonly by: SessionParticipant;
  readonly text: string;
  readonly at?: number;
}
export interface ToolItem extends Of<'tool'> {
  readonly toolId: string;
  readonly name: string;
  readonly input?: Input;
  readonly output?: string;
  readonly summary: string;
  /** Nothing while it runs. */
  readonly ok: boolean | null;
}
export type AskState = 'open' | 'allowed' | 'denied' | 'answered' | 'stale';
export interface AskItem extends Of<'ask'> {
  readonly reqId: string;
  /** "question", "plan", or any other for a permission. */
  readonly kind: string;
  readonly tool: string;
  readonly input?: Input;
  readonly summary: string;
  readonly description: string;
  state: AskState;
  scope?: 'session';
  by?: string;
  answers?: Readonly<Record<string, string>>;
}
export interface ResultItem extends Of<'result'> {
  readonly ok: boolean;
  readonly interrupted: boolean;
  readonly durationMs: number;
}
export interface ErrorItem extends Of<'error'> {
  readonly text: string;
  readonly fatal: boolean;
}
export type SessionItem = (Of<'sys'> & { readonly text: string }) | PromptItem | TextItem | ToolItem | AskItem | ResultItem | ErrorItem;

export type SessionMode = 'local' | 'cloud';
export type Repository = Readonly<Record<string, unknown>> & { readonly fullName: string };

/** A coding agent at work, as every window knows it and as it is stored. */
export interface Session {
  /** The number of the last operation, and its id. */
  seq: number;
  last?: string;
  /** The operation by which the host has become that. */
  taken?: { readonly seq: number; readonly id: string };
  mode?: SessionMode;
  status: 'new' | 'idle' | 'running' | 'ended';
  host?: SessionParticipant;
  items: SessionItem[];
  queue: QueuedPrompt[];
  context: MentionedItem[];
  /** The agent's own name for the session, by which it goes on. */
  claudeSessionId?: string;
  repo?: Repository;
  commands?: readonly AgentCommand[];
}

export const usualColor = '#1c7ce2';

export const emptySession = (): Session => ({ seq: 0, status: 'new', items: [], queue: [], context: [] });

/** Names a user alike in every window, and tells no address to whoever reads the board. */
export function participantKey(username: string): string {
  let [low, high] = [0xdeadbeef, 0x41c6ce57];
  for (const character of username.trim().toLowerCase()) {
    const code = character.codePointAt(0) ?? 0;
    low = Math.imul(low ^ code, 2654435761);
    high = Math.imul(high ^ code, 1597334677);
  }
  low = Math.imul(low ^ (low >>> 16), 2246822507) ^ Math.imul(high ^ (high >>> 13), 3266489909);
  high = Math.imul(high ^ (high >>> 16), 2246822507) ^ Math.imul(low ^ (low >>> 13), 3266489909);
  return `u${(high >>> 0).toString(36)}${(low >>> 0).toString(36)}`;
}

// What comes from another window or from a stored board may be anything

export const wordOf = (value: unknown): string => (typeof value === 'string' ? value : '');
export const numberOrZero = (value: unknown): number => (typeof value === 'number' && Number.isFinite(value) ? value : 0);
const inputOf = (value: unknown): { input?: Input } => (isRecord(value) ? { input: value } : {});
const listOf = <Value>(value: unknown, read: (record: Record<string, unknown>) => Value): Value[] =>
  Array.isArray(value) ? value.filter(isRecord).map(read) : [];

export function readParticipant(value: unknown): SessionParticipant {
  const { key, name, color } = Object(value);
  const isColor = /^(?:#[\da-f]{3,8}|var\(--qz-peer-\d\))$/i.test(wordOf(color));
  return { key: wordOf(key), name: cutText(wordOf(name), 80), color: isColor ? color : usualColor };
}

/**
 * Reads a component that a prompt mentions. Its texts are short and on one line: the agent reads them, and whoever allows the prompt sees
 * little more than the label.
 */
export const readBoardItem = ({ cid, label, type }: Record<string, unknown>): MentionedItem => ({
  cid: lineOf(cid),
  label: lineOf(label),
  type: lineOf(type),
});
const lineOf = (value: unknown): string => cutText(wordOf(value).replace(/\s+/g, ' '), 80);

export const readQueued = ({ id, by, text, mentions, approved }: Record<string, unknown>): QueuedPrompt => ({
  id: wordOf(id),
  by: readParticipant(by),
  text: wordOf(text),
  mentions: listOf(mentions, readBoardItem),
  ...(approved === false && { approved }),
});

export const readCommands = (value: unknown): readonly AgentCommand[] =>
  listOf(value, ({ lead, description, builtin }) => ({
    lead: wordOf(lead),
    description: wordOf(description),
    builtin: builtin === true,
  })).filter(({ lead }) => lead.startsWith('/'));

export const readRepository = (value: unknown): Repository | undefined =>
  isRecord(value) && typeof value.fullName === 'string' ? (value as Repository) : undefined;

const askStates: readonly AskState[] = ['open', 'allowed', 'denied', 'answered', 'stale'];

const itemFields: { readonly [Kind in SessionItem['k']]: (given: Record<string, unknown>) => object } = {
  sys: ({ text }) => ({ text: wordOf(text) }),
  prompt: ({ by, text, at }) => ({ by: readParticipant(by), text: wordOf(text), ...(typeof at === 'number' && { at }) }),
  text: ({ text, live }) => ({ text: wordOf(text), live: live === true }),
  tool: ({ toolId, name, input, output, summary, ok }) => ({
    toolId: wordOf(toolId),
    name: wordOf(name),
    ...inputOf(input),
    ...(typeof output === 'string' && { output }),
    summary: wordOf(summary),
    ok: typeof ok === 'boolean' ? ok : null,
  }),
  ask: ({ reqId, kind, tool, input, summary, description, state, scope, by, answers }) => ({
    reqId: wordOf(reqId),
    kind: wordOf(kind),
    tool: wordOf(tool),
    ...inputOf(input),
    summary: wordOf(summary),
    description: wordOf(description),
    state: askStates.find((each) => each === state) ?? 'stale',
    ...(scope === 'session' && { scope }),
    ...(typeof by === 'string' && { by }),
    ...(isRecord(answers) && { answers: textValuesOf(answers) }),
  }),
  result: ({ ok, interrupted, durationMs }) => ({
    ok: ok === true,
    interrupted: interrupted === true,
    durationMs: numberOrZero(durationMs),
  }),
  error: ({ text, fatal }) => ({ text: wordOf(text), fatal: fatal === true }),
};

/** Reads an item of a session; undefined for a kind that this version does not know. */
export function readItem(given: Record<string, unknown>): SessionItem | undefined {
  const { id, k } = given;
  if (typeof id !== 'string' || typeof k !== 'string' || !Object.hasOwn(itemFields, k)) return undefined;
  return { id, k, ...itemFields[k as SessionItem['k']](given) } as SessionItem;
}

export const textValuesOf = (record: Readonly<Record<string, unknown>>): Record<string, string> =>
  Object.fromEntries(Object.entries(record).map(([name, value]) => [name, String(value)]));

/** Reads a session; undefined for a value that is none. */
export function readSession(value: unknown): Session | undefined {
  if (!isRecord(value) || !Array.isArray(value.items)) return undefined;
  const { mode, status, host, repo, claudeSessionId, last, taken, commands } = value;
  const repository = readRepository(repo);
  const { seq, id } = Object(taken);
  return {
    seq: Math.max(0, Math.trunc(numberOrZero(value.seq))),
    ...(typeof last === 'string' && { last }),
    ...(isRecord(taken) && { taken: { seq: numberOrZero(seq), id: wordOf(id) } }),
    ...((mode === 'local' || mode === 'cloud') && { mode }),
    status: status === 'idle' || status === 'running' || status === 'ended' ? status : 'new',
    ...(isRecord(host) && { host: readParticipant(host) }),
    items: value.items.filter(isRecord).flatMap((item) => readItem(item) ?? []),
    queue: listOf(value.queue, readQueued),
    context: listOf(value.context, readBoardItem),
    ...(typeof claudeSessionId === 'string' && claudeSessionId && { claudeSessionId }),
    ...(repository && { repo: repository }),
    ...(Array.isArray(commands) && { commands: readCommands(commands) }),
  };
}

/** Reads a session from the text that its component stores; undefined for a text that is none. */
export function decodeSession(text: string): Session | undefined {
  try {
    return readSession(decodeDocument(text));
  } catch {
    return undefined;
  }
}

/** The most letters that are stored of what an open request wants. */
const mostStored = 1500;

/** What lies on the board: one-line steps, without code, commands and what they have answered. The same text for the same session. */
export function storedSession(given: Session): string {
  const { commands: _, ...session } = readSession(given) ?? given;
  return encodeDocument({ ...session, items: session.items.map(storedItem) });
}

function storedItem(item: SessionItem): object {
  if (item.k === 'tool') {
    const { id, k, toolId, name, summary, ok } = item;
    return { id, k, toolId, name, summary: name === 'Bash' ? '' : summary, ok };
  }
  if (item.k !== 'ask' || item.kind === 'question') return item;
  const { input, ...rest } = item;
  return item.state === 'open' && input ? { ...rest, input: clipped(input) } : rest;
}

/** The long texts of an input are cut, the later ones first, until it is short enough. */
function clipped(input: Input): Input {
  let left = mostStored - 2;
  const kept: [string, unknown][] = [];
  for (const [name, value] of Object.entries(input)) {
    const room = left - JSON.stringify(name).length - 2;
    const cut = typeof value === 'string' ? fitting(value, room) : value;
    const length = JSON.stringify(cut)?.length ?? 0;
    if (length > room || length === 0) break;
    kept.push([name, cut]);
    left = room - length;
  }
  return Object.fromEntries(kept);
}

/** The beginning of the text that has at most so many letters as JSON. */
function fitting(text: string, most: number): string {
  let cut = text.slice(0, Math.max(0, most - 2));
  while (cut && JSON.stringify(cut).length > most) cut = cut.slice(0, Math.min(cut.length - 1, Math.floor(cut.length * 0.9)));
  return cut;
}

/** The stored form lacks what a window that was there still knows. */
export function keepDetails(from: Session | undefined, to: Session): void {
  if (!from || from === to) return;
  const known = new Map(from.items.map((item) => [item.id, item]));
  to.commands ??= from.commands ?? [];
  to.items = to.items.map((item) => {
    const old = known.get(item.id);
    if (!old || (item.k !== 'tool' && item.k !== 'ask') || old.k !== item.k) return item;
    const { input = item.input, summary } = old;
    const output = item.k === 'tool' && old.k === 'tool' ? (item.output ?? old.output) : undefined;
    return {
      ...item,
      ...((item.input ?? input) && { input: item.input ?? input }),
      ...(output !== undefined && { output }),
      summary: item.summary || summary,
    };
  });
}
