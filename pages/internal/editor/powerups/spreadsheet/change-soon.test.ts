/*
 * Checks that a large fill, worked out in tasks of its own, is neither lost nor made twice when
 * something else happens before it is made. `fillColumn` opens a sheet in a room, starts the fill
 * through `changeSoon` and holds its first task back. A test then lets something happen to the
 * page, calls `goOn` where the held task must run, and reads the last cell of the column and the
 * history. The last test needs no held task: it follows undo and redo of a whole column beside a
 * peer's edit.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { keptHere, letGo } from '#common/kept/drawer.ts';
import { isAnythingUnfinished } from '#common/unfinished.ts';
import { endNotice, shownNotice } from '#common/widgets/notice.ts';
import { spreadsheetChanges } from '#contract/powerups/spreadsheet.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { QZ_Page } from '#editor/model/QZ_Page.ts';
import { QZ_PagePool } from '#editor/model/QZ_PagePool.ts';
import { withPatch } from '#editor/model/sharing/merge.ts';
import { OwnEdits } from '#editor/room/OwnEdits.ts';
import { RoomController } from '#editor/room/RoomController.ts';
import { SharedPage } from '#editor/room/SharedPage.ts';
import { openSheet } from '#editor/testing/open-sheet.ts';
import { changeSoon } from './change-soon.ts';
import { QZ_Spreadsheet_ID } from './QZ_Spreadsheet_ID.ts';

/**
 * The sheet's text must be longer than `longText`, or `changeSoon` makes the change at once and
 * nothing is left waiting.
 */
const rows = 10_000;
/**
 * Rows count from 1 in cell names: `column('B', 'Checked')` gives B1 to B10000.
 */
const column = (name: string, value: string) => Object.fromEntries(Array.from({ length: rows }, (_, row) => [`${name}${row + 1}`, value]));

/** A column of a large sheet is filled, and the task that makes it waits until `goOn` is called. */
async function fillColumn() {
  const { editor, spreadsheet } = await openSheet({ data: column('A', 'Remark of the day'), rows, cols: 2 });
  const page = editor.page as QZ_Page;
  const room = new RoomController(editor);
  qz_main.rtc = room;
  room.followTree({ seq: 0, edits: [] });
  await room.followPage(page, { seq: 0, edits: [] });
  const tasks: (() => void)[] = [];
  // Each posted task becomes a promise whose `resolve` is kept in `tasks`, so the work stands
  // still until a test calls `goOn`.
  const wait = vi
    .spyOn(scheduler as Scheduler, 'postTask')
    .mockImplementation(() => new Promise((resolve) => tasks.push(resolve as () => void)));
  changeSoon(spreadsheet, 'setcells', [{ values: column('B', 'Checked') }]);
  // Only the task already posted is held. Those posted later run as usual, so the work can end by
  // itself after `goOn`.
  wait.mockRestore();
  // The component is looked up again at each call, because a page that is read anew may hold
  // another object under the same cid. A deleted one gives undefined.
  const filled = () => (page.getComponentByCID('k') as QZ_Spreadsheet_ID | null)?.document?.data[`B${rows}`];
  // Makes sure that the fill is really pending: no cell is written yet, and exactly one task
  // waits.
  expect([filled(), tasks.length]).toEqual([undefined, 1]);
  onTestFinished(async () => {
    qz_main.rtc = undefined;
    // What one test leaves in the drawer would be counted by the test that expects a single entry
    // there.
    for (const { id } of await keptHere()) await letGo(id);
    endNotice(shownNotice());
  });
  return { editor, page, room, filled, goOn: () => tasks.forEach((task) => void task()) };
}

type Meanwhile = (given: Awaited<ReturnType<typeof fillColumn>>) => unknown;

test.each<[string, Meanwhile]>([
  ['the page is fetched anew', ({ room, page }) => room.fetchPage(page)],
  ['the page is read anew', ({ editor, page }) => editor.viewPage(page, false, true)],
  ['another page opens', ({ editor }) => editor.viewPage(QZ_PagePool.addNewPage())],
  [
    'the user may only look from now on',
    ({ editor }) => {
      // `changeSoon` looks at `isReadonly` only when it starts, so a fill begun before the role
      // changed still goes through.
      editor.takeRole('Reviewer');
    },
  ],
])('a column that is about to be filled is filled though %s', async (_, happen) => {
  const given = await fillColumn();
  await happen(given);
  given.goOn();
  await expect.poll(given.filled).toBe('Checked');
  // Exactly one own edit: none would mean that the fill never reached the room, two that it was
  // made twice.
  expect(given.room.own.of(given.page.eid)).toHaveLength(1);
});

test('a window that closes or saves has the column that is about to be filled', async () => {
  const { editor, page, filled } = await fillColumn();
  expect(isAnythingUnfinished()).toBe(true);
  const save = vi.spyOn(editor.store as NonNullable<typeof editor.store>, 'savePage');
  await editor.saveNow();
  // `goOn` is never called here, so `saveNow` itself has to finish the fill before it hands the
  // text to `savePage`. The fill is one step in the history.
  expect([filled(), save.mock.calls[0]?.[1].includes('Checked'), page.undo.length]).toEqual(['Checked', true, 1]);
});

test('an undo takes back the column that is about to be filled, and not the step before', async () => {
  const { page, filled, goOn } = await fillColumn();
  // The pending fill counts as the latest step: it is finished first and then taken back, which
  // leaves it to redo.
  QZ_ChangeManager.execUndo();
  goOn();
  expect([filled(), page.undo.length, page.redo.length]).toEqual([undefined, 0, 1]);
  QZ_ChangeManager.execRedo();
  expect(filled()).toBe('Checked');
});

test('whoever fills a column of a sheet that somebody else deletes at that moment finds it in the drawer', async () => {
  const { page, room, goOn } = await fillColumn();
  const changeobj = { type: 'removeComponents', cids: ['k'] };
  room.receive({
    cmd: 'changesync',
    document: page.eid,
    pageid: page.eid,
    writer: 'grace',
    number: 1,
    seq: 1,
    seen: 0,
    changeobj,
  } as never);
  // The deletion has to be on the page before the task goes on, or the fill would still find its
  // sheet.
  await room.showing;
  goOn();
  expect(page.getComponentByCID('k')).toBe(null);
  await expect.poll(async () => (await keptHere()).map(({ words }) => words.includes('Checked'))).toEqual([true]);
});

test('what others write meanwhile waits for a whole column that is being filled, and stands in the sheet after it', async () => {
  const { page, filled, goOn } = await fillColumn();
  const spreadsheet = page.getComponentByCID('k') as QZ_Spreadsheet_ID;
  // The peer is a copy off the page with the text from before the fill, so its change to A7 knows
  // nothing of column B.
  const peer = Object.assign(new QZ_Spreadsheet_ID(), { spreadsheetData: spreadsheet.spreadsheetData });
  const propValue = (peer.document && peer.changedText('setcells', [{ values: { A7: 'Theirs' } }])) ?? '';
  const { cid, eid } = spreadsheet;
  const change = withPatch({ type: 'propSingle', cid, eid, propName: 'spreadsheetData', propValue }, peer.spreadsheetData, peer);
  const shared = new SharedPage(page, new OwnEdits('us'), 0);
  const prepared = shared.prepare(change);
  // Gives `prepare` time to run. The column must still be empty then, as waiting for the fill must
  // not force it.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(filled()).toBe(undefined);
  goOn();
  await prepared;
  expect(filled()).toBe('Checked');
  await shared.take({ cmd: 'changesync', changeobj: change, seq: 1 } as never);
  expect([spreadsheet.document?.data.A7, filled()]).toEqual(['Theirs', 'Checked']);
});

test('an undo of a whole column is worked out while the window answers, or before the next key, and leaves what others have written since', async () => {
  const { editor, spreadsheet, fromPeer } = await openSheet({ data: column('A', 'Remark of the day'), rows, cols: 2 });
  // The two arrays are taken once and read again after later steps, so they show the history only
  // as long as it changes them in place.
  const { undo = [], redo = [] } = editor.page ?? {};
  const last = () => spreadsheet.document?.data[`A${rows}`];
  // `Object` turns a missing last step into an empty object, so polling goes on instead of
  // throwing.
  const isWorkedOutAhead = (steps: readonly unknown[]) => expect.poll(() => Object(steps.at(-1)).ahead !== undefined).toBe(true);
  spreadsheet.selection.selectLines('cols', 0);
  spreadsheet.ofCells('clearcells');
  await expect.poll(last).toBe('');
  // B5 is written after the clearing, so putting the old text back whole would wipe it out.
  fromPeer((sheet) => spreadsheetChanges.setcells(sheet, { values: { B5: 'Theirs' } }));
  await isWorkedOutAhead(undo);
  QZ_ChangeManager.replaySoon('undo');
  // `replaySoon` only begins the undo; the cells follow in a later task.
  expect(last()).toBe('');
  await expect.poll(last).toBe('Remark of the day');
  expect([spreadsheet.document?.data.B5, undo.length]).toEqual(['Theirs', 0]);
  await isWorkedOutAhead(redo);
  QZ_ChangeManager.replaySoon('redo');
  expect(last()).toBe('Remark of the day');
  // A key must meet the finished sheet, so the redo is completed within the dispatch, and the next
  // line can check it without polling.
  dispatchEvent(new KeyboardEvent('keydown', { key: 'a' }));
  expect([last(), spreadsheet.document?.data.B5]).toEqual(['', 'Theirs']);
});
