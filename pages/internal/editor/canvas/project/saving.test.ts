/*
 * Checks the save pass and what hangs on it: the marks of unsaved pages, messages to the user and
 * the room, retries, pictures and warnings on leaving. Most cases open three loaded, changed pages
 * through `openPages`, with a stub as the room, and then save and read the marks or the calls of
 * mocks. Where waiting matters, fake timers start only after the editor has opened.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { Unanswered } from '#common/remote.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';

const empty = '<component type="Page"><settings></settings><children></children></component>';
/**
 * `settled` gives undefined here, which lets saving go ahead, as only false holds it back.
 */
const room = { siteMapSync: vi.fn(), editorSync: vi.fn(), settled: vi.fn(), isKept: () => false };

// The stub of the room is shared, so calls left from one case would be counted in the next.
beforeEach(() => vi.clearAllMocks());

async function openPages() {
  const opened = await openTestEditor({ a: empty, b: empty, c: empty });
  const pages = ['a', 'b', 'c'].map(opened.pageOf);
  // A save skips pages that are not loaded, even when they are marked as changed.
  await Promise.all(pages.map((page) => opened.editor.loadPage(page)));
  for (const page of pages) page.changed = true;
  QZ_ChangeManager.CHANGED(true);
  Object.assign(qz_main, { rtc: room });
  return { ...opened, pages };
}

test('of a pass in which one page fails, the others are announced and the one stays changed until it is saved', async () => {
  const { editor, pages, refused } = await openPages();
  refused.add('b');
  await editor.saveProject();
  expect(room.siteMapSync.mock.calls.map(([command, { eid }]) => `${command} ${eid}`)).toEqual(['savePage a', 'savePage c']);
  // The failed page gets its mark back at the end of the pass, and that keeps the whole project
  // unsaved.
  expect([pages[1]?.changed, QZ_ChangeManager.getCHANGED(), editor.failedSaves]).toEqual([true, true, 1]);
  expect(document.querySelector('.qz-notice')?.textContent?.trim()).toBe('Cannot save due to server issue. Try again\nb is refused');
  refused.clear();
  // This save comes before the automatic retry, which waits 5 seconds after a first failure. Its
  // success sets the count of failures back to 0.
  await editor.saveProject();
  expect([pages.map(({ changed }) => changed), QZ_ChangeManager.getCHANGED(), editor.failedSaves]).toEqual([
    [false, false, false],
    false,
    0,
  ]);
});

test('what is edited while a save is on its way is saved by the next', async () => {
  const { editor, store, pages } = await openPages();
  const save = store.savePage;
  store.savePage = (page, text) => {
    // `savePage` clears the mark of a page before it calls the store, so a mark made here, during
    // the call, outlasts the save.
    QZ_ChangeManager.CHANGED(true);
    return save(page, text);
  };
  await editor.saveProject();
  expect([pages[0]?.changed, QZ_ChangeManager.getCHANGED()]).toEqual([true, true]);
});

test('an edit on a page that the running save does not carry is still unsaved after it', async () => {
  const { editor, store, pageOf } = await openPages();
  // Only "b" is left for the pass to carry, while the edit below falls on the open page, "a". The
  // pass has to look at the changed pages again at its end to notice it.
  for (const eid of ['a', 'c']) pageOf(eid).changed = false;
  const save = store.savePage;
  store.savePage = (page, text) => {
    QZ_ChangeManager.CHANGED(true);
    return save(page, text);
  };
  await editor.saveProject();
  expect([editor.page?.eid, editor.isUnsaved]).toEqual(['a', true]);
});

test.each([
  { role: 'viewer', EDITOR: false, force: false, isSaved: false },
  { role: 'viewer with a vote', EDITOR: false, force: true, isSaved: true },
  { role: 'suggesting editor', EDITOR: true, SUGGESTMODE: true, force: false, isSaved: false },
])('a $role saves: $isSaved', async ({ EDITOR, SUGGESTMODE, force, isSaved }) => {
  const { editor, pages } = await openPages();
  editor.EDITOR = EDITOR;
  qz_main.SUGGESTMODE = SUGGESTMODE;
  await editor.saveProject(null, force);
  // The mark is read because the result of `saveProject` would not tell: it is true also when the
  // role forbids saving and nothing was done.
  expect(pages[0]?.changed).toBe(!isSaved);
});

test('the window may close unasked only when all is saved and no picture uploads', async () => {
  const { editor } = await openPages();
  const main = Object.assign(qz_main, { setUnSaveState: vi.fn(), setSaveState: vi.fn() });
  qz_main.imageController = { fileUploadInProgress: true } as never;
  await editor.saveProject();
  expect(main.setSaveState).not.toHaveBeenCalled();
  qz_main.imageController = { fileUploadInProgress: false } as never;
  // The first report of a saved state was held back by the upload, so the state has to be reported
  // again for the window to hear of it.
  QZ_ChangeManager.CHANGED(false);
  expect(main.setSaveState).toHaveBeenCalledOnce();
});

test('a changed master needs new pictures of all pages that show it, and circles end', async () => {
  const { editor, pages } = await openPages();
  const [a, b, c] = pages as [(typeof pages)[0], (typeof pages)[0], (typeof pages)[0]];
  Object.assign(b, { masterPage: 'a' });
  Object.assign(c, { masterPage: 'b' });
  Object.assign(a, { masterPage: 'c' });
  const list: string[] = [];
  editor.unSnapPage(a, list);
  // From "a" the search goes to "b", then "c", then back to "a", which is added as it was not in
  // the list. It stops there, because "b" is already listed.
  expect(list).toEqual(['b', 'c', 'a']);
});

test('while changes stay unsaved, every second tick makes a lasting revision', async () => {
  const { editor } = await openPages();
  const saveRevision = vi.fn();
  qz_main.revisionController = { revisionChanged: false, saveRevision } as never;
  for (let tick = 0; tick < 4; tick++) editor.autoSaveRevisionFunc();
  // The ticks run without a wait between them, so the calls are polled for. The second and the
  // fourth pass true.
  await expect.poll(() => saveRevision.mock.calls).toEqual([[false], [true], [false], [true]]);
});

const minute = 60_000;
// The two ages of a generation, 14 and 16 minutes, lie on either side of the limit after which it
// no longer counts as running.
test.each([
  { reason: 'nothing', state: {}, warns: '' },
  { reason: 'an answer', state: { hvoController: { streamingReply: true } }, warns: 'Veka is still working' },
  {
    reason: 'a new generation',
    state: { rtc: { genPending: new Map([['a', Date.now() - 14 * minute]]) } },
    warns: 'AI is still generating',
  },
  { reason: 'an old generation', state: { rtc: { genPending: new Map([['a', Date.now() - 16 * minute]]) } }, warns: '' },
])('leaving during $reason warns: "$warns"', async ({ state, warns }) => {
  const { editor } = await openTestEditor({});
  Object.assign(qz_main, state);
  // For an empty `warns` the end becomes undefined and the whole warning is compared. A slice of
  // length 0 would match any warning.
  expect(editor.leaveWarning().slice(0, warns.length || undefined)).toBe(warns);
});

test('a size for all pages renews the pictures of all, once it is stored', async () => {
  const { editor } = await openTestEditor({ a: empty, b: empty, c: empty });
  const requestPictures = vi.fn(async (_eids: readonly string[]) => {});
  Object.assign(editor.store ?? {}, { requestPictures });
  // The first write of the project XML fails, so the new size is not stored yet, and the pass must
  // keep the wish for new pictures of all pages.
  vi.spyOn(editor, 'saveTree').mockResolvedValueOnce(false);
  editor.editManager.setProjectSize({ sizeType: 'custom', origWidth: 400, origHeight: 300 });
  await editor.saveProject();
  await editor.saveProject();
  QZ_ChangeManager.CHANGED(true);
  await editor.saveProject();
  // The failed pass renews only the saved page "a", the next one all three, and the last only "a"
  // again, as the wish was used up.
  expect(requestPictures.mock.calls.map(([eids]) => eids.join(''))).toEqual(['a', 'abc', 'a']);
});

test('a page gets its picture in a pause, and after a minute also while somebody goes on', async () => {
  const { editor } = await openTestEditor({ a: empty });
  const requestPictures = vi.fn(async (_eids: readonly string[]) => {});
  Object.assign(editor.store ?? {}, { requestPictures });
  // The pause is longer than the 6 seconds between the saves below, so each save comes before the
  // pause of the last one is over.
  Object.defineProperty(editor, 'pictureTime', { value: 10_000 });
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const countAfter = async (saves: number) => {
    for (let save = 0; save < saves; save++) {
      editor.renewPictures(['a'], false);
      await vi.advanceTimersByTimeAsync(6000);
    }
    return requestPictures.mock.calls.length;
  };
  // Both counts run on one clock. Saves at 0, 6 and 12 seconds leave no pause, so there is no
  // picture at 18. Eight more lead to 66 seconds, past the minute, and bring one.
  expect([await countAfter(3), await countAfter(8)]).toEqual([0, 1]);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(requestPictures).toHaveBeenCalledTimes(2);
  // A save by timer tells of no pause.
  QZ_ChangeManager.CHANGED(true);
  editor.renewPictures(['a'], false);
  editor.autoSaveFunc();
  await vi.advanceTimersByTimeAsync(6000);
  // `saving` is the end of the chain of saves, so the pass that the timer began is over before the
  // marks are read.
  await editor.saving;
  expect([requestPictures.mock.calls.length, QZ_ChangeManager.getCHANGED()]).toEqual([2, false]);
});

test('a list of pages that could not be saved at once is saved a few seconds later', async () => {
  const { editor, store, pages } = await openPages();
  const [page] = pages;
  // The new name makes the project XML differ from what is stored. Without a difference `saveTree`
  // would write nothing.
  if (page) page.pageName = 'Renamed';
  // `Unanswered` makes `saveTree` give up at once and leave the rest to the retry. Another error
  // would first turn to the room, whose stub has no answer to that.
  const save = vi.spyOn(store, 'saveProject').mockRejectedValueOnce(new Unanswered());
  room.settled.mockResolvedValue(true);
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  await editor.storeTree();
  expect(save).toHaveBeenCalledOnce();
  await vi.advanceTimersByTimeAsync(5000);
  // Both attempts carry the new name, because the stored text is replaced only after a write
  // succeeds.
  expect(save.mock.calls.map(([{ data }]) => /pageName="(Renamed)"/.exec(data)?.[1])).toEqual(['Renamed', 'Renamed']);
});
