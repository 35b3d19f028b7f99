import type { ModelMessage } from 'ai';
import type { AssistantNews, AssistantReply, Question } from '#contract/ai/assistant.ts';
import type { WindowCall, WindowCalls } from '#contract/ai/hands.ts';
import { picturesToken } from '#contract/ai/pictures-token.ts';
import { Refusal } from '../../Refusal.ts';
import { type Model, withContent } from '../Model.ts';
import { tooLong, unusable } from '../problems.ts';
import { searchWeb, webSearchToken } from '../search.ts';
import { instructionsOf } from '../writers.ts';
import { contentOf } from './content.ts';
import type { Hands } from './Hands.ts';
import { cutTo, Memory, tokensIn } from './Memory.ts';
import { actionsFor } from './window-actions.ts';

/** So often a window hears how far the answer is, in milliseconds. */
const pause = 50;

/** What the model may need for its instructions and its answer, in tokens. */
const answerRoom = 1400;

/** Who asks which model. */
export interface Talker {
  readonly model: Pick<Model, 'context' | 'talk'>;
  readonly signal: AbortSignal;
  /** Whose conversation it is. */
  readonly username: string;
}

/** Where the conversation goes on. */
interface Place {
  tell(news: Partial<AssistantNews>): void;
  /** What the user has sent along, if anything. */
  picture?(): Promise<Uint8Array | undefined>;
  /** What can be done there besides talking. `room` is for what the model reads, in tokens. */
  handsFor(room: number): Pick<Hands, 'work'>;
  /** Names the instructions. */
  readonly place?: string;
  /** The last turns that fit into so many tokens, where somebody else keeps them: then the question names no session. */
  recall?(tokens: number): ModelMessage[];
}

/** Answers questions, and remembers what was said. */
export class Talking {
  readonly memory = new Memory();

  async answer(
    { model, signal, username }: Talker,
    query: Question,
    { tell, picture: readPicture, handsFor, place = 'assistant', recall }: Place,
  ): Promise<AssistantReply> {
    const { sessionid, question, userPrompt: asked = question, modeltype, instructions: skill, brandKit } = query;
    const more = [skill, brandKit?.instructions].filter(Boolean).join('\n\n');
    const { instructions } = await instructionsOf(place);
    const userPrompt = asked.replaceAll(webSearchToken, '').replaceAll(picturesToken, '').trim();
    const web = asked.includes(webSearchToken) ? await this.search(userPrompt, signal, tell) : undefined;
    const room = (await model.context({ model: modeltype, signal })) - answerRoom - tokensIn(userPrompt);
    if (room < 0) throw new Refusal(tooLong);
    const document = question.startsWith(asked) ? question.slice(asked.length).trim() : question;
    // A document needs the room more than what was said before.
    const share = room * (document ? 0.9 : 0.6);
    if (tokensIn(document) > share) for (const phase of ['start', 'end'] as const) tell({ step: { phase, ...onlyTheBeginning } });
    const about = contentOf({ ...query, web }, document, share);
    const closest = document || query.reference || web || query.content || isOfPage.test(userPrompt) ? about : '';
    const done = await handsFor(room).work(userPrompt, closest);
    if (done && done.found === undefined) {
      this.remember(username, sessionid, userPrompt, toldOf(done));
      return done;
    }
    const words = withContent({ words: userPrompt, content: done?.found ? cutTo(share, done.found) : about });
    const picture = await readPicture?.();
    const content = picture ? [{ type: 'text', text: words } as const, { type: 'image', image: picture } as const] : words;
    // What was found says it all; a small model would mix it with what was said before.
    const left = room - tokensIn(words);
    const history = done ? [] : (recall?.(left) ?? this.memory.recall(username, sessionid, left));
    const request = { instructions: [instructions, more].filter(Boolean).join('\n\n'), model: modeltype, signal };
    let text = '';
    let told = 0;
    for await (const said of model.talk({ ...request, history: [...history, { role: 'user', content }] })) {
      if (said.type !== 'text') continue;
      text += said.text;
      if (performance.now() - told < pause || !text.trim()) continue;
      told = performance.now();
      tell({ text });
    }
    if (!text.trim()) throw new Refusal(unusable);
    this.remember(username, sessionid, userPrompt, text);
    const actions = place === 'assistant' && !done ? actionsFor(userPrompt) : [];
    const functions = [...(done?.functions ?? []), ...(actions.length > 0 ? [{ name: 'actions', result: { actions } }] : [])];
    return { answer: text, ...(functions.length > 0 && { functions }) };
  }

  /** What the question was about comes anew with the next one. */
  private remember(username: string, session: string, question: string, answer: string): void {
    if (session)
      this.memory.add(
        username,
        session,
        [question, answer].map((content, index) => ({ role: index ? 'assistant' : 'user', content })),
      );
  }

  private async search(words: string, signal: AbortSignal, tell: (news: Partial<AssistantNews>) => void): Promise<string> {
    const [step, start] = [{ stepId: 'web', label: 'Searching the web' }, performance.now()];
    tell({ step: { phase: 'start', ...step } });
    let ok = false;
    try {
      const found = await searchWeb(words, signal);
      ok = true;
      return found;
    } finally {
      tell({ step: { phase: 'end', ...step, ok, elapsedMs: performance.now() - start } });
    }
  }
}

/** What an answer says, and what the window was to do, in words: a small model repeats whatever else it finds in what it said before. */
export const toldOf = ({ answer, functions = [] }: Pick<AssistantReply, 'answer' | 'functions'>): string =>
  [answer, ...functions.map(wordsFor)].filter(Boolean).join('\n');

function wordsFor({ name, result }: WindowCall): string {
  const { items = [], words = '' } = Object(result) as Partial<WindowCalls['plan'] & WindowCalls['change']>;
  const titles = items.map(({ title }) => title).join(', ');
  if (name === 'plan') return `Here is a plan: ${titles}.`;
  if (name === 'create') return `I am making: ${titles}.`;
  if (name === 'create_project' && Object(result).data) return `I am starting the project “${Object(result).data.projectTitle}”.`;
  if (name === 'send_support_email') return String(result);
  if (name === 'ask') return 'I have a few quick questions first.';
  return name === 'change' ? `I am changing what is selected: ${words}.` : '';
}

/** "A kanban board from these notes", "turn our ideas into a table": what is made of the page, and not only put on it. */
const isOfPage =
  /\b(?:from|of|out of|with|using|turn|convert|put|make)\s+(?:all\s+)?(?:these|those|this|the|my|our)\s+(?:(?:sticky|open|new)\s+)?(?:notes|stickies|ideas|points|cards|(?:white)?board|page)(?=\s*(?:$|[.,!?]|(?:above|and|as|by|for|here|in|into|on|that|to|with)\b))/i;

const onlyTheBeginning = {
  stepId: 'beginning',
  label: 'Reads only the beginning of the document',
  ok: false,
  summary: 'The model holds no more at a time. Its server can be given a larger context.',
};
