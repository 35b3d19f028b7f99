/*
 * Runs a test service, a mail server and a model together and checks, over real sockets, what text
 * a prompt gets from a connected app. The service, the mail server and the user are made once and
 * shared, while every test joins the board through sockets of its own. The model answers with
 * whatever `found` holds at that moment, so a test sets it before it reads. A sign-in belongs to
 * the user and not to a socket, so it outlasts the window that made it.
 */
import { randomUUID } from 'node:crypto';
import { io, type Socket } from 'socket.io-client';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { automationsPath } from '#contract/automations/address.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { proofOf } from '#contract/remote-call.ts';
import type { ConnectorAnswer } from '#contract/rooms/connected-apps.ts';
import type { ServiceReply } from '#contract/rooms/replies.ts';
import { type ClientEvents, joinString, type ServerEvents } from '#contract/rooms/room.ts';
import { startTestModel } from '../ai/model/startTestModel.ts';
import { startTestService } from '../startTestService.ts';
import { startTestMail } from './mail/startTestMail.ts';
import { startTestApp } from './startTestApp.ts';

let service: Awaited<ReturnType<typeof startTestService>>;
let mail: Awaited<ReturnType<typeof startTestMail>>;
let ada: UserRecord;
/** The search that the model finds to fit. */
let found = { words: '', count: null, search: 'none' };
/**
 * The function reads `found` anew whenever it is called, so assigning to `found` in a test changes
 * the next answer without a new model.
 */
const model = await startTestModel(() => JSON.stringify(found));

beforeAll(async () => {
  // Both are set before the service starts, so they are in place for anything that it reads on its
  // way up.
  vi.stubEnv('QZ_AI', model.url);
  vi.stubEnv('QZ_FETCH_PRIVATE', 'true');
  [service, mail] = await Promise.all([startTestService(), startTestMail()]);
  ada = await service.signUp('ada@example.com');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
  // Every socket enters this board by its id, so it has to exist before the first `join`.
  await projects.create(ada, { id: 'board', title: 'Board', projectType: 'uidrawing', drawingType: 'mindcove' });
});

afterAll(() => Promise.all([service.close(), mail.close(), model.close()]));

async function join({ username, password }: UserRecord) {
  const socket: Socket<ServerEvents, ClientEvents> = io(service.url, {
    auth: { username, password },
    transports: ['websocket'],
    forceNew: true,
  });
  // Registered before anything is awaited, so the socket is also closed where joining or the test
  // itself fails.
  onTestFinished(() => void socket.disconnect());
  const heard: ConnectorAnswer[] = [];
  // Listens before joining, so nothing sent on entering is missed. It keeps two kinds of message:
  // answers, which carry the `reqid` of their question, and lists sent without one.
  socket.on('updatemsg', (_name, message) => void (message.cmd === 'connectormanager' && heard.push(message as never)));
  await socket.emitWithAck('adduser', joinString(randomUUID(), username, 'board'));
  const ask = async (calltype: string, data: object = {}) => {
    const reqid = randomUUID();
    await socket.emitWithAck('sendmsg', { cmd: 'connectormanager', sessionID: '', calltype, data: { ...data, reqid } } as never);
    // The acknowledgement does not carry the answer, which comes as a message of its own. While it
    // is not there the promise rejects, which makes `waitFor` look again, for up to 30 seconds.
    return vi.waitFor(() => heard.find((each) => each.reqid === reqid) ?? Promise.reject(new Error('Not heard')), 30_000);
  };
  /** What the app holds about these words, or why nothing could be read. */
  const read = async (appId: string, words: string, isTalk = false) => {
    const reqid = randomUUID();
    // Has to listen before the question goes out, or a quick reply would be lost. It takes the
    // first reply of whatever question, so reads on one socket must run one after the other; the
    // check of `reqid` below would notice a mix-up.
    const replied = new Promise<ServiceReply<'qz-connectorproxy-reply'>>((resolve) => socket.on('qz-connectorproxy-reply', resolve));
    const data = { reqid, op: 'read', sources: [appId], words, isTalk };
    await socket.emitWithAck('sendmsg', { cmd: 'halvoro', sessionID: '', calltype: 'connectorproxy', data } as never);
    const reply = await replied;
    socket.off('qz-connectorproxy-reply');
    expect(reply.reqid).toBe(reqid);
    // A refusal comes back as text just as an answer does, so tests can match either in the same
    // way.
    return String(reply.ok ? reply.data : reply.error);
  };
  // Only what came without a `reqid` counts, which is what was sent without this window asking.
  // Before the first such list it gives undefined.
  const lastList = () => heard.findLast(({ reqid }) => !reqid)?.apps?.find(({ id }) => id === 'mail');
  return { ask, read, lastList };
}

const connect = (room: Awaited<ReturnType<typeof join>>) =>
  room.ask('connect', { appId: 'mail', initParams: { ...mail.signIn, password: mail.state.password } });

test('a sign-in is the same through both doors, and every window of its user hears of it', async () => {
  // Two sockets of one user act as two of their windows.
  const [one, other] = [await join(ada), await join(ada)];
  expect(await one.ask('connect', { appId: 'mail', initParams: { ...mail.signIn, password: 'wrong' } })).toMatchObject({
    error: expect.stringContaining('password'),
  });
  expect(await connect(one)).toMatchObject({ connected: true, resumed: 0 });
  // This window has asked for nothing, so it can know of the sign-in only from a list that the
  // service sent by itself.
  await expect.poll(() => other.lastList()).toMatchObject({ connected: true });
  const headers = { 'content-type': 'application/json', ...proofOf(ada) };
  const address = `${service.url}${automationsPath.slice(1)}disconnect`;
  await fetch(address, { method: 'POST', headers, body: JSON.stringify({ appId: 'mail' }) });
  await expect.poll(() => one.lastList()).toMatchObject({ connected: false });
  expect(await one.read('mail', 'What is new?')).toMatch(/^Connect Mail\./);
});

test('a prompt gets what the app holds about its words, what it names, or the latest, which says so', async () => {
  const room = await join(ada);
  await connect(room);
  await mail.put('Prices', 'Acme wants new prices.');
  await mail.put('Lunch', 'At noon?');
  await mail.open((client) => client.mailboxCreate('Invoices'));
  await mail.put('March', 'You owe us 12.', { folder: 'Invoices' });
  const read = (words: string) => room.read('mail', words);

  found = { words: 'Acme', count: null, search: 'from' };
  expect(await read('What did Acme ask for?')).toMatch(/emails from Acme:\n[\s\S]*new prices/);
  // No mail is about this, so the reading goes on to the latest, and the text tells both: first
  // what was missed, then what is there instead.
  found = { words: 'unicorns', count: null, search: 'search' };
  expect(await read('What about unicorns?')).toMatch(/emails about “unicorns”: nothing was found\.[\s\S]*the latest emails:[\s\S]*At noon/);
  // The model finds no search, but the prompt contains the name of a folder. A named listing is
  // tried before the latest, so the mail in Invoices comes back.
  found = { words: '', count: null, search: 'none' };
  expect(await read('What do I owe, by my Invoices?')).toMatch(/You owe us 12/);
  // Nothing is named and nothing is to be searched, so the latest mails are left, the newest
  // first: "Lunch" before "Prices".
  expect(await read('What was sent to me?')).toMatch(/At noon[\s\S]*new prices/);
  // As windows of other versions ask.
  expect((await room.ask('read', { appId: 'mail', words: 'What was sent to me?' })).content).toMatch(/At noon[\s\S]*new prices/);
});

test('where an app has to know which channel is meant, it is one that the prompt names, or the user is asked', async () => {
  const slack = await startTestApp('xoxb-1', { status: 200, answer: { ok: false, error: 'invalid_auth' } }, ({ path, query }) => {
    if (path === 'conversations.list') return { ok: true, channels: [{ id: 'C1', name: 'launch' }] };
    if (path !== 'conversations.history') return { ok: true, user: { name: 'eve' } };
    // Only C1 holds a message, so its text in an answer proves that the channel was found by its
    // name.
    return { ok: true, messages: query.get('channel') === 'C1' ? [{ ts: '100.1', user: 'U1', text: 'We go live on Monday.' }] : [] };
  });
  onTestFinished(() => slack.close());
  vi.stubEnv('QZ_SLACK_API', slack.url);
  const room = await join(ada);
  await room.ask('connect', { appId: 'slack', initParams: { token: 'xoxb-1' } });
  // Without a search from the model only a named channel can be read: Slack has no query that
  // works without a channel or words, so there is no latest to fall back on.
  found = { words: '', count: null, search: 'none' };
  expect(await room.read('slack', 'What was decided in #launch?')).toContain('We go live on Monday.');
  // The "#" is part of a channel's name, so "the launch" names none, while "#launch" above does.
  expect(await room.read('slack', 'How did the launch go?')).toBe('Say which channel of Slack you mean.');
  // In a conversation, "Thanks" is about none.
  expect(await room.read('slack', 'Thanks', true)).toContain('no channel is named');
});
