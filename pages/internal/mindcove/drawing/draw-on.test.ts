/*
 * Runs drawOn against a test board and reads the outcome back from the components of the page.
 * Each test first gives qz_main a RoomController that already counts as in step, because drawOn
 * otherwise waits for the room and in the end rejects. The last argument is false throughout, so
 * no picture is taken.
 */
import { expect, test } from 'vitest';
import type { KanbanBoard } from '#contract/powerups/kanban.ts';
import type { QZ_Note2 } from '#editor/components/notes/QZ_Note2.ts';
import type { QZ_Kanban_ID } from '#editor/powerups/kanban/QZ_Kanban_ID.ts';
import { RoomController } from '#editor/room/RoomController.ts';
import { openTestBoard } from '../testing/openTestBoard.ts';
import { drawOn } from './draw-on.ts';

test('the texts of an app stand on notes as they are written, and small enough to be read whole', async () => {
  const { editor, page } = await openTestBoard();
  qz_main.rtc = Object.assign(new RoomController(editor), { isInStep: true });
  // The second text is 660 characters long, which is meant to overflow a note at size 18 and so
  // force a smaller font.
  const items = [{ text: 'Fix <select> & forms\nToday' }, { text: 'many words '.repeat(60) }];
  await drawOn(editor, { kind: 'items', type: 'notes', items }, false);
  const [short, long] = page.childComponents.data as QZ_Note2[];
  expect([short?.text, short?.fontSize]).toEqual(['Fix &lt;select&gt; &amp; forms<br>Today', 18]);
  expect(long?.fontSize).toBeLessThan(18);
});

test('rows that become a new Kanban board bring their own lists in their order, and its title', async () => {
  const { editor, page } = await openTestBoard();
  qz_main.rtc = Object.assign(new RoomController(editor), { isInStep: true });
  // Review comes up twice with Ideas between, so the expected lists show both rules: rows with the
  // same list share one column, and columns stand in the order in which they first appear, not by
  // alphabet.
  const items = [
    { title: 'Sign in', list: 'Review' },
    { title: 'Search', list: 'Ideas' },
    { title: 'Prices', list: 'Review' },
  ];
  await drawOn(editor, { kind: 'items', type: 'kanban', items, title: 'Roadmap' }, false);
  const { columns, settings } = (page.childComponents.data[0] as QZ_Kanban_ID).document as KanbanBoard;
  const lists = columns.map(({ title, cards }) => [title, cards.map((card) => card.title)]);
  expect([settings.boardTitle, lists]).toEqual([
    'Roadmap',
    [
      ['Review', ['Sign in', 'Prices']],
      ['Ideas', ['Search']],
    ],
  ]);
});

test('a poll that nobody would start is live at once', async () => {
  const { editor, page } = await openTestBoard();
  qz_main.rtc = Object.assign(new RoomController(editor), { isInStep: true });
  // The poll travels as a JSON string within data, and as made content it takes the path through
  // the AI tools, not the placing of items.
  const data = { generatedpoll: JSON.stringify({ title: 'Tea or coffee?', options: ['Tea', 'Coffee'] }) };
  await drawOn(editor, { kind: 'made', made: { aitype: 'gencomp', comp: 'QZ_Poll_ID', data } }, false);
  expect(page.childComponents.data).toMatchObject([{ text: 'Tea or coffee?', startPoll: true }]);
});
