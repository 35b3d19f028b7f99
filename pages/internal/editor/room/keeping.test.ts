/*
 * Checks which words of a user end up in the drawer, and are offered again, when edits of others
 * or a state of the service take them off the page. `apart` builds a window whose own edits wait
 * in `room.own`. A test changes something with `write` or QZ_ChangeManager, lets `confirm` number
 * what waits, and lets `byOthers` bring in the edit of a colleague; the order of these calls
 * decides who could have known of what. The drawer and the notice outlive a single test, so they
 * are cleared after each one that uses `apart`.
 */
import { expect, onTestFinished, test } from 'vitest';
import { page as shown } from 'vitest/browser';
import { keptHere, letGo } from '#common/kept/drawer.ts';
import { offerKept } from '#common/kept/offer.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { endNotice, shownNotice } from '#common/widgets/notice.ts';
import { boardTableChanges, readBoardTable, tableFromGrid } from '#contract/powerups/boardtable.ts';
import type { Edit, NumberedEdit } from '#contract/rooms/edits.ts';
import type { QZ_Note2 } from '../components/notes/QZ_Note2.ts';
import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';
import { withPatch } from '../model/sharing/merge.ts';
import type { QZ_BoardTable_ID } from '../powerups/boardtable/QZ_BoardTable_ID.ts';
import type { QZ_Design_ID } from '../powerups/design/QZ_Design_ID.ts';
import type { QZ_Document_ID } from '../powerups/document/QZ_Document_ID.ts';
import type { QZ_Kanban_ID } from '../powerups/kanban/QZ_Kanban_ID.ts';
import { canvasAtHand } from '../testing/canvas-at-hand.ts';
import { broughtBy } from './brought.ts';
import { withoutBegun } from './keeping.ts';
import { RoomController } from './RoomController.ts';

/** A page with a note and a board, whose window has lost the connection. */
async function apart() {
  const { editor, page, add } = await canvasAtHand();
  const note = await add<QZ_Note2>('QZ_Note2', { cid: 'n', eid: 'n', text: 'Plan' });
  const board = await add<QZ_Kanban_ID>('QZ_Kanban_ID', { cid: 'k', eid: 'k' });
  const room = new RoomController(editor);
  qz_main.rtc = room;
  room.followTree({ seq: 0, edits: [] });
  await room.followPage(page, { seq: 0, edits: [] });
  // Own edits and those of others share this counter, as `receive` shows a number only when the
  // one before it has arrived.
  let seq = 0;
  const number = async (edit: object) => {
    seq++;
    // The edit is spread last: one of this window keeps its own writer and number, while one of a
    // colleague is filled up with these defaults.
    room.receive({ document: page.eid, pageid: page.eid, cmd: 'changesync', number: seq, seq, ...edit } as unknown as NumberedEdit);
    // When this resolves, the edit has had its turn, so a test can look at the page directly
    // afterwards.
    await room.showing;
  };
  onTestFinished(async () => {
    for (const { id } of await keptHere()) await letGo(id);
    endNotice(shownNotice());
  });
  return {
    editor,
    page,
    add,
    room,
    note,
    board,
    write: (text: string) => QZ_ChangeManager.edit([note], () => Object.assign(note, { text })),
    /** The service has numbered what waits. */
    confirm: async () => {
      // One after the other, so that each edit gets the next number and is shown before the
      // following one.
      for (const edit of room.own.of(page.eid)) await number(edit);
    },
    // By default the colleague has seen everything numbered so far. After one numbered edit,
    // `seen` is 1 and this edit itself becomes number 2.
    byOthers: (changeobj: object, seen = seq) => number({ changeobj, seen, writer: 'grace' }),
    kept: async () => (await keptHere()).map(({ words }) => words),
  };
}

/** The user has had the time to read all that has come. */
const haveRead = (room: RoomController) => expect.poll(() => room.unread.size).toBe(0);

const deletion = { type: 'removeComponents', cids: ['n'] };

test('what one has written in a note during an outage, while somebody else has deleted that, lies in the drawer and can be brought back', async () => {
  const { page, write, byOthers, kept } = await apart();
  write('Plan for spring');
  // The new text has no number yet, so the colleague cannot have known of it when deleting the
  // note.
  await byOthers(deletion);
  await expect.poll(kept).toEqual(['Plan for spring']);
  const button = shown.getByRole('button', { name: 'Bring it back' });
  await expect.element(button).toBeVisible();
  // A window that has just opened offers the whole drawer, too.
  await offerKept();
  await button.click();
  expect(page.getComponentByCID('n')).toMatchObject({ text: 'Plan for spring' });
  // What has been brought back leaves the drawer, or it would be offered a second time.
  await expect.poll(kept).toEqual([]);
});

test.each([
  ['who has seen it deletes it', 1, []],
  ['who was away deletes it', 0, ['Plan for spring']],
])('of what the service has, and %s, it is offered: %i', async (_, seen, offered) => {
  const { page, write, confirm, byOthers, kept } = await apart();
  write('Plan for spring');
  await confirm();
  // The text has become number 1. A deletion with `seen` 1 was made in knowledge of it and nothing
  // is offered; with `seen` 0 the words are news to whoever deleted them.
  await byOthers(deletion, seen);
  expect(page.getComponentByCID('n')).toBeNull();
  await expect.poll(kept).toEqual(offered);
});

test('what somebody deletes while their page is fetched anew is not said to have been seen with what waits for that', async () => {
  const { editor, page, room, note, byOthers } = await apart();
  await byOthers({ type: 'propSingle', cid: 'k', eid: 'k', propName: 'title', propValue: 'Seen' });
  room.expectPage(page.eid);
  // Becomes number 2, but is only put aside, as the page is being fetched. The note on the page
  // still has its old text.
  await byOthers({ type: 'propSingle', cid: 'n', eid: 'n', propName: 'text', propValue: 'Plan for spring' });
  await haveRead(room);
  editor.editManager.deleteComponent([note]);
  // The time to read number 2 is over, yet the page does not show it. The deletion may therefore
  // claim number 1 only, or the words of the colleague would count as knowingly deleted.
  expect(room.own.of(page.eid).map(({ seen }) => seen)).toEqual([1]);
});

test('what somebody else has written is said to have been seen once there was time to read it', async () => {
  const { page, room, write, byOthers } = await apart();
  await byOthers({ type: 'propSingle', cid: 'n', eid: 'n', propName: 'text', propValue: 'Plan for spring' });
  write('Pasted over it');
  await haveRead(room);
  write('Written instead');
  // The first text was written within the reading time after number 1 and so claims to have seen
  // 0. The second, written after that time, claims 1.
  expect(room.own.of(page.eid).map(({ seen }) => seen)).toEqual([0, 1]);
});

test('what the service has numbered while the page was fetched anew, after somebody else had deleted its place, is offered', async () => {
  const { editor, page, room, write, confirm, byOthers, kept } = await apart();
  const data = page.formXML();
  // The page as the service has it after the deletion. The `s` flag lets the match run over line
  // breaks inside the component.
  const without = data.replace(/<component [^>]*cid="n".*?<\/component>/s, '');
  let answer = (_page: object) => {};
  const loadPage = () => {
    room.expectPage(page.eid);
    return new Promise((resolve) => (answer = resolve));
  };
  Object.assign(editor.store ?? {}, { loadPage });
  // Not awaited, as it cannot end before `answer` is called below. Until then the edits of the
  // page are put aside.
  void room.fetchPage(page);
  write('Plan for spring');
  await byOthers(deletion);
  await confirm();
  // Makes sure that the pattern has matched. Otherwise the note would come back with the page and
  // nothing would be missing.
  expect(without).not.toBe(data);
  // The deletion is number 1 and the text number 2, and this state counts both as included.
  // Neither is applied again, so the loss shows only when the fetched page is compared with what
  // was written.
  answer({ eid: page.eid, name: '', data: without, unsaved: { seq: 2, edits: [] } });
  await expect.poll(kept).toEqual(['Plan for spring']);
});

test('whoever deletes during an outage what somebody else goes on writing in has the new words, and can bring them back', async () => {
  const { editor, page, note, byOthers, kept } = await apart();
  editor.editManager.deleteComponent([note]);
  // With `seen` 0 the colleague did not know of the deletion, which still waits without a number
  // in this window.
  await byOthers({ type: 'propSingle', cid: 'n', eid: 'n', propName: 'text', propValue: 'Plan for spring' });
  await expect.poll(kept).toEqual(['Plan for spring']);
  // That of the test before may come as late.
  await expect.poll(shownNotice).toContain('written in what you have deleted');
  await shown.getByRole('button', { name: 'Bring it back' }).click();
  expect(page.getComponentByCID('n')).toMatchObject({ text: 'Plan for spring' });
  await expect.poll(kept).toEqual([]);
});

test('a drawing without words that somebody else goes on with is offered to whoever has deleted it, too', async () => {
  const { editor, page, add, confirm, byOthers } = await apart();
  const design = await add<QZ_Design_ID>('QZ_Design_ID', { cid: 'd', eid: 'd' });
  const change = (work: () => unknown) => QZ_ChangeManager.edit([design], work);
  change(() => design.change('resizePage', { w: 1080, h: 1080 }));
  const before = design.designData;
  change(() => design.change('addEls', { els: [{ type: 'shape', shape: 'star', x: 10, y: 10, w: 100, h: 100 }] }));
  const after = design.designData;
  // Takes the star off again after its data was noted in `after`. It can then reach this window
  // only with the edit of the colleague.
  QZ_ChangeManager.execUndo();
  await confirm();
  editor.editManager.deleteComponent([design]);
  await byOthers(withPatch({ type: 'propSingle', cid: 'd', eid: 'd', propName: 'designData', propValue: after }, before, design));
  await shown.getByRole('button', { name: 'Bring it back' }).click();
  // A drawing has no words that the drawer could list, so the test looks at the element that came
  // back.
  expect((page.getComponentByCID('d') as QZ_Design_ID).page?.els).toMatchObject([{ shape: 'star' }]);
});

test('of a board the new words of a card are offered that somebody else has deleted meanwhile', async () => {
  const { board, confirm, byOthers, kept } = await apart();
  const change = (work: () => unknown) => QZ_ChangeManager.edit([board], work);
  const columnId = board.document?.columns[0]?.id ?? '';
  // The board before the card was added. Sent later as the value of a colleague, it amounts to
  // deleting the card.
  const without = board.kanbanData;
  change(() => board.change('addcard', { columnId, title: 'Tea' }));
  await confirm();
  const before = board.kanbanData;
  const cardId = board.document?.columns[0]?.cards[0]?.id ?? '';
  // This title is not confirmed, so the colleague who deletes the card knows it only as “Tea”.
  change(() => board.change('updatecard', { cardId, card: { title: 'Tea for all of us' } }));
  await byOthers(withPatch({ type: 'propSingle', cid: 'k', eid: 'k', propName: 'kanbanData', propValue: without }, before, board));
  expect(board.document?.columns[0]?.cards).toEqual([]);
  await expect.poll(kept).toEqual(['Tea for all of us']);
});

test.each([
  ['deletes its row', '48123.5', 'deleterow', {}],
  ['makes its field one of days', '48123.5', 'convertfield', { type: 'date' }],
  ['makes its field one of days', '7', 'convertfield', { type: 'date' }],
  ['makes its field one of people', '7', 'convertfield', { type: 'person' }],
] as const)('an amount in a table is offered where somebody who has not seen it %s: %s', async (_, text, name, how) => {
  const { add, confirm, byOthers, kept } = await apart();
  const written = JSON.stringify(tableFromGrid([['Order'], ['Tea']]));
  const table = await add<QZ_BoardTable_ID>('QZ_BoardTable_ID', { cid: 't', eid: 't', tableData: written });
  const fieldId = table.change('addfield', { type: 'number' }) ?? '';
  await confirm();
  const before = table.tableData;
  const cell = { rowId: table.document?.rows[0]?.id ?? '', fieldId };
  // Parsed into an object of its own, so that the change of the colleague does not touch the table
  // in this window.
  const theirs = readBoardTable(JSON.parse(before));
  boardTableChanges[name](theirs, { ...cell, ...how } as never);
  QZ_ChangeManager.edit([table], () => table.change('settext', { ...cell, text }));
  await confirm();
  const propValue = JSON.stringify(theirs);
  // With `seen` 1 the colleague knows an early state only, not the amount that the second
  // `confirm` has numbered.
  await byOthers(withPatch({ type: 'propSingle', cid: 't', eid: 't', propName: 'tableData', propValue }, before, table), 1);
  expect(table.valueAt(cell)).toBeUndefined();
  // The amount is offered just as it was typed, even a single digit.
  await expect.poll(kept).toEqual([text]);
});

test('whoever loses the right to a project is offered all that was written meanwhile, however long ago', async () => {
  const { room, write, kept } = await apart();
  write('Plan for spring');
  // The text was never numbered, so after the loss of access this window is the only place that
  // has it.
  room.loseAccess('You have no access to this project.');
  await expect.poll(kept).toEqual(['Plan for spring']);
});

test.each([
  ['', 0],
  [', also once others have gone on there', 2_000_000_000_000],
])(
  'what a page shows is offered when the service has gone back to an earlier state, and only as far as that lacks it%s',
  async (_, seq) => {
    const { editor, page, room, write, confirm, kept } = await apart();
    // Taken before the writing, this serves as the earlier state to which the service goes back.
    const data = page.formXML();
    write('Plan for spring');
    await confirm();
    Object.assign(editor.store ?? {}, { loadPage: async () => ({ eid: page.eid, name: '', data, unsaved: { seq: 0, edits: [] } }) });
    // The window has shown number 1. With 0 the service is behind it; with the large number it is
    // far ahead, although its page lacks the text just the same. The comparison must therefore
    // rest on the content and not on the numbers.
    room.fetchAll(seq);
    await expect.poll(() => page.getComponentByCID('n')).toMatchObject({ text: 'Plan' });
    await expect.poll(kept).toEqual(['Plan for spring']);
  },
);

test('what a colleague has brought back after the service had gone back comes no second time', async () => {
  const { editor, page, add, room, write, confirm, kept } = await apart();
  const data = page.formXML();
  write('Plan for spring');
  await confirm();
  Object.assign(editor.store ?? {}, { loadPage: async () => ({ eid: page.eid, name: '', data, unsaved: { seq: 0, edits: [] } }) });
  room.fetchAll(0);
  // Once this notice shows, the page has been set back and the words are on offer. The note added
  // next then stands on the restored page.
  await expect.poll(shownNotice).toContain('set back');
  // Stands for what a colleague has brought back: the same words in another component, without the
  // cid `n`. It has to be recognised by its content.
  await add<QZ_Note2>('QZ_Note2', { text: 'Plan for spring', x: 20, y: 20 });
  await shown.getByRole('button', { name: 'Bring it back' }).click();
  await expect.poll(kept).toEqual([]);
  // Leaves out the board. “Plan” is the restored note, and “Plan for spring” may appear once only,
  // though the button was clicked.
  const notes = page.childComponents.data.filter(({ NAME }) => NAME === 'QZ_Note2');
  expect(notes.map((note) => (note as QZ_Note2).text)).toEqual(['Plan', 'Plan for spring']);
});

test('of a page that does not show nothing is said to be deleted because it could not be fetched at once', async () => {
  const { editor, page, write, confirm, byOthers, kept } = await apart();
  write('Plan for spring');
  await confirm();
  const data = page.formXML();
  let requests = 0;
  const loadPage = async () => {
    requests++;
    // The first request fails like a line that is cut. `leavePage` then tries again after its
    // pause instead of taking the words for lost.
    if (requests === 1) throw new Error('offline');
    return { eid: page.eid, name: '', data, unsaved: { seq: 2, edits: [] } };
  };
  Object.assign(editor.store ?? {}, { loadPage });
  // The page no longer counts as shown, so an edit of others makes the room drop it and fetch it
  // for comparison.
  editor.loadedPages = [];
  // It concerns the same note and has not seen the text, which gives the window a reason to check
  // what became of its words.
  await byOthers({ type: 'propSingle', cid: 'n', eid: 'n', propName: 'fontSize', propValue: 20 }, 0);
  // Stays false until the page is loaded. The 2 then stands for one failed request and one that
  // succeeded.
  await expect.poll(() => page.loaded && requests).toBe(2);
  // Words that another test leaves at the same time may be offered.
  expect([await kept(), shownNotice().includes('deleted')]).toEqual([[], false]);
});

test('the id that a heading of a document gets is no word of whoever writes in that', async () => {
  const { add } = await apart();
  const heading = (header: unknown) =>
    JSON.stringify({
      blocks: [{ quilljs_editor: JSON.stringify({ ops: [{ insert: 'Plan' }, { insert: '\n', attributes: { header } }] }) }],
    });
  // The inserted text is the same in both. Only the header attribute changes, from a plain level
  // to a string with a new id.
  const [before, propValue] = [heading(2), heading(JSON.stringify({ id: guidGenerator(), num: '2' }))];
  const report = await add<QZ_Document_ID>('QZ_Document_ID', { cid: 'd', eid: 'd', doctext: before });
  const changeobj = withPatch({ type: 'propSingle', cid: 'd', eid: 'd', propName: 'doctext', propValue }, before, report);
  expect(broughtBy({ cmd: 'changesync', changeobj } as Edit<'changesync'>)).toEqual([]);
});

test('of thousands of texts those are left out that were written on later', () => {
  // The rows run from “Item 10000” to “Item 29999”. They are equally long and all different, so
  // none is the beginning of another.
  const rows = Array.from({ length: 20_000 }, (_, row) => `Item ${row + 10_000}`);
  const start = performance.now();
  // “I” and “It” go because a later text begins with them, and of the two equal “Tea” the earlier
  // one goes. “Item 10” and “Te” stay: the longer texts that begin with them come before, not
  // after.
  expect(withoutBegun(['I', 'It', ...rows, 'Item 10', 'Tea', 'Tea', 'Te'])).toEqual([...rows, 'Item 10', 'Tea', 'Te']);
  // To compare each with all others takes a minute.
  expect(performance.now() - start).toBeLessThan(15_000);
});
