/*
 * Drives one real service from outside, with socket.io windows for what happens in a project's
 * room and manager calls for what changes projects, members and pages. `connect` opens a bare
 * connection, and `join` turns it into a window that has entered a room, collects the messages it
 * hears and numbers its own edits. Most cases send through such windows and then compare three
 * things: the answer to the sender, what the other windows heard, and what `getPageData` says is
 * stored. The service and its database are shared from the first test to the last, so sequence
 * numbers and memberships carry over between tests that use the same project.
 */
import { gzipSync } from 'node:zlib';
import { io, type Socket } from 'socket.io-client';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_AtelionShareManager } from '#contract/managers/QZ_AtelionShareManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { type ClientEvents, joinString, type MissedEdits, type ServerEvents, userOf } from '#contract/rooms/room.ts';
import { startTestService } from '../startTestService.ts';
import { AccountChanges } from '../store/AccountChanges.ts';

/**
 * One service serves the whole run. `service.inside` gives tests its parts directly, such as the
 * edits, the rooms and the database, where an answer over the wire would not show enough.
 */
const service = await startTestService();
afterAll(() => service.close());
const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
const spaces = service.manager<QZ_AtelionManager>('QZ_AtelionManager');
const sharing = service.manager<QZ_AtelionShareManager>('QZ_AtelionShareManager');
const ada = await service.signUp('ada@example.com');
const grace = await service.signUp('grace@example.com');
const options = { title: 'Together', projectType: 'uidrawing', drawingType: 'wireframe' };
// These ids are shared between tests. 'other' is used by several, and the test about saved pages
// counts on its first edit there getting number 1, so no test before it may have an edit accepted
// in 'other'.
for (const id of ['shared', 'crowd', 'busy', 'saved', 'other', 'reviewed']) await projects.create(ada, { id, ...options });

type Client = Socket<ServerEvents, ClientEvents>;

/**
 * Has to be called while a test runs, since `onTestFinished` hooks into the current one. `user` is
 * partial so that a connection without credentials, or with wrong ones, can be tried too.
 */
function connect(user: Partial<UserRecord>, url = service.url, takesPatches = true): Client {
  const { username, password } = user;
  // Without `forceNew`, socket.io could put several windows on one shared connection, and ending
  // one would no longer be a separate event. Without reconnection a window that was cut off stays
  // so, which lets tests look at the reason.
  const socket: Client = io(url, {
    auth: { username, password, takesPatches },
    transports: ['websocket'],
    forceNew: true,
    reconnection: false,
  });
  onTestFinished(() => void socket.disconnect());
  return socket;
}

/** A window in the room of a project, which keeps what it hears. */
async function join(user: UserRecord, project: string, takesPatches = true) {
  const socket = connect(user, service.url, takesPatches);
  const heard: Record<string, unknown>[] = [];
  // Listens before it joins, so that no message sent right after the joining slips by.
  socket.on('updatemsg', (name, message) => heard.push({ name, ...message }));
  const session = crypto.randomUUID();
  // A refused join is answered with `refused` instead of `role`, so a test that lacks a right
  // stops here and not at some later, puzzling line.
  expect(await socket.emitWithAck('adduser', joinString(session, user.username, project))).toHaveProperty('role');
  // A writer is the user and the session of one window. Two windows of the same user are thus
  // different writers, and each counts its own edits from 1.
  const writer = `${user.username}/${session}`;
  // Asking for missed edits completes the joining. The test about a window that is still joining
  // leaves this step out on purpose.
  await socket.emitWithAck('missededits', 0, writer);
  let number = 0;
  // The number is taken when the edit is built, not when it is sent: sending one built edit twice
  // repeats its number. `fields` comes last, so it can replace anything before it, the writer
  // included, and a field set to undefined disappears on its way as JSON.
  const edit = (text: string, fields = {}) => ({
    cmd: 'changesync',
    sessionID: session,
    document: 'page',
    pageid: 'page',
    writer,
    number: ++number,
    changeobj: { type: 'propSingle', cid: 'a', eid: 'a', propName: 'text', propValue: text, action: null },
    ...fields,
  });
  // `send` builds a new edit for each call, so a refused one also uses up a number of the window.
  // The service's `seq` is counted apart from that: after two refusals, the third edit of a window
  // can still be `seq` 1.
  return { socket, heard, writer, edit, send: (text: string, fields = {}) => socket.emitWithAck('sendmsg', edit(text, fields)) };
}

test.each([
  { who: 'nobody', user: {}, reason: 'auth_required' },
  { who: 'a stranger with a guessed credential', user: { username: ada.username, password: 'guess' }, reason: 'auth_invalid' },
])('$who cannot connect: $reason', async ({ user, reason }) => {
  const socket = connect(user);
  expect(await new Promise((resolve) => socket.on('connect_error', ({ message }) => resolve(message)))).toBe(reason);
});

// Socket.io puts each socket into a room named after its own id. A project with that same id would
// share the room with the socket if projects used their bare ids as room names.
test('a project that is called as the socket of somebody else does not reach that window', async () => {
  const window = await join(ada, 'other');
  const id = window.socket.id as string;
  await projects.create(grace, { id, ...options });
  await (await join(grace, id)).send('planted');
  // A round trip on the same connection: anything sent to this window before the answer has
  // arrived by then, so the empty list below means that nothing came.
  await window.socket.emitWithAck('missededits', 0, window.writer);
  expect(window.heard).toEqual([]);
});

test('nobody joins a project without a right to it, or as somebody else, and without joining nothing is heard or sent', async () => {
  const socket = connect(grace);
  const refusal = (name: string) => socket.emitWithAck('adduser', name);
  expect(await refusal(joinString('s', grace.username, 'shared'))).toEqual({ refused: 'You have no access to this project.' });
  expect(await refusal(joinString('s', ada.username, 'shared'))).toEqual({ refused: 'You can only join as yourself.' });
  // This socket has joined nothing, as both attempts were refused, so even a message that names no
  // project is turned down.
  const message = { cmd: 'lockEditing', sessionID: 's', pageid: 'page' };
  expect(await socket.emitWithAck('sendmsg', message)).toEqual({ refused: 'You have no access to this project.' });
});

// Each row is one way in which grace can lose the right to write. The ids are made afresh for
// every row, so what one row locks, moves or deletes does not disturb the next.
test.each<[string, (id: string, spaceId: string) => Promise<unknown>]>([
  ['is locked', (id) => projects.updateReadonlyProject(ada, { id })],
  ['is copied', (id) => projects.duplicate(ada, ada.company, { id }, crypto.randomUUID())],
  ['goes to the trash', (id) => projects.moveToTrashCan(ada, ada.company, id)],
  ['goes to the trash with its workspace', (_id, spaceId) => spaces.deleteAtelion(ada, spaceId, ada.company)],
  ['moves to where its writer has no right', (id) => spaces.updateProjectSpaceID(ada, id, null, '', ada.company, ada.company, '', '')],
  ['lowers the role of its writer', (_id, spaceId) => sharing.updateCollaborator(ada, spaceId, grace.username, 'Reviewer')],
  ['loses its writer', (_id, spaceId) => sharing.removeCollaborator(ada, spaceId, grace.username)],
  ['is left by its writer', (_id, spaceId) => sharing.removeAccessCollaborator(grace, spaceId, ada.company)],
])('before a project %s, all that is written there is stored', async (_what, change) => {
  const [id, spaceId] = [crypto.randomUUID(), crypto.randomUUID()];
  await spaces.create('', { id: spaceId, title: 'Space' }, ada);
  await projects.create(ada, { id, ...options, spaceId });
  // Grace gets her right through the space and not through the project, which is what lets the
  // rows about the space and its members take it away.
  await sharing.addCollaborator(ada, spaceId, grace.username, 'Editor');
  const { socket, send } = await join(grace, id);
  const told: unknown[] = [];
  // Replies only after its last edit has been answered. A change that did not wait for the reply
  // would take the right away first, and the edit would be refused.
  socket.on('qz-save-work', async (_name, { requestId }) => {
    told.push(await send('last words'));
    socket.emit('qz-save-work-reply', { ok: true, requestId });
  });
  await change(id, spaceId);
  // One entry means that the window was asked once and that the change returned after the edit was
  // in. `seq` 1 means that the edit was accepted, so the right still held at that moment.
  expect(told).toEqual([{ seq: 1 }]);
});

test('whoever may not see earlier versions learns nothing of what was deleted before they came, and still catches up', async () => {
  const [id, client] = ['offer', await service.signUp('client@example.com')];
  await projects.create(ada, { id, ...options });
  const hers = await join(ada, id);
  for (const text of ['This client pays too much', 'Welcome']) await hers.send(text);
  await projects.savePage(ada, { projectid: id, eid: 'old', name: 'Prices', data: 'Prices' });
  await projects.deletePage(ada, { projectid: id, eid: 'old' });
  // Opens a new window for each question. An answer without `edits` gives undefined, which differs
  // from an empty list: the first says that the edits are not told, the second that there are
  // none.
  const missed = async (seq: number) => {
    const { socket, writer } = await join(client, id);
    const answer = (await socket.emitWithAck('missededits', seq, writer)) as MissedEdits;
    return answer.edits?.map((edit) => Reflect.get(Object(Reflect.get(edit, 'changeobj')), 'propValue'));
  };
  await projects.addCollaborator(ada, id, client.username, 'Reviewer');
  await service.manager<QZ_ProjectManager>('QZ_ProjectManager', client).getProjectInfoData('', id);
  expect([await missed(0), await projects.listDeletedPages(client, '', id)]).toEqual([undefined, []]);
  // The number comes from the answer, so asking from `seq - 1` covers just this one edit, written
  // after the client came.
  const { seq } = (await hers.send('How are you?')) as { seq: number };
  expect(await missed(seq - 1)).toEqual(['How are you?']);

  // What was written while they were away is not theirs either.
  await projects.removeCollaborator(ada, id, client.username);
  await hers.send('They have gone');
  await projects.addCollaborator(ada, id, client.username, 'Reviewer');
  // Asks from the last edit the client was allowed to know. The one after it was written during
  // their absence, so the answer holds no edits at all instead of a list with a gap.
  expect(await missed(seq)).toBeUndefined();
  // The same question as before now gets its answer, and the deleted page shows up too: the
  // permission to see earlier versions makes the difference, not the time of joining.
  await projects.updateCollaborator(ada, id, client.username, 'Reviewer', { canPreviewRevision: true });
  expect([await missed(seq), (await projects.listDeletedPages(client, '', id)).map(({ data }) => data)]).toEqual([
    ['They have gone'],
    ['Prices'],
  ]);
});

test('a window on a slow computer is waited for while it stores what is written there', async () => {
  await projects.create(ada, { id: 'slow', ...options });
  await projects.addCollaborator(ada, 'slow', grace.username, 'Editor');
  const { socket, send } = await join(grace, 'slow');
  const told: unknown[] = [];
  socket.on('qz-save-work', async (_name, { requestId }, hear) => {
    // Tells the service at once that the request was heard, long before the work is done. The
    // windows in the other tests reply quickly and leave this out.
    hear?.();
    // Four and a half seconds pass between hearing the request and the last edit, and the lock has
    // to hold off until the reply that follows.
    await new Promise((resolve) => setTimeout(resolve, 4500));
    told.push(await send('last words'));
    socket.emit('qz-save-work-reply', { ok: true, requestId });
  });
  await projects.updateReadonlyProject(ada, { id: 'slow' });
  expect(told).toEqual([{ seq: 1 }]);
});

// These statements go straight to the database, outside `changingRights`, so the triggers of
// `guardRights` abort them. Triggers in SQLite fire per row, so each table needs a row here, which
// earlier tests have left. An aborted statement is undone, so the tests that follow find their
// data unchanged.
test('whoever takes a right away past the windows is refused, so that no call forgets them', () => {
  const { database } = service.inside;
  const ways = ['DELETE FROM projectMembers', "UPDATE spaceMembers SET type = 'Reviewer'", 'UPDATE projects SET readonly = 1'];
  for (const sql of [...ways, 'UPDATE users SET isActive = 0'])
    expect(() => database.run(sql)).toThrow('whoever writes there finishes first');
});

test('who may only review hears of edits and makes none', async () => {
  await projects.addCollaborator(ada, 'reviewed', grace.username, 'Reviewer');
  const [editor, reviewer] = [await join(ada, 'reviewed'), await join(grace, 'reviewed')];
  await editor.send('edited');
  // The reviewer has to have heard the edit before trying one of their own, which shows that the
  // refusal concerns writing and not the connection.
  await vi.waitFor(() => expect(reviewer.heard).toHaveLength(1), 30_000);
  expect(await reviewer.send('reviewed')).toEqual({ refused: 'Your role in this project does not allow this.' });
  expect(editor.heard).toEqual([]);
});

test('a window hears what its user may do now, and stays connected unless they may not edit any more, or not be there', async () => {
  await projects.create(ada, { id: 'ruled', ...options });
  await projects.addCollaborator(ada, 'ruled', grace.username, 'Reviewer');
  const [owner, { socket, send }] = [await join(ada, 'ruled'), await join(grace, 'ruled')];
  // Lowering a role asks the window to save first. It replies at once, so that the changes below
  // need not wait for it.
  socket.on('qz-save-work', (_name, { requestId }) => void socket.emit('qz-save-work-reply', { ok: true, requestId }));
  const told: unknown[] = [];
  const roles: unknown[] = [];
  socket.on('rights', ({ role, sharePerm }) => told.push([role, sharePerm?.canUploadImage]));
  owner.socket.on('presence', ({ members }) => roles.push(members.find(({ userid }) => userid === grace.username)?.type));
  // `entry` is declared further down in the module. That works because test bodies run after the
  // whole module has been evaluated; at the top level this line would throw.
  const rename = { cmd: 'renamePage', ...entry };

  await projects.updateCollaborator(ada, 'ruled', grace.username, 'Editor');
  expect(await send('', rename)).toEqual({ seq: 1 });
  // The role stays Editor and two single permissions go. The rename is refused while drawing still
  // works, and the refused one takes no number: the next accepted edit is 2.
  await projects.updateCollaborator(ada, 'ruled', grace.username, 'Editor', { canUploadImage: false, canChangeSiteMap: false });
  expect(await send('', rename)).toEqual({ refused: 'You may not change the site map in this project.' });
  expect(await send('drawn')).toEqual({ seq: 2 });
  // Two changes, two messages, both heard by the same window: neither a higher role nor a lost
  // single permission has cut the connection.
  expect(told).toEqual([
    ['Editor', undefined],
    ['Editor', false],
  ]);
  await vi.waitFor(() => expect(roles.at(-1)).toBe('Editor'), 30_000);

  // Has to be called before the change that ends the window, or the event could pass unheard.
  const end = (window: Client) => new Promise((resolve) => window.once('disconnect', resolve));
  const hasEnded = end(socket);
  await projects.updateCollaborator(ada, 'ruled', grace.username, 'Reviewer');
  // This is the reason socket.io gives when the server itself says goodbye. A client does not
  // reconnect by itself after it, unlike after 'transport close', which the tests about failed
  // edits expect.
  expect(await hasEnded).toBe('io server disconnect');
  // The lower role still allows being there, so joining again works. Only losing the membership
  // ends this second window, although it could not edit anyway.
  const reviewer = await join(grace, 'ruled');
  const isGone = end(reviewer.socket);
  await projects.removeCollaborator(ada, 'ruled', grace.username);
  expect(await isGone).toBe('io server disconnect');
});

test('a Reviewer who may not see the members is told who is there, who owns the project and whose work they see', async () => {
  await projects.create(ada, { id: 'discreet', ...options });
  const [ida, cleo] = await Promise.all([service.signUp('ida.away@example.com'), service.signUp('cleo.away@example.com')]);
  await projects.addCollaborator(ada, 'discreet', grace.username, 'Reviewer');
  for (const { username } of [ida, cleo]) await projects.addCollaborator(ada, 'discreet', username, 'Editor');
  // Cleo does not connect at all in this test. Her saved page is what makes her visible to the
  // reviewer.
  await projects.savePage(cleo, { projectid: 'discreet', eid: 'p', name: 'P', data: '<page/>' });
  const told = async (user: UserRecord) => {
    const { socket } = await join(user, 'discreet');
    const names: string[][] = [];
    socket.on('presence', ({ members }) => names.push(members.map(({ userid }) => userid).sort()));
    return names;
  };
  const [reviewer, owner] = [await told(grace), await told(ada)];
  const editor = await join(ida, 'discreet');
  // Ada owns the project, cleo has saved a page, grace is the reviewer herself, and ida is there
  // with a window. Once ida leaves, none of these reasons holds for her, so the reviewer's list
  // loses her while the owner's list keeps all four.
  const all = [ada, cleo, grace, ida].map(({ username }) => username).sort();
  await vi.waitFor(() => expect([reviewer.at(-1), owner.at(-1)]).toEqual([all, all]), 30_000);
  editor.socket.disconnect();
  await vi.waitFor(() => expect([reviewer.at(-1), owner.at(-1)]).toEqual([all.filter((name) => name !== ida.username), all]), 30_000);
});

test('edits are numbered and reach the others of the room only, from the sender whom the service knows', async () => {
  const [one, two, elsewhere] = [await join(ada, 'shared'), await join(ada, 'shared'), await join(ada, 'other')];
  // The sender is the true one, while the name and the session are made up. The edit is taken, but
  // the other window gets both as the service knows them.
  const first = await one.send('first', { sender: ada.username, senderName: 'Grace', sessionID: 'forged' });
  const second = await two.send('second');
  expect([first, second]).toEqual([{ seq: 1 }, { seq: 2 }]);
  // Window one hears a single message, the second edit: its own does not come back to it.
  await vi.waitFor(() => expect(one.heard).toHaveLength(1), 30_000);
  expect(two.heard).toMatchObject([{ seq: 1, sender: 'ada@example.com', senderName: 'Ada Byron', changeobj: { propValue: 'first' } }]);
  expect(two.heard[0]?.sessionID).not.toBe('forged');
  expect(elsewhere.heard).toEqual([]);
  // The user in `sender` and the user in front of the slash in `writer` are both held against the
  // connection, so either one being false is enough for a refusal.
  expect(await one.send('forged', { sender: grace.username })).toEqual({ refused: 'You can only write as yourself.' });
  expect(await one.send('forged', { writer: `grace@example.com/${crypto.randomUUID()}` })).toEqual({
    refused: 'You can only write as yourself.',
  });
});

test('who gets another address works on in open windows, under the new one for all others', async () => {
  const user = await service.signUp('ida@example.com');
  await projects.create(user, { id: 'renamed', ...options });
  await projects.addCollaborator(user, 'renamed', ada.username, 'Editor');
  const [{ socket, writer, send }, other] = [await join(user, 'renamed'), await join(ada, 'renamed')];
  const asked = vi.fn();
  socket.on('qz-save-work', asked);
  await send('before');
  const sessions: string[][] = [];
  socket.on('presence', (presence) => sessions.push(presence.sessions.map(userOf)));
  // Two renames in a row, so that the oldest name has to lead to the newest over the one between.
  // `user` itself keeps the first name, as a window would that was opened before.
  for (const [from, to] of [
    [user.username, 'ida@new.example'],
    ['ida@new.example', 'ida@newer.example'],
  ] as const)
    await service.inside.rooms.changeRights(() => service.inside.use(AccountChanges).rename(from, to));
  expect(await send('after', { sender: user.username })).toEqual({ seq: 2 });
  // Nobody loses a right by a new address, so the window is not asked to save.
  expect(asked).not.toHaveBeenCalled();
  await vi.waitFor(() => expect(sessions.at(-1)).toEqual(['ida@newer.example', ada.username]), 30_000);
  // The writer keeps the old name, since the window's edits are counted under it, and the sender
  // shows the new one.
  await vi.waitFor(() => expect(other.heard.at(-1)).toMatchObject({ writer, sender: 'ida@newer.example' }), 30_000);
  // Also after a break, and for those that open then.
  for (const username of [user.username, 'ida@new.example', 'ida@newer.example'])
    expect(await (await join({ ...user, username }, 'renamed')).send('again')).toHaveProperty('seq');
  expect(await send('later', { sender: ada.username })).toEqual({ refused: 'You can only write as yourself.' });
});

test('an edit that is sent again is taken once; what was missed is told, and a service that starts again knows it still', async () => {
  const [one, two] = [await join(ada, 'saved'), await join(ada, 'saved')];
  const edit = one.edit('once');
  // Both sends carry number 1 of the same writer. The first gets `seq` 1, and the repeat is
  // answered without a `seq`: it counts as received, but is not stored a second time.
  expect([await one.socket.emitWithAck('sendmsg', edit), await one.socket.emitWithAck('sendmsg', edit)]).toEqual([{ seq: 1 }, {}]);
  await two.send('twice');
  const texts = ({ edits }: MissedEdits) => edits?.map((edit) => Reflect.get(Reflect.get(edit, 'changeobj'), 'propValue'));
  expect(texts((await two.socket.emitWithAck('missededits', 0, two.writer)) as MissedEdits)).toEqual(['once', 'twice']);

  // The page has not been saved yet, so after the restart both edits have to come from the
  // database, as unsaved work that goes with the page.
  await service.restart();
  const { unsaved } = (await projects.getPageData(ada, 'saved', '', 'page', false, null)) ?? {};
  expect(texts(unsaved as MissedEdits)).toEqual(['once', 'twice']);
});

test('a saved page never loses what another window has done', async () => {
  const [one, two] = [await join(ada, 'other'), await join(ada, 'other')];
  await one.send('one');
  await two.send('two');
  // A position says what the text contains: the edits of the room up to `seq`, and the window's
  // own edits up to `number`. From this the service works out which edits still have to go with
  // the page.
  const save = (data: string, seq: number, { writer }: { writer: string }, number: number) =>
    projects.savePage(ada, { projectid: 'other', eid: 'page', name: 'Page', data, position: { seq, writer, number } });
  const stored = async () => {
    const page = await projects.getPageData(ada, 'other', '', 'page', false, null);
    return [page?.data, page?.unsaved?.edits.map(({ seq }) => seq)];
  };
  expect(await save('with one', 1, one, 1)).toBeInstanceOf(Date);
  // Edit 2 came from the other window and is not in this text, so it stays with the page as
  // unsaved.
  expect(await stored()).toEqual(['with one', [2]]);
  await save('with both', 2, two, 1);
  // A save that knows less, up to edit 1, arrives after one that knows 2. It must not put the
  // older text back.
  await save('late, with one', 1, one, 1);
  expect(await stored()).toEqual(['with both', []]);
  // The service has not heard of the second edit of this window, and others would miss it.
  expect(await save('with an unheard edit', 2, one, 2)).toBeNull();
  two.socket.disconnect();
  // The service learns of the disconnect a little later, so the save is tried again until it is
  // taken.
  await vi.waitFor(async () => expect(await save('alone, with an unheard edit', 2, one, 2)).toBeInstanceOf(Date), 30_000);
  expect(await stored()).toEqual(['alone, with an unheard edit', []]);
});

test('a page with other content comes to all though somebody goes on editing, whose edits are done again to it', async () => {
  await projects.create(ada, { id: 'restored', ...options });
  const [one, two] = [await join(ada, 'restored'), await join(ada, 'restored')];
  const save = (data: string, { writer }: { writer: string }, position: { seq: number; number: number; replaces?: boolean }) =>
    projects.savePage(ada, { projectid: 'restored', eid: 'page', name: 'Page', data, position: { ...position, writer } });
  const stored = async () => {
    const page = await projects.getPageData(ada, 'restored', '', 'page', false, null);
    return [page?.data, page?.unsaved?.edits.map(({ cmd, seq }) => `${cmd} ${seq}`)];
  };
  await two.send('before');
  expect(await save('as it was', two, { seq: 1, number: 1 })).toBeInstanceOf(Date);
  for (const text of ['while the text is made', 'while it travels']) await two.send(text);
  // The text was made after edit 2, and edit 3 came while it travelled. The replacement becomes
  // edit 4 of its own, and edit 3 stays, to be done again on the new text.
  expect(await save('restored', one, { seq: 2, number: 1, replaces: true })).toBeInstanceOf(Date);
  const restored = ['restored', ['changesync 3', 'replaced 4']];
  expect(await stored()).toEqual(restored);
  await vi.waitFor(() => expect(two.heard).toContainEqual(expect.objectContaining({ cmd: 'replaced', seq: 4 })));
  // What the other window saves before it has fetched that takes the place of nothing, and neither do two such pages of each other.
  await save('as it was, and edited', two, { seq: 3, number: 3 });
  expect(await save('restored elsewhere', two, { seq: 3, number: 4, replaces: true })).toBeNull();
  expect(await stored()).toEqual(restored);
  // This position includes 4, so the window has fetched the replacement. Now its text counts
  // again, and edits 3 and 4 are both in it and go.
  expect(await save('restored, and edited', two, { seq: 4, number: 3 })).toBeInstanceOf(Date);
  expect(await stored()).toEqual(['restored, and edited', []]);
});

test('very long edits go once they are saved, and whoever missed one saves nothing over it', async () => {
  await projects.create(ada, { id: 'long', ...options });
  const [first, second] = [await join(ada, 'long'), await join(ada, 'long')];
  const save = (window: typeof first, seq: number, number: number) =>
    projects.savePage(ada, { projectid: 'long', eid: 'page', name: '', data: 'text', position: { seq, writer: window.writer, number } });
  // 2 ** 25 is 33,554,432 characters, far more than an ordinary edit. After the save the room no
  // longer has it to tell, so `after` from 0 gives undefined and not a list.
  await first.send('a'.repeat(2 ** 25));
  expect(await save(first, 1, 1)).toBeInstanceOf(Date);
  expect(service.inside.edits.after('long', 0)).toBeUndefined();
  await second.send('late');
  // This position says 0, so the text lacks the long edit, which can no longer be added to it from
  // the kept edits. With position 2 the same window may save.
  expect(await save(second, 0, 1)).toBeNull();
  expect(await save(second, 2, 1)).toBeInstanceOf(Date);
});

test('a window that is still joining may save what it alone has done, unless an older version is there, which would miss it', async () => {
  await projects.create(ada, { id: 'joining', ...options });
  const name = (session: string) => joinString(session, ada.username, 'joining');
  // Joins but does not ask for missed edits, so this window is still halfway in. Its edit 1 has
  // not been sent either; the save is the first the service hears of it.
  await connect(ada).emitWithAck('adduser', name('new'));
  const save = (number: number) => {
    const position = { seq: 0, writer: `${ada.username}/new`, number };
    return projects.savePage(ada, { projectid: 'joining', eid: 'page', name: 'Page', data: `edit ${number}`, position });
  };
  expect(await save(1)).toBeInstanceOf(Date);
  const older = connect(ada);
  // Joins without asking for an answer, unlike the first window. The round trip after it, on the
  // same connection, makes sure that the join has arrived before the next save.
  older.emit('adduser', name('older'));
  await older.emitWithAck('timesync');
  expect(await save(2)).toBeNull();
});

test('fifty windows that each edit twice a second lose nothing', async () => {
  const windows = await Promise.all(Array.from({ length: 50 }, () => join(ada, 'crowd')));
  for (let time = 0; time < 4; time++) {
    await Promise.all(windows.map((window) => window.send('text')));
    await new Promise((resolve) => setTimeout(resolve, 250));
  }
  // Four rounds of 50 edits make 200. A window does not hear its own 4, so each has to end up with
  // 196.
  const count = 4 * 50;
  await vi.waitFor(() => {
    for (const { heard } of windows) expect(heard).toHaveLength(count - 4);
  }, 30_000);
  const order = windows[0]?.heard.map(({ seq }) => seq) as number[];
  // Sorting must change nothing: the messages came in the order of their numbers, not merely
  // complete.
  expect(order).toEqual(order.toSorted((one, other) => one - other));
});

/**
 * `nested(2)` gives `[[]]`. Text that is parsed makes any depth without a recursive function here.
 */
const nested = (depth: number): unknown => JSON.parse('['.repeat(depth) + ']'.repeat(depth));
const entry = { document: '', eid: 'page', pageName: 'Page', parentPage: '', folder: false, master: false, masterPage: '', navHide: false };
const property = { type: 'propSingle', cid: 'a', eid: 'a', propName: 'text', propValue: '' };

// Each row spoils one thing in an edit that is otherwise good, so the refusal can be put down to
// that one field.
test.each([
  ['no change', { changeobj: undefined }],
  ['broken components', { changeobj: { type: 'undoChange', components: '[{' } }],
  ['components that are none', { changeobj: { type: 'undoChange', components: '[{"componentQueue":7}]' } }],
  ['a value nested too deeply', { changeobj: { ...property, propValue: nested(1000) } }],
  ['a further field nested too deeply', { further: nested(1000) }],
  ['bytes', { changeobj: { ...property, propValue: new Uint8Array(3) } }],
  ['a property name that is no text', { changeobj: { ...property, propName: {} } }],
  ['a page name that is no text', { cmd: 'renamePage', ...entry, pageName: 7 }],
  ['no document', { document: undefined }],
])('an edit with %s is refused, and one of a type that is not known here is kept', async (_what, fields) => {
  const id = crypto.randomUUID();
  await projects.create(ada, { id, ...options });
  const window = await join(ada, id);
  expect(await window.send('', fields)).toEqual({ refused: expect.stringContaining('cannot understand') });
  // Number 1 shows that the refused edit before it has left no trace in the count.
  expect(await window.send('', { changeobj: { type: 'fromTheFuture' } })).toEqual({ seq: 1 });
});

test('a save that answers success has stored its text, or a newer one is there', async () => {
  await projects.create(ada, { id: 'ahead', ...options });
  const window = await join(ada, 'ahead');
  const save = (data: string, seq: number, number: number, writer = window.writer) =>
    projects.savePage(ada, { projectid: 'ahead', eid: 'page', name: 'Page', data, position: { seq, writer, number } });
  const stored = async () => (await projects.getPageData(ada, 'ahead', '', 'page', false, null))?.data;
  await window.send('one');
  // The last edit is 1, so no text can contain edits up to 1000. Were it stored with that
  // position, later honest saves would look older than it.
  expect(await save('from beyond the last edit', 1000, 1)).toBeNull();
  await save('honest', 1, 1);
  expect(await stored()).toBe('honest');

  // Somebody else saves the page after an edit elsewhere, of which this window has not heard.
  await window.send('elsewhere', { document: 'other' });
  await save('the same', 2, 0, `${ada.username}/gone`);
  // The page was saved at 2 and this save says 1, so by numbers alone it looks late. But edit 2
  // was not on this page, and the window has own work up to 5. Answering success while dropping
  // the text would lose that work, so the text has to be there afterwards.
  expect(await save('with work that only this window has', 1, 5)).toBeInstanceOf(Date);
  expect(await stored()).toBe('with work that only this window has');
});

test('the edits of a window that knows no numbers are numbered and kept all the same', async () => {
  await projects.create(ada, { id: 'plain', ...options });
  const [plain, other] = [await join(ada, 'plain'), await join(ada, 'plain')];
  const { document: _document, ...page } = entry;
  for (const message of [
    { cmd: 'changesync', pageid: 'page', changeobj: property },
    { cmd: 'changesync', pageid: 'page', changeobj: { type: 'removeSymbols', gid: 'g', sid: 's' } },
    { cmd: 'updatePageParent', ...page, pos: 0 },
  ]) {
    // Neither document, writer nor number is sent, and no answer is asked for, so what the other
    // window hears is the evidence.
    plain.socket.emit('sendmsg', { ...message, sessionID: 's' });
  }
  // The service fills in the document: the page for the two changes of its content, and the empty
  // one for the change of its place in the tree, hence the '3 ' with nothing after the blank.
  await vi.waitFor(() => expect(other.heard.map(({ seq, document }) => `${seq} ${document}`)).toEqual(['1 page', '2 page', '3 ']), 30_000);
  // Two and not three, since the third edit belongs to the empty document and not to the page.
  expect((await projects.getPageData(ada, 'plain', '', 'page', false, null))?.unsaved?.edits).toHaveLength(2);
});

test('moves that travel in one record reach a window of an older version one by one, and patches with the whole text', async () => {
  await projects.create(ada, { id: 'moves', ...options });
  // The last window takes no patches but joins in full. The one below joins without an answer and
  // stands for the older version, so three kinds of window are in one room.
  const [mover, other, numbered] = [await join(ada, 'moves'), await join(ada, 'moves'), await join(ada, 'moves', false)];
  const older = connect(ada);
  const heard: unknown[] = [];
  older.on('updatemsg', (_name, message) => heard.push(Object(message).changeobj));
  older.emit('adduser', joinString('older', ada.username, 'moves'));
  // The older window gets no answer to its join, so the test looks inside the service to see when
  // all four are there.
  const inRoom = () => service.inside.rooms.joined.filter(({ data }) => data.projectId === 'moves');
  await vi.waitFor(() => expect(inRoom()).toHaveLength(4), 30_000);
  // One record with two moves: a goes to x 0 and b to x 1, both at y 5. The older window has to
  // get them as the two single changes below.
  const changeobj = { type: 'moveComponents', places: ['a', 'b'].map((id, index) => [id, `e${id}`, { x: index, y: 5 }]) };
  expect(await mover.send('', { changeobj })).toEqual({ seq: 1 });
  const single = { type: 'propObject', propName: 'ecoordinates' };
  const singles = [
    { ...single, cid: 'a', eid: 'ea', propValue: { x: 0, y: 5 } },
    { ...single, cid: 'b', eid: 'eb', propValue: { x: 1, y: 5 } },
  ];
  await vi.waitFor(() => expect(heard).toMatchObject(singles), 30_000);
  await vi.waitFor(() => expect(other.heard).toMatchObject([{ seq: 1, changeobj }]), 30_000);
  // The patch alone, as windows that take patches get it. The sender also gives the whole value,
  // which goes to the two windows that cannot use the patch.
  const short = { type: 'propSingle', cid: 'a', eid: 'ea', propName: 'spreadsheetData', patch: '{"keys":[]}', patchSuffices: true };
  const whole = { ...short, propValue: 'All of it' };
  expect(await mover.send('', { changeobj: whole })).toEqual({ seq: 2 });
  await vi.waitFor(() => expect(heard.at(-1)).toEqual(whole), 30_000);
  await vi.waitFor(() => expect(other.heard.at(-1)?.changeobj).toEqual(short), 30_000);
  await vi.waitFor(() => expect(numbered.heard).toMatchObject([{ changeobj }, { changeobj: whole }]), 30_000);
  // What it has missed is not there as a whole: it takes the pages anew.
  const missed = [1, 2].map((seq) => numbered.socket.emitWithAck('missededits', seq, numbered.writer));
  // Edit 2 is kept as a patch without its whole value. From 1 on, this window would need it, so it
  // gets the number without edits and must fetch the pages; from 2 on nothing is missing and the
  // list is empty.
  expect(await Promise.all(missed)).toEqual([{ seq: 2 }, { seq: 2, edits: [] }]);
  expect(await other.socket.emitWithAck('missededits', 1, other.writer)).toMatchObject({ edits: [{ changeobj: short }] });

  // Taken anew, they have to hold it: it would save them without.
  const open = (takesPatches: boolean) => projects.getPageData(ada, 'moves', '', 'page', false, null, false, takesPatches);
  expect((await open(true))?.unsaved?.edits.at(-1)).toMatchObject({ changeobj: short });
  for (const { socket } of [other, numbered])
    socket.on('qz-save-work', (_name, { requestId }) => void socket.emit('qz-save-work-reply', { ok: true, requestId }));
  // The older window has no listener for the request to save, so it leaves before the next calls
  // ask for one.
  older.disconnect();
  let isSaved = false;
  mover.socket.on('qz-save-work', async (_name, { requestId }) => {
    const position = { seq: 2, writer: mover.writer, number: 2 };
    if (isSaved) await projects.savePage(ada, { projectid: 'moves', eid: 'page', name: '', data: 'All of it', position });
    mover.socket.emit('qz-save-work-reply', { ok: isSaved, requestId });
  });
  // A reader without patches needs a text that already holds edit 2. The mover says that it has
  // not saved, and the call fails instead of giving out a page that lacks the edit.
  await expect(open(false)).rejects.toThrow('it is not saved yet');
  isSaved = true;
  const page = { data: 'All of it', unsaved: { edits: [] } };
  expect(await open(false)).toMatchObject(page);
  const { getProjectInfoData } = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
  expect(await getProjectInfoData(ada.company, 'moves', 'page')).toMatchObject({ page });
});

test('whoever is there is told whether the texts of long documents are needed, and a window that came too late for one takes its pages anew', async () => {
  await projects.create(ada, { id: 'sheets', ...options });
  const writer = await join(ada, 'sheets');
  const told: unknown[] = [];
  writer.socket.on('presence', ({ takePatches }) => told.push(takePatches));
  const other = await join(ada, 'sheets');
  await vi.waitFor(() => expect(told).toEqual([true]), 30_000);
  const changeobj = { type: 'propSingle', cid: 'a', eid: 'ea', propName: 'spreadsheetData', patch: '{"keys":[]}', patchSuffices: true };
  expect(await writer.send('', { changeobj })).toEqual({ seq: 1 });
  await vi.waitFor(() => expect(other.heard).toMatchObject([{ seq: 1, changeobj }]), 30_000);
  const older = await join(ada, 'sheets', false);
  // The answer is for the whole room: a single window that takes no patches turns it to false.
  await vi.waitFor(() => expect(told).toEqual([true, false]), 30_000);
  const closed = new Promise((resolve) => older.socket.on('disconnect', resolve));
  // Sent without the whole value, as a sender might that has not yet heard of the new window. The
  // edit is accepted, and the window that cannot use it is cut off without being given it.
  expect(await writer.send('', { changeobj })).toEqual({ seq: 2 });
  // Its window comes back by itself after this.
  expect(await closed).toBe('transport close');
  expect(older.heard).toEqual([]);
});

test('what comes packed reaches the others whole, and what cannot be unpacked is refused', async () => {
  await projects.create(ada, { id: 'packed', ...options });
  const [sender, other] = [await join(ada, 'packed'), await join(ada, 'packed')];
  // The ü is one character but two bytes in UTF-8, so a text measured in the wrong unit would
  // show.
  const components = JSON.stringify([{ componentQueue: [{ componentXML: '<component cid="ü"></component>' }] }]);
  const send = (text: string) => sender.send('', { changeobj: { type: 'undoChange', packed: text, currentGroupEdit: null } });
  expect(await send('no such thing')).toHaveProperty('refused');
  // Unpacks well, but to broken JSON: the content is checked after the unpacking too.
  expect(await send(gzipSync('[{').toString('base64'))).toHaveProperty('refused');
  expect(await send(gzipSync(components).toString('base64'))).toEqual({ seq: 1 });
  await vi.waitFor(() => expect(other.heard).toHaveLength(1), 30_000);
  expect(other.heard[0]?.changeobj).toEqual({ type: 'undoChange', components, currentGroupEdit: null });
  // It ends as soon as it is longer than it says.
  const longer = gzipSync(components);
  // The last four bytes of gzip data give the unpacked size, low byte first. With the ü the text
  // has `components.length + 1` bytes, so the size written here is two bytes too small, and the
  // unpacking has to stop.
  longer.writeUInt32LE(components.length - 1, longer.length - 4);
  expect(await send(longer.toString('base64'))).toHaveProperty('refused');
});

test('a window that sends more than anybody needs stays connected, and what it does next arrives in its order', async () => {
  const [one, two] = [await join(ada, 'crowd'), await join(ada, 'crowd')];
  const answers = Array.from({ length: 14_000 }, () => one.socket.emitWithAck('timesync'));
  const texts = ['first', 'second', 'third'];
  // Each of the 14,000 calls has to be answered, as one left open would hold the test here. The
  // three edits queue up behind them and must keep their order.
  await Promise.all([...answers, ...texts.map((text) => one.send(text))]);
  await vi.waitFor(() => expect(two.heard.map(({ changeobj }) => Object(changeobj).propValue)).toEqual(texts), 30_000);
});

test('a call of somebody else does not wait for the thousands of edits of a window', async () => {
  const { send } = await join(ada, 'busy');
  const sent = Promise.all(Array.from({ length: 3000 }, (_each, index) => send(String(index))));
  await spaces.searchPages(grace, 'anything');
  // Grace's search was sent after all 3000 edits, yet it is answered before half of them are
  // stored. 'busy' is used by this test alone, so the last number is also the count.
  expect(service.inside.edits.last('busy')).toBeLessThan(1500);
  await sent;
  expect(service.inside.edits.last('busy')).toBe(3000);
});

test('a signal reaches the user whom it names, with what its sender may really do', async () => {
  await projects.create(ada, { id: 'signals', ...options });
  await projects.addCollaborator(ada, 'signals', grace.username, 'Reviewer');
  const [sender, twin, owner] = [await join(grace, 'signals'), await join(grace, 'signals'), await join(ada, 'signals')];
  for (const to of [ada.username, '*']) {
    // Grace is a Reviewer and claims that she can edit. The signal goes through, but the owner
    // gets `senderCanEdit` as false.
    const signal = { cmd: 'artifactsignal', sessionID: 's', to, cid: 'c', eid: 'e', senderCanEdit: true };
    await sender.socket.emitWithAck('sendmsg', signal);
  }
  // The twin belongs to grace, so the signal to ada passes it by and the one to everybody reaches
  // it.
  await vi.waitFor(() => expect(twin.heard).toMatchObject([{ to: '*' }]), 30_000);
  await vi.waitFor(() => expect(owner.heard).toMatchObject([{ to: ada.username, senderCanEdit: false }, { to: '*' }]), 30_000);
});

test('what a full disk cannot keep is not refused: the connection ends, and the window can send it again', async () => {
  const { socket, edit } = await join(ada, 'other');
  // Fails a single call in the way SQLite reports a full disk; later calls reach the real `append`
  // again.
  const append = vi.spyOn(service.inside.edits, 'append').mockImplementationOnce(() => {
    throw Object.assign(new Error('database or disk is full'), { sqliteCodeName: 'SQLITE_FULL' });
  });
  onTestFinished(() => append.mockRestore());
  const hasEnded = new Promise((resolve) => socket.once('disconnect', resolve));
  // `failed` and not `refused`: a refusal would tell the window to give the edit up, while this
  // one is still worth sending again.
  expect(await socket.emitWithAck('sendmsg', edit('drawn') as never)).toMatchObject({ failed: expect.stringContaining('disk') });
  // The client comes back by itself after this end, and not after a farewell.
  expect(await hasEnded).toBe('transport close');
});

test('an edit of somebody who was signed out is not refused: the connection ends, and the window keeps it for when they are back', async () => {
  const user = await service.signUp('signed-out@example.com');
  await projects.create(user, { id: 'left', ...options });
  const { socket, edit, send } = await join(user, 'left');
  expect(await send('drawn')).toHaveProperty('seq');
  service.inside.accounts.signOut(user);
  const hasEnded = new Promise((resolve) => socket.once('disconnect', resolve));
  const answer = vi.fn();
  // Uses a plain callback and not `emitWithAck`, so that the test can show that no answer came at
  // all.
  socket.emit('sendmsg', edit('lost?') as never, answer);
  expect(await hasEnded).toBe('transport close');
  expect(answer).not.toHaveBeenCalled();
});
