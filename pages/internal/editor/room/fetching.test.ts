import { expect, test } from 'vitest';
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
