/*
 * Runs dashboard turns end to end with a model whose replies are scripted, tool calls included. A
 * test puts replies into `answers`, speaks over the socket, and checks what the window is told to
 * do. The model takes one reply from the queue for each request and says "In words." once it is
 * empty, so replies must be queued before the user speaks.
 */
import { randomUUID } from 'node:crypto';
import { io } from 'socket.io-client';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { noticePath } from '#contract/notices/channel.ts';
import { startTestService } from '../../startTestService.ts';
import { type Scripted, scriptedCall, startTestModel } from '../model/startTestModel.ts';

let answers: Scripted[] = [];
let model: Awaited<ReturnType<typeof startTestModel>>;
let service: Awaited<ReturnType<typeof startTestService>>;

beforeAll(async () => {
  model = await startTestModel(() => answers.shift() ?? 'In words.');
  vi.stubEnv('QZ_AI', model.url);
  service = await startTestService();
});

afterAll(async () => {
  await service.close();
  model.close();
  vi.unstubAllEnvs();
});

/** A dashboard whose user talks with the assistant. Answers the end of each turn. */
async function talk() {
  // A new user for each call, so that no test finds what another has said.
  const user = await service.signUp(`${randomUUID()}@example.com`);
  const socket = io(service.url, { path: noticePath, auth: { ...user }, transports: ['websocket'], forceNew: true });
  onTestFinished(() => void socket.disconnect());
  const heard: Record<string, unknown>[] = [];
  socket.on('updatemsg', (_name, notice) => heard.push(notice));
  const say = async (question: string) => {
    const query = { reqid: randomUUID(), sessionid: 'one', question };
    expect(await socket.emitWithAck('sendmsg', { cmd: 'halvoro', sessionID: 'a', calltype: 'getresponse', data: { query } })).toEqual({});
    // Reports of steps and unfinished text carry the same `reqid`, but neither `data` nor `error`.
    const isEnd = ({ reqid, data, error }: (typeof heard)[number]) => reqid === query.reqid && (data || error);
    return vi.waitFor(() => heard.find(isEnd)?.data ?? Promise.reject(new Error('No end')), 30_000);
  };
  return { user, say };
}

test('a project is started at once, with all that was said of it; a question gets words', async () => {
  const { say } = await talk();
  expect(await say('What is a wireframe?')).toEqual({ answer: 'In words.' });
  answers = [scriptedCall('start_project', { kind: 'board', title: 'Bees', wish: 'A mind map about bees' }, 'I start it.')];
  const data = expect.objectContaining({ projectType: 'mindcove', projectTitle: 'Bees', aiPrompt: 'A mind map about bees' });
  // `toEqual` also proves that nothing else is in the reply, such as `isSummary` or `uipacks`.
  expect(await say('A mind map about bees')).toEqual({
    answer: 'I start it.',
    functions: [{ name: 'create_project', result: { data } }],
  });
  // The latest request has to hold the question of the turn before, as both were said in session
  // "one".
  expect(JSON.stringify(model.asked.at(-1)?.messages)).toContain('What is a wireframe?');
});

test('a message for the support goes there as it is', async () => {
  const { user, say } = await talk();
  // The model calls the tool without a word. The turn still counts, as it has a call, but its
  // answer is empty, so only `functions` is compared.
  answers = [scriptedCall('write_to_support', {})];
  // The mail only lies in the outbox, as there is no mail server.
  const told = { name: 'send_support_email', result: expect.stringContaining('nobody reads your message yet') };
  expect(await say('Tell your support: my board is empty.')).toMatchObject({ functions: [told] });
  expect(service.lastMail()).toMatch(new RegExp(`my board is empty\\.[\\s\\S]*${user.username}`));
});

test('who asks for a UI pack is offered those that fit', async () => {
  const { say } = await talk();
  // An offer adds nothing to `calls`, so the words are needed here: a turn with neither text nor
  // calls is refused as unusable.
  answers = [scriptedCall('offer_packs', { about: 'mobile' }, 'There is one.')];
  expect(await say('Is there a UI kit for mobile screens?')).toMatchObject({ answer: 'There is one.', uipacks: [{ id: 'mobile-kit' }] });
});
