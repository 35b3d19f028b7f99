/*
 * Tests the library through a running service: users join boards over real sockets, send calls and
 * wait for the answer with their `reqid`, while pages and pictures are fetched over HTTP. Where
 * windows offer no way, the tests reach inside the service, to add tiles, read sources or pack a
 * page. All tests share one service and its database, so what one leaves in the library shows up
 * in the lists of the next.
 */
import { randomUUID } from 'node:crypto';
import { gzipSync } from 'node:zlib';
import sharp from 'sharp';
import { io, type Socket } from 'socket.io-client';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import { crewdeckId, imageEditorId } from '#contract/artifact-library.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { emptyArtifact, writeArtifactRecord } from '#contract/powerups/artifact/record.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import type { ArtifactLibraryAnswer } from '#contract/rooms/artifact-library.ts';
import { type ClientEvents, joinString, type ServerEvents } from '#contract/rooms/room.ts';
import { writeProperty } from '#contract/saved-property.ts';
import { Pictures } from '../../ai/pictures/Pictures.ts';
import { startTestService } from '../../startTestService.ts';
import { Artifacts } from '../artifacts/Artifacts.ts';
import { ArtifactLibrary, coverFolder } from './ArtifactLibrary.ts';

const service = await startTestService();
afterAll(() => service.close());
const ada = await service.signUp('ada@example.com');
const grace = await service.signUp('grace@example.com');
const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
await projects.create(ada, { id: 'board', title: 'Board', projectType: 'pinpage', drawingType: 'mindcove' });
await projects.addCollaborator(ada, 'board', grace.username, 'Editor');
/**
 * Shares no board with the others, but needs one to join, as the command is for editors of a
 * project.
 */
const stranger = await service.signUp('stranger@example.com');
await projects.create(stranger, { id: 'other', title: 'Other', projectType: 'pinpage', drawingType: 'mindcove' });

/**
 * Joins a board as a user and answers a function that sends one call and waits for its result.
 */
async function join(user: UserRecord, board = 'board') {
  const auth = { username: user.username, password: user.password };
  const socket: Socket<ServerEvents, ClientEvents> = io(service.url, { auth, transports: ['websocket'], forceNew: true });
  onTestFinished(() => void socket.disconnect());
  const answers: ArtifactLibraryAnswer[] = [];
  // Listens before joining, so that no answer is missed. All messages are gathered, whatever they
  // are about.
  socket.on('updatemsg', (_name, message) => void answers.push(message as never));
  await socket.emitWithAck('adduser', joinString(randomUUID(), user.username, board));
  return async (calltype: string, data: object): Promise<ArtifactLibraryAnswer> => {
    // Calls may run side by side on one socket, so each finds its answer by an id of its own.
    const reqid = randomUUID();
    const reply = await socket.emitWithAck('sendmsg', {
      cmd: 'artifactlibrary',
      sessionID: '',
      calltype,
      data: { ...data, reqid },
    } as never);
    // A refusal thrown at once comes with the acknowledgement, a later one as a message. Both
    // become an `error`, so tests need not tell them apart.
    if ('refused' in reply) return { cmd: 'artifactlibrary', calltype, error: reply.refused };
    // Polls until the answer is there, for up to 30 seconds.
    return vi.waitFor(() => answers.find((answer) => answer.reqid === reqid) ?? Promise.reject(new Error('Not heard')), 30_000);
  };
}

const written = { title: 'Vote', width: 300, height: 200, uses3d: false, isPrototype: false };
/**
 * Puts an application on the board as a tile would have it, and answers the fields by which
 * `publish` finds it.
 */
const made = (page: string, data = '') => {
  const { cid, token, rev, dataRev } = service.inside.use(Artifacts).add('board', randomUUID(), { ...written, page, data });
  return { sourceCid: cid, sourceToken: token, sourceRev: rev, sourceDataRev: dataRev };
};
const details = { name: 'Vote', description: 'Pick a place', tags: ['lunch'], category: 'decisions', scope: 'team' };
const names = ({ artifacts = [] }: ArtifactLibraryAnswer) => artifacts.map(({ name }) => name);
const all = { tab: 'all', limit: 20, offset: 0 };

test('a published copy stays as it is, and only who has published it may change the entry', async () => {
  const [asAda, asGrace, asStranger] = [await join(ada), await join(grace), await join(stranger, 'other')];
  const { artifact: first } = await asAda('publish', { details, ...made('<p>one</p>', '{"a":1}') });
  expect(first).toMatchObject({ name: 'Vote', version: '1', canEdit: true, hasData: true });
  const id = first?.id ?? '';
  // Redirects are not followed, so that the test can look at where the page is sent.
  const read = async (version: string, file: string, token = first?.token) =>
    fetch(`${service.url}artifact-lib/${id}/${version}/${file}?t=${token}`, { redirect: 'manual' });
  expect(await (await read('1', 'data.json')).json()).toEqual({ a: 1 });
  // The page itself is not served here but on a host whose name has `embed-` in it.
  expect((await read('1', 'index.html')).headers.get('location')).toContain('embed-');
  expect((await fetch(`${service.url}artifact-lib/${id}/1/data.json?t=wrong`)).status).toBe(404);

  // A team has it for itself, until everybody may see it.
  expect([names(await asAda('list', { ...all, tab: 'team' })), (await asStranger('get', { artifactId: id })).error]).toEqual([
    ['Vote'],
    'This artifact is no longer in the library.',
  ]);
  // Changes nothing but the scope, and that alone opens the entry to the stranger.
  await asAda('save', { artifactId: id, details: { ...details, scope: 'public' } });
  for (const other of [asGrace, asStranger]) expect((await other('get', { artifactId: id })).artifact).toMatchObject({ canEdit: false });
  // Grace sees the entry now, so these calls get past the 404 and fail at the right to change it.
  for (const [calltype, more] of [
    ['delete', {}],
    ['save', { details }],
    ['publish', { details, ...made('<p>mine</p>') }],
  ] as const)
    expect((await asGrace(calltype, { artifactId: id, ...more })).error).toContain('Only who has published');

  const { artifact: second } = await asAda('publish', { artifactId: id, details: { ...details, scope: 'public' }, ...made('<p>two</p>') });
  // The second version was published without data, while the first still has its own.
  expect(second).toMatchObject({ id, version: '2', hasData: false });
  expect(await (await read('1', 'data.json')).json()).toEqual({ a: 1 });
  // Whoever has left knows the address of the first one.
  expect((await read('2', 'data.json')).status).toBe(404);

  // Whoever edits a board on which it was installed has it changed there, and no version that came later.
  const source = async (at: number, board: string) =>
    (await service.inside.use(ArtifactLibrary).source(stranger as never, team?.id ?? '', at, board))?.page;
  // `source` reads `team` only when it is called, so it may be written above this line.
  const { artifact: team } = await asAda('publish', { details, ...made('<p>ours</p>') });
  await asAda('publish', { artifactId: team?.id, details, ...made('<p>later</p>') });
  // Not on any page of the other board yet, and the stranger is not in the team.
  expect(await source(1, 'other')).toBeUndefined();
  const { version, token } = team ?? {};
  // A record as a board stores it after an install, with the version and token of the first copy.
  const artifactData = writeArtifactRecord({
    ...emptyArtifact,
    pointer: { ...emptyArtifact.pointer, source: 'library', libId: team?.id, version, token } as never,
  });
  const own = service.manager<QZ_ProjectManager>('QZ_ProjectManager', stranger);
  const data = writeProperty('artifactData', artifactData);
  await own.savePage(stranger, { projectid: 'other', eid: 'page', name: 'Page', data });
  // The page names the token of version 1. Version 2 has another, so it stays closed although it
  // belongs to the same entry.
  expect([await source(1, 'other'), await source(2, 'other')]).toEqual(['<p>ours</p>', undefined]);
  const packed = gzipSync(data).toString('base64');
  // Moves the data into the packed column and empties the plain one, so that only the search
  // through packed pages can find the token.
  service.inside.database.run("UPDATE pages SET data = '', compressedData = ? WHERE projectid = 'other' AND eid = 'page'", packed);
  expect([await source(1, 'other'), await source(2, 'other')]).toEqual(['<p>ours</p>', undefined]);
  await asAda('delete', { artifactId: team?.id });

  // Boards keep what everybody could have; that of a team goes.
  await asAda('delete', { artifactId: id });
  // The public entry has left the list, so only the listed application of the service remains, yet
  // its second version still loads with its token.
  expect([names(await asAda('list', all)), (await read('2', 'data.json', second?.token)).status]).toEqual([['Crewdeck'], 200]);
});

test('an entry that is published twice at the same time gets a version for each, and its cover goes with it', async () => {
  const asAda = await join(ada);
  const { artifact } = await asAda('publish', { details, ...made('<p>zero</p>') });
  const artifactId = artifact?.id;
  const red = await sharp({ create: { width: 600, height: 400, channels: 3, background: 'red' } })
    .png()
    .toBuffer();
  const shot = `data:image/png;base64,${red.toString('base64')}`;
  // Both start before either has stored a cover, so each may bring one although the entry keeps a
  // single one.
  const publishing = ['<p>one</p>', '<p>two</p>'].map((page) => asAda('publish', { artifactId, details, shot, ...made(page) }));
  const answers = await Promise.all(publishing);
  // Sorted, as either may come first; what counts is that no number is given twice.
  expect(answers.map(({ artifact, error }) => error ?? artifact?.version).sort()).toEqual(['2', '3']);
  const hasCover = async () => (await fetch(service.here(answers[0]?.artifact?.thumbnailUrl ?? ''))).ok;
  expect(await hasCover()).toBe(true);
  const covers = () => service.inside.files.list(coverFolder);
  // Two files, small and large, of one cover. A folder left over from the slower window would make
  // four.
  expect(covers()).toHaveLength(2);
  // Stands in for the drawing, so the test needs no AI and gets a picture that can be converted.
  const draw = vi.spyOn(Pictures.prototype, 'draw').mockResolvedValue({ type: 'image/png', content: red });
  onTestFinished(() => draw.mockRestore());
  // Covers are drawn for public entries only.
  await asAda('save', { artifactId, details: { ...details, scope: 'public' } });
  const { artifact: drawn } = await asAda('gensplash', { artifactId, look: 'Red', sourceImage: '' });
  expect((await fetch(service.here(drawn?.thumbnailUrl ?? ''))).ok).toBe(true);
  // The former cover is gone and the two files are those of the new one.
  expect([await hasCover(), covers()]).toEqual([false, [expect.any(String), expect.any(String)]]);
  // Back to the team, because deleting a public entry only takes it off the list and would leave
  // its cover.
  await asAda('save', { artifactId, details });
  await asAda('delete', { artifactId });
  expect(covers()).toEqual([]);
});

test('the list is searched, sorted and filtered, and the editor of pictures is found by its id alone', async () => {
  const asAda = await join(ada);
  // Published out of alphabetical order, so that sorting by name shows. These entries are not
  // deleted afterwards, so a test added below would find them in its lists.
  for (const [name, category] of [
    ['Bees', 'games'],
    ['Ants', 'games'],
    ['Sum', 'planning'],
  ])
    await asAda('publish', { details: { ...details, name, category }, ...made('<p>x</p>') });
  const { artifacts = [] } = await asAda('list', { ...all, search: 'sum' });
  await asAda('get', { artifactId: artifacts[0]?.id });
  // Counting an install sends no answer message, so waiting for one would only run out of time.
  void asAda('incrementInstall', { artifactId: artifacts[0]?.id }).catch(() => {});
  // The list goes by installs unless told otherwise, so one install lifts `Sum` above entries that
  // have none. It is asked again until the count has arrived.
  await vi.waitFor(async () => expect(names(await asAda('list', all))[0]).toBe('Sum'), 30_000);
  expect(names(await asAda('list', { ...all, sort: 'name', category: 'games' }))).toEqual(['Ants', 'Bees']);
  expect(names(await asAda('list', { ...all, sort: 'name', excludeCategory: 'games' }))).not.toContain('Ants');
  // The word `games` stands in neither name, description nor tags; the entries are found by
  // `searchCats` alone.
  expect(names(await asAda('list', { ...all, sort: 'name', search: 'games', searchCats: ['games'] }))).toEqual(['Ants', 'Bees']);
  // The editor of pictures is not listed, so even its own name does not find it.
  expect(names(await asAda('list', { ...all, search: 'image editor' }))).toEqual([]);
  // Both open by id, listed or not, and a user without special rights cannot change them.
  for (const artifactId of [imageEditorId, crewdeckId])
    expect((await asAda('get', { artifactId })).artifact).toMatchObject({ canEdit: false });
});
