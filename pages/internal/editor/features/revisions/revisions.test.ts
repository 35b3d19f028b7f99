/*
 * Runs the revision operations in a test editor whose revisions are kept in memory, and compares
 * the page, its undo steps and the kept texts afterwards. Each test starts with open(), which
 * leaves one revision called "First" selected, so that restoring leads back to the page as it was
 * then. Many tests hold the work at a chosen moment, by wrapping a method or by a promise that
 * they resolve themselves, and let something else happen there. Large pages are put back over
 * several turns, so what they show is polled until the page counts as loaded.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_Revision } from '#common/records/QZ_Revision.ts';
import { lossesNow } from '#common/unfinished.ts';
import { endNotice, shownNotice } from '#common/widgets/notice.ts';
import type { Pin } from '../../components/pins/Pin.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { QZ_Page } from '../../model/QZ_Page.ts';
import { formOf } from '../../model/saved/written-page.ts';
import type { QZ_Kanban_ID } from '../../powerups/kanban/QZ_Kanban_ID.ts';
import { RoomController } from '../../room/RoomController.ts';
import type { RevisionStore } from '../../store/ProjectStore.ts';
import { followKeys } from '../../testing/follow-keys.ts';
import { nextFrame } from '../../testing/next-frame.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';
import { pressInDialog } from '../../testing/press.ts';
import { RevisionController } from './RevisionController.ts';

/**
 * Opens page "a" with the given text, next to an empty page "b". The rectangle is drawn before
 * "First" is added, so that revision holds the given content and one rectangle, and whatever a
 * test draws later is missing from it.
 */
async function open(page = '') {
  const kept = new Map<string, { revision: QZ_Revision; text: string }>();
  const store: RevisionStore = {
    // A Map keeps the order in which entries were added, so reversing it puts the newest revision
    // first.
    list: async () => [...kept.values()].map(({ revision }) => revision).reverse(),
    read: async ({ id }) => kept.get(id)?.text,
    add: async (revision, text) => void kept.set(revision.id, { revision, text }),
    // Changing a note and deleting fail here, for the test that such changes do not show unless
    // they are stored.
    changeNote: () => Promise.reject(new Error('No way')),
    delete: () => Promise.reject(new Error('No way')),
  };
  QZ_UserSession.setUser({ username: 'ada@example.com' } as never);
  const { editor, pageOf } = await openTestEditor({ a: page, b: '' }, undefined, 'Owner', { revisions: store });
  const revisions = new RevisionController(editor);
  await editor.createComponent('QZ_Rectangle2', 10, 10);
  await revisions.listRevisions();
  const { id = '' } = (await revisions.addRevision('First')) ?? {};
  revisions.selectedRevision = revisions.getRevisionByHTMLID(`qzRevisionItem${id}`);
  // The kinds are read from the open page at each call, so they tell what it holds after a restore
  // or an undo too.
  return { editor, pageOf, revisions, kept, id, kinds: () => editor.page?.childComponents.data.map(({ NAME }) => NAME) };
}

test('the timer keeps a page only when it has changed since its last revision', async () => {
  const { editor, revisions } = await open();
  await revisions.saveRevision(true);
  await editor.createComponent('QZ_Circle2', 0, 0);
  // The call before the circle finds nothing new to keep. These three together leave a single
  // automatic revision in front of "First", as the page does not change between them.
  for (const isLasting of [false, true, true]) await revisions.saveRevision(isLasting);
  expect(revisions.revisionCollection.map(({ auto }) => auto)).toEqual([true, false]);
});

test('restoring is one step, and what the page held stays as a revision', async () => {
  const { editor, revisions, kept, kinds } = await open();
  await editor.createComponent('QZ_Circle2', 0, 0);
  editor.editManager.setPageBackground('#ff0000');
  await revisions.restoreRevision();
  expect([kinds(), editor.page?.overrideBackground]).toEqual([['QZ_Rectangle2'], false]);
  // What was kept last is the page just before the restore, so its text still has the circle that
  // the page itself has lost.
  expect([...kept.values()].at(-1)?.text).toContain('QZ_Circle2');
  expect(revisions.revisionCollection.find(({ note }) => note.startsWith('Before'))?.auto).toBe(false);
  // One undo has to bring the circle back. If the restore were made of several steps, it would
  // take more than one.
  QZ_ChangeManager.execUndo();
  expect(kinds()).toEqual(['QZ_Rectangle2', 'QZ_Circle2']);
});

test('an undo that is pressed while the preview still goes away is for what is restored from it, which a double click does once', async () => {
  const { editor, revisions, kinds } = await open();
  followKeys();
  editor.start();
  await editor.createComponent('QZ_Circle2', 0, 0);
  // This is not awaited, as the test goes on to use the dialog while the preview is open.
  void revisions.previewRevision();
  let goOn = () => {};
  const turn = new Promise<void>((resolve) => (goOn = resolve));
  await expect.poll(() => document.querySelector('dialog .revision-sheet')).not.toBeNull();
  // The next task that is posted waits for goOn(), which holds the restore between the press of
  // the button and the change of the page.
  vi.spyOn(scheduler as Scheduler, 'postTask').mockReturnValueOnce(turn);
  for (const _click of [1, 2]) await pressInDialog('Restore');
  // The last step so far is the circle. Were the undo carried out at once, it would take that
  // away, and the restore would follow with nothing to undo it.
  await userEvent.keyboard('{Control>}z{/Control}');
  goOn();
  // The restore came first and was then undone: the circle is there again, and one step can be
  // redone.
  await expect.poll(() => [kinds(), editor.page?.redo.length]).toEqual([['QZ_Rectangle2', 'QZ_Circle2'], 1]);
  // The two are "First" and one revision from before the restore. A second restore by the second
  // click would have kept a third.
  expect(revisions.revisionCollection).toHaveLength(2);
});

/** So many that taking them off the page takes a moment. */
const largePage = pageOfMany(501);

/**
 * This has to be a function declaration, as the constant above calls it before this line is
 * reached. For a length of 501 the shapes are r0 to r500, with the same eid and cid.
 */
function pageOfMany(length: number): string {
  const shape = (index: number) =>
    `<component type="QZ_Rectangle2" eid="r${index}" cid="r${index}" w="9" h="9"><settings></settings></component>`;
  const shapes = Array.from({ length }, (_, index) => shape(index));
  return `<component type="Page"><settings></settings><children>${shapes.join('')}</children></component>`;
}

test.each([
  ['a small page', ''],
  ['a large one', largePage],
])('what others do to %s after it was kept, and before a revision takes its place, is kept too', async (_size, page) => {
  const { editor, revisions, kept, kinds } = await open(page);
  const add = vi.spyOn(editor.store?.revisions as RevisionStore, 'add');
  const keep = add.getMockImplementation() ?? (async () => {});
  // Only the first call is replaced: it stores the page without the circle, and the circle is
  // drawn before the restore goes on. The text that is replaced then differs from the text that
  // was kept, which has the restore keep it once more.
  add.mockImplementationOnce(async (revision, text) => {
    await keep(revision, text);
    await editor.createComponent('QZ_Circle2', 0, 0);
  });
  await revisions.restoreRevision();
  expect(kinds()).not.toContain('QZ_Circle2');
  // Two revisions have this note by now, but the circle is in the second one alone.
  expect([...kept.values()].filter(({ text }) => text.includes('QZ_Circle2')).map(({ revision }) => revision.note)).toEqual([
    'Before a revision was restored',
  ]);
});

test('a large page gets its layers back in their order, with the comments on top, and its undo and redo do so too', async () => {
  const { editor, revisions } = await open(largePage);
  // While the page is not loaded this gives false, so a poll goes on until all layers are there.
  const order = () => editor.pageloaded && editor.page?.childComponents.data.map(({ cid }) => cid).join(' ');
  const first = order();
  const pin = (await editor.createComponent('QZ_CommentComp', 0, 0)) as Pin;
  const [lowest] = editor.page?.childComponents.data ?? [];
  // The first layer in the list is moved to another place, as a step that can be undone. This
  // makes the order before the restore differ from that of "First".
  QZ_ChangeManager.edit([editor.page], () => lowest && editor.page?.place(lowest, 300));
  const changed = order();
  await revisions.restoreRevision();
  // "First" has no pin. As a restore keeps the comments of the page, the pin comes after all the
  // layers of the revision.
  expect(order()).toBe(`${first} ${pin.cid}`);
  QZ_ChangeManager.execUndo();
  await expect.poll(order).toBe(changed);
  QZ_ChangeManager.execRedo();
  await expect.poll(order).toBe(`${first} ${pin.cid}`);
  // The step before the last is kept in another form.
  await revisions.restoreRevision();
  // Two restores now follow each other. The first undo leads to what the earlier restore had made,
  // which has the same order as before it; the second undo leads to the changed order.
  QZ_ChangeManager.execUndo();
  await expect.poll(order).toBe(`${first} ${pin.cid}`);
  QZ_ChangeManager.execUndo();
  await expect.poll(order).toBe(changed);
});

test.each(['key', 'button'])(
  'an undo by %s waits for the redo before it, however long that takes, also of a user who has zoomed since',
  async (way) => {
    const { editor, revisions, kinds } = await open(largePage);
    editor.start();
    await editor.createComponent('QZ_Circle2', 0, 0);
    await revisions.restoreRevision();
    QZ_ChangeManager.execUndo();
    // The undo has to be over first, so that the redo below starts from a whole page with nothing
    // else waiting.
    await expect.poll(() => editor.pageloaded).toBe(true);
    await editor.editManager.adding;
    let goOn = () => {};
    const turn = new Promise<undefined>((resolve) => (goOn = () => resolve(undefined)));
    // Each yield now gives the same promise, which is still open, so the redo stops at its first
    // one until goOn() is called.
    const turns = vi.spyOn(scheduler as Scheduler, 'yield').mockReturnValue(turn);
    // The clock is replaced below as well and not put back there, so this has to happen even when
    // the test fails.
    onTestFinished(() => void vi.restoreAllMocks());
    // The second key comes while Control is still down, so the zoom falls between the redo and the
    // undo.
    await userEvent.keyboard('{Control>}y={/Control}');
    if (way === 'key') await userEvent.keyboard('{Control>}z{/Control}');
    else editor.editManager.replay('undo');
    const later = performance.now() + 60_000;
    // The clock jumps ahead by a minute, so a wait that gives up after some time would be over by
    // now. The two frames that follow give a premature undo the chance to run.
    vi.spyOn(performance, 'now').mockReturnValue(later);
    for (const _frame of [1, 2]) await nextFrame();
    // The real yield has to be back before the redo goes on, or later turns would use the replaced
    // one.
    turns.mockRestore();
    goOn();
    // The redo removes the circle and the undo brings it back, which leaves one step to redo.
    await expect.poll(() => editor.pageloaded && [editor.page?.redo.length, kinds()?.at(-1)]).toEqual([1, 'QZ_Circle2']);
  },
);

test('in place of thousands that are restored a picture shows, until all of them do', async () => {
  const { editor, revisions } = await open(pageOfMany(5000));
  editor.start();
  await editor.createComponent('QZ_Circle2', 0, 0);
  const pictures = new Set<unknown>();
  // The set counts different pictures, however often the event tells of the same one.
  editor.canvas.holder.addEventListener('glimpse', () => pictures.add(editor.glimpse));
  const shown = () => editor.canvas.pages.querySelectorAll('[data-about]');
  let wasEmpty = false;
  // This notes whether at any change of the direct children no component was left, which the user
  // would see as a flash of an empty page.
  const watch = new MutationObserver(() => (wasEmpty ||= shown().length === 0));
  watch.observe(editor.canvas.pages, { childList: true });
  onTestFinished(() => watch.disconnect());
  await revisions.restoreRevision();
  expect(pictures.size).toBe(1);
  // With this option, elements that the browser skips because of content-visibility: auto count as
  // hidden too. The number is 5000 shapes and the rectangle.
  expect([...shown()].filter((element) => element.checkVisibility({ contentVisibilityAuto: true }))).toHaveLength(5001);
  QZ_ChangeManager.execUndo();
  await expect.poll(() => editor.pageloaded && shown().length).toBe(5002);
  // The restore and its undo had one picture each. One child is left, and at no change was the
  // canvas without components.
  expect([pictures.size, editor.canvas.pages.childElementCount, wasEmpty]).toEqual([2, 1, false]);
  // Nothing of it is cut off any more.
  const { left, top } = shown()[0]?.getBoundingClientRect() ?? { left: 0, top: 0 };
  expect(document.elementsFromPoint(left + 4, top + 4)).toContain(shown()[0]);
});

test('whoever leaves while thousands are being painted sees the picture of the next page until that comes', async () => {
  const { editor, pageOf, revisions } = await open(pageOfMany(5000));
  editor.start();
  const picture = new QZ_Page();
  const removal = vi.spyOn(picture, 'remove');
  let come = () => {};
  // Loading page "b" takes until come() is called, so its picture has to stay for as long as the
  // test wants.
  const coming = new Promise<void>((resolve) => (come = resolve));
  const leave = new MutationObserver(() => {
    // A clip-path shows that painting is under way. Once "b" is the open page this does nothing
    // more, so the user leaves only once.
    if (editor.page === pageOf('b') || !editor.canvas.pages.querySelector('[style*="clip-path"]')) return;
    editor.loadPage = () => coming;
    void editor.viewPage(pageOf('b'));
    Object.assign(editor, { glimpse: picture });
  });
  leave.observe(editor.canvas.pages, { subtree: true, attributeFilter: ['style'] });
  onTestFinished(() => leave.disconnect());
  await revisions.restoreRevision();
  // The restore has ended by now, on a page that is no longer open. It must not remove the picture
  // that belongs to the other page.
  expect([editor.page, removal.mock.calls.length]).toEqual([pageOf('b'), 0]);
  come();
  await expect.poll(() => removal.mock.calls.length).toBeGreaterThan(0);
});

test('whoever goes to another page while a large one is restored, or that undone, can go on there, and undoes it where it was done', async () => {
  const { editor, pageOf, revisions, kinds } = await open(largePage);
  const [restored, other] = [pageOf('a'), pageOf('b')];
  await editor.createComponent('QZ_Circle2', 0, 0);
  const renewPage = editor.renewPage.bind(editor);
  // The renewal is started and not awaited, so the user leaves for the other page in the middle of
  // it.
  editor.renewPage = (...given) => {
    const renewing = renewPage(...given);
    void editor.viewPage(other);
    return renewing;
  };
  await revisions.restoreRevision();
  // The restored page has its 501 shapes and the rectangle, although it was not open at the end.
  // The other page got neither a step nor a change.
  expect([other.undo.length, other.changed, restored.childComponents.size()]).toEqual([0, false, 502]);
  const step = restored.undo.at(-1);
  editor.renewPage = renewPage;
  await editor.viewPage(restored);
  expect(QZ_ChangeManager.execUndo()).toBe(step);
  // Leaving directly after the undo has started keeps it from being finished.
  await editor.viewPage(other);
  // It could not be undone, so it can still be.
  await expect.poll(() => restored.undo.at(-1)).toBe(step);
  expect(editor.pageloaded).toBe(true);
  await editor.viewPage(restored);
  QZ_ChangeManager.execUndo();
  await expect.poll(() => editor.pageloaded && kinds()?.at(-1)).toBe('QZ_Circle2');
});

test('what somebody else adds while a large page is restored, or that undone, lies on it afterwards', async () => {
  const { editor, pageOf, revisions } = await open(largePage);
  const room = new RoomController(editor);
  qz_main.rtc = room;
  // The room follows the tree and the page from 0, so the first change it hears of is number 1.
  room.followTree({ seq: 0, edits: [] });
  await room.followPage(pageOf('a'), { seq: 0, edits: [] });
  let seq = 0;
  const hearOf = (cid: string) => {
    const componentXML = `<component type="QZ_Circle2" eid="${cid}" cid="${cid}"><settings></settings></component>`;
    const queue = [{ componentObj: null, componentXML, pasteInPlace: false, componentParent: null }];
    const changeobj = { type: 'undoChange', components: JSON.stringify([{ componentQueue: queue }]), currentGroupEdit: null } as const;
    // The fields are filled in from left to right: number raises seq, and the field after it reads
    // the raised value, so both are the same.
    room.receive({ cmd: 'changesync', pageid: 'a', document: 'a', writer: 'grace', number: ++seq, seq, changeobj } as never);
  };
  const added = () => editor.pageloaded && ['b', 'c', 'd'].filter((cid) => editor.page?.getComponentByCID(cid));
  // This reads the written form of the page, to show that the additions are in what would be saved
  // and not just on the canvas.
  const saved = () => ['b', 'c', 'd'].filter((cid) => formOf(pageOf('a')).includes(`cid="${cid}"`));
  const renewPage = editor.renewPage.bind(editor);
  editor.renewPage = (...given) => {
    const renewing = renewPage(...given);
    // At the first renewal nothing has been heard yet, so "b" arrives during the restore. At a
    // later one seq is no longer 0, and "d" arrives.
    hearOf(seq === 0 ? 'b' : 'd');
    return renewing;
  };
  await revisions.restoreRevision();
  expect([added(), saved()]).toEqual([['b'], ['b']]);
  QZ_ChangeManager.execUndo();
  hearOf('c');
  await expect.poll(added).toEqual(['b', 'c', 'd']);
  expect(saved()).toEqual(['b', 'c', 'd']);
  const count = editor.page?.childComponents.size();
  QZ_ChangeManager.execRedo();
  await expect.poll(added).toEqual(['b', 'c', 'd']);
  // Nothing was drawn between "First" and the restore, so both sides of that step have the same
  // number of components. A higher number would mean that an addition was put on twice.
  expect(editor.page?.childComponents.size()).toBe(count);
});

test.each([
  ['small', ''],
  ['large', largePage],
])('a comment that somebody deletes while a %s page is restored stays away, and one that somebody makes is there', async (_size, text) => {
  const { editor, pageOf, revisions } = await open(text);
  const page = pageOf('a');
  const [deleted, made] = [await editor.createComponent('QZ_CommentComp', 0, 0), await editor.createComponent('QZ_CommentComp', 0, 0)];
  const ids = [deleted?.cid ?? '', made?.cid ?? ''];
  // The second comment is taken off again, so that putting it back during the restore is like
  // somebody making it at that moment.
  page.removeComponent(made?.eid ?? '');
  const replaceContent = editor.editManager.replaceContent.bind(editor.editManager);
  // The restore puts the tools down once before it calls this. Wrapping putToolsDown only from
  // here on leaves that earlier call alone, and catches the one during the replacement.
  editor.editManager.replaceContent = (...given) => {
    const putToolsDown = editor.putToolsDown.bind(editor);
    // By now the comments of both have been compared.
    editor.putToolsDown = () => {
      putToolsDown();
      page.removeComponent(deleted?.eid ?? '');
      if (made) page.addComponent(made);
    };
    return replaceContent(...given);
  };
  await revisions.restoreRevision();
  expect(ids.map((cid) => page.getComponentByCID(cid) !== null)).toEqual([false, true]);
});

test('whoever leaves before a revision is restored is asked, or reads on the other page that it was not', async () => {
  const { editor, pageOf, revisions, kinds } = await open();
  await editor.createComponent('QZ_Circle2', 0, 0);
  const { load, keep } = revisions;
  const goAway = async () => {
    // The loss is listed while the restore is pending, and it is what somebody who leaves is asked
    // about.
    await expect.poll(lossesNow).toEqual(['The revision is not restored yet.']);
    await editor.viewPage(pageOf('b'));
  };
  // The first way leaves while the revision is being read, the second while the page is being
  // kept. The second gives the original load back, since the assignment below changes the
  // controller itself.
  const ways = [
    { load: (revision: QZ_Revision) => goAway().then(() => load.call(revisions, revision)) },
    { load, keep: (...given: Parameters<typeof keep>) => goAway().then(() => keep.apply(revisions, given)) },
  ];
  for (const way of ways) {
    await editor.viewPage(pageOf('a'));
    // A notice from the turn before would have the same text, so it has to go before this one is
    // checked.
    endNotice(shownNotice());
    await revisions.restoreRevision.call(Object.assign(revisions, way));
    expect(shownNotice()).toContain('was not restored');
    await expect.poll(lossesNow).toEqual([]);
    await editor.viewPage(pageOf('a'));
    expect(kinds()).toEqual(['QZ_Rectangle2', 'QZ_Circle2']);
  }
});

test('a large revision that cannot be written leaves the page as it is, and open', async () => {
  const { editor, revisions, kinds } = await open(largePage);
  await editor.createComponent('QZ_Circle2', 0, 0);
  const load = revisions.load.bind(revisions);
  const formXML = () => {
    throw new Error('It cannot be written');
  };
  revisions.load = async (revision) => {
    const page = await load(revision);
    const [first] = page?.childComponents.data ?? [];
    // As with one that gets comments: what was read is no longer what it holds.
    if (page) page.changes++;
    // The method is replaced on one component only. As the count of changes was raised, the text
    // that was read no longer serves, and writing the page anew meets the error.
    Object.assign(first?.e2xml ?? {}, { formXML });
    return page;
  };
  await revisions.restoreRevision();
  expect([editor.pageloaded, kinds()?.at(-1)]).toEqual([true, 'QZ_Circle2']);
  await expect.poll(() => document.body.textContent).toContain('It cannot be written');
});

test('while somebody else holds the page, nothing is restored, and the user reads why', async () => {
  const { editor, pageOf, revisions, kept, kinds } = await open();
  await editor.createComponent('QZ_Circle2', 0, 0);
  pageOf('a').rtcEditor = 'bob@example.com';
  await revisions.restoreRevision();
  await expect.poll(() => document.body.textContent).toContain('Somebody else is editing this page');
  // The restore gives up before it keeps the page, so "First" is still the only revision.
  expect([kept.size, kinds()]).toEqual([1, ['QZ_Rectangle2', 'QZ_Circle2']]);
});

test('people keep what they have said since: a revision brings back the content, and no earlier comments', async () => {
  const { editor, revisions, kinds } = await open();
  const board = (await editor.createComponent('QZ_Kanban_ID', 0, 0)) as QZ_Kanban_ID;
  const pin = (await editor.createComponent('QZ_CommentComp', 0, 0)) as Pin;
  const columnId = board.change('addcolumn') ?? '';
  const add = (title: string) => board.change('addcard', { columnId, title }) ?? '';
  const say = (cardId: string, ...said: string[]) =>
    board.change('updatecard', { cardId, card: { comments: said.map((text) => ({ id: text, text })) } });
  const cards = () => {
    // The board is looked up anew, as the one from before a restore need not be the one on the
    // page.
    const shown = editor.page?.childComponents.data.find(({ NAME }) => NAME === 'QZ_Kanban_ID') as QZ_Kanban_ID;
    return shown.document?.columns.flatMap(({ cards }) => cards).map(({ title, comments }) => [title, comments?.map(({ text }) => text)]);
  };
  const cardId = add('Tea');
  say(cardId, 'Green');
  // In the first round the revision has the card "Tea" with one comment, and the page has "Coffee"
  // with two: the title goes back and both comments stay. In the second round the revision has
  // both already, and they must not double.
  for (const _time of [1, 2]) {
    const { id = '' } = (await revisions.addRevision('With the board')) ?? {};
    const shown = editor.page?.childComponents.data.find(({ NAME }) => NAME === 'QZ_Kanban_ID') as QZ_Kanban_ID;
    shown.change('updatecard', { cardId, card: { title: 'Coffee', comments: [{ text: 'Green' }, { text: `No, black` }] } });
    pin.setEntries([{ id: 'a', createDate: '', firstName: '', lastName: '', clientid: '', username: '', message: 'Since then' }]);
    revisions.selectedRevision = revisions.getRevisionByHTMLID(`qzRevisionItem${id}`);
    await revisions.restoreRevision();
    expect(cards()).toEqual([['Tea', ['Green', 'No, black']]]);
    // It is the same pin as before, still on the open page, with the entry that was made after the
    // revision.
    expect([pin.onPage, pin.entries.length, kinds()?.at(-1)]).toEqual([editor.page, 1, 'QZ_CommentComp']);
  }
  // The first revision has no board: what was said there is gone with it, which is told.
  revisions.selectedRevision = revisions.revisionCollection.find(({ note }) => note === 'First') ?? null;
  // The message counts the two comments on the card. The pin is not among them, as it stays on the
  // page.
  await revisions.restoreRevision();
  await expect.poll(() => document.body.textContent).toContain('2 comments on what it does not have');
});

test.each(['', 'rubbish', '<html><body>Not found</body></html>'])(
  'a revision that reads "%s" neither empties the page nor has the step before it undone in its place',
  async (text) => {
    const { editor, revisions, kept, id, kinds } = await open();
    Object.assign(kept.get(id) ?? {}, { text });
    const restoring = revisions.restoreRevision();
    // The undo is asked for while the revision is still being read. The step before it is the
    // drawing of the rectangle, so carrying that out would empty the page.
    editor.editManager.replay('undo');
    await Promise.all([restoring, pressInDialog('OK')]);
    await editor.editManager.adding;
    await nextFrame();
    expect(kinds()).toEqual(['QZ_Rectangle2']);
  },
);

test('a note and a deletion that are not stored do not show', async () => {
  const { revisions } = await open();
  expect(await revisions.editRevisionNote('Other')).toBe(false);
  // The question has to be answered while the deletion waits for it. Awaiting the deletion first
  // would never end.
  await Promise.all([revisions.deleteRevision(), pressInDialog('Delete')]);
  expect(revisions.revisionCollection).toMatchObject([{ note: 'First' }]);
});

test('whoever may not see revisions restores none, and a Reviewer is not even asked whether to delete one', async () => {
  const { editor, revisions, kinds } = await open();
  await editor.createComponent('QZ_Circle2', 0, 0);
  // Restoring reads the revision by the same way as the preview, so without the right to preview
  // nothing is loaded and the page stays.
  Object.assign(editor.projectObj ?? {}, { permissionType: 'Editor', sharePerm: { canPreviewRevision: false } });
  await revisions.restoreRevision();
  expect(kinds()).toEqual(['QZ_Rectangle2', 'QZ_Circle2']);
  editor.takeRole('Reviewer');
  await revisions.deleteRevision();
  expect(document.querySelector('dialog[open]')).toBeNull();
});
