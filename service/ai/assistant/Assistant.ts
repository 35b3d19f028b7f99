import { z } from 'zod';
import type { AssistantNews, AssistantReply, Intent, Question } from '../../../contract/ai/assistant.ts';
import type { WindowCall, WindowCalls } from '../../../contract/ai/hands.ts';
import { Refusal } from '../../Refusal.ts';
import { askWindow } from '../../rooms/ask-window.ts';
import type { RoomSocket } from '../../rooms/Rooms.ts';
import type { Service } from '../../Service.ts';
import { instructionsOf } from '../kinds.ts';
import { withContent } from '../Model.ts';
import { tooLong, unusable } from '../problems.ts';
import { type Asking, type AskingSocket, Requests, tellWindow } from '../Requests.ts';
import { searchWeb, webSearchToken } from '../search.ts';
import { contentOf } from './content.ts';
import { DashboardHands } from './DashboardHands.ts';
import { Hands, type Window } from './Hands.ts';
import { cutTo, Memory, tokensIn } from './Memory.ts';
import { packsFor } from './packs-for.ts';
import { actionsFor } from './window-actions.ts';

/** So often a window hears how far the answer is, in milliseconds. */
const pause = 50;

/** What the model may need for its instructions and its answer, in tokens. */
const answerRoom = 1400;

const intents = z.object({ intent: z.enum(['modify', 'create']) });

/** Reads the picture at an address that the user has named. */
type ReadPicture = (asking: Asking, address: string) => Promise<Uint8Array>;

/** Veka, who answers in the chat of a window. */
export class Assistant {
  private readonly memory = new Memory();
  /** The last turn of each window, until nobody needs to hear of its end any more. */
  private readonly turns = new WeakMap<AskingSocket, string>();

  constructor(private readonly service: Service) {}

  /** One turn in the window of a project, which hears the answer as it grows. */
  answer(socket: RoomSocket, query: Question, readPicture: ReadPicture): Promise<void> {
    return this.take(socket, query, (asking, tell) => {
      const ask: Window['ask'] = (name, fields) => askWindow(socket, name, fields, asking.signal);
      const { attachedImageUrl: address } = query;
      const picture = async () => (address ? readPicture(asking, address) : undefined);
      const window: Window = { ask, tell: (step) => tell({ step }), picture };
      return this.talk(asking, query, tell, readPicture, (room) => new Hands(asking, query, window, room));
    });
  }

  /** The same on a dashboard, which shows in a word what the assistant does. */
  answerDashboard(socket: AskingSocket, query: Question, showTool: (label: string) => void): Promise<void> {
    return this.take(socket, query, async (asking, tell) => {
      const { username } = asking.caller.user;
      const [question, answer] = this.memory.recall(username, query.sessionid, 100_000).slice(-2);
      const before = answer ? ([String(question?.content), String(answer.content)] as const) : undefined;
      const hands = new DashboardHands(asking, query, before);
      const work = async (words: string) => {
        showTool('Thinking');
        const done = await hands.work(words);
        if (!done) showTool('Writing');
        return done;
      };
      const reply = await this.talk(asking, query, tell, undefined, () => ({ work }), 'dashboard');
      const uipacks = reply.functions ? [] : packsFor(asking.caller, query.question);
      return { ...reply, ...(uipacks.length > 0 && { uipacks }) };
    });
  }

  private async take(
    socket: AskingSocket,
    query: Question,
    work: (asking: Asking, tell: (news: Partial<AssistantNews>) => void) => Promise<AssistantReply>,
  ): Promise<void> {
    const { reqid } = query;
    this.turns.set(socket, reqid);
    const tell = (news: Partial<AssistantNews>) => tellWindow(socket, { cmd: 'halvoro', reqid, ...news });
    const answer = async (asking: Asking) => ({ data: { ...(await work(asking, tell)) } });
    await this.service.use(Requests).answer(socket, 'halvoro', { ...query, prompt: query.question }, answer);
  }

  /** An answer for a chat in which several people talk, and what the window of who asked is to do. */
  reply(socket: RoomSocket, asking: Asking, query: Question): Promise<AssistantReply> {
    const ask: Window['ask'] = (name, fields) => askWindow(socket, name, fields, asking.signal);
    return this.talk(
      asking,
      query,
      () => {},
      undefined,
      (room) => new Hands(asking, query, { ask, tell: () => {} }, room),
    );
  }

  /** Whether a question is about what is selected. It costs nothing, and who cannot tell says that it is not. */
  async classify(socket: RoomSocket, reqid: string, words: string): Promise<void> {
    const { model } = this.service.use(Requests);
    const { instructions, examples } = await instructionsOf('intent');
    const signal = AbortSignal.timeout(5000);
    const said = await model
      .fill(intents, { instructions, examples, words: words.slice(0, 1000), signal })
      .catch((): { answer: { intent: Intent } } => ({ answer: { intent: 'create' } }));
    this.service.rooms.answer(socket, { cmd: 'halvoro', reqid, ...said.answer });
  }

  cancel(socket: AskingSocket): void {
    this.service.use(Requests).cancel(socket, this.turns.get(socket) ?? '');
  }

  forget(username: string, session: string): void {
    this.memory.forget(username, session);
  }

  /** Tells the channel that is set up. Whether that hears it is nobody's matter here. */
  async notify(socket: RoomSocket): Promise<void> {
    const { QZ_SLACK_HOOK: hook } = process.env;
    if (!hook || !this.turns.delete(socket)) return;
    const { caller, projectId } = socket.data;
    const text = `Veka has answered ${caller.user.firstName} in “${caller.project(projectId).title}”.`;
    const headers = { 'content-type': 'application/json' };
    await fetch(hook, { method: 'POST', headers, body: JSON.stringify({ text }), signal: AbortSignal.timeout(10_000) }).catch(() => {});
  }

  private async talk(
    asking: Asking,
    query: Question,
    tell: (news: Partial<AssistantNews>) => void,
    readPicture: ReadPicture | undefined,
    handsFor: (room: number) => Pick<Hands, 'work'>,
    place = 'assistant',
  ): Promise<AssistantReply> {
    const { caller, model, signal } = asking;
    const { username } = caller.user;
    const { sessionid, question, userPrompt: asked = question, modeltype, attachedImageUrl, instructions: skill, brandKit } = query;
    const more = [skill, brandKit?.instructions].filter(Boolean).join('\n\n');
    const { instructions } = await instructionsOf(place);
    const userPrompt = asked.replaceAll(webSearchToken, '').trim();
    const web = asked.includes(webSearchToken) ? await this.search(userPrompt, signal, tell) : undefined;
    const room = (await model.context({ model: modeltype, signal })) - answerRoom - tokensIn(userPrompt);
    if (room < 0) throw new Refusal(tooLong);
    const document = question.startsWith(asked) ? question.slice(asked.length).trim() : question;
    // A document needs the room more than what was said before.
    const share = room * (document ? 0.9 : 0.6);
    if (tokensIn(document) > share) for (const phase of ['start', 'end'] as const) tell({ step: { phase, ...onlyTheBeginning } });
    const about = contentOf({ ...query, web }, document, share);
    const closest = document || query.reference || web ? about : '';
    const done = await handsFor(room).work(userPrompt, closest);
    if (done && done.found === undefined) {
      const told = [done.answer, ...(done.functions ?? []).map(toldOf)];
      this.remember(username, sessionid, userPrompt, told.filter(Boolean).join('\n'));
      return done;
    }
    const words = withContent({ words: userPrompt, content: done?.found ? cutTo(share, done.found) : about });
    const picture = attachedImageUrl && (await readPicture?.(asking, attachedImageUrl));
    const content = picture ? [{ type: 'text', text: words } as const, { type: 'image', image: picture } as const] : words;
    // What was found says it all; a small model would mix it with what was said before.
    const history = done ? [] : this.memory.recall(username, sessionid, room - tokensIn(words));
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

/** What the window was to do, in words: a small model repeats whatever else it finds in what it said before. */
function toldOf({ name, result }: WindowCall): string {
  const { items = [], words = '' } = Object(result) as Partial<WindowCalls['plan'] & WindowCalls['change']>;
  const titles = items.map(({ title }) => title).join(', ');
  if (name === 'plan') return `Here is a plan: ${titles}.`;
  if (name === 'create') return `I am making: ${titles}.`;
  if (name === 'create_project' && Object(result).data) return `I am starting the project “${Object(result).data.projectTitle}”.`;
  if (name === 'send_support_email') return String(result);
  if (name === 'ask') return 'I have a few quick questions first.';
  return name === 'change' ? `I am changing what is selected: ${words}.` : '';
}

const onlyTheBeginning = {
  stepId: 'beginning',
  label: 'Reads only the beginning of the document',
  ok: false,
  summary: 'The model holds no more at a time. Its server can be given a larger context.',
};
