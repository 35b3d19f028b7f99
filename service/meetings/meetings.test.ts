/*
 * Runs a real service and drives its meetings as browser windows would, over socket.io connections
 * and a few HTTP calls. One service and three accounts serve all tests, which stay apart because
 * each makes projects of its own. A user can hold two kinds of connection: one to the project's
 * room, where messages and board changes pass, and one to its meeting, where requests are
 * answered. Several tests use both at once, since what happens in the meeting must show in the
 * room. A refused request comes back as a value to compare, not as an exception.
 */
import { createECDH, createHmac, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { io } from 'socket.io-client';
import { afterAll, afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { generateVAPIDKeys } from 'web-push';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { proofOf } from '#contract/remote-call.ts';
import { joinString } from '#contract/rooms/room.ts';
import { Happenings } from '../automations/Happenings.ts';
import { startTestService } from '../startTestService.ts';
import { Meetings } from './Meetings.ts';

const service = await startTestService();
afterAll(() => service.close());
// The relay and push tests change the environment that the shared service reads; undoing it after
// each test keeps those settings out of the next one.
afterEach(() => void vi.unstubAllEnvs());
const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
const ada = await service.signUp('ada@example.com');
const grace = await service.signUp('grace@example.com', 'Grace', 'Hopper');
const stranger = await service.signUp('eve@example.com', 'Eve');

/**
 * For ada, grace comes along as a Reviewer; with another owner the project has no further member.
 * The comparison is by object, so pass the very record that signUp gave.
 */
async function newProject(owner = ada): Promise<string> {
  const id = crypto.randomUUID();
  await projects.create(owner, { id, title: 'Ideas', projectType: 'uidrawing', drawingType: 'mindcove' });
  if (owner === ada) await projects.addCollaborator(ada, id, grace.username, 'Reviewer');
  return id;
}

/**
 * forceNew gives each call its own connection, where socket.io could otherwise share one between
 * the windows of a test. Without reconnection a socket that the service puts out stays out, so a
 * test sees the removal and not a silent return.
 */
function connect({ username, password }: UserRecord, path?: string) {
  const socket = io(service.url, { path, auth: { username, password }, transports: ['websocket'], forceNew: true, reconnection: false });
  onTestFinished(() => void socket.disconnect());
  return socket;
}

/**
 * Joins the project's room under a fresh window id and gathers the updatemsg messages it hears
 * from before the join on.
 */
async function inRoom(user: UserRecord, project: string) {
  const socket = connect(user, '/socket.io');
  const heard: unknown[] = [];
  socket.on('updatemsg', (_name, message) => heard.push(message));
  await socket.emitWithAck('adduser', joinString(crypto.randomUUID(), user.username, project));
  const send = (cmd: string, fields = {}) => socket.emitWithAck('sendmsg', { cmd, ...fields });
  // The answer to a command comes over the same ordered connection as the messages, so whatever
  // the service sent before it has been heard by then. splice also empties the list: each call
  // gives only what came since the last one, and an empty list means that nothing came.
  return { send, news: () => send('nothing').then(() => heard.splice(0)) };
}

/**
 * A refused join does not throw: joined then holds the error, and the socket stays open for
 * further requests. Fields in more override the defaults.
 */
async function inMeeting(user: UserRecord, roomid: string, more = {}) {
  const socket = connect(user, '/meeting.io');
  const ask = (name: string, given = {}) => socket.emitWithAck(`meeting:${name}`, given);
  return { socket, ask, joined: await ask('join', { roomid, listenOnly: false, displayName: 'The boss', ...more }) };
}

test('a stranger cannot join, and a member who is removed is put out', async () => {
  const project = await newProject();
  const [{ message }] = await once(connect({ ...ada, password: 'guessed' }, '/meeting.io') as never, 'connect_error');
  expect(message).toBe('auth_invalid');
  const host = await inMeeting(ada, project);
  const outside = await inMeeting(stranger, project);
  expect(outside.joined).toEqual({ error: 'forbidden' });
  // The refused join left no participant behind, so even a harmless request is turned down before
  // its own checks.
  expect(await outside.ask('createTransport', { direction: 'recv' })).toEqual({ error: 'not_joined' });

  const member = await inMeeting(grace, project);
  expect(member.joined.roster.peers).toMatchObject([{ displayName: 'Ada Byron' }, { displayName: 'Grace Hopper' }]);
  // This round trip lets rosters sent because of the second join arrive first. Otherwise the
  // listener below could catch one of those, with two peers, instead of the one that follows the
  // removal.
  await host.ask('stats');
  // Both listeners must be in place before the removal, as an event that nobody listens for is
  // lost.
  const removed = once(member.socket as never, 'meeting:removed');
  const told = once(host.socket as never, 'meeting:roster');
  await projects.removeCollaborator(ada, project, grace.username);
  // At once: nobody hears on for some seconds.
  expect(service.inside.use(Meetings).find(project)?.members).toEqual([ada.username]);
  await removed;
  expect((await told)[0].peers).toHaveLength(1);
});

test('automations hear of what was written in a meeting only what everybody there may read', async () => {
  const note = vi.spyOn(service.inside.use(Happenings), 'note');
  const project = await newProject();
  const { ask } = await inMeeting(ada, project);
  const room = await inRoom(ada, project);
  await room.send('textmsg', { id: 'early', message: 'They pay twice' });
  // The third member comes between the two messages. The first was written when that member could
  // not yet read it, so the expected text has only the second.
  await projects.addCollaborator(ada, project, stranger.username, 'Reviewer');
  await room.send('textmsg', { id: 'late', message: 'Welcome' });
  await ask('leave');
  // The dot does not match a line break and the pattern is tied to the end, so the earlier message
  // anywhere under "They wrote:" would make it fail.
  const words = expect.stringMatching(/^A meeting of Ada Byron has ended.*\nThey wrote:\nAda: Welcome$/);
  // The note may follow the answer to leave, hence the polling.
  await expect.poll(() => note.mock.lastCall).toEqual(['meeting', project, words]);
});

test('whoever may be there gets a password of the relay that soon ends; without a secret all have the one that is set', async () => {
  const project = await newProject();
  vi.stubEnv('QZ_RELAY_SERVERS', 'turn:relay.example');
  vi.stubEnv('QZ_RELAY_SECRET', 'shared');
  const room = connect(ada, '/socket.io');
  // This connection has not entered a room yet, so the service cannot tell that its user belongs
  // to a project.
  expect(await room.emitWithAck('iceservers')).toEqual({ refused: expect.any(String) });
  await room.emitWithAck('adduser', joinString('window', ada.username, project));
  // One server comes with the join of the meeting and one from the room, hence two; both ways must
  // give passwords of the same kind.
  const told = [...(await inMeeting(ada, project)).joined.iceServers, ...(await room.emitWithAck('iceservers'))];
  expect(told).toHaveLength(2);
  for (const { urls, username, credential } of told) {
    // The name begins with the second at which the password ends. One that ends 43200 seconds from
    // now gives 12 hours and passes. The rest must not contain the user's address, which the relay
    // would otherwise see.
    const hours = (Number(username.split(':')[0]) - Date.now() / 1000) / 3600;
    expect([urls, hours > 1 && hours < 24, username.includes('@')]).toEqual([['turn:relay.example'], true, false]);
    // The password is a keyed hash of the name, so a relay that knows the secret can check it
    // without asking the service.
    expect(credential).toBe(createHmac('sha1', 'shared').update(username).digest('base64'));
  }
  vi.stubEnv('QZ_RELAY_SECRET', '');
  vi.stubEnv('QZ_RELAY_USER', 'quazel');
  vi.stubEnv('QZ_RELAY_PASSWORD', 'fixed');
  // The same connection gets another answer without a restart: the settings are read at each
  // request.
  expect(await room.emitWithAck('iceservers')).toEqual([{ urls: ['turn:relay.example'], username: 'quazel', credential: 'fixed' }]);
});

test('what is sent in one meeting cannot be had from another', async () => {
  const [speaker, outside] = [await inMeeting(ada, await newProject()), await inMeeting(stranger, await newProject(stranger))];
  const { rtpCapabilities } = speaker.joined;
  const rtpParameters = { codecs: [rtpCapabilities.codecs[0]], headerExtensions: [], encodings: [{ ssrc: 1 }], rtcp: { cname: '' } };
  const { id: transportId } = await speaker.ask('createTransport', { direction: 'send' });
  const media = { transportId, kind: 'audio', rtpParameters, appData: { share: false } };
  const { id: producerId } = await speaker.ask('produce', media);
  expect(producerId).toBeDefined();
  // Without a receiving transport the next request would fail with no_transport and prove nothing
  // about the producer.
  await outside.ask('createTransport', { direction: 'recv' });
  expect(await outside.ask('consume', { producerId, rtpCapabilities })).toEqual({ error: 'no_producer' });
  // The transport id is genuine but belongs to the speaker, and a participant can send only
  // through its own.
  expect(await outside.ask('produce', media)).toEqual({ error: 'no_transport' });
});

test("a user's windows are told apart, and one that comes back takes only its own place", async () => {
  const project = await newProject();
  const windows = [];
  // The fourth join repeats the user and window id of the first. The third shares only the window
  // id, which must not be enough to take a place.
  for (const [user, windowId] of [
    [ada, 'one'],
    [ada, 'two'],
    [grace, 'one'],
    [ada, 'one'],
  ] as const) {
    windows.push((await inMeeting(user, project, { windowId })).joined);
  }
  const [first, second, third, again] = windows;
  // The window that came back keeps its clientid but stands last, as it was added anew.
  expect(again.roster.peers).toMatchObject([second, third, first].map(({ clientid }) => ({ clientid })));
  // Four joins, three places.
  expect(new Set(windows.map(({ clientid }) => clientid)).size).toBe(3);
});

test('only the presenter moves views, turns pages and mutes; the role is not taken away', async () => {
  const project = await newProject();
  const [owner, reviewer] = [await inMeeting(ada, project), await inMeeting(grace, project)];
  const [ownerRoom, reviewerRoom] = [await inRoom(ada, project), await inRoom(grace, project)];
  const scroll = {
    pageid: 'board',
    changeobj: { type: 'presenterScroll', scrollData: { contentCenterX: 1, contentCenterY: 2, scale: 1 } },
  };
  const view = { cx: 1, cy: 2, s: 1 };
  // Two take part, so one other window was called. With nobody presenting, a Reviewer may do this
  // as well.
  expect(await reviewer.ask('summon', view)).toEqual({ ok: true, count: 1 });
  expect(await reviewer.ask('summon', view)).toEqual({ error: 'too_soon' });
  await reviewer.ask('setPresenter', { on: true, pageId: 'board' });
  // The owner of the project has no privilege here: while the reviewer presents, the role can be
  // neither taken over nor switched off by another.
  for (const [name, given, error] of [
    ['setPresenter', { on: true, pageId: null }, 'presenting'],
    ['setPresenter', { on: false, pageId: null }, 'presenting'],
    ['summon', view, 'presenting'],
    ['changePage', { pageId: 'other' }, 'not_presenter'],
    ['hostMute', { clientid: reviewer.joined.clientid }, 'not_presenter'],
  ] as const) {
    expect(await owner.ask(name, given)).toEqual({ error });
  }
  // The role was taken in the meeting, yet it decides what the room accepts, although the two are
  // separate connections.
  expect(await ownerRoom.send('changesync', scroll)).toHaveProperty('refused');
  expect(await reviewerRoom.send('changesync', scroll)).toEqual({});
  // Leaving gives up the role, so the same change that passed a moment ago is refused.
  await reviewer.ask('leave');
  expect(await reviewerRoom.send('changesync', scroll)).toHaveProperty('refused');
});

test("the room hears of its meeting, a member's other boards hear that it starts and ends, and a stranger nothing", async () => {
  const project = await newProject();
  const [starter, here] = [await inRoom(ada, project), await inRoom(grace, project)];
  const [elsewhere, outside] = [await inRoom(grace, await newProject(grace)), await inRoom(stranger, await newProject(stranger))];
  // That connection sits in the room of another project, so only news that mentions this project
  // counts.
  const ofProject = async () => (await elsewhere.news()).filter((news) => JSON.stringify(news).includes(project));
  await starter.send('startmeeting', { startuser: 'The boss', presentmode: true });
  const host = await inMeeting(ada, project);
  // The name is that of the account, not the one given with startmeeting. The listener has not
  // joined, hence currentUserJoined is false while membercount is 1.
  expect((await here.news()).at(-1)).toMatchObject({ startuser: 'Ada Byron', currentUserJoined: false, membercount: 1, presentmode: true });
  expect(await ofProject()).toMatchObject([{ cmd: 'livemeeting', state: 'started', title: 'Ideas', stamp: 'mindcove' }]);
  await elsewhere.send('livemeetings');
  // The list comes as a message and not as the answer to the command, so it is looked for in the
  // news.
  expect(await ofProject()).toMatchObject([{ cmd: 'livemeetings' }]);
  await host.ask('leave');
  expect(await here.news()).toMatchObject([{ isMeetingExist: false }]);
  expect(await ofProject()).toMatchObject([{ state: 'ended' }]);
  await outside.send('livemeetings');
  expect(JSON.stringify(await outside.news())).not.toContain(project);
});

test('a meeting that goes on after a restart is still that of its starter, whoever comes back first', async () => {
  const project = await newProject();
  await inMeeting(ada, project);
  await inMeeting(grace, project);
  await service.restart();
  // With returns set, the service resumes the meeting and does not open one in the name of whoever
  // asks. The starter has not come back yet, so the members below are only the reviewer while
  // startuser is still the owner.
  await inMeeting(grace, project, { returns: true });
  const room = await inRoom(ada, project);
  await room.send('ismeetingexist');
  expect((await room.news()).at(-1)).toMatchObject({
    startuser: 'Ada Byron',
    startuseremail: ada.username,
    meetingMembers: [grace.username],
  });
});

test('a call is pushed to members alone, and a subscription moves only with its secret', async () => {
  const post = (name: string, body: object, user?: UserRecord) =>
    fetch(`${service.url}call/api/push/${name}`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', ...proofOf(user) },
      body: JSON.stringify(body),
    });
  // No push keys are set so far, and the service says so instead of handing out a key.
  expect(await (await fetch(`${service.url}call/api/push/key`)).json()).toEqual({ success: false });

  const pushes: IncomingMessage[] = [];
  // Stands in for a browser's push service: it keeps each request and answers 201. Port 0 lets the
  // system pick a free one.
  const receiver = createServer((request, response) => pushes.push(request) && response.writeHead(201).end()).listen(0, '127.0.0.1');
  onTestFinished(() => void receiver.close());
  await once(receiver, 'listening');
  const { publicKey, privateKey } = generateVAPIDKeys();
  const settings = {
    QZ_PUSH_KEY: publicKey,
    QZ_PUSH_PRIVATE_KEY: privateKey,
    QZ_PUSH_CONTACT: 'mailto:a@example.com',
    QZ_FETCH_PRIVATE: 'true',
  };
  for (const [name, value] of Object.entries(settings)) vi.stubEnv(name, value);
  // The keys must be well formed, a point on the P-256 curve and 16 random bytes, because the
  // message is encrypted for them.
  const at = (name: string) => ({
    endpoint: `http://127.0.0.1:${(receiver.address() as AddressInfo).port}/${name}`,
    keys: { p256dh: createECDH('prime256v1').generateKeys('base64url'), auth: randomBytes(16).toString('base64url') },
  });
  const old = at('old');
  await post('subscribe', { subscription: at('stranger') }, stranger);
  await post('subscribe', { subscription: at('starter') }, ada);
  await post('subscribe', { subscription: old }, grace);
  // If a wrong secret were accepted, the push would arrive at /stolen. Neither call says who the
  // user is: the old endpoint and its secret are the whole proof.
  await post('rotate', { oldEndpoint: old.endpoint, oldAuth: 'guessed', subscription: at('stolen') });
  await post('rotate', { oldEndpoint: old.endpoint, oldAuth: old.keys.auth, subscription: at('renewed') });

  await inMeeting(ada, await newProject());
  // The other paths stay silent: /starter because its user began the meeting, /stranger because
  // its user is no member, and /old because the subscription has moved.
  await expect.poll(() => pushes.map(({ url }) => url)).toEqual(['/renewed']);
  expect(pushes[0]?.headers).toMatchObject({ 'content-encoding': 'aes128gcm', authorization: expect.stringContaining(publicKey) });
});
