/*
 * Runs the dashboard assistant end to end: a real service, a test model in place of the AI server,
 * and a user who talks over a socket. Each test sets `wish`, which the model gives back when it is
 * asked what the user wants, and then checks the reply that ends the turn. `wish` is shared by the
 * whole file, so it has to be set before the words that depend on it are said.
 */
import { randomUUID } from 'node:crypto';
import { io } from 'socket.io-client';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { noticePath } from '#contract/notices/channel.ts';
import { startTestService } from '../../startTestService.ts';
import { startTestModel } from '../startTestModel.ts';

let wish = 'answer';
let model: Awaited<ReturnType<typeof startTestModel>>;
let service: Awaited<ReturnType<typeof startTestService>>;

beforeAll(async () => {
  // The first message tells the two kinds of request apart: one wants the wish as JSON, all others
  // get the same fixed words.
  model = await startTestModel(({ messages }) =>
    String(messages[0]?.content).startsWith('You say what') ? JSON.stringify({ wish }) : 'In words.',
  );
  // The address is known only once the model runs, and it has to be set before the service starts.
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
  const user = await service.signUp(`${randomUUID()}@example.com`);
  const socket = io(service.url, { path: noticePath, auth: { ...user }, transports: ['websocket'], forceNew: true });
  onTestFinished(() => void socket.disconnect());
  const heard: Record<string, unknown>[] = [];
  socket.on('updatemsg', (_name, notice) => heard.push(notice));
  // The acknowledgement is empty, as the answer comes later as a notice. Notices without `data` or
  // `error` are only progress. A turn that ends with an error has no `data`, so it shows up here
  // as "No end" after 30 seconds.
  const say = async (question: string) => {
    const query = { reqid: randomUUID(), sessionid: 'one', question };
    expect(await socket.emitWithAck('sendmsg', { cmd: 'halvoro', sessionID: 'a', calltype: 'getresponse', data: { query } })).toEqual({});
    const isEnd = ({ reqid, data, error }: (typeof heard)[number]) => reqid === query.reqid && (data || error);
    return vi.waitFor(() => heard.find(isEnd)?.data ?? Promise.reject(new Error('No end')), 30_000);
  };
  return { user, say };
}

const project = (projectType: string, projectTitle: string, aiPrompt: string) => ({
  functions: [{ name: 'create_project', result: { data: expect.objectContaining({ projectType, projectTitle, aiPrompt }) } }],
});

// The second "A shop" leaves the question for a name open, so that the next words can be something
// else than a name. In “Moving out” the quotation marks are dropped, and the prompt stays what was
// said before it. A name within the first request, as in "called Bees", needs no question.
test('a project has a name before it is started, unless the user gives up or asks something else', async () => {
  const { say } = await talk();
  wish = 'wireframe';
  expect(await say('A shop')).toMatchObject({ answer: 'What shall the wireframe be called?', functions: [{ name: 'create_project' }] });
  expect(await say('Never mind.')).toEqual({ answer: 'All right, nothing was done.' });
  await say('A shop');
  wish = 'answer';
  expect(await say('What is a wireframe?')).toEqual({ answer: 'In words.' });
  wish = 'board';
  await say('A plan for our move');
  expect(await say('“Moving out”')).toMatchObject(project('mindcove', 'Moving out', 'A plan for our move'));
  expect(await say('A mind map called Bees')).toMatchObject(project('mindcove', 'Bees', 'A mind map called Bees'));
});

test('a message for the support goes there as it is, and only after the user was asked for it', async () => {
  const { user, say } = await talk();
  wish = 'support';
  expect(await say('Contact support')).toMatchObject({ answer: expect.stringContaining('as it is') });
  // Without a mail server it only lies in the outbox.
  const told = { name: 'send_support_email', result: expect.stringContaining('nobody reads your message yet') };
  expect(await say('My board is empty.')).toMatchObject({ functions: [told] });
  // `[\s\S]*` also spans line breaks, which stand between the message and the name of its sender.
  expect(service.lastMail()).toMatch(new RegExp(`My board is empty\\.[\\s\\S]*${user.username}`));
});

test('who asks for a UI pack is offered those that fit', async () => {
  const { say } = await talk();
  wish = 'answer';
  expect(await say('Is there a UI kit for mobile screens?')).toMatchObject({ answer: 'In words.', uipacks: [{ id: 'mobile-kit' }] });
});
