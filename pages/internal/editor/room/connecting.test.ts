/*
 * Drives a `RoomController` over a fake socket to check what becomes of announcements made before,
 * during and after a join. The tests call `connect`, `cut` and `answer` by hand, so each
 * announcement falls at a chosen point, and then read what the fake `emit` recorded.
 */
import { expect, test } from 'vitest';
import { QZ_Feedback } from '#common/records/QZ_Feedback.ts';
import type { JoinReply } from '#contract/rooms/room.ts';
import { canvasAtHand } from '../testing/canvas-at-hand.ts';
import { RoomController } from './RoomController.ts';

/** A room whose service answers a join when it is told to. */
async function openRoom() {
  const { editor } = await canvasAtHand();
  const told: string[] = [];
  const timers: string[] = [];
  let answer: (reply: JoinReply) => void = () => {};
  const emit = (event: string, given: { cmd: string; msg: string; data: { type: string } }, listener: typeof answer) => {
    if (event === 'adduser') answer = listener;
    if (given.cmd === 'addComment') told.push(given.msg);
    if (given.cmd === 'timersync') timers.push(given.data.type);
  };
  const socket = { connected: false, emit, disconnect: () => (socket.connected = false) };
  // With `isNumbered`, joining waits for the reply to `adduser`; without it the queue would be
  // sent at once.
  const room = Object.assign(new RoomController(editor), { socket: socket as never, isNumbered: true });
  qz_main.rtc = room;
  const comment = (message: string) => room.commentSync('addComment', Object.assign(new QZ_Feedback(), { message }));
  const connect = () => {
    socket.connected = true;
    room.handleConnect();
  };
  const cut = () => {
    socket.connected = false;
    // This reason starts no timed reconnection, so the test alone decides when the socket returns.
    room.handleDisconnect('transport close');
  };
  // Looks `answer` up at each call, because every join replaces the listener.
  return { room, told, timers, comment, connect, cut, answer: (reply: JoinReply) => answer(reply) };
}

test('what is announced while a window is on its way into its room reaches the others once, in its order', async () => {
  const { room, told, comment, connect, cut, answer } = await openRoom();
  comment('before the connection');
  connect();
  comment('before the project');
  room.handleProjectLoaded();
  // The window counts as in the room by now, but earlier comments still wait, so this one queues
  // behind them and the order holds.
  comment('before the answer');
  // This join never gets one.
  cut();
  comment('in the outage');
  connect();
  expect(told).toEqual([]);
  answer({ role: 'Editor' });
  comment('in the room');
  const all = ['before the connection', 'before the project', 'before the answer', 'in the outage', 'in the room'];
  expect(told).toEqual(all);
  // The queue was emptied when it was sent, so a second outage and join repeat nothing.
  cut();
  connect();
  answer({ role: 'Editor' });
  expect(told).toEqual(all);
});

test('what a window has announced that is refused is told to nobody, also when it may come in later', async () => {
  const { room, told, comment, connect, answer } = await openRoom();
  comment('before the project');
  connect();
  room.handleProjectLoaded();
  answer({ refused: 'You have no access to this project.' });
  // Joins again without an outage, so that an accepted reply would send any comment still waiting.
  connect();
  answer({ role: 'Editor' });
  expect(told).toEqual([]);
});

test('a timer that was started before an outage, and stopped in it, does not start for all afterwards', async () => {
  const { room, timers, connect, cut, answer } = await openRoom();
  const control = (type: string) => room.timerSync({ type, timerObj: {} });
  control('starttimer');
  connect();
  room.handleProjectLoaded();
  // The outage removes the waiting 'starttimer', which was only for its moment, and 'stoptimer' is
  // then not even queued.
  cut();
  control('stoptimer');
  connect();
  // The connection is back and nothing waits, so this goes out at once, before the answer.
  control('restarttimer');
  answer({ role: 'Editor' });
  expect(timers).toEqual(['restarttimer']);
});
