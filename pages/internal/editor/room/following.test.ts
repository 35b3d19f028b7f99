/*
 * Drives a RoomController through lost connections, late replies and refusals, with a plain object
 * in place of the socket. Its `emit` plays the service: it records what the window sends and
 * answers `missededits`, at once or when the test decides. Before any edit, the tree and the page
 * are handed over at number 0, because the room shows edits only on a page that it follows.
 * `room.showing` is the queue in which arrived edits are shown and `catchUp` starts to send, so
 * awaiting it tells when both are done. One test leaves edits aside and checks how a window finds
 * its own new address among the sessions.
 */
import { expect, test } from 'vitest';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { Edit } from '#contract/rooms/edits.ts';
import { joinString, type MessageReply } from '#contract/rooms/room.ts';
import type { QZ_SpinningWheel_ID } from '../components/workshop/voting/QZ_SpinningWheel_ID.ts';
import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';
import { canvasAtHand, nextFrame } from '../testing/canvas-at-hand.ts';
import { RoomController } from './RoomController.ts';

test('what is done after the connection has ended waits for the next one, also when the window had just learnt what it had missed', async () => {
  const { editor, page, add } = await canvasAtHand();
  const shape = await add('QZ_Rectangle2', { cid: 'a', eid: 'a' });
  const sent: Edit[] = [];
  const emit = (event: string, ...given: unknown[]) => {
    if (event === 'sendmsg') sent.push(given[0] as Edit);
    // The callback is the last argument of the request. An empty list means that nothing was
    // missed; without a list `catchUp` would fetch everything anew.
    if (event === 'missededits') (given.at(-1) as (missed: object) => void)({ seq: 0, edits: [] });
  };
  const socket: { id?: string; connected: boolean; emit: typeof emit } = { id: 'first', connected: true, emit };
  const room = Object.assign(new RoomController(editor), { socket: socket as never, projectloaded: true });
  qz_main.rtc = room;
  room.followTree({ seq: 0, edits: [] });
  await room.followPage(page, { seq: 0, edits: [] });
  let show = () => {};
  // Holds the queue: the step in which `catchUp` sends lines up behind this promise until `show`
  // is called.
  void room.inTurn(() => new Promise<void>((resolve) => (show = resolve)));
  room.catchUp();
  // Queued work starts in a microtask. Until then `show` is still the empty function, and calling
  // that would leave the queue held.
  await Promise.resolve();
  // `catchUp` noted the id `first` when it asked. The held step will find another id and return
  // before `sendOwn`.
  Object.assign(socket, { id: undefined, connected: false });
  room.handleDisconnect('transport close');
  show();
  await room.showing;
  QZ_ChangeManager.edit([shape], () => shape.moveBy(10, 0));
  expect([sent.length, room.own.of(page.eid).length]).toEqual([0, 1]);
  Object.assign(socket, { id: 'second', connected: true });
  room.catchUp();
  await room.showing;
  expect(sent.map(({ document, number }) => [document, number])).toEqual([[page.eid, 1]]);
});

test('what waits for the service is not said to be saved, also when the connection is there again', async () => {
  const { editor, page, add } = await canvasAtHand();
  const shape = await add('QZ_Rectangle2', { cid: 'a', eid: 'a' });
  // Keeps the callback instead of calling it, so that the window is connected but does not yet
  // know what it has missed.
  let answer = (_missed: object) => {};
  const emit = (event: string, ...given: unknown[]) => {
    if (event === 'missededits') answer = given.at(-1) as typeof answer;
  };
  const room = Object.assign(new RoomController(editor), { socket: { id: 'first', connected: true, emit } as never, projectloaded: true });
  qz_main.rtc = room;
  room.followTree({ seq: 0, edits: [] });
  await room.followPage(page, { seq: 0, edits: [] });
  // Gives undefined where there is no such text, so `toBe(false)` below also demands that the
  // label exists and is hidden.
  const isSaidToBeSaved = () =>
    [...document.querySelectorAll('small')].find((text) => text.textContent === 'Saved')?.checkVisibility({ visibilityProperty: true });
  room.handleDisconnect('transport close');
  QZ_ChangeManager.edit([shape], () => shape.moveBy(10, 0));
  room.handleConnect();
  room.catchUp();
  await nextFrame();
  expect(isSaidToBeSaved()).toBe(false);
  // Only this answer lets `catchUp` queue its sending step. The label follows some time after,
  // hence the poll.
  answer({ seq: 0, edits: [] });
  await expect.poll(isSaidToBeSaved).toBe(true);
});

test('a window goes on as the address that its user has got meanwhile', async () => {
  const { editor } = await canvasAtHand();
  const room = new RoomController(editor);
  const user = QZ_UserSession.getUser();
  user.username = 'ada@example.com';
  // The window has to find itself by its session id: the first entry belongs to somebody else, and
  // the old address is in neither.
  const sessions = [joinString('another', 'grace@example.com', 'p'), joinString(room.sessionID, 'ada@new.example', 'p')];
  room.showPresence({ members: [{ id: 'a', userid: 'ada@new.example', name: 'Ada', type: 'Editor' }], sessions });
  expect([user.username, room.memberCollection.data[0]?.name]).toEqual(['ada@new.example', 'Me']);
});

/** A wheel whose options others change while "Mine" is added; `reply` answers the edits of this window in their order. */
async function crossedWheel() {
  const { editor, page, add } = await canvasAtHand();
  const shape = await add('QZ_Rectangle2', { cid: 'a', eid: 'a' });
  await add<QZ_SpinningWheel_ID>('QZ_SpinningWheel_ID', { cid: 'w', eid: 'w' });
  // Looked up at each call, because another component can take the place of the old one under the
  // same cid.
  const wheel = () => page.getComponentByCID('w') as QZ_SpinningWheel_ID;
  const replies: ((reply: MessageReply) => void)[] = [];
  const emit = (event: string, ...given: unknown[]) => {
    // Replies are kept in the order of sending, so index 0 belongs to the first edit after this
    // setup.
    if (event === 'sendmsg') replies.push(given[1] as (typeof replies)[0]);
    if (event === 'missededits') (given.at(-1) as (missed: object) => void)({ seq: 0, edits: [] });
  };
  const room = Object.assign(new RoomController(editor), { socket: { id: 'first', connected: true, emit } as never, projectloaded: true });
  qz_main.rtc = room;
  room.followTree({ seq: 0, edits: [] });
  await room.followPage(page, { seq: 0, edits: [] });
  room.catchUp();
  await room.showing;
  const text = JSON.stringify({ options: ['Theirs'] });
  const changeobj = { type: 'propSingle', eid: 'w', cid: 'w', propName: 'wheelDataJson', propValue: text, act: { type: 'list', text } };
  return {
    room,
    page,
    wheel,
    moveShape: () => QZ_ChangeManager.edit([shape], () => shape.moveBy(10, 0)),
    theirs: (seq: number) =>
      ({ cmd: 'changesync', changeobj, pageid: page.eid, document: page.eid, writer: 'other', number: 1, seq }) as never,
    reply: (index: number, reply: MessageReply) => replies[index]?.(reply),
  };
}

const refusal = { refused: 'The options have changed meanwhile. Try again' };

test('an option that is refused because of others goes into theirs, also when those still wait for an edit before them', async () => {
  const { room, wheel, moveShape, theirs, reply } = await crossedWheel();
  moveShape();
  wheel().addOption('Mine');
  moveShape();
  // Number 2 arrives while the window has nothing yet, so it waits in `early` for number 1. The
  // option is refused during that wait. The first move then turns out to be number 1, which lets
  // 1, 2 and 3 be shown; the refused option never gets a number.
  room.receive(theirs(2));
  reply(1, refusal);
  reply(2, { seq: 3 });
  reply(0, { seq: 1 });
  await expect.poll(() => wheel().options).toEqual(['Theirs', 'Mine']);
});

test('an option that is refused while its page is fetched anew goes into those that come with it', async () => {
  const { room, page, wheel, theirs, reply } = await crossedWheel();
  wheel().addOption('Mine');
  room.expectPage(page.eid);
  room.receive(theirs(1));
  reply(0, refusal);
  await room.showing;
  // The page comes in its state at number 0, without the options of the others. Those are in edit
  // 1, which was held back since `expectPage`, and “Mine” has to be added after them.
  await room.followPage(page, { seq: 0, edits: [] });
  await expect.poll(() => wheel().options).toEqual(['Theirs', 'Mine']);
});
