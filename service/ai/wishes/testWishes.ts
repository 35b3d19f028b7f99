import { io, type Socket } from 'socket.io-client';
import { afterAll, expect, test } from 'vitest';
import type { AIAnswer } from '#contract/ai/requests.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { type ClientEvents, joinString, type ServerEvents } from '#contract/rooms/room.ts';
import { startTestService } from '../../startTestService.ts';
import { startTestModel } from '../model/startTestModel.ts';

/** One row of a table: in a component that has this, somebody wishes that, a strong model answers so, and then the component has this. */
interface Wish {
  /** The class of the component, or the `aitype`. */
  readonly in: string;
  /** What the component tells of itself, where it is to be changed. */
  readonly has?: unknown;
  readonly wish: string;
  /** What windows send besides. */
  readonly with?: object;
  /** An answer before, which has the wrong form, and what the model hears of it. */
  readonly first?: readonly [answer: object, reason: string];
  /** A list is one of changes, under the title that is there. */
  readonly answer: object;
  /** The content that arrives; where that is a text, or several fields, all of them by their names. */
  readonly becomes?: object;
  /** What the user reads besides, or instead. */
  readonly problem?: string;
}

/** Sends all wishes of a table to a running service, whose model is played by the table. Whoever wishes is in Tokyo. */
export async function testWishes(wishes: readonly Wish[]): Promise<void> {
  const answers: object[] = [];
  const model = await startTestModel(() => JSON.stringify(answers.shift() ?? {}));
  process.env.QZ_AI = model.url;
  const service = await startTestService();
  const user = await service.signUp('ada@example.com');
  await service
    .manager<QZ_ProjectManager>('QZ_ProjectManager')
    .create(user, { id: 'board', title: 'Board', projectType: 'uidrawing', drawingType: 'mindcove' });
  const auth = { username: user.username, password: user.password, timeZone: 'Asia/Tokyo' };
  const socket: Socket<ServerEvents, ClientEvents> = io(service.url, { auth, transports: ['websocket'], forceNew: true });
  await socket.emitWithAck('adduser', joinString(crypto.randomUUID(), user.username, 'board'));
  afterAll(async () => {
    socket.disconnect();
    await service.close();
    model.close();
  });

  const ask = ({ in: asked, has: present, wish, with: more }: Wish) =>
    new Promise<AIAnswer>((resolve, reject) => {
      const reqid = crypto.randomUUID();
      const data = { reqid, prompt: wish, userPrompt: wish, ...(present !== undefined && { present, modify: true }), ...more };
      const request = asked.startsWith('QZ_') ? { cmd: 'gencompdata', comptype: asked, data } : { cmd: 'aitool', aitype: asked, data };
      const hear = (_name: string, message: object) => {
        if (Reflect.get(message, 'reqid') !== reqid || Reflect.get(message, 'cmd') !== request.cmd) return;
        socket.off('updatemsg', hear);
        resolve(message as AIAnswer);
      };
      socket.on('updatemsg', hear);
      socket.emitWithAck('sendmsg', { sessionID: '', ...request }).catch(reject);
    });

  test.each(wishes)('$in: $wish', async (row) => {
    const said = [row.first?.[0], row.answer].filter((each) => each !== undefined);
    answers.splice(0, answers.length, ...said.map((each) => (Array.isArray(each) ? { title: null, changes: each } : each)));
    model.asked.length = 0;
    const { data: { problem, ...fields } = {}, error } = await ask(row);
    const read = model.asked.map(({ messages }) => messages.map(({ content }) => textOf(content)).join('\n'));
    const asksAgain = model.asked.slice(said.length).map(({ messages }) => textOf(messages.at(-1)?.content));
    expect(asksAgain).toEqual([]);
    expect(read[0]).toContain(row.wish);
    for (const phrase of phrasesIn(row.has)) expect(plain(read[0] ?? '')).toContain(plain(phrase));
    if (row.first) expect(read[1]).toContain(row.first[1]);
    expect(error ?? problem).toBe(row.problem);
    if (row.becomes) expect(contentOf(fields)).toMatchObject(row.becomes);
    else expect(error).toBeDefined();
  });
}

const textOf = (content: unknown): string =>
  Array.isArray(content) ? content.map((part) => Object(part).text ?? '').join('\n') : String(content);

/** What people have written, of which the model has to know all: texts of several words. */
function phrasesIn(content: unknown): string[] {
  if (typeof content === 'string') return content.split(/[\n,]/).filter((line) => /\S\s+\S/.test(line));
  return Object.values(Object(content)).flatMap(phrasesIn);
}

/** A text without markup, line breaks and the signs that keep a mark from being one. */
const plain = (text: string) => text.replaceAll(/<[^>]*>|\\+n?|[\s/]+/g, '');

function contentOf(fields: Record<string, unknown>): unknown {
  const read = Object.entries(fields).map(([name, value]) => [
    name,
    typeof value === 'string' && /^[[{]/.test(value) ? JSON.parse(value) : value,
  ]);
  const [[, first] = []] = read;
  return read.length === 1 && typeof first === 'object' ? first : Object.fromEntries(read);
}
