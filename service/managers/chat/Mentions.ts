import { randomUUID } from 'node:crypto';
import type { AgentStatus, ChatMessage, ForVeka, HandoffMessage, HandoffReport } from '#contract/rooms/chat.ts';
import { escapedForChat } from '#contract/rooms/chat-markup.ts';
import { Assistant } from '../../ai/assistant/Assistant.ts';
import { Requests } from '../../ai/Requests.ts';
import type { RoomSocket } from '../../rooms/Rooms.ts';
import type { Service } from '../../Service.ts';
import { Chats, vekaAuthor } from './Chats.ts';

/** How many messages before the question the model reads. */
const heard = 40;

interface Handoff {
  readonly id: string;
  /** The date of the oldest message that it may draw on. */
  readonly since: number;
}

/** Answers those who write to "@veka" in a team chat, where all can read it. */
export class Mentions {
  /** The projects in whose chat Veka works on an answer. */
  private readonly running = new Set<string>();
  /** The last request of each window that it has not reported yet. */
  private readonly handoffs = new WeakMap<RoomSocket, Handoff>();

  constructor(private readonly service: Service) {}

  async answer(socket: RoomSocket, asked: ChatMessage, { reqid, context, selected = [], can }: ForVeka): Promise<void> {
    const { rooms } = this.service;
    const { projectId } = socket.data;
    const tell = (state: AgentStatus['state']) => rooms.tell(projectId, { cmd: 'teamchatagent', state });
    if (this.running.has(projectId)) {
      rooms.answer(socket, { cmd: 'teamchatagent', state: 'busy' });
      return;
    }
    this.running.add(projectId);
    const before = this.before(projectId, asked.id);
    const handoff = randomUUID();
    const since = this.service.use(Chats).oldestOf(projectId, [...before, asked]);
    this.handoffs.set(socket, { id: handoff, since });
    let functions: HandoffMessage['functions'];
    const hand = (state: HandoffMessage['state']) =>
      rooms.answer(socket, { cmd: 'teamchathandoff', handoff, state, ...(state === 'end' && functions && { functions }) });
    const question =
      chatMessageText(asked.message)
        .replace(/@veka\b[,:]?\s*/gi, '')
        .trim() || 'What do you say to this?';
    // What the question is about stands among the rest of the board.
    const about = new Set([context?.pointed, ...(context?.selected ?? [])].flatMap((each) => each?.cid ?? []).concat(selected));
    const pointedAt = Array.from(about, (cid) => ({ cid, componentType: '', componentLabel: '', canModify: false }));
    const query = { reqid, question, sessionid: '', can, selected: pointedAt, chat: before.map(lineOf).join('\n') };
    await this.service.use(Requests).answer(socket, 'teamchatagent', { reqid, prompt: question }, async (asking) => {
      tell('start');
      hand('start');
      try {
        const reply = await this.service.use(Assistant).reply(socket, asking, query);
        functions = reply.functions;
        this.say(socket, since, { message: escapedForChat(reply.answer ?? 'I am on it.') });
        tell('end');
        return {};
      } catch (error) {
        tell('failed');
        throw error;
      } finally {
        hand('end');
      }
    });
    this.running.delete(projectId);
  }

  /** What was made for a request is shown to all. A window reports once, and only its own. */
  report(socket: RoomSocket, { handoff, components, problem }: HandoffReport): void {
    const { id, since } = this.handoffs.get(socket) ?? {};
    if (since === undefined || id !== handoff) return;
    this.handoffs.delete(socket);
    if (problem) this.say(socket, since, { message: escapedForChat(problem) });
    const place = socket.data.caller.project(socket.data.projectId).drawingType === 'mindcove' ? 'board' : 'page';
    if (components.length > 0) this.say(socket, since, { message: `On the ${place}:`, components });
  }

  /** Whoever is invited while she answers may not read all that she knows. */
  private say(socket: RoomSocket, since: number, content: Pick<ChatMessage, 'message' | 'components'>): void {
    const { rooms } = this.service;
    const chats = this.service.use(Chats);
    const { projectId, caller } = socket.data;
    const said = { id: randomUUID(), ...content, halvoro: true, createDate: new Date().toISOString() };
    const { username: creator, firstName: creatorFirstName } = caller.user;
    chats.add(projectId, { ...said, creator, creatorFirstName }, since);
    for (const window of rooms.joined)
      if (window.data.projectId === projectId && chats.mayRead(window.data.caller.user, projectId, since))
        rooms.answer(window, { cmd: 'textmsg', ...said, ...vekaAuthor });
  }

  private before(projectId: string, id: string): ChatMessage[] {
    const { messages } = this.service.use(Chats).historyForAll(projectId);
    return messages.filter((message) => message.id !== id).slice(-heard);
  }
}

const lineOf = ({ creatorFirstName, message }: ChatMessage) => `${creatorFirstName}: ${chatMessageText(message)}`;

/** What a message of the chat says, without its links and signs. */
export const chatMessageText = (markup: string) =>
  markup.replace(/<[^<>]*>/g, '').replace(/&(?:amp|lt|gt|quot|#x27|#x60|#x3D);/g, (entity) => signs[entity] ?? entity);

const signs: Record<string, string> = {
  '&amp;': '&',
  '&lt;': '<',
  '&gt;': '>',
  '&quot;': '"',
  '&#x27;': "'",
  '&#x60;': '`',
  '&#x3D;': '=',
};
