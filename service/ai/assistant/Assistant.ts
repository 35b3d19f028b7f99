import type { AssistantNews, Question } from '../../../contract/ai/assistant.ts';
import type { RoomSocket } from '../../rooms/Rooms.ts';
import type { Service } from '../../Service.ts';
import { instructionsOf } from '../kinds.ts';
import { withContent } from '../Model.ts';
import { type Asking, Requests } from '../Requests.ts';
import { contentOf } from './content.ts';
import { Memory, tokensIn } from './Memory.ts';

/** A model has at least 4,096 tokens for all; what is left of these takes the instructions and the answer. */
const room = { content: 1300, all: 2700 };

/** So often a window hears how far the answer is, in milliseconds. */
const pause = 50;

/** Veka, who answers in the chat of a window. */
export class Assistant {
  private readonly memory = new Memory();
  private readonly turns = new WeakMap<RoomSocket, string>();

  constructor(private readonly service: Service) {}

  /** One turn. The window hears the answer as it grows. */
  async answer(socket: RoomSocket, query: Question): Promise<void> {
    const { reqid } = query;
    this.turns.set(socket, reqid);
    const tell = (news: Partial<AssistantNews>) => this.service.rooms.answer(socket, { cmd: 'halvoro', reqid, ...news });
    const data = { ...query, prompt: query.question };
    await this.service.use(Requests).answer(socket, 'halvoro', data, async (asking) => ({
      data: { answer: await this.talk(asking, query, (text) => tell({ text })) },
    }));
  }

  cancel(socket: RoomSocket): void {
    this.service.use(Requests).cancel(socket, this.turns.get(socket) ?? '');
  }

  forget(username: string, session: string): void {
    this.memory.forget(username, session);
  }

  private async talk(asking: Asking, query: Question, tell: (text: string) => void): Promise<string> {
    const { caller, model, signal } = asking;
    const { username } = caller.user;
    const { sessionid, question, userPrompt = question, modeltype, instructions: more } = query;
    const { instructions } = await instructionsOf('assistant');
    const words = withContent({ words: question, content: contentOf(query, room.content) });
    const history = this.memory.recall(username, sessionid, room.all - tokensIn(words));
    const request = { instructions: [instructions, more].filter(Boolean).join('\n\n'), model: modeltype, signal };
    let text = '';
    let told = 0;
    for await (const said of model.talk({ ...request, history: [...history, { role: 'user', content: words }] })) {
      if (said.type !== 'text') continue;
      text += said.text;
      if (performance.now() - told < pause || !text.trim()) continue;
      told = performance.now();
      tell(text);
    }
    // What the question was about comes anew with the next one.
    this.memory.add(username, sessionid, [
      { role: 'user', content: userPrompt },
      { role: 'assistant', content: text },
    ]);
    return text;
  }
}
