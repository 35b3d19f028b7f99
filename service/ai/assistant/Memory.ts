import type { ModelMessage } from 'ai';

/** The windows whose conversations are remembered. */
const mostSessions = 1000;

/** What was said before in a conversation, wherever it is kept. */
export interface Past {
  /** The numbers by which it speaks of components, by their `cid`. They stay, so that what was said keeps its meaning. */
  readonly numbers: Map<string, number>;
  /** The last turns that fit into so many tokens. */
  recall(tokens: number): ModelMessage[];
  add(turn: readonly ModelMessage[]): void;
}

interface Session {
  said: readonly ModelMessage[];
  readonly numbers: Map<string, number>;
}

/** What was said in each conversation. A user knows only their own, by the session that the window names. */
export class Memory {
  private readonly sessions = new Map<string, Session>();

  of(username: string, session: string): Past {
    const key = keyOf(username, session);
    const known = this.sessions.get(key) ?? { said: [], numbers: new Map() };
    // The one that nobody has used for longest is the first.
    this.sessions.delete(key);
    this.sessions.set(key, known);
    const [oldest] = this.sessions.keys();
    if (this.sessions.size > mostSessions && oldest) this.sessions.delete(oldest);
    return {
      numbers: known.numbers,
      recall: (tokens) => lastTurns(known.said, tokens),
      add(turn) {
        known.said = [...known.said, ...turn].slice(-40);
      },
    };
  }

  forget(username: string, session: string): void {
    this.sessions.delete(keyOf(username, session));
  }
}

const keyOf = (username: string, session: string) => `${username.toLowerCase()} ${session}`;

function lastTurns(said: readonly ModelMessage[], tokens: number): ModelMessage[] {
  let start = said.length;
  let left = tokens;
  for (const [index, message] of [...said.entries()].reverse()) {
    const { role, content } = message;
    left -= tokensIn(content);
    // The beginning of a long document is better than nothing.
    if (left < 0 && role === 'user' && typeof content === 'string' && left + tokensIn(content) > 500)
      return [{ role, content: cutTo(left + tokensIn(content), content) }, ...said.slice(index + 1)];
    if (left < 0) break;
    if (role === 'user') start = index;
  }
  return said.slice(start);
}

/** Estimates the tokens of a content: about as many as a model counts, and rather more. */
export const tokensIn = (content: unknown): number =>
  Math.ceil(Buffer.byteLength(typeof content === 'string' ? content : JSON.stringify(content)) / 3);

/** The beginning of a text that fits into so many tokens. */
export function cutTo(tokens: number, text: string): string {
  if (tokensIn(text) <= tokens) return text;
  const cut = Buffer.from(text)
    .subarray(0, tokens * 3)
    .toString()
    .replace(/\uFFFD$/, '');
  return `${cut.slice(0, Math.max(cut.lastIndexOf('\n'), cut.length - 200))}\n(The rest is left out.)`;
}
