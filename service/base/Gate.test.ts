/*
 * Checks the limits that keep one network, visitor or member from using up what the others need,
 * against one running service. Requests and sockets name their network in a forwarded address,
 * while some tests reach through `service.inside` to fill an allowance or to put a smaller Gate in
 * place. All tests share that service, and many share the user ada, so whoever replaces a gate, a
 * limit or a method has to put it back with onTestFinished. Where a limit is per account, the test
 * signs up users of its own, so that nothing counted before blurs its numbers.
 */
import { once } from 'node:events';
import type { StatsFs } from 'node:fs';
import files from 'node:fs/promises';
import { request } from 'node:http';
import { syncBuiltinESMExports } from 'node:module';
import { text } from 'node:stream/consumers';
import { setTimeout as pause } from 'node:timers/promises';
import { gzipSync } from 'node:zlib';
import { io } from 'socket.io-client';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import { newUsername } from '#contract/account-shapes.ts';
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_PackManager } from '#contract/managers/QZ_PackManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { largestPage } from '#contract/records/PageRecord.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { encodeValue, proofOf, writeBatch } from '#contract/remote-call.ts';
import { joinString } from '#contract/rooms/room.ts';
import { visitorsPath } from '#contract/rooms/visitors.ts';
import { addAsVisitor } from '../managers/comments/visitors.ts';
import { Packs } from '../managers/packs/Packs.ts';
import { startTestService } from '../startTestService.ts';
import { PublicLinks, type VisitedProject } from '../store/PublicLinks.ts';
import { runForAsker } from './asker.ts';
import { Caller } from './Caller.ts';
import { Gate } from './Gate.ts';
import { publicAddress } from './origins.ts';
import { registry } from './Registry.ts';
import { mostVisitors, openToStrangers, requestLimitOf } from './strangers.ts';

const service = await startTestService();
afterAll(() => service.close());
/**
 * Without a public address these tests are skipped and do not fail, so a run without one says
 * nothing about the limits they check.
 */
const testForTeams = test.runIf(publicAddress);
const ada = await service.signUp('ada@example.com');

interface Asking {
  /** The address that the request comes from. */
  from: string;
  /**
   * They are spread last in `ask`, so they can replace the forwarded address and the content type,
   * too.
   */
  headers?: Record<string, string>;
  /** A request with a body is a POST. */
  body?: string;
}

/** Sends a request as the proxy that speaks TLS passes it on. */
const ask = (path: string, { from, headers, body }: Asking) =>
  new Promise<{ status: number; answer: string; cookies: string }>((resolve, reject) => {
    const type = { 'Content-Type': 'application/x-www-form-urlencoded' };
    // Only an undefined body makes a GET. The tests pass an empty string where they want a POST
    // that carries nothing, as when they just fetch cookies.
    const options = { method: body === undefined ? 'GET' : 'POST', headers: { 'X-Forwarded-For': from, ...type, ...headers } };
    const asking = request(service.url.replace('localhost', '127.0.0.1') + path, options, async (response) => {
      // Keeps the name and value of each cookie and drops attributes such as its path, so that the
      // result can be sent back as a Cookie header as it is.
      const cookies = (response.headers['set-cookie'] ?? []).map((cookie) => cookie.split(';')[0]).join('; ');
      resolve({ status: response.statusCode ?? 0, answer: await text(response), cookies });
    });
    asking.on('error', reject).end(body);
  });

/**
 * Gives the body of a batch with one call and sends nothing; the tests post it to remote/plain/x
 * themselves.
 */
const call = (manager: string, method: string, ...values: unknown[]) =>
  String(writeBatch([{ manager, method, values: values.map((value) => encodeValue(value)) }], 'test'));
const signIn = (user: Partial<UserRecord>, password: string) =>
  call('QZ_Authentication', 'checkUserDesktop', user.username, password, true);

test('the list of what strangers reach has all of it, and nothing else', () => {
  const open = [...registry.entrances.values()].filter(({ isOpen }) => isOpen);
  // Compared in both directions: an entrance that is open but not listed fails here, and so does a
  // listed one that is not open. Both sides are sorted, as the order of registration does not
  // matter.
  expect([...openToStrangers].sort()).toEqual(open.map(({ name }) => name).sort());
  expect(requestLimitOf('QZ_NewManager.newCall')).toBe(0);
});

testForTeams('a network has its share, which keeps neither others nor its own members waiting', async () => {
  const path = 'oembed?url=x';
  // Five more than the limit are sent at once, so exactly five have to get 429. One more or one
  // fewer would mean that the share is miscounted.
  const asked = await Promise.all(Array.from({ length: requestLimitOf('GET /oembed') + 5 }, () => ask(path, { from: '2001:db8:0:1::7' })));
  expect(asked.filter(({ status }) => status === 429)).toHaveLength(5);
  const { cookies } = await ask('remote/plain/x', { from: '2001:db8:0:1::8', headers: proofOf(ada), body: '' });
  // The address ending in ::8 has the same first four groups as the one that used up the share, so
  // only the proof or the cookies can let it in. 2001:db8:1:1::7 differs in the third group and
  // needs neither. A 404 is the good answer here, as it comes from beyond the limit, which would
  // say 429.
  const others = [
    { from: '2001:db8:1:1::7' },
    { from: '2001:db8:0:1::8', headers: proofOf(ada) },
    // As windows ask where a request names nobody.
    { from: '2001:db8:0:1::8', headers: { Cookie: cookies } },
  ];
  for (const other of others) expect((await ask(path, other)).status).toBe(404);
});

testForTeams('one password tried at many accounts ends soon, but not for whoever has signed in there before', async () => {
  const from = '192.0.2.7';
  const { cookies } = await ask('remote/plain/x', { from, body: '' });
  // This sign-in has to come before the guesses: it succeeds with these cookies, which is what
  // later sets them apart from a newcomer at the same address.
  const known = { from, headers: { Cookie: cookies }, body: signIn(ada, 'correct horse') };
  expect((await ask('remote/plain/x', known)).answer).toContain('"username":"ada@example.com"');
  // Each guess names another account, so a limit that counted per account would see one attempt at
  // each and stop none of them.
  const guesses = Array.from({ length: 90 }, (_, index) => signIn({ username: `user${index}@example.com` }, 'Summer2026'));
  const answers: { answer: string }[] = [];
  // If all were sent at once, a slow machine would cut the connection before the last one's turn.
  while (guesses.length > 0)
    answers.push(...(await Promise.all(guesses.splice(0, 10).map((body) => ask('remote/plain/x', { from, body })))));
  expect(answers.filter(({ answer }) => answer.includes('Too many attempts')).length).toBeGreaterThan(25);
  // Even the right password is refused here, as the request comes from the same address without
  // the cookies. The two last checks show the ways that stay open: the known cookies at this
  // address, and another address without any.
  expect((await ask('remote/plain/x', { from, body: known.body })).answer).toContain('Too many attempts');
  // It is no way around that the password is asked for elsewhere, too.
  expect((await ask('recovery', { from, body: 'username=ada@example.com&password=correct horse' })).answer).toContain('Too many attempts');
  expect((await ask('remote/plain/x', known)).answer).toContain('"username":"ada@example.com"');
  expect((await ask('remote/plain/x', { from: '192.0.2.8', body: known.body })).answer).toContain('"username":"ada@example.com"');
});

testForTeams('a class that signs in at once is let in', async () => {
  const signInSlowly = () => service.inside.gate.guess(false, () => pause(10, 'right'));
  // All hundred guesses are under way together at one address, before any has turned out right. A
  // single refusal would reject the Promise.all, and a different answer would add a second member
  // to the set.
  const all = Array.from({ length: 100 }, () => runForAsker({ 'x-forwarded-for': '192.0.2.9' }, signInSlowly));
  expect(new Set(await Promise.all(all))).toEqual(new Set(['right']));
});

testForTeams('guesses from everywhere close no door, but then the password alone opens it only to whoever was there before', async () => {
  vi.stubEnv('QZ_MAIL_SERVER', 'smtp://127.0.0.1:1');
  onTestFinished(() => void vi.unstubAllEnvs());
  const body = signIn(ada, 'correct horse');
  const answerTo = async (asking: Asking) => (await ask('remote/plain/x', asking)).answer;
  const { cookies } = await ask('remote/plain/x', { from: '192.0.2.20', body: '' });
  const known = { from: '192.0.2.20', headers: { Cookie: cookies }, body };
  expect(await answerTo(known)).toContain('"auth2fa":false');
  const guess = signIn(ada, 'Summer2026');
  // Ten rounds of ten give a hundred guesses at one account, each from an address with different
  // first four groups, such as 2001:db8:0a:0 and 2001:db8:9a:9. No single network stands out, so
  // only a count for the account itself can notice them.
  for (let network = 0; network < 10; network++)
    await Promise.all(
      Array.from({ length: 10 }, (_, index) => ask('remote/plain/x', { from: `2001:db8:${network}a:${index}::7`, body: guess })),
    );
  const { cookies: others } = await ask('remote/plain/x', { from: '192.0.2.21', body: '' });
  // These cookies are new and have never been through a full sign-in. The password is right, yet
  // the answer asks for a second step, and asking twice shows that the first try has not made the
  // cookies known.
  const lucky = { from: '192.0.2.21', headers: { Cookie: others }, body };
  // Nor does it do so the second time.
  for (let time = 0; time < 2; time++) expect(await answerTo(lucky)).toContain('"auth2fa":true,"isGuessed":true');
  expect(await answerTo(known)).toContain('"auth2fa":false');
});

testForTeams('starts of requests take their part of what a network may have under way', async () => {
  let cut = 0;
  // A header of a million characters makes the start of each request heavy: forty of them hold
  // about 40 MB before any body has arrived.
  const cookie = 'full='.padEnd(1_000_000, 'a');
  const asked = Array.from({ length: 40 }, () => {
    // None of them ever sends its body.
    const headers = { 'X-Forwarded-For': '192.0.2.30', 'Content-Length': 10, cookie };
    const asking = request(`${service.url.replace('localhost', '127.0.0.1')}unlock`, { method: 'POST', headers });
    // flushHeaders sends the start without ending the request, which therefore stays under way. A
    // connection that the service cuts shows up as an error, and that is what is counted.
    asking.on('error', () => cut++).flushHeaders();
    return asking;
  });
  await expect.poll(() => cut).toBeGreaterThan(5);
  // Those that were not cut still wait for their ten bytes and would stay open beyond this test.
  for (const asking of asked) asking.destroy();
});

testForTeams('files leave the last gigabyte of the disk to the edits of members', async () => {
  const project = { id: 'full', title: 'Full', projectType: 'uidrawing', drawingType: 'mindcove', data: '' } as const;
  await service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada).create(ada, project);
  const disk = vi.spyOn(files, 'statfs');
  // The spy changes the default export of the built-in module. Modules that import statfs by name
  // see it only after this sync, and they need a second one after the restore, or they would keep
  // the mock for later tests.
  syncBuiltinESMExports();
  onTestFinished(() => {
    disk.mockRestore();
    syncBuiltinESMExports();
  });
  const upload = async (free: number) => {
    disk.mockResolvedValue({ bavail: free / 4096, bsize: 4096 } as StatsFs);
    return (await service.upload(ada, 'upload', { project: 'full', uid: 'picture' }, 'GIF89a'))[0];
  };
  // With exactly 2 ** 30 bytes free the upload gets 507, and with one MiB more it gets 200. The
  // mock turns the free bytes into blocks of 4096, as statfs reports them.
  expect([await upload(2 ** 30), await upload(2 ** 30 + 2 ** 20)]).toEqual([507, 200]);
});

testForTeams('one visitor with very many comments neither silences the others nor empties the bell of members', async () => {
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
  await projects.create(ada, { id: 'talked', title: 'Talked of', projectType: 'uidrawing', drawingType: 'wireframe' });
  await projects.updateProjectPublic(ada, { id: 'talked', share: true }, null);
  const { database } = service.inside;
  // This alert of a member has 0 as its createDate, which makes it the oldest. If alerts were
  // dropped by age alone, it would be the first to go.
  const alerts =
    "INSERT INTO alerts (id, receiver, creator, logtype, logMessage, logdata, createDate) VALUES ('real', $u, $u, '', '', '{}', 0)";
  database.run(alerts, { u: ada.username });
  const project = service.inside.use(PublicLinks).findById('talked') as VisitedProject;
  const post = (from: string, id: number) => {
    const given = { id: `${from}-${id}`, projectid: 'talked', pageid: 'p', message: 'Hello', creatorName: 'Vera' };
    return runForAsker({ 'x-forwarded-for': from }, () => addAsVisitor(service.inside, project, given));
  };
  // Ids 0 to 99 fill what one address may post, and the next one is refused. The second address
  // then posts its own hundred, which shows that the count is per network and not per project.
  for (let id = 0; id < 100; id++) post('192.0.2.40', id);
  expect(() => post('192.0.2.40', 100)).toThrow('Too many comments');
  for (let id = 0; id < 100; id++) post('192.0.2.41', id);
  // Two hundred comments have left 51 alerts: fifty from visitors and the real one, which they did
  // not push out.
  expect(database.get("SELECT count(*) AS all_, sum(id = 'real') AS real FROM alerts")).toEqual({ all_: 51, real: 1 });
});

testForTeams('a network keeps no more lines open at a public link than a large office needs', async () => {
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
  await projects.create(ada, { id: 'watched', title: 'Watched', projectType: 'uidrawing', drawingType: 'wireframe' });
  await projects.updateProjectPublic(ada, { id: 'watched', share: true }, null);
  const usual = { ...mostVisitors };
  // Changes the shared object in place, so the code that imports it sees the lower number. With 2,
  // the third socket already goes over the limit.
  Object.assign(mostVisitors, { ofNetwork: 2 });
  onTestFinished(() => void Object.assign(mostVisitors, usual));
  const watch = (from: string) => {
    const options = { auth: { project: 'watched' }, transports: ['websocket'], forceNew: true, reconnection: false };
    const socket = io(new URL(visitorsPath, service.url).href, { ...options, extraHeaders: { 'X-Forwarded-For': from } });
    onTestFinished(() => void socket.disconnect());
    // Resolves for a refusal, too, with its message as the answer, so that a test can compare both
    // outcomes. A welcomed socket stays open and keeps its place until it disconnects or the test
    // ends.
    return new Promise<[string, typeof socket]>((resolve) => {
      socket.on('connect', () => resolve(['welcome', socket]));
      socket.on('connect_error', ({ message }) => resolve([message, socket]));
    });
  };
  const [[, first]] = [await watch('192.0.2.50'), await watch('192.0.2.50')];
  const answers = [await watch('192.0.2.50'), await watch('192.0.2.51')].map(([answer]) => answer);
  expect(answers).toEqual(['rate_limited', 'welcome']);
  first.disconnect();
  // The service learns of the closed line a little later, so this asks again until a place is
  // free.
  await expect.poll(async () => (await watch('192.0.2.50'))[0]).toBe('welcome');
});

testForTeams('a short batch of a member is not answered with more than the memory holds', async () => {
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
  await projects.create(ada, { id: 'often', title: 'Often', projectType: 'uidrawing', drawingType: 'wireframe' });
  await projects.savePage(ada, { projectid: 'often', eid: 'page', name: '', data: 'a'.repeat(1000) });
  const { gate } = service.inside;
  onTestFinished(() => void Object.assign(service.inside, { gate }));
  // The small Gate stands in for the real one just for this test. A page of 1000 characters read
  // five times fits into its 50,000; read fifty times, the pages alone reach that number, and
  // their encoding comes on top.
  Object.assign(service.inside, { gate: new Gate(50_000, 50_000) });
  const read = { manager: 'QZ_ProjectManager', method: 'getPageData', values: [null, 'often', null, 'page', false, null].map(encodeValue) };
  const ask = (times: number) =>
    fetch(`${service.url}remote/plain/x`, { method: 'POST', body: writeBatch(Array(times).fill(read), ''), headers: proofOf(ada) });
  expect((await ask(5)).status).toBe(200);
  // The request itself fails: there is no answer with a status to look at, unlike a refusal.
  await expect(ask(50)).rejects.toThrow();
});

testForTeams('no project grows until nobody gets an answer while it is copied', async () => {
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
  await projects.create(ada, { id: 'large', title: 'Large', projectType: 'uidrawing', drawingType: 'wireframe' });
  const save = (data: string) => projects.savePage(ada, { projectid: 'large', eid: 'second', name: '', data });
  await save('<page/>');
  // What the others hold.
  const { pages } = service.inside;
  // Bound before the spy takes its place, as the mock calls it and would otherwise call itself
  // without end.
  const sizeOf = pages.sizeOf.bind(pages);
  // The saved '<page/>' has 7 characters, so with these others the project is exactly full.
  // '<pages/>' makes it one character larger and is still taken, while a whole MiB more is not.
  // Once the others are half as large again, even the four characters that '<all-pages/>' adds are
  // refused.
  let others = largestPage - 7;
  const size = vi.spyOn(pages, 'sizeOf').mockImplementation((project, eid) => sizeOf(project, eid) + (eid ? 0 : others));
  onTestFinished(() => size.mockRestore());
  await expect(save(`<pages>${'a'.repeat(2 ** 20)}</pages>`)).rejects.toThrow('This project is too large');
  // Whoever writes there goes on.
  await save('<pages/>');
  others *= 1.5;
  await expect(save('<all-pages/>')).rejects.toThrow('This project is too large');
});

const packsOf = (user: UserRecord) => service.manager<QZ_PackManager>('QZ_PackManager', user);

testForTeams('a full pack, and a project full of symbols, take what makes them smaller, and nothing else', async () => {
  const project = { id: 'symbols', title: 'Symbols', projectType: 'uidrawing', drawingType: 'wireframe' };
  await service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada).create(ada, project);
  await packsOf(ada).createPack(ada, { id: 'full___DBPACK', name: 'Full', clientid: ada.company });
  const save = (pack: string, id: string, length: number) =>
    packsOf(ada).saveComponent(ada, pack, { id, name: 'Header', data: 'a'.repeat(length) });
  const full = { symbols: 'The symbols of this project have no more room', full___DBPACK: 'This pack has no more room' };
  for (const pack of Object.keys(full)) await save(pack, 'header', 100);
  // What the others hold.
  const packs = service.inside.use(Packs);
  const sizeOf = packs.sizeOf.bind(packs);
  // Only the total, which is asked for without an id, is raised. The size of a single component
  // stays real, so that the service can tell whether a save makes it smaller.
  const size = vi.spyOn(packs, 'sizeOf').mockImplementation((pack, id) => sizeOf(pack, id) + (id ? 0 : 2 ** 27));
  onTestFinished(() => size.mockRestore());
  for (const [pack, refusal] of Object.entries(full)) {
    // The header goes from 100 to 90 characters and is taken, although the pack is over its limit.
    // After that 91 would be growth again, and a new footer is refused with a single character.
    await save(pack, 'header', 90);
    await expect(save(pack, 'header', 91)).rejects.toThrow(refusal);
    await expect(save(pack, 'footer', 1)).rejects.toThrow(refusal);
  }

  const texts = [{ id: 'a', eid: 'a', name: 'A', data: 'a', thumbnail: '' }];
  const file = { data: '', category: '', packOrder: '', trash: [], pages: [], revisions: [], images: [], files: [] };
  // An import brings everything in one file, past the single saves above, so it needs the same
  // limits. Each call changes one part of an otherwise empty project.
  const bring = async (change: object) => {
    const json = new Blob([JSON.stringify({ ...file, ...change })]);
    const fields = { pid: 'brought', dtype: 'wireframe', title: 'Plan', spaceId: 'default', length: String(json.size) };
    return (await service.upload(ada, 'projectimport', fields, json))[1];
  };
  expect(await bring({ symbols: texts })).toContain(full.symbols);
  const pages = vi.spyOn(service.inside.pages, 'sizeOf').mockReturnValue(1.5 * largestPage);
  onTestFinished(() => pages.mockRestore());
  expect(await bring({ pages: texts })).toContain('This project is too large');
  // Both spies are still in place here: a file without symbols and pages adds nothing and passes
  // even so.
  expect(await bring({})).toBe('success');
});

async function joinRoom({ username, password }: UserRecord, project: string) {
  // Uses websocket alone, as one test pauses the socket below it, and does not reconnect, as a
  // line that was cut has to stay cut for the tests that count or await it.
  const socket = io(service.url, { auth: { username, password }, transports: ['websocket'], forceNew: true, reconnection: false });
  onTestFinished(() => void socket.disconnect());
  // Waits for the answer to the join, so that whatever a test sends next comes from a window that
  // is in the room.
  await socket.emitWithAck('adduser', joinString('s', username, project));
  return socket;
}

testForTeams('a window that does not read what others send is cut off before it takes all memory', async () => {
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
  await projects.create(ada, { id: 'deaf', title: 'Deaf', projectType: 'uidrawing', drawingType: 'wireframe' });
  const { gate } = service.inside;
  onTestFinished(() => void Object.assign(service.inside, { gate }));
  Object.assign(service.inside, { gate: new Gate(2 ** 23, 2 ** 24) });
  const [deaf, speaker] = [await joinRoom(ada, 'deaf'), await joinRoom(ada, 'deaf')];
  const { transport } = deaf.io.engine as unknown as { transport: { ws: { pause(): void } } };
  // Stops reading below socket.io, so the window keeps its connection while everything sent to it
  // piles up at the service.
  transport.ws.pause();
  const message = { cmd: 'savePage', sessionID: 's', eid: 'page', dueSymbols: 'a'.repeat(2 ** 22) };
  // Fifteen messages of 4 MiB are 60 MiB, more than either number given to the Gate. The speaker
  // gets its plain answer each time: the cost falls on the window that does not read.
  for (let time = 0; time < 15; time++) expect(await speaker.emitWithAck('sendmsg', message)).toEqual({});
  const ofProject = () => service.inside.rooms.joined.filter(({ data }) => data.projectId === 'deaf').length;
  await expect.poll(ofProject).toBe(1);
});

test('a message of very many small values is not read: its line ends', async () => {
  await service
    .manager<QZ_ProjectManager>('QZ_ProjectManager', ada)
    .create(ada, { id: 'flooded', title: 'Flooded', projectType: 'uidrawing', drawingType: 'wireframe' });
  const socket = await joinRoom(ada, 'flooded');
  // Listens before the message goes out, as the line may end before the next step runs.
  const ended = once(socket as never, 'disconnect');
  const answer = vi.fn();
  // A million empty objects take about 3 MB as JSON, less than the text of 4 MiB that the next
  // test sends without harm. So it is the number of values that ends the line, not the length.
  socket.emit('sendmsg', { cmd: 'savePage', sessionID: 's', eid: 'page', dueSymbols: Array(1_000_000).fill({}) }, answer);
  await ended;
  expect(answer).not.toHaveBeenCalled();
});

test('a large message takes no memory any more once it is read, also where it has no answer', async () => {
  await service
    .manager<QZ_ProjectManager>('QZ_ProjectManager', ada)
    .create(ada, { id: 'silent', title: 'Silent', projectType: 'uidrawing', drawingType: 'wireframe' });
  const socket = await joinRoom(ada, 'silent');
  // The spy passes the calls on and only records them. Without an answer there is nothing else to
  // wait for, so the test polls until the last call has 0 as its third argument.
  const held = vi.spyOn(service.inside.gate, 'holdLine');
  onTestFinished(() => held.mockRestore());
  socket.emit('sendmsg', { cmd: 'savePage', sessionID: 's', eid: 'page', dueSymbols: 'a'.repeat(2 ** 22) });
  await expect.poll(() => held.mock.lastCall?.[2], { timeout: 5000 }).toBe(0);
});

testForTeams('what is done in a room counts, and waits in its window where it is too much', async () => {
  const { gate, edits, folder } = service.inside;
  const eve = await service.signUp('eve@example.com');
  const caller = Caller.find(service.inside, eve) as Caller;
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', eve);
  await projects.create(eve, { id: 'busy', title: 'Busy', projectType: 'uidrawing', drawingType: 'wireframe' });
  // Goes up with each change, as the service takes a repeated number from the same writer for a
  // change that it already has.
  let number = 0;
  const write = async (text: string) => {
    const socket = await joinRoom(eve, 'busy');
    const changeobj = { type: 'propSingle', cid: 'a', eid: 'a', propName: 'text', propValue: text, action: null };
    const signed = { document: 'page', writer: `${eve.username}/s`, number: ++number };
    return socket.emitWithAck('sendmsg', { cmd: 'changesync', sessionID: 's', pageid: 'page', changeobj, ...signed });
  };
  // Whoever has brought films still writes.
  await gate.keepRoom(folder, caller, 4 * 2 ** 30);
  await expect(gate.keepRoom(folder, caller, 1)).rejects.toThrow('very much');
  expect(await write('one')).toHaveProperty('seq');

  // With 2 ** 28 reported as unsaved, the change fails, and the same text goes through once the
  // real size is back. So this refusal is only for the moment, unlike a full allowance.
  const unsaved = vi.spyOn(edits, 'unsavedSize').mockReturnValue(2 ** 28);
  expect(await write('a'.repeat(2 ** 17))).toHaveProperty('failed');
  unsaved.mockRestore();
  expect(await write('a'.repeat(2 ** 17))).toHaveProperty('seq');

  // Leaves one MiB at most. A change with a text of that length also has its other fields and does
  // not fit, while the short 'two' still does, so a refusal uses up nothing.
  gate.keepRoomForText(folder, caller, 4 * 2 ** 30 - 2 ** 20);
  expect(await write('a'.repeat(2 ** 20))).toMatchObject({ failed: expect.stringContaining('kept in this window') });
  expect(await write('two')).toHaveProperty('seq');
});

testForTeams('what comes packed is unpacked only for who may send it, and counts each time as what it holds', async () => {
  const { gate } = service.inside;
  const [ivy, joe] = [await service.signUp('ivy@example.com'), await service.signUp('joe@example.com')];
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ivy);
  await projects.create(ivy, { id: 'packed', title: 'Packed', projectType: 'uidrawing', drawingType: 'wireframe' });
  await projects.addCollaborator(ivy, 'packed', joe.username, 'Reviewer');
  const size = 2 ** 24;
  // The same letter 2 ** 24 times packs into very little, so only counting what it unpacks to can
  // notice its size.
  const packed = gzipSync(JSON.stringify([{ GROUP: true, GROUPID: 'a', title: 'a'.repeat(size) }])).toString('base64');
  const send = async (user: UserRecord) => {
    const socket = await joinRoom(user, 'packed');
    const changeobj = { type: 'undoChange', packed, currentGroupEdit: null };
    const signed = { document: 'page', writer: `${user.username}/s`, number: 1 };
    return socket.emitWithAck('sendmsg', { cmd: 'changesync', sessionID: 's', pageid: 'page', changeobj, ...signed });
  };
  // Leaves each of the two room for two and a half unpackings. The first send of ivy brings it to
  // one and a half, the second to a half although its change is already there, and the third no
  // longer fits.
  for (const user of [ivy, joe]) gate.admitPacked(Caller.find(service.inside, user) as Caller, 2 ** 28 - 2.5 * size);
  expect(await send(ivy)).toHaveProperty('seq');
  // The service has it already.
  expect(await send(ivy)).toEqual({});
  expect(await send(ivy)).toMatchObject({ failed: expect.stringContaining('kept in this window') });
  // As a Reviewer, joe is turned away for his role. If his changes were unpacked first, the third
  // would run out of room and come back as failed, not as refused.
  for (let time = 0; time < 3; time++) expect(await send(joe)).toHaveProperty('refused');
});

testForTeams('what a member says in calls and chats counts, and a text that is replaced only by what it grows', async () => {
  const { gate, folder } = service.inside;
  const fay = await service.signUp('fay@example.com');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', fay);
  await projects.create(fay, { id: 'counted', title: 'Counted', projectType: 'uidrawing', drawingType: 'wireframe' });
  const socket = await joinRoom(fay, 'counted');
  const long = 'a'.repeat(50_000);
  const saveSymbol = (id: string) => packsOf(fay).saveComponent(fay, 'counted', { id, name: 'Symbol', data: long });
  const saveText = () => projects.saveNew(fay, { id: 'counted', data: `<qzproject>${long}</qzproject>` });
  const say = (id: string, message: string) => socket.emitWithAck('sendmsg', { cmd: 'textmsg', sessionID: 's', id, message });
  await saveSymbol('first');
  await saveText();
  expect(await say('one', long)).toEqual({});

  // The symbol, the text and the message have taken a little over 150,000 so far, so of these
  // 200,000 less than 50,000 are left. Ten more saves of the same length fit only because a
  // replaced text counts by its growth, which is nothing here.
  gate.keepRoomForText(folder, Caller.find(service.inside, fay) as Caller, 4 * 2 ** 30 - 200_000);
  for (let time = 0; time < 5; time++) {
    await saveText();
    await saveSymbol('first');
  }
  await expect(saveSymbol('second')).rejects.toThrow('very much');
  // The refused symbol has left nothing behind, and the list can still be read. A full allowance
  // stops what adds text, not what reads.
  expect(await packsOf(fay).listComponents(fay, 'counted')).toHaveLength(1);
  expect(await say('two', long)).toHaveProperty('refused');
  expect(await projects.listDefaultProjects(fay, 0, 10, '')).toHaveLength(1);
});

test('nothing that a list shows to everybody with whom something is shared can be so long that nobody gets the list', async () => {
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
  const long = 'a'.repeat(60_000);
  const project = { id: 'long', title: 'Long', projectType: 'uidrawing', drawingType: 'wireframe' };
  await expect(projects.create(ada, { ...project, options: long })).rejects.toThrow('cannot understand');
  await projects.create(ada, project);
  const page = { projectid: 'long', eid: 'page', name: long };
  // Reads the table itself, as what counts is the length that was stored and not what a call
  // shows.
  const longestName = () => service.inside.database.get('SELECT max(length(name)) AS length FROM pages WHERE projectid = ?', 'long');
  await projects.savePage(ada, { ...page, data: '' });
  expect(longestName()).toEqual({ length: 2000 });
  // Deleting takes a name as well, so it must not bring in a long one, neither for a page that is
  // there nor for one that was never saved.
  for (const eid of ['page', 'never-saved']) await projects.deletePage(ada, { ...page, eid });
  expect(longestName()).toEqual({ length: 2000 });
  const spaces = service.manager<QZ_AtelionManager>('QZ_AtelionManager', ada);
  await spaces.create('', { id: 'long', title: 'Long' }, ada);
  await expect(spaces.updateSpaceSections(ada, 'long', '', long)).rejects.toThrow('cannot understand');
});

testForTeams('the time of an answer does not tell who has an account', async () => {
  const timeOf = async (uname: string) => {
    const start = performance.now();
    expect((await ask('forgotPassword.jsp', { from: '192.0.2.9', body: `uname=${uname}` })).answer).toBe('success');
    return performance.now() - start;
  };
  // Both answers are 'success' and take about a second, with an account and without. Only the
  // lower bound is checked, so a slow machine does not fail this.
  for (const name of ['ada', 'nobody']) expect(await timeOf(`${name}@example.com`)).toBeGreaterThan(990);
});

// The accepted addresses show that a plus, an apostrophe and letters beyond ASCII are fine. The
// others hold signs that mail programs may read as more than a name: a second @ even in quotes, a
// comma between two receivers, or a hyphen in front, as options have it.
test.each([
  ['grace.o-hara+boards@mail.example.com', true],
  ["jürgen_o'neill@müller.example", true],
  ['evil.test!eve@company.test', false],
  ['eve%evil.test@company.test', false],
  ['eve@evil.test@company.test', false],
  ['"eve@evil.test"@company.test', false],
  ['eve,grace@company.test', false],
  ['|mail@company.test', false],
  ['-oQ/tmp@company.test', false],
  ['eve@company.test>', false],
])('an account can have the address %s: %s', (address, isSound) => {
  expect(newUsername.safeParse(address).success).toBe(isSound);
});
