/*
 * Drives the chat, the timer and the pins of a board through one running service, with sockets for
 * what windows send and managers for remote calls. The accounts of Ada and Grace are shared, but a
 * test that needs a board makes its own, so messages do not mix. A window comes from `join`, and
 * its `news` empties what it has heard, which tests also use to throw away what does not matter.
 * Where rights or dates count, rows are changed directly or the clock is moved.
 */
import { io } from 'socket.io-client';
import { afterAll, afterEach, expect, onTestFinished, test, vi } from 'vitest';
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_AtelionShareManager } from '#contract/managers/QZ_AtelionShareManager.ts';
import type { QZ_FeedbackManager } from '#contract/managers/QZ_FeedbackManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { resolutionId } from '#contract/records/PinEntry.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { proofOf } from '#contract/remote-call.ts';
import type { ChatHistory } from '#contract/rooms/chat.ts';
import { joinString } from '#contract/rooms/room.ts';
import { idleTimer, remainingOf, type TimerSync } from '#contract/rooms/timer.ts';
import { Caller } from '../../base/Caller.ts';
import { startTestService } from '../../startTestService.ts';
import recordings from '../recordings.ts';
import { Chats } from './Chats.ts';
import { cleanMessage } from './clean-message.ts';

const service = await startTestService();
afterAll(() => service.close());
// Done after each test, so that one that fails midway does not leave its clock to the next.
afterEach(() => void vi.useRealTimers());
const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
const spaces = service.manager<QZ_AtelionManager>('QZ_AtelionManager');
const members = service.manager<QZ_AtelionShareManager>('QZ_AtelionShareManager');
const feedback = service.manager<QZ_FeedbackManager>('QZ_FeedbackManager');
const [ada, grace] = [await service.signUp('ada@example.com'), await service.signUp('grace@example.com', 'Grace')];

async function newBoard(): Promise<string> {
  const id = crypto.randomUUID();
  await projects.create(ada, { id, title: 'Ideas', projectType: 'uidrawing', drawingType: 'mindcove' });
  // The pin holds a comment that the service did not make, "pasted". The reaction and the note are
  // there for the tests on what a Reviewer may add to which component.
  await projects.savePage(ada, {
    eid: 'board',
    name: 'Board',
    projectid: id,
    data: `<component type="QZ_CommentComp" eid="e" cid="pin"><property name="commentJson">{"comments":[{"id":"pasted"}]}</property></component>
      <component type="QZ_ReactionComp" cid="thumb"/><component type="QZ_Note2" cid="note"/>`,
  });
  // Reviewer is the role that the commands of the chat ask for, so Grace can write with no more
  // than that.
  await projects.addCollaborator(ada, id, grace.username, 'Reviewer');
  return id;
}

async function join({ username, password }: UserRecord, project: string) {
  // `forceNew` gives each window a connection of its own; the client would otherwise share one
  // among windows of the same address.
  const socket = io(service.url, { auth: { username, password }, transports: ['websocket'], forceNew: true, reconnection: false });
  // This hook works only while a test runs, so `join` cannot be called outside of one.
  onTestFinished(() => void socket.disconnect());
  const heard: unknown[] = [];
  socket.on('updatemsg', (_name, message) => heard.push(message));
  await socket.emitWithAck('adduser', joinString(crypto.randomUUID(), username, project));
  // Resolves with the acknowledgement. A refusal comes back as `{ refused }` and is not thrown, so
  // a test has to look at it.
  const send = (cmd: string, fields = {}) => socket.emitWithAck('sendmsg', { cmd, ...fields });
  /** What has come since it was last asked. */
  const news = <Message>() => send('nothing').then(() => heard.splice(0) as Message[]);
  // `news` waits for the answer to a command of its own. Messages on one socket arrive in order,
  // so whatever was sent to this window earlier has been heard by then.
  return { send, news };
}

// In turn: entities stay escaped and a break becomes a new line; a script goes with its text while
// the text after it stays; a link that is not to the web keeps only its words; a quote in an
// address cannot end the attribute, and an open link is closed.
test.each([
  ['a &lt;b&gt; &amp; c<br>d', 'a &lt;b&gt; &amp; c\nd'],
  ['<img src=x onerror=alert(1)><b onclick="x">hi</b><script>alert(1)</script>!', 'hi!'],
  ['<a href="javascript:alert(1)">x</a>', 'x'],
  [`<a href='https://a.b/"onclick="x' style="color: red">open`, '<a href="https://a.b/&quot;onclick&#x3D;&quot;x" class="">open</a>'],
])('%s is kept as %s', (markup, kept) => expect(cleanMessage(markup)).toBe(kept));

test('a message has the author and the date that the service knows, and sent twice is there once', async () => {
  const id = await newBoard();
  const [owner, reviewer] = [await join(ada, id), await join(grace, id)];
  // Grace sends this in Ada's name, with an old date and a field that does not belong to a
  // message.
  const forged = {
    id: 'one',
    message: '<i>Hi</i>',
    creator: ada.username,
    creatorFirstName: 'Ada',
    createDate: '2001',
    imageUrl: 'https://spy.example',
  };
  // The second one finds the first in the store, so it is confirmed to Grace but not relayed to
  // Ada.
  for (const _ of [1, 2]) await reviewer.send('textmsg', forged);
  await reviewer.send('teamchattyping', { creator: ada.username, creatorFirstName: 'Ada', typing: true });
  const author = { creator: grace.username, creatorFirstName: 'Grace', sessionID: expect.any(String) };
  // The comparison is of whole objects, so it also shows that `imageUrl` was dropped. The pattern
  // for the date does not match "2001".
  expect(await owner.news()).toEqual([
    { cmd: 'textmsg', id: 'one', message: 'Hi', createDate: expect.stringMatching(/^20[2-9]\d/), ...author },
    { cmd: 'teamchattyping', typing: true, ...author },
  ]);
  // The id belongs to Grace's message by now, so even the owner of the board cannot use it.
  expect(await owner.send('textmsg', forged)).toEqual({ refused: 'This message belongs to somebody else.' });
});

test('the history comes in pages, the newest first, and only to who asks', async () => {
  const id = await newBoard();
  const writer = await join(ada, id);
  // A page holds 50 messages: the first request gives "10" to "59" and says that there are older
  // ones, the second gives "0" to "9".
  const texts = Array.from({ length: 60 }, (_, index) => String(index));
  for (const text of texts) await writer.send('textmsg', { id: text, message: text });
  // Throws away the confirmations, so that the empty list at the end shows that Grace's requests
  // reached nobody else.
  await writer.news();
  const reader = await join(grace, id);
  const ask = async (before?: string | null) =>
    reader.send('teamchathistory', { before }).then(async () => (await reader.news<ChatHistory>())[0] as ChatHistory);
  const newest = await ask();
  const older = await ask(newest.cursor);
  expect([...older.messages, ...newest.messages].map(({ message }) => message)).toEqual(texts);
  expect([newest.hasOlder, older.hasOlder, await writer.news()]).toEqual([true, false, []]);
});

test('whoever may not see earlier versions reads what was said since they were invited, and since the board came to them', async () => {
  const id = crypto.randomUUID();
  await projects.create(ada, { id, title: 'Offer', projectType: 'uidrawing', drawingType: 'mindcove' });
  const writer = await join(ada, id);
  const say = async (message: string) => {
    await writer.send('textmsg', { id: crypto.randomUUID(), message });
    // Dates count in milliseconds, and a message with the very date of an invitation would be
    // readable. The pause keeps the two apart.
    await new Promise((resolve) => setTimeout(resolve, 5));
  };
  const read = async (user: UserRecord) => {
    // A new window each time, so the history is asked for with the rights of that moment.
    const { send, news } = await join(user, id);
    await send('teamchathistory', {});
    return (await news<ChatHistory>())[0]?.messages.map(({ message }) => message);
  };
  await say('They will pay more');
  const client = 'client@elsewhere.org';
  // The client is invited by address, before there is an account for it.
  await projects.addCollaborator(ada, id, client, 'Reviewer');
  await say('Welcome');
  const vera = await service.signUp(client);
  // Veka answers everybody, whoever asks her.
  const vekaReads = () =>
    service.inside
      .use(Chats)
      .historyForAll(id)
      .messages.map(({ message }) => message);
  // The first message is older than the invitation, so it must not flow into an answer that the
  // client can read.
  expect(vekaReads()).toEqual(['Welcome']);
  // Nobody comes by the word of somebody who has left.
  const letInvite = (type: string) =>
    service.changeRights('UPDATE projectMembers SET type = ? WHERE projectid = ? AND userid = ?', type, id, ada.username);
  // This changes Ada's own membership. While she is an Editor, her invitation does not count, and
  // the client's date no longer limits what Veka reads.
  await letInvite('Editor');
  expect(vekaReads()).toEqual(['They will pay more', 'Welcome']);
  await letInvite('Owner');
  await service.changeRights('UPDATE users SET isVerified = 1 WHERE username = ?', client);
  expect([await read(vera), vekaReads()]).toEqual([['Welcome'], ['Welcome']]);
  // With this right the beginning is 0, which is before every message, for Vera and so for what
  // all may read.
  await projects.updateCollaborator(ada, id, client, 'Reviewer', { canPreviewRevision: true });
  expect([await read(vera), vekaReads()]).toEqual([
    ['They will pay more', 'Welcome'],
    ['They will pay more', 'Welcome'],
  ]);

  await spaces.create(ada.company, { id: `space-${id}`, title: 'Client' }, ada);
  await members.addCollaborator(ada, `space-${id}`, grace.username, 'Reviewer');
  // Grace comes to the board by way of its space, so the chat begins for her with this move and
  // not with the first message.
  await spaces.updateProjectSpaceID(ada, id, `space-${id}`, '', '', '', '', '');
  // Vera may see everything by now, so it is Grace alone who narrows what Veka reads.
  await say('Here it is');
  expect([await read(grace), vekaReads(), await read(ada)]).toEqual([
    ['Here it is'],
    ['Here it is'],
    ['They will pay more', 'Welcome', 'Here it is'],
  ]);

  // Two roles now speak for Grace: the one in the space denies earlier versions, the one on the
  // board allows them. The permission on the board does not open the older messages to her.
  await members.updateCollaborator(ada, `space-${id}`, grace.username, 'Editor', { canPreviewRevision: false });
  await projects.addCollaborator(ada, id, grace.username, 'Reviewer', { canPreviewRevision: true });
  expect([await read(grace), vekaReads()]).toEqual([['Here it is'], ['Here it is']]);

  // What she has not accepted gives her no rights yet.
  await service.changeRights(
    "INSERT INTO invitations (id, spaceid, userid, type) VALUES ('sent', ?, ?, 'Editor')",
    `space-${id}`,
    grace.username,
  );
  await service.changeRights("INSERT INTO inviters (invitation, username) VALUES ('sent', ?)", ada.username);
  // A date of 0 lies before all messages, so an invitation that counted would open the whole chat
  // to her.
  await service.changeRights('UPDATE invitations SET sinceDate = 0 WHERE userid = ?', grace.username);
  // The date of the move is taken away as well. Grace was added to the space after "Welcome" in
  // any case, so the same single message remains.
  await service.changeRights('UPDATE projects SET placeDate = 0 WHERE id = ?', id);
  expect([await read(grace), vekaReads()]).toEqual([['Here it is'], ['Here it is']]);

  // Nobody reads there under an account that is closed, and an heir reads all.
  const all = ['They will pay more', 'Welcome', 'Here it is'];
  const letIn = (isActive: number) => service.changeRights('UPDATE users SET isActive = ? WHERE username = ?', isActive, grace.username);
  // With Grace's account closed nobody is left who may read only a part, so Veka reads everything
  // until the account opens again.
  await letIn(0);
  expect(vekaReads()).toEqual(all);
  await letIn(1);
  expect(vekaReads()).toEqual(['Here it is']);
  service.addToTeam(ada, grace);
  expect(await spaces.changeOwner(ada, { id: `space-${id}` }, grace.username)).toContain('newclientid');
  expect(vekaReads()).toEqual(all);
});

test('a Reviewer who is in both workspaces reads on in a board that moves, and nothing from before they came', async () => {
  const id = crypto.randomUUID();
  // The id in the names keeps these spaces apart from those of other tests.
  const [first, second, third] = ['first', 'second', 'third'].map((name) => `${name}-${id}`) as [string, string, string];
  const vera = await service.signUp(`vera-${id}@example.com`);
  // Lets 5 milliseconds pass after each change, so that no message shares its date with an
  // invitation or a move.
  const after = (change: Promise<unknown>) => change.then(() => new Promise((resolve) => setTimeout(resolve, 5)));
  for (const space of [first, second, third]) await spaces.create(ada.company, { id: space, title: 'Client' }, ada);
  await projects.create(ada, { id, title: 'Offer', projectType: 'uidrawing', drawingType: 'mindcove', spaceId: first });
  const writer = await join(ada, id);
  const say = (message: string) => after(writer.send('textmsg', { id: crypto.randomUUID(), message }));
  const move = (space: string) => after(spaces.updateProjectSpaceID(ada, id, space, '', '', '', '', ''));
  const add = (space: string, { username }: UserRecord) => after(members.addCollaborator(ada, space, username, 'Reviewer'));
  // Asks `Chats` without a window. The caller is looked up anew each time, so it has the rights of
  // that moment.
  const readBy = (user: UserRecord) =>
    service.inside
      .use(Chats)
      .historyFor(Caller.find(service.inside, user) as Caller, id)
      .messages.map(({ message }) => message);
  // Both are in the second space while the board still lies in the first, so neither can read
  // "Before" by this.
  await add(second, grace);
  await add(second, vera);
  await say('Before');
  // Grace is in the first space from here on and in the second already, so she stays with the
  // board when it moves, and "Welcome" remains hers. Vera is in the second alone and begins with
  // the move.
  await add(first, grace);
  await say('Welcome');
  await move(second);
  await say('Here now');
  expect([readBy(grace), readBy(vera)]).toEqual([['Welcome', 'Here now'], ['Here now']]);
  // Grace was not there while it lay in the third.
  await add(third, vera);
  // Vera is in the third space and Grace is not, so this move breaks Grace's stay but not Vera's.
  await move(third);
  await add(first, vera);
  // Back in the first space, where Grace still is a member, her reading starts over and nothing
  // has been said since. Vera was added there just before and keeps "Here now".
  await move(first);
  expect([readBy(grace), readBy(vera)]).toEqual([[], ['Here now']]);
});

test('an invitation to the chat goes to members alone', async () => {
  const project = { id: await newBoard() };
  const { username } = await service.signUp('stranger@example.com');
  // The stranger has an account but not the project, and that is what the refusal is about. Grace
  // shows that a Reviewer may invite.
  await expect(projects.sendInvite(grace, project, username)).rejects.toThrow('Only who has joined');
  await projects.sendInvite(grace, project, ada.username);
  expect(service.lastMail()).toContain('Grace invites you to the team chat');
});

test('a timer runs by the clock of the service, does not count a pause, and ends once and not early', async () => {
  const id = await newBoard();
  const reviewer = await join(grace, id);
  // Only the date is faked: the sockets need real timers to go on working.
  vi.useFakeTimers({ toFake: ['Date'] });
  // The window claims a start at 1, which must not matter, since the service goes by its own
  // clock.
  const timerObj = { ...idleTimer, originalTime: 10, startTime: 1 };
  const sendAfter = (seconds: number, type: string) => {
    vi.setSystemTime(Date.now() + seconds * 1000);
    return reviewer.send('timersync', { data: { type, timerObj } });
  };
  // The timer starts at 0 seconds, pauses at 3 and goes on at 8. The second pause, at 4, must not
  // move the first, so 10 - 3 = 7 seconds are left.
  for (const [seconds, type] of [
    [0, 'starttimer'],
    [3, 'pausetimer'],
    [1, 'pausetimer'],
    [4, 'resumetimer'],
  ] as const)
    await sendAfter(seconds, type);
  // Ada comes after all this and asks for the state, so she hears how the timer stands now and
  // none of the steps before.
  const late = await join(ada, id);
  await late.send('timerstate', { isShown: false });
  // After 1 second 6 are left, so the first attempt is too early. After 6 more the time is up and
  // the second ends the timer; the third comes at the same moment and must not end it again.
  for (const seconds of [1, 6, 0]) await sendAfter(seconds, 'completetimer');
  await late.send('timerstate', { isShown: false });
  const told = (await late.news<TimerSync>()).map(({ data, serviceTime = 0 }) => [data.type, remainingOf(data.timerObj, serviceTime)]);
  // Three attempts and one more question for the state bring a single end.
  expect(told).toEqual([
    ['resumetimer', 7],
    ['completetimer', 0],
  ]);
});

test('the service vouches only for the comments of a pin that are as it made them', async () => {
  const id = await newBoard();
  // What comes back is the entry with the author that the service filled in. The cases below hand
  // it in again, as it is or altered.
  const made = await feedback.addPinEntry(grace, id, { id: 'real', message: 'No' });
  expect(made).toMatchObject({ username: grace.username, firstName: 'Grace', clientid: grace.company });
  // The empty change is the control. Each other case alters one field, and the entry is then
  // reported by the id that it carries.
  for (const [change, forged] of [
    [{}, []],
    [{ message: 'Yes' }, ['real']],
    [{ firstName: 'Ada' }, ['real']],
    [{ id: 'new' }, ['new']],
  ] as const)
    expect(await feedback.findForgedEntries(ada, id, [{ ...made, ...change }])).toEqual(forged);
  // An id is taken for the whole project, whoever used it first.
  await expect(feedback.addPinEntry(ada, id, { id: 'real', message: 'Yes' })).rejects.toThrow('posted before');
  const place = { pageid: 'board', cid: 'pin', list: 'comments' } as const;
  // Ada owns the board, yet an entry of Grace's is not hers to remove.
  await expect(feedback.removePinEntry(ada, id, 'real', place)).rejects.toThrow('somebody else');
});

test('a Reviewer adds words or one reaction to a pin, and changes nothing else', async () => {
  const id = await newBoard();
  const owner = await join(ada, id);
  // Picks the list by the component: reactions for "thumb", comments for whatever else is tried.
  const add = (content: { id: string; message?: string; duration?: number }, cid = 'pin') =>
    feedback.addPinEntry(grace, id, content, { pageid: 'board', cid, list: cid === 'thumb' ? 'reactions' : 'comments' });
  // The text looks like a component with the id "fancied". It must stay text, so adding to
  // "fancied" is refused further down.
  const reply = await add({ id: 'reply', message: '<component type="QZ_CommentComp" cid="fancied"/>', duration: 3 });
  expect(reply).not.toHaveProperty('duration');
  // The new entry goes behind the one that was there, and the property is sent as a whole.
  const propValue = JSON.stringify({ cid: 'pin', comments: [{ id: 'pasted' }, reply] });
  expect(await owner.news()).toMatchObject([{ changeobj: { eid: 'e', cid: 'pin', propName: 'commentJson', propValue } }]);
  await add({ id: 'agreed' }, 'thumb');
  // In turn: a component that takes no comments, one that exists only in the text of a comment, an
  // id that the page already holds although the service did not make that entry, and a second
  // reaction by the same person.
  for (const [entry, cid, refusal] of [
    ['stray', 'note', 'not on the board'],
    ['stray', 'fancied', 'not on the board'],
    ['pasted', 'pin', 'posted before'],
    ['second', 'thumb', 'reacted already'],
  ] as const)
    await expect(add({ id: entry, message: 'Mine' }, cid)).rejects.toThrow(refusal);
});

test('a Reviewer pins a comment to a board, and nothing to what is no board', async () => {
  const id = await newBoard();
  const owner = await join(ada, id);
  const pin = { pageid: 'board', cid: 'new', x: 100, y: 50 };
  // Written into the page as it is, this text would end its property early and break the markup of
  // the pin.
  const entry = await feedback.addPin(grace, id, { id: 'first', message: 'a </property> b' }, pin);
  const [{ changeobj }] = (await owner.news<{ changeobj: { type: string; components: string } }>()) as [
    { changeobj: { type: string; components: string } },
  ];
  expect(changeobj.type).toBe('undoChange');
  // The pin is placed 10 further in both directions than was asked: 100 and 50 become 110 and 60.
  expect(JSON.parse(changeobj.components)[0].componentQueue[0].componentXML).toContain('cid="new" x="110" y="60"');
  expect(await feedback.findForgedEntries(ada, id, [{ ...entry }])).toEqual([]);
  // This works only if the new pin has really reached the stored page and not just the open
  // windows.
  await feedback.addPinEntry(grace, id, { id: 'second', message: 'More' }, { pageid: 'board', cid: 'new', list: 'comments' });
  // The first repeats the id of the pin that now exists, the second has nothing but a space as its
  // text, the third names a page that the project does not have.
  for (const [content, place, refusal] of [
    [{ id: 'third', message: 'Mine' }, pin, 'posted before'],
    [{ id: 'third', message: ' ' }, { ...pin, cid: 'other' }, 'empty'],
    [{ id: 'third', message: 'Mine' }, { ...pin, cid: 'other', pageid: 'none' }, 'no such board'],
  ] as const)
    await expect(feedback.addPin(grace, id, content, place)).rejects.toThrow(refusal);
});

test('the service vouches for who has resolved a pin, until it is reopened', async () => {
  const id = await newBoard();
  // The service returns the time at which it resolved the pin, and the claim below must carry that
  // same time.
  const createDate = new Date(await feedback.resolvePin(ada, id, 'pin', true)).toISOString();
  // A resolution is checked like a comment, under an id that is derived from that of the pin.
  const claim = { id: resolutionId('pin'), username: ada.username, firstName: ada.firstName, createDate };
  const isDoubted = async (change = {}) => (await feedback.findForgedEntries(grace, id, [{ ...claim, ...change }])).length > 0;
  // The second claim differs only in the name: it says that Grace did what Ada has done.
  expect([await isDoubted(), await isDoubted({ username: grace.username })]).toEqual([false, true]);
  await feedback.resolvePin(ada, id, 'pin', false);
  // The claim is still the one that held before, but reopening has taken away what it rested on.
  expect(await isDoubted()).toBe(true);
});

test('a Reviewer resolves a pin where it lies, and nothing else', async () => {
  const id = await newBoard();
  const owner = await join(ada, id);
  const place = { pageid: 'board', cid: 'pin', list: 'comments' } as const;
  const resolvedAt = await feedback.resolvePin(grace, id, 'pin', true, place);
  const changes = (await owner.news<{ changeobj: { eid: string; propName: string; propValue: unknown } }>()).map(
    ({ changeobj }) => changeobj,
  );
  // "e" belongs to the pin alone; the other two components of the board have no `eid`.
  expect(changes.every(({ eid }) => eid === 'e')).toBe(true);
  const values = { resolvedBy: grace.username, resolvedByName: 'Grace', resolvedAt, resolved: true };
  // The four properties arrive as separate changes. Gathered into one object, they are compared
  // without regard to their order.
  expect(Object.fromEntries(changes.map(({ propName, propValue }) => [propName, propValue]))).toEqual(values);
  // Grace has to say where the pin lies, whereas Ada could do without in the test before.
  await expect(feedback.resolvePin(grace, id, 'pin', false)).rejects.toThrow();
  await expect(feedback.resolvePin(grace, id, 'note', true, { ...place, cid: 'note' })).rejects.toThrow('not on the board');
});

test('the recording of a deleted pin goes after a month, unless a page has it again', async () => {
  const projectid = await newBoard();
  // The first bytes of a WAV file are enough to pass as a recording, while the text "<script>" is
  // turned away below.
  const wave = Buffer.from('RIFF\0\0\0\0WAVEfmt ', 'latin1');
  const fields = (commentid: string) => ({ projectid, pageid: 'board', cid: commentid, commentid, type: 'audio' });
  expect(await service.upload(ada, 'media-upload', fields('text'), '<script>')).toContain('This is no recording.');
  // Both recordings are uploaded and both pins deleted, so at first the two differ in nothing but
  // their ids.
  for (const id of ['gone', 'undone']) {
    await service.upload(ada, 'media-upload', fields(id), wave);
    await feedback.deleteBoardFeedback(ada, projectid, ada.company, 'board', id);
  }
  // Puts one of the pins back on the page, as undoing its deletion would.
  await projects.savePage(ada, { eid: 'board', name: 'Board', projectid, data: '<component cid="undone"/>' });
  const statesAfter = async (days: number) => {
    // The service runs on each of them.
    for (let day = 0; day <= days; day++) {
      // Moves the clock a day ahead and tidies, once for each round. The loop counts from 0 to
      // `days`, so 31 means 32 rounds.
      vi.setSystemTime(Date.now() + 86_400_000);
      recordings.tidy(service.inside);
    }
    // The requests go out on the real clock again, and the next call starts counting from today.
    vi.useRealTimers();
    const ask = (id: string) => fetch(`${service.url}media-url?${new URLSearchParams(fields(id))}`, { headers: proofOf(grace) });
    return Promise.all(['gone', 'undone'].map(async (id) => (await (await ask(id)).json()).status));
  };
  // After two days both are still there. After 32 the one whose pin stayed deleted is gone, and
  // the other is kept by the page.
  expect([await statesAfter(1), await statesAfter(31)]).toEqual([
    ['success', 'success'],
    ['error', 'success'],
  ]);
});
