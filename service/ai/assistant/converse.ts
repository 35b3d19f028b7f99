import type { ModelMessage, ToolSet } from 'ai';
import type { AssistantNews, AssistantReply } from '#contract/ai/assistant.ts';
import type { WindowCall } from '#contract/ai/hands.ts';
import { type Model, type ModelEvent, withContent } from '../model/Model.ts';
import { ModelRefusal, shortageOf } from '../model/problems.ts';
import { type Past, tokensIn } from './Memory.ts';
import { talkInShape } from './talk-in-shape.ts';

/** The time between two reports of the unfinished answer to the window, in milliseconds. */
const pause = 50;
/** The room that is left for the answer and what it makes, in tokens. */
const answerRoom = 4000;
/** The least that is left for what the words are about, in tokens. */
const leastRoom = 500;
/** The room that a model is taken to have, where nobody knows it, in tokens. */
const usualRoom = 60_000;

/** What the user reads while a tool is called. */
export const labels: Readonly<Record<string, string>> = {
  make: 'Writing',
  edit: 'Drawing',
  write: 'Changing',
  illustrate: 'Drawing pictures',
  arrange: 'Arranging',
  look: 'Reading',
  page: 'Reading another page',
  find: 'Searching the board',
  plan: 'Planning',
  ask: 'Preparing',
};
/** What they read beside that. */
export const details: Readonly<Record<string, string>> = { ask: 'quick questions' };

/** The tools after which the model goes on. After all others nothing more has to be said, unless one has failed. */
const readers: ReadonlySet<string> = new Set(['look', 'find', 'page']);

/** One side of a conversation: the model, what was said before, and whom to tell how far the answer is. */
export interface Talker {
  readonly model: Model;
  readonly signal: AbortSignal;
  readonly past: Past;
  tell(news: Pick<Partial<AssistantNews>, 'text' | 'step'>): void;
}

/** What a model can do in a turn. Nothing happens before the turn has ended: then its window does `calls`. */
export interface Hands {
  readonly tools: ToolSet;
  readonly calls: readonly WindowCall[];
  /** What was done, for an answer without words. */
  readonly summary: string;
}

interface Turn {
  readonly instructions: string;
  /** The user's own. */
  readonly words: string;
  readonly modeltype: string | undefined;
  readonly picture?: Uint8Array | undefined;
  /** A document that they bring into the conversation, where it stays. */
  readonly about?: string;
  /** All that they are about, in so many tokens. */
  content(room: number): string;
  hands(): Hands;
}

/** Models whose server takes no tools. */
const withoutTools = new WeakMap<Model, Set<string>>();

/**
 * One turn of a conversation. The model reads the words as they are, what was said before and what they are about, and answers at once what
 * is to be done. Nothing reads the words besides.
 */
export async function converse(talker: Talker, turn: Turn): Promise<AssistantReply> {
  const { model, signal, past } = talker;
  const { instructions, words, modeltype, picture } = turn;
  const fixed = answerRoom + tokensIn(instructions) + tokensIn(words);
  const limit = await model.limit({ model: modeltype, signal });
  let room = limit === undefined ? usualRoom : limit - fixed;
  // The server may have been given a larger context since it has refused one.
  const triesAgain = room < leastRoom && model.hasRefused(modeltype);
  if (triesAgain) room = usualRoom;
  let seesPast = true;
  const known = withoutTools.get(model) ?? new Set();
  withoutTools.set(model, known);
  for (;;) {
    if (room < leastRoom) {
      const holds = (await model.limit({ model: modeltype, signal })) ?? 0;
      throw tooLittleRoom(fixed, tokensIn(words), holds);
    }
    // What was said has a third for itself, as a table that "that" means may stand there, and all that is left besides.
    const about = turn.content(room - tokensIn(past.recall(room / 3)));
    const before = past.recall(room - tokensIn(about));
    const history = seesPast ? before : before.map(withoutPictures);
    const text = withContent({ words, content: about });
    const content = picture ? [{ type: 'text', text } as const, { type: 'image', image: picture } as const] : text;
    const hands = turn.hands();
    const { tools } = hands;
    const last = new Set(Object.keys(tools).filter((name) => !readers.has(name)));
    const request = { instructions, model: modeltype, signal, tools, last, history: [...history, { role: 'user', content } as const] };
    try {
      const said = await follow(talker, known.has(modeltype ?? '') ? talkInShape(model, request) : model.talk(request));
      if (triesAgain) model.forgetLimit(modeltype);
      if (!said.text && hands.calls.length === 0) throw said.cut ?? new ModelRefusal('unusable');
      const left = said.endsRefused && (hands.calls.length > 0 ? someLeft : allLeft);
      const answer = [said.text || hands.summary, said.cut?.message, left].filter(Boolean).join('\n\n');
      const messages = said.cut ? [{ role: 'assistant', content: answer } as const] : said.messages;
      past.add({ said: [{ role: 'user', content: withContent({ words, content: turn.about ?? '' }) }, ...messages], picture });
      const isSummary = !said.text && !said.cut && !left;
      return { answer, ...(isSummary && { isSummary }), ...(hands.calls.length > 0 && { functions: hands.calls }) };
    } catch (error) {
      if (!(error instanceof ModelRefusal)) throw error;
      const { problem } = error;
      if (problem === 'noTools' && !known.has(modeltype ?? '')) known.add(modeltype ?? '');
      // Another model may have seen what was sent before.
      else if (problem === 'seesNoPictures' && seesPast && !picture) seesPast = false;
      else if (problem === 'tooLong') {
        // The server may have said what it holds.
        const heard = await model.limit({ model: modeltype, signal });
        room = Math.min(room / 2, heard ? heard - fixed : room);
      } else throw error;
    }
  }
}

/** Where the instructions alone are too much, shorter words would not help. */
function tooLittleRoom(fixed: number, words: number, holds: number): ModelRefusal {
  return new ModelRefusal('tooLong', holds > 0 && words < fixed / 4 ? shortageOf(holds, fixed + leastRoom) : undefined);
}

const withoutPictures = (message: ModelMessage): ModelMessage =>
  message.role === 'user' && Array.isArray(message.content)
    ? { ...message, content: message.content.filter(({ type }) => type === 'text') }
    : message;

interface Said {
  readonly text: string;
  readonly messages: readonly ModelMessage[];
  /** The server has ended the answer before the model did. What it had said by then counts. */
  readonly cut?: ModelRefusal;
  /** Its last calls were refused, and it has said nothing since: what it said before is not true. */
  readonly endsRefused: boolean;
}

const someLeft = '**Not all of this was done.** Ask for the rest once more.';
const allLeft = '**This was not done.** Ask for it once more.';

/** Lets the window hear what the model says and does. */
async function follow({ tell }: Talker, talk: AsyncGenerator<ModelEvent>): Promise<Said> {
  const begun = new Map<string, { readonly stepId: string; readonly start: number }>();
  /** Steps whose call was refused, by their tool: the model corrects it, which is the same step. */
  const refused = new Map<string, { readonly stepId: string; readonly start: number }[]>();
  const end = ({ stepId, start }: { readonly stepId: string; readonly start: number }, ok: boolean) =>
    tell({ step: { phase: 'end', stepId, ok, elapsedMs: performance.now() - start } });
  const failed = new Set<string>();
  let [text, since, last] = ['', '', 0];
  let hasAnswers = false;
  let messages: readonly ModelMessage[] = [];
  let cut: ModelRefusal | undefined;
  for await (const said of tellingOfCut(talk)) {
    if (said.type === 'cut') cut = said.reason;
    if (said.type === 'text') {
      // After its tools have answered it begins a new paragraph.
      text += hasAnswers && text ? `\n\n${said.text}` : said.text;
      hasAnswers = false;
      since += said.text;
      if (performance.now() - last < pause || !text.trim()) continue;
      last = performance.now();
      tell({ text });
    }
    const label = said.type === 'begins' && labels[said.tool];
    if (said.type === 'begins' && label) {
      // All that was said before a step stands above it.
      if (text.trim()) tell({ text });
      const again = refused.get(said.tool)?.shift();
      if (!again) tell({ step: { phase: 'start', stepId: said.id, label, detail: details[said.tool] } });
      begun.set(said.id, again ?? { stepId: said.id, start: performance.now() });
    }
    if (said.type === 'result' || said.type === 'failure') {
      const step = begun.get(said.id);
      if (step && said.type === 'result') end(step, true);
      if (step && said.type === 'failure') refused.set(said.tool, [...(refused.get(said.tool) ?? []), step]);
      if (said.type === 'failure') failed.add(said.id);
      hasAnswers = true;
      since = '';
    }
    if (said.type === 'end') messages = said.messages;
  }
  for (const step of [...refused.values()].flat()) end(step, false);
  const answers = messages.findLast(({ role }) => role === 'tool')?.content ?? [];
  const endsRefused =
    !since.trim() && [...answers].some((part) => typeof part === 'object' && 'toolCallId' in part && failed.has(part.toolCallId));
  return { text: text.trim(), messages, endsRefused, ...(cut && { cut }) };
}

async function* tellingOfCut(talk: AsyncGenerator<ModelEvent>): AsyncGenerator<ModelEvent | { type: 'cut'; reason: ModelRefusal }> {
  try {
    yield* talk;
  } catch (error) {
    if (!(error instanceof ModelRefusal) || error.problem !== 'cut') throw error;
    yield { type: 'cut', reason: error };
  }
}
