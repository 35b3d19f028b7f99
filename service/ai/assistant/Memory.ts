import type { ModelMessage } from 'ai';

/** About what models take for a picture, in tokens. */
const pictureTokens = 1500;

/** What was said before in a conversation, wherever it is kept. */
export interface Past {
  /** The numbers by which it speaks of components, by their `cid`. They stay, so that what was said keeps its meaning. */
  readonly numbers: Map<string, number>;
  /** The last turns that fit into so many tokens. */
  recall(tokens: number): ModelMessage[];
  add(turn: Turn): void;
}

/** What a user has said, with the picture that they have sent along, and what came of it. */
export interface Turn {
  readonly said: readonly ModelMessage[];
  readonly picture?: Uint8Array | undefined;
}

/** Of turns that come from the last to the first, those that fit into so many tokens, in the order in which they were said. */
export function lastTurns(turns: Iterable<Turn>, tokens: number): ModelMessage[] {
  const kept: (readonly ModelMessage[])[] = [];
  let left = tokens;
  for (const { said, picture } of turns) {
    const fitting = cutTurn(said, picture ? left - pictureTokens : left);
    if (!fitting) break;
    const turn = picture ? withPicture(fitting, picture) : fitting;
    kept.unshift(turn);
    left -= tokensIn(turn);
  }
  return kept.flat();
}

/** The beginning of a long document is better than nothing. */
function cutTurn(said: readonly ModelMessage[], tokens: number): readonly ModelMessage[] | undefined {
  if (tokensIn(said) <= tokens) return said;
  const [question, ...answers] = said;
  const left = tokens - tokensIn(answers);
  return question?.role === 'user' && typeof question.content === 'string' && left > 500
    ? [{ role: 'user', content: cutTo(left - 100, question.content) }, ...answers]
    : undefined;
}

const withPicture = ([question, ...answers]: readonly ModelMessage[], image: Uint8Array): ModelMessage[] => [
  {
    role: 'user',
    content: [
      { type: 'text', text: String(question?.content) },
      { type: 'image', image },
    ],
  },
  ...answers,
];

/** Estimates the tokens of a content: about as many as a model counts, and rather more. */
export const tokensIn = (content: unknown): number =>
  Math.ceil(Buffer.byteLength(typeof content === 'string' ? content : JSON.stringify(content, pictureInWords)) / 3);

/** A picture counts as so many letters, however large its file is. */
function pictureInWords(this: Readonly<Record<string, unknown>>, key: string, value: unknown): unknown {
  return ArrayBuffer.isView(this[key]) ? ' '.repeat(3 * pictureTokens) : value;
}

/** The beginning of a text that fits into so many tokens. */
export function cutTo(tokens: number, text: string): string {
  if (tokensIn(text) <= tokens) return text;
  const cut = Buffer.from(text)
    .subarray(0, tokens * 3)
    .toString()
    .replace(/\uFFFD$/, '');
  return `${cut.slice(0, Math.max(cut.lastIndexOf('\n'), cut.length - 200))}\n(The rest is left out.)`;
}
