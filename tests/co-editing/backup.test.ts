/*
 * Plays out what becomes of people's words when the service is put back to an earlier copy of its
 * data. The tests take the copy with `backUp`, write in one or more windows, and call the function
 * it returned to go back, some of them during an outage. Then they poll a window's drawer until it
 * holds the text that the backup lacks. `windows.pages` is shared with the helpers: once a board
 * is open Ada's page is at index 0, and pages opened through `stage` are put in or taken out by
 * hand where a test wants them counted.
 */
import type { Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import type { QZ_BoardTable_ID } from '#editor/powerups/boardtable/QZ_BoardTable_ID.ts';
import { Stage } from './Stage.ts';
import { Windows } from './Windows.ts';
import { Wire } from './Wire.ts';

/**
 * Awaited at the top level, so no test is registered before the stage is there, and all tests
 * below share this one.
 */
const stage = await Stage.share();

/** The service is away, and the user closes the window. */
async function loseAndClose(page: Page): Promise<void> {
  // A minute is far longer than the steps below should take, so the window closes while it is
  // still cut off.
  await page.evaluate(() => hands.loseConnection(60_000));
  // While there is no `rtc` the expression is undefined, so the wait goes on until there is one
  // whose `keptKnown` is truthy.
  await page.waitForFunction(() => hands.main.rtc?.keptKnown);
  // What is asked after it is answered once it has reached the disk.
  expect(await page.evaluate(() => hands.apart.drawer())).toEqual([]);
  await page.close();
}

test('after the way back from a backup a window that was away shows what the others do, and offers what that lacks', async () => {
  const windows = await Windows.start(stage, { drawingType: 'mindcove' });
  onTestFinished(() => windows.end());
  const ada = await windows.openWith(['QZ_Note2']);
  // Only Grace's window is opened with the address of the wire. Cutting it takes her away alone,
  // while Ada stays connected and can go on writing.
  const wire = await Wire.to(windows.url);
  onTestFinished(() => wire.close());
  const user = JSON.stringify(await windows.addMember('grace@example.com', 'Editor'));
  const grace = await stage.openWindow({ service: wire.url, user, seed: '2', drawingType: 'mindcove' });
  await grace.evaluate(({ id, company }) => hands.open(id, company), windows.project);
  // This page was opened through `stage`, so `windows` has to be given it before its list of pages
  // includes Grace.
  windows.pages.push(grace);
  // Playwright sends the function to the page as source text. It can use its argument and the
  // page's globals such as `hands`, but no variable of the test.
  const write = (text: string) => hands.main.editorController.getComponentByCId('QZ_Note2')?.e2xml.addPropSingle('text', text);

  // The order makes the case: the backup is taken before the text is written, and the wire is cut
  // before the way back. So the backup lacks the text, and Grace cannot hear of the return until
  // the wire is mended.
  const goBack = await windows.backUp();
  await grace.evaluate(write, 'Written after the backup');
  await windows.quiet();
  wire.cut();
  await goBack();
  // These are more edits than were lost.
  for (let time = 0; time < 5; time++) await ada.evaluate(write, `Others go on ${time}`);
  // Waits until Ada's window holds no edits in `own`. Without an `rtc` the value is undefined and
  // not 0, so the poll goes on then too.
  await expect.poll(() => ada.evaluate(() => hands.main.rtc?.own.size)).toBe(0);
  // The loss is known some time before the page is there as the service has it now.
  wire.lag = 300;
  wire.mend();

  // The array must have exactly one entry, so an offer made twice fails as well as one that is
  // missing.
  await expect.poll(() => grace.evaluate(() => hands.apart.drawer())).toEqual([expect.stringContaining('Written after the backup')]);
  expect(await windows.differences(() => [])).toEqual([]);
  // The loop ran from 0 to 4, so this is the last of Ada's five texts. It shows that Grace's board
  // has followed what was written after the way back.
  expect(await grace.evaluate(() => hands.apart.board())).toContain('Others go on 4');
});

test('whoever goes on in a cell while the service is away is offered what a backup lacks once, and reads of no deletion', async () => {
  const windows = await Windows.start(stage, { drawingType: 'mindcove' });
  onTestFinished(() => windows.end());
  const ada = await windows.openWith(['QZ_BoardTable_ID']);
  const goBack = await windows.backUp();
  // Both calls write to the same cell, that of the first row and the first column. If the table
  // had none, the ids would be empty strings.
  const write = (text: string) => {
    const table = hands.main.editorController.getComponentByCId('QZ_BoardTable_ID') as QZ_BoardTable_ID;
    const [[row], [field]] = [table.document?.rows ?? [], table.document?.cols ?? []];
    hands.edit([table], () => table.change('settext', { rowId: row?.id ?? '', fieldId: field?.id ?? '', text }));
  };
  await ada.evaluate(write, 'Written after');
  await windows.quiet();
  // The first text is written with a connection, the second without one, and the way back happens
  // while the window is still away. The drawer must then have one entry with the later text, not
  // one for each.
  await ada.evaluate(() => hands.loseConnection(3000));
  await ada.evaluate(write, 'Written after the backup');
  await goBack();
  await expect.poll(() => ada.evaluate(() => hands.main.rtc?.own.size)).toBe(0);
  // The pattern takes either message, so this wait ends with whichever comes first. The last line
  // asks for the one about the earlier state, so a window that tells only of a deletion fails
  // there.
  await ada.getByText(/This project was set back|Somebody else has/).waitFor();
  // Read once and not polled: the text must be in the drawer by the time a message shows.
  expect(await ada.evaluate(() => hands.apart.drawer())).toEqual([expect.stringContaining('Written after the backup')]);
  await ada.getByText('This project was set back to an earlier state').waitFor({ timeout: 5000 });
});

test('after the way back from a backup one is offered what one had written on a page that one has left, and others have changed since', async () => {
  const windows = await Windows.start(stage, { drawingType: 'mindcove' });
  onTestFinished(() => windows.end());
  const ada = await windows.openWith(['QZ_Note2', 'QZ_Text']);
  // The second page gives Grace somewhere to go, and it is added before her window opens.
  await ada.evaluate(() => hands.main.editorController.addRecovered([{ eid: 'second', name: 'Second' }]));
  await windows.openForEditors(['grace']);
  const [, grace] = windows.pages as [Page, Page];
  await windows.quiet();
  const goBack = await windows.backUp();
  // `evaluate` hands over a single argument, so the id and the text travel as one pair.
  const write = ([cid, text]: readonly [string, string]) =>
    hands.main.editorController.getComponentByCId(cid)?.e2xml.addPropSingle('text', text);
  await grace.evaluate(write, ['QZ_Note2', 'Written after the backup'] as const);
  await windows.quiet();
  // Grace leaves the page after her text has gone out and before Ada changes another component.
  // When the backup comes back, her window no longer shows the page the text was on.
  await grace.evaluate(() => hands.view('second'));
  await ada.evaluate(write, ['QZ_Text', 'Others go on'] as const);
  await windows.quiet();
  await goBack();
  await expect.poll(() => grace.evaluate(() => hands.apart.drawer())).toEqual([expect.stringContaining('Written after the backup')]);
});

test.each(['show it', 'showed it when the service was lost'])(
  'a board that was made after the backup is offered by the windows that %s, and wherever their user goes then',
  async (way) => {
    const windows = await Windows.start(stage, { drawingType: 'mindcove' });
    onTestFinished(() => windows.end());
    // The board `later` is created after this, so going back removes it from the service
    // altogether, while `project` remains and can be opened at the end.
    const goBack = await windows.backUp();
    const { projects, user } = windows;
    const data = '<qzproject><page eid="first" pageName="First"></page></qzproject>';
    await projects.create(user, { id: 'later', title: 'Later', projectType: 'uidrawing', drawingType: 'mindcove', data });
    const open = (id: string) => ({ id, company: user.company });
    const given = { service: windows.url, user: JSON.stringify(user), seed: '1', drawingType: 'mindcove' };
    const window = await stage.openWindow(given);
    // The whole context is closed, and not only the page, because the next window opens in it. A
    // context keeps its storage when a page closes, which lets one window find what another left.
    onTestFinished(() => window.context().close());
    await window.evaluate(({ id, company }) => hands.open(id, company), open('later'));
    await window.evaluate(async () => {
      const { editorController: editor } = hands.main;
      await editor.invokeComponent('QZ_Note2', 'new_noundo', 0, 0, { values: { text: 'Written after the backup' }, noselectcomp: true });
      await editor.saveProject();
    });
    const isOffered = [expect.stringContaining('Written after the backup')];
    if (way === 'show it') {
      await goBack();
      await expect.poll(() => window.evaluate(() => hands.apart.drawer())).toEqual(isOffered);
      await window.close();
    } else {
      // This window closes before the way back and so cannot hear of it. Only the next one can
      // make the offer.
      await loseAndClose(window);
      await goBack();
    }
    const next = await stage.openWindow(given, window.context());
    // Another board than the one the note was written on is opened, and the note must be offered
    // there all the same.
    await next.evaluate(({ id, company }) => hands.open(id, company), open('project'));
    await expect.poll(() => next.evaluate(() => hands.apart.drawer())).toEqual(isOffered);
  },
);

test('what a window saves before it hears of the way back from a backup does not take the place of what that has', async () => {
  const windows = await Windows.start(stage, { drawingType: 'mindcove' });
  onTestFinished(() => windows.end());
  const ada = await windows.openWith(['QZ_Note2']);
  const write = (text: string) => hands.main.editorController.getComponentByCId('QZ_Note2')?.e2xml.addPropSingle('text', text);
  await ada.evaluate(write, 'Kept in the backup');
  await ada.evaluate(() => hands.main.editorController.saveProject());
  const goBack = await windows.backUp();
  await ada.evaluate(write, 'Written after the backup');
  await windows.quiet();
  // The window is still away when the backup returns, so the save that follows is made without
  // knowing of it.
  await ada.evaluate(() => hands.loseConnection(3000));
  await goBack();
  await ada.evaluate(() => hands.main.editorController.saveProject());
  const stored = async () => (await windows.saved('first'))[0]?.data;
  expect(await stored()).toContain('Kept in the backup');
  await expect.poll(() => ada.evaluate(() => hands.apart.drawer())).toEqual([expect.stringContaining('Written after the backup')]);
  // The stored page is looked at once more after everything has settled, since a save that was
  // held back could still arrive late.
  await windows.quiet();
  expect(await stored()).toContain('Kept in the backup');
  expect(await ada.evaluate(() => hands.apart.board())).toContain('Kept in the backup');
  // The same backup once more, a moment later.
  await ada.evaluate(write, 'Written after the way back');
  await windows.quiet();
  await ada.evaluate(() => hands.loseConnection(3000));
  // `goBack` can be called again and returns to the same copy, so the text written since the first
  // return is lacking too.
  await goBack();
  await ada.evaluate(() => hands.main.editorController.saveProject());
  expect(await stored()).toContain('Kept in the backup');
  // The drawer may still hold the offer from the first return, so this asks for one entry among
  // others instead of an exact list.
  await expect.poll(() => ada.evaluate(() => hands.apart.drawer())).toContainEqual(expect.stringContaining('Written after the way back'));
});

test('whoever had closed their windows long before the service was lost is offered what a backup lacks, each thing as they had written it last', async () => {
  const windows = await Windows.start(stage, { drawingType: 'mindcove' });
  onTestFinished(() => windows.end());
  const ada = await windows.openWith(['QZ_Note2', 'QZ_Text', 'QZ_Button']);
  const user = JSON.stringify(await windows.addMember('grace@example.com', 'Editor'));
  const given = { service: windows.url, user, seed: '2', drawingType: 'mindcove' };
  const home = await stage.openWindow(given);
  // `home` is never put into `windows.pages`; it only keeps one context, and so one storage, for
  // all of Grace's visits.
  onTestFinished(() => home.context().close());
  // Puts the new page at index 1. When `close` has taken the former one out, the list holds only
  // Ada's page and `splice` removes nothing.
  const open = async () => {
    const page = await stage.openWindow(given, home.context());
    await page.evaluate(({ id, company }) => hands.open(id, company), windows.project);
    windows.pages.splice(1, 1, page);
    await windows.quiet();
    return page;
  };
  const write = async (page: Page, cid: string, text: string) => {
    const put = ([cid, text]: readonly [string, string]) =>
      hands.main.editorController.getComponentByCId(cid)?.e2xml.addPropSingle('text', text);
    await page.evaluate(put, [cid, text] as const);
    await windows.quiet();
  };
  // The page leaves the list before it closes, so `windows` is not left with a closed page.
  const close = async (page: Page) => {
    windows.pages.splice(1, 1);
    await page.close();
  };
  const earlier = await open();
  await write(earlier, 'QZ_Button', 'Long before the backup');
  await close(earlier);
  // The button is no case for an offer: Grace wrote on it before the backup, and the backup holds
  // what Ada put there afterwards.
  await write(ada, 'QZ_Button', 'Changed by others since');
  const goBack = await windows.backUp();
  const morning = await open();
  await write(morning, 'QZ_Note2', 'After the backup');
  await write(morning, 'QZ_Text', 'In the morning');
  await close(morning);
  const evening = await open();
  await write(evening, 'QZ_Note2', 'In the evening');
  // Going to a blank page unloads the board by navigation, another way to leave than the plain
  // close in the morning.
  await evening.goto('about:blank');
  await close(evening);
  const last = await open();
  // Nothing is offered while the service still has all of it.
  expect(await last.evaluate(() => hands.apart.drawer())).toEqual([]);
  await close(last);
  await goBack();
  const after = await open();
  // Keeps the lines that begin with a capital and sorts them, so the order in the drawer does not
  // matter. `After the backup` would be seen too; it must be absent because `In the evening`
  // replaced it in the same note. An empty drawer gives undefined, and the poll goes on.
  const words = async () =>
    (await after.evaluate(() => hands.apart.drawer()))
      .join('\n')
      .match(/^[A-Z].*$/gm)
      ?.toSorted();
  await expect.poll(words).toEqual(['In the evening', 'In the morning']);
});

test('whoever has closed their window before the service comes back with a backup is offered what they had written since that', async () => {
  const windows = await Windows.start(stage, { drawingType: 'mindcove' });
  onTestFinished(() => windows.end());
  const ada = await windows.openWith(['QZ_Note2', 'QZ_Text']);
  await ada.evaluate(() => hands.main.editorController.addRecovered([{ eid: 'second', name: 'Second' }]));
  await windows.openForEditors(['grace']);
  const [, before] = windows.pages as [Page, Page];
  // The address of Grace's window carries her user as JSON, which is reused to open further
  // windows as the same person.
  const member = await before.evaluate(() => new URLSearchParams(location.search).get('user') ?? '');
  await windows.quiet();
  const write = ([cid, text]: readonly [string, string]) =>
    hands.main.editorController.getComponentByCId(cid)?.e2xml.addPropSingle('text', text);
  await before.evaluate(write, ['QZ_Text', 'Written before the backup'] as const);
  await windows.quiet();
  const goBack = await windows.backUp();
  await before.evaluate(write, ['QZ_Note2', 'Written after the backup'] as const);
  await windows.quiet();
  // `enter` opens a window without a board, in the context Grace used before. `open` goes on to
  // the board and replaces the closed page at index 1.
  const enter = () => stage.openWindow({ service: windows.url, user: member, seed: '3', drawingType: 'mindcove' }, before.context());
  const open = async () => {
    const page = await enter();
    await page.evaluate(({ id, company }) => hands.open(id, company), windows.project);
    windows.pages.splice(1, 1, page);
    return page;
  };
  // An outage alone says nothing.
  await loseAndClose(before);
  const aside = await enter();
  // No dialog is answered here, so this also shows that nothing is asked when only an outage has
  // happened.
  expect(await aside.evaluate(() => hands.mayLoseDrafts())).toBe(true);
  await aside.close();
  const between = await open();
  await windows.quiet();
  await expect.poll(() => between.evaluate(() => hands.apart.drawer())).toEqual([]);
  await between.evaluate(write, ['QZ_Note2', 'Written long after the backup'] as const);
  await windows.quiet();
  await loseAndClose(between);
  await goBack();
  // Whoever signs out before they open a board would lose it.
  const leaving = await enter();
  // Not awaited yet, because the answer comes only after the click on Cancel; waiting for it here
  // would never end.
  const answer = leaving.evaluate(() => hands.mayLoseDrafts());
  await leaving.getByRole('button', { name: 'Cancel' }).click();
  expect(await answer).toBe(false);
  await leaving.close();
  const after = await open();
  await expect.poll(() => after.evaluate(() => hands.apart.drawer())).toEqual([expect.stringContaining('Written long after the backup')]);
  await after.getByText('This project was set back to an earlier state').waitFor();
  // This text was in the backup, so it belongs on the board and not in the drawer.
  expect(await after.evaluate(() => hands.apart.board())).toContain('Written before the backup');
});
