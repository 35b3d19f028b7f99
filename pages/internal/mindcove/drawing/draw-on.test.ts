import { expect, test } from 'vitest';
import type { QZ_Note2 } from '#editor/components/notes/QZ_Note2.ts';
import { RoomController } from '#editor/room/RoomController.ts';
import { openTestBoard } from '../testing/openTestBoard.ts';
import { drawOn } from './draw-on.ts';

test('the texts of an app stand on notes as they are written, and small enough to be read whole', async () => {
  const { editor, page } = await openTestBoard();
  qz_main.rtc = Object.assign(new RoomController(editor), { isInStep: true });
  const items = [{ text: 'Fix <select> & forms\nToday' }, { text: 'many words '.repeat(60) }];
  await drawOn(editor, { kind: 'items', type: 'notes', items }, false);
  const [short, long] = page.childComponents.data as QZ_Note2[];
  expect([short?.text, short?.fontSize]).toEqual(['Fix &lt;select&gt; &amp; forms<br>Today', 18]);
  expect(long?.fontSize).toBeLessThan(18);
});
