/*
 * Tests that words are not lost silently when people write, delete or overwrite in the same place,
 * mostly while the line of one of them is cut. The tests share a board with a note and a card. One
 * window works through a wire that can be cut and mended, the owner's does not, so the owner's
 * edits reach the service during the outage and the other's come later. After mending, the drawer
 * of a window must offer what was replaced or deleted, and the board must show what stands.
 */
import type { BrowserContext } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import type { QZ_BoardTable_ID } from '#editor/powerups/boardtable/QZ_BoardTable_ID.ts';
import type { QZ_Kanban_ID } from '#editor/powerups/kanban/QZ_Kanban_ID.ts';
import type { QZ_Spreadsheet_ID } from '#editor/powerups/spreadsheet/QZ_Spreadsheet_ID.ts';
import { Stage } from './Stage.ts';
import { Windows } from './Windows.ts';
import { Wire } from './Wire.ts';

const stage = await Stage.share();

/** A board with a note and a card: Grace has it open over a line that can be cut, and the owner as well. */
async function start() {
  const windows = await Windows.start(stage, { drawingType: 'mindcove' });
  onTestFinished(() => windows.end());
  const owner = await windows.openWith(['QZ_Note2', 'QZ_Kanban_ID']);
  await owner.evaluate(() => {
    const { editorController: editor } = hands.main;
    const board = editor.getComponentByCId('QZ_Kanban_ID') as QZ_Kanban_ID;
    const columnId = board.document?.columns[0]?.id ?? '';
    hands.edit([board], () => board.change('addcard', { columnId, title: 'Tea' }));
  });
  // The owner's window was opened before this and does not use the wire. Cutting it touches only
  // windows that come from open below.
  const wire = await Wire.to(windows.url);
  onTestFinished(() => wire.close());
  const user = JSON.stringify(await windows.addMember('grace@example.com', 'Editor'));
  const open = async (profile?: BrowserContext) => {
    // A test that closes a window passes its browser context here, so that the new window finds
    // what the old one has stored in the browser.
    const page = await stage.openWindow({ service: wire.url, user, seed: '2', drawingType: 'mindcove' }, profile);
    await page.evaluate(({ id, company }) => hands.open(id, company), windows.project);
    // The list is changed in place, as quiet and the comparisons work on it. Closed windows drop
    // out: with the owner open and the first window of Grace closed, it becomes the owner and the
    // new page. This holds for at most two entries.
    windows.pages.splice(0, 2, ...windows.pages.filter((each) => !each.isClosed()), page);
    return page;
  };
  return { windows, owner, wire, open };
}

const deleteNote = () => {
  const { editorController: editor } = hands.main;
  const note = editor.getComponentByCId('QZ_Note2');
  if (note) editor.editManager.deleteComponent([note]);
};
const deleteCard = () => {
  const board = hands.main.editorController.getComponentByCId('QZ_Kanban_ID') as QZ_Kanban_ID;
  // The first card of the first column is "Tea", which start has added.
  hands.edit([board], () => board.change('deletecard', { cardId: board.document?.columns[0]?.cards[0]?.id ?? '' }));
};
const writeInBoth = () => {
  const { editorController: editor } = hands.main;
  editor.getComponentByCId('QZ_Note2')?.e2xml.addPropSingle('text', 'Tea for all of us');
  const board = editor.getComponentByCId('QZ_Kanban_ID') as QZ_Kanban_ID;
  const cardId = board.document?.columns[0]?.cards[0]?.id ?? '';
  hands.edit([board], () => board.change('updatecard', { cardId, card: { title: 'Tea for all of us' } }));
};

/** More than the service keeps for those who are away. */
const moveOften = async () => {
  const { editorController: editor, rtc } = hands.main;
  const board = editor.getComponentByCId('QZ_Kanban_ID') as QZ_Kanban_ID;
  for (let time = 0; time < 2100; time++) {
    // Moves by -1 and +1 in turn, so after the even number of 2100 moves the board is back where
    // it was.
    hands.edit([board], () => board.moveBy(time % 2 ? 1 : -1, 0));
    // Waits at 0, 50, 100 and so on up to 2050, so that the edits do not pile up in the window.
    // The wait after the loop covers the last 49.
    if (time % 50 === 0) await rtc?.settled(editor.page?.eid ?? '');
  }
  await rtc?.settled(editor.page?.eid ?? '');
};

// The words of the second column steer the test: "goes on" at the start keeps the window open, and
// "thousands" anywhere adds the many moves. Whoever rewords them changes what is tested.
test.for([
  ['a note', 'goes on', deleteNote],
  ['a note', 'has closed meanwhile', deleteNote],
  ['a card', 'goes on', deleteCard],
  ['a card', 'has closed meanwhile', deleteCard],
  ['a note', 'has closed long ago', deleteNote],
  ['a note', 'goes on, after thousands of edits', deleteNote],
  ['a card', 'goes on, after thousands of edits', deleteCard],
  ['a card', 'has closed, after thousands of edits', deleteCard],
] as const)(
  'whoever deletes %s during an outage, in a window that %s, is offered what others have written there, though they have left',
  async ([, ending, remove]) => {
    const { windows, owner, wire, open } = await start();
    let grace = await open();
    await windows.quiet();
    wire.cut();
    // The window must have noticed the outage itself, or the deletion could still be made as if it
    // were connected.
    await grace.waitForFunction(() => hands.main.rtc?.socketDisconnected);
    await grace.evaluate(remove);
    const goesOn = ending.startsWith('goes on');
    if (!goesOn) {
      // The deletion has not been sent, so it has to be kept as a draft before the window closes.
      await grace.evaluate(() => hands.main.editorController.keepDrafts());
      await grace.close();
    }
    await owner.evaluate(writeInBoth);
    if (ending.includes('thousands')) await owner.evaluate(moveOften);
    await owner.evaluate(() => hands.main.editorController.saveProject());
    // With the owner gone, no other window can supply the words: they must come from what the
    // service has.
    await owner.close();
    wire.mend();
    // If both windows were closed, open leaves only the new one in the list. Otherwise the owner's
    // closed window is taken out here, before quiet uses the list.
    if (!goesOn) grace = await open(grace.context());
    else windows.pages.splice(0, 2, grace);
    await expect.poll(() => grace.evaluate(() => hands.apart.drawer())).toEqual([expect.stringContaining('Tea for all of us')]);
    await windows.quiet();
    // The deletion holds, for all.
    expect((await grace.evaluate(() => hands.apart.board())).split('Tea for all of us')).toHaveLength(2);
  },
);

const writeInSheet = (text: string) => {
  const sheet = hands.main.editorController.getComponentByCId('QZ_Spreadsheet_ID') as QZ_Spreadsheet_ID;
  hands.edit([sheet], () => sheet.change('setcells', { values: { A1: text } }));
};
const writeInTable = (text: string) => {
  const table = hands.main.editorController.getComponentByCId('QZ_BoardTable_ID') as QZ_BoardTable_ID;
  // Takes the first row and the first column, so that all who call this write in the same cell.
  const [[row], [field]] = [table.document?.rows ?? [], table.document?.cols ?? []];
  hands.edit([table], () => table.change('settext', { rowId: row?.id ?? '', fieldId: field?.id ?? '', text }));
};

test.for([
  ['QZ_Spreadsheet_ID', writeInSheet],
  ['QZ_BoardTable_ID', writeInTable],
] as const)(
  'when two write in one cell of a %s during an outage, one version stands, and both read what has become of the other',
  async ([kind, write]) => {
    const { windows, owner, wire, open } = await start();
    const grace = await open();
    // The kind serves as the cid, too, by which the write functions find the component. It is made
    // before the cut, so that Grace has it.
    await owner.evaluate((cid) => hands.main.editorController.invokeComponent(cid, 'new_noundo', 0, 0, { values: { cid } }), kind);
    await windows.quiet();
    wire.cut();
    await grace.waitForFunction(() => hands.main.rtc?.socketDisconnected);
    // The owner's text arrives at once, Grace's only after the mending. So hers stands and "Rent"
    // is what both find in the drawer.
    await owner.evaluate(write, 'Rent of the office');
    await grace.evaluate(write, 'Tea for all of us');
    wire.mend();
    await owner.getByText('Somebody else has replaced or deleted what you wrote').waitFor();
    await grace.getByText('You have replaced or deleted what somebody else has just written').waitFor();
    const drawers = [owner, grace].map((page) => page.evaluate(() => hands.apart.drawer()));
    expect(await Promise.all(drawers)).toEqual([[expect.stringContaining('Rent')], [expect.stringContaining('Rent')]]);
    expect(await owner.evaluate(() => hands.apart.board())).toContain('Tea for all of us');
  },
);

test.for([
  ['', 'Ada Lovelace', 'Grace Hopper'],
  ['Call them', 'Please ', ' in the office'],
] as const)(
  'two who type in the same cell of a table, around %j, keep the words of both once, and read of no loss',
  async ([before, one, other]) => {
    const { windows, owner, open } = await start();
    const [grace, kind] = [await open(), 'QZ_BoardTable_ID'];
    await owner.evaluate(
      async (cid) => void (await hands.main.editorController.invokeComponent(cid, 'new_noundo', 0, 0, { values: { cid } })),
      kind,
    );
    // The text must have reached both windows before either opens the cell, as the two are to type
    // around it.
    await owner.evaluate(writeInTable, before);
    await windows.quiet();
    const people = [
      [owner, one],
      [grace, other],
    ] as const;
    for (const [page] of people) {
      await page.evaluate(() => {
        // Gathers each notice as it appears, since one may be gone by the end. It hangs on
        // globalThis so that a later evaluate can read it.
        const notices = new Set<string>();
        Object.assign(globalThis, { notices });
        const note = () => {
          const text = document.querySelector('.qz-notice')?.textContent?.trim();
          if (text) notices.add(text);
        };
        new MutationObserver(note).observe(document.body, { childList: true, subtree: true });
        const table = hands.main.editorController.getComponentByCId('QZ_BoardTable_ID') as QZ_BoardTable_ID;
        const [[row], [field]] = [table.document?.rows ?? [], table.document?.cols ?? []];
        table.presence.enter();
        table.select({ type: 'cell', rowId: row?.id ?? '', fieldId: field?.id ?? '' });
        table.write();
      });
    }
    // Puts the owner's caret at the start of the cell, so that "Please " comes before "Call them".
    await owner.keyboard.press('Home');
    // Both type at once with 100 ms between keys, about 1.2 seconds for a name of 12 characters,
    // so that the letters of the two cross on the way.
    await Promise.all(people.map(([page, name]) => page.keyboard.type(name, { delay: 100 })));
    for (const [page] of people) await page.keyboard.press('Enter');
    await windows.quiet();
    const said = await owner.evaluate(() => {
      const table = hands.main.editorController.getComponentByCId('QZ_BoardTable_ID') as QZ_BoardTable_ID;
      return Object.values(table.document?.rows[0]?.cells ?? {}).join();
    });
    // Words that occur exactly once split the text in two. Lost words give one part, doubled ones
    // three, and the person then shows up in the list.
    expect(people.filter(([, words]) => said.split(words).length !== 2)).toEqual([]);
    await expect.poll(() => Promise.all(people.map(([page]) => page.evaluate(() => hands.apart.drawer())))).toEqual([[], []]);
    // The Set is spread into an array to be handed out of the browser.
    const notices = people.map(([page]) => page.evaluate(() => [...Reflect.get(globalThis, 'notices')]));
    expect(await Promise.all(notices)).toEqual([[], []]);
  },
);

test('what one has written during an outage, in a window that has closed, is offered when others have deleted its place since', async () => {
  const { windows, owner, wire, open } = await start();
  const before = await open();
  await windows.quiet();
  wire.cut();
  await before.waitForFunction(() => hands.main.rtc?.socketDisconnected);
  await before.evaluate(writeInBoth);
  // What was written has not been sent, and the window that opens later with the same context has
  // only the draft to go by.
  await before.evaluate(() => hands.main.editorController.keepDrafts());
  await before.close();
  await owner.evaluate(deleteNote);
  await owner.evaluate(deleteCard);
  await owner.evaluate(() => hands.main.editorController.saveProject());
  wire.mend();
  const after = await open(before.context());
  // The note comes back as a whole. Of the card there are the words: its board is still there.
  await expect
    .poll(() => after.evaluate(() => hands.apart.drawer()))
    .toEqual([expect.stringMatching(/Tea for all of us\s+Tea for all of us/)]);
  await after.getByRole('button', { name: 'Bring it back' }).click();
  await expect.poll(() => owner.evaluate(() => hands.apart.board())).toContain('Tea for all of us');
  // The restored note has left the drawer. The words of the card remain, now once instead of
  // twice.
  await expect.poll(() => after.evaluate(() => hands.apart.drawer())).toEqual([expect.stringMatching(/^Tea for all of us\s*$/)]);
});

test.for([
  ['a card', 'a moment ago', deleteCard],
  ['a card', 'thousands of edits ago', deleteCard],
  ['a note', 'thousands of edits ago', deleteNote],
] as const)(
  'what one has written during an outage in %s, and others have deleted %s, is offered on another page, too',
  async ([, time, remove]) => {
    const { windows, owner, wire, open } = await start();
    await owner.evaluate(() => hands.main.editorController.addRecovered([{ eid: 'second', name: 'Second' }]));
    const grace = await open();
    await windows.quiet();
    // Grace visits the second page and returns, so her window has had both before the cut. She
    // writes on the first.
    for (const eid of ['second', 'first']) await grace.evaluate((eid) => hands.view(eid), eid);
    wire.cut();
    await grace.waitForFunction(() => hands.main.rtc?.socketDisconnected);
    await grace.evaluate(writeInBoth);
    // She leaves the page while still cut off, so that the loss comes to light when another page
    // is before her.
    await grace.evaluate(() => hands.view('second'));
    await owner.evaluate(remove);
    if (time.startsWith('thousands')) await owner.evaluate(moveOften);
    await owner.evaluate(() => hands.main.editorController.saveProject());
    wire.mend();
    await expect.poll(() => grace.evaluate(() => hands.apart.drawer())).toEqual([expect.stringContaining('Tea for all of us')]);
  },
);
