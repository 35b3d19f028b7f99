import { expect, test } from 'vitest';
import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';
import { canvasAtHand } from '../testing/canvas-at-hand.ts';
import { RoomController } from './RoomController.ts';

test('what a co-editor does while a page is fetched anew is not said to be in a save of the one that still shows', async () => {
  const { editor, page, add } = await canvasAtHand();
  await add('QZ_Rectangle2', { cid: 'a', eid: 'a' });
  const room = new RoomController(editor);
  qz_main.rtc = room;
  room.followTree({ seq: 0, edits: [] });
  await room.followPage(page, { seq: 0, edits: [] });
  const hear = async (seq: number, propValue: string) => {
    const changeobj = { type: 'propSingle', eid: 'a', cid: 'a', propName: 'title', propValue } as const;
    room.receive({ cmd: 'changesync', pageid: page.eid, document: page.eid, writer: 'grace', number: seq, seq, changeobj } as never);
    await room.showing;
  };
  await hear(1, 'first');
  expect(room.positionOf(page.eid).seq).toBe(1);
  room.expectPage(page.eid);
  await hear(2, 'second');
  expect(room.positionOf(page.eid).seq).toBe(1);
});

test('what takes the place of the list of pages is not said to be in a save until it is there', async () => {
  const { editor } = await canvasAtHand();
  editor.store = { open: () => new Promise(() => {}) } as never;
  const room = new RoomController(editor);
  qz_main.rtc = room;
  room.followTree({ seq: 0, edits: [] });
  room.receive({ cmd: 'replaced', document: '', writer: 'grace', number: 1, seq: 1 });
  room.receive({ cmd: 'projectSection', section: 'grid', xml: '', document: '', writer: 'grace', number: 2, seq: 2 });
  await room.showing;
  expect(room.positionOf('').seq).toBe(0);
});

test('a page that a co-editor has saved leaves the rest to be saved here: what this window has done to the project itself', async () => {
  const { editor, page } = await canvasAtHand();
  const room = new RoomController(editor);
  qz_main.rtc = room;
  room.followTree({ seq: 0, edits: [] });
  await room.followPage(page, { seq: 0, edits: [] });
  editor.failedSaves = 1;
  const hearSaved = async () => {
    room.handleMessage('grace', { cmd: 'savePage', sessionID: 'theirs', eid: page.eid, seq: 1 } as never);
    await room.showing;
    return [page.changed, QZ_ChangeManager.getCHANGED(), editor.failedSaves];
  };
  const xml = '<grid size="7"></grid>';
  editor.changeSection('grid', xml);
  expect(await hearSaved()).toEqual([false, true, 1]);
  room.receive({ cmd: 'projectSection', section: 'grid', xml, document: '', writer: room.own.writer, number: 1, seq: 1 });
  await room.showing;
  expect(await hearSaved()).toEqual([false, true, 1]);
  room.noteSaved('', room.positionOf(''));
  expect(await hearSaved()).toEqual([false, false, 0]);
});

test('what an earlier window has left and the service has already is all cleared away at once, however much it is', async () => {
  const { editor, page } = await canvasAtHand();
  const room = new RoomController(editor);
  qz_main.rtc = room;
  const edit = { cmd: 'bgsync', eid: page.eid, document: page.eid, pageoverride: false, pagecolor: '#fff', writer: 'earlier' };
  room.own.resume(Array.from({ length: 120 }, (_, index) => ({ ...edit, number: index + 1 })) as never);
  const emit = (_name: string, _edit: object, answer: (reply: object) => void) => answer({});
  Object.assign(room, { isInStep: true, isNumbered: true, socket: { connected: true, emit }, fetchPage: async () => {} });
  room.sendOwn();
  await expect.poll(() => room.own.size).toBe(0);
});
