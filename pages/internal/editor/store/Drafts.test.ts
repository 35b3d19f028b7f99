/*
 * Runs the drafts against the storage, files and locks of a browser, and checks that they outlast
 * large texts, broken writing, damage and a change of account. Projects get random ids, so the
 * folders of one test do not meet those of another. Within a test, a window is played by
 * openDrafts and release: as long as one holds the lock, the next openDrafts for the same folder
 * answers null. What goes to the drawer or to localStorage is shared, so tests clear it
 * themselves.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { allowedHere, allowHere } from '#common/kept/allowed.ts';
import { draftKey, keptHere, letGo } from '#common/kept/drawer.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { readStored } from '#common/utils/storage.ts';
import { draftFolderOf, draftFolders } from '#subjects/account/draft-folders.ts';
import { hasProjectDrafts, openDrafts, startedFrom } from './Drafts.ts';

test('the draft of a very large page is written in portions, and read as it was', async () => {
  const drafts = await openDrafts(crypto.randomUUID());
  const write = vi.spyOn(FileSystemWritableFileStream.prototype, 'write');
  onTestFinished(() => write.mockRestore());
  // A portion ends within each sign of the one or the other.
  const text = '\u{1f600}'.repeat(2 ** 20);
  // The sign takes two characters, so the text has 2 ** 21. Nine characters stand before it in
  // data and one in components: both are odd, so a cut after 2 ** 20 characters falls between two
  // halves.
  const draft = {
    eid: 'a',
    name: 'Large "one"',
    data: `<a b="c">${text}`,
    edits: [{ cmd: 'changesync', changeobj: { components: `x${text}` } }],
  };
  await drafts?.keep({ ...draft, saved: text } as never);
  const [kept = { base: '' }] = (await drafts?.list()) ?? [];
  expect(kept).toEqual({ ...draft, base: expect.any(String) });
  // The saved text fills two portions, so its digest is that of two joined digests of 64
  // characters. One more character starts a third portion and gives another result.
  expect([await startedFrom(kept, text), await startedFrom(kept, `${text}.`)]).toEqual([true, false]);
  // Unportioned, data alone would exceed this limit. A portion of 2 ** 20 grows by a few
  // characters at most, for escaped quotes and for halves of signs written as numbers.
  expect(Math.max(...write.mock.calls.map(([piece]) => String(piece).length))).toBeLessThan(2 ** 21);
  await drafts?.forget('a');
  drafts?.release();
});

test('a window that ended while it wrote a draft leaves the one from before, and nothing that keeps the project from opening', async () => {
  const project = crypto.randomUUID();
  const drafts = await openDrafts(project);
  const draft = { eid: 'a', name: 'Home', data: '<a/>', edits: [] };
  await drafts?.keep({ ...draft, saved: '' } as never);
  const folder = await (await draftFolders()).getDirectoryHandle(draftFolderOf(project));
  const rest = await (await folder.getFileHandle('a.crswap', { create: true })).createWritable();
  await rest.write('{"eid":"a","data":"<a');
  await rest.close();
  // Listing also removes the unfinished file. The last check depends on that, as hasProjectDrafts
  // counts whatever lies in the folder.
  expect(await drafts?.list()).toEqual([{ ...draft, base: expect.any(String) }]);
  await drafts?.forget('a');
  expect(await hasProjectDrafts(project)).toBe(false);
  drafts?.release();
});

test('a damaged draft keeps neither the project from opening nor the other drafts, and what is left of it is offered', async () => {
  const project = crypto.randomUUID();
  const drafts = await openDrafts(project);
  for (const eid of ['sound', 'torn', 'zeros']) await drafts?.keep({ eid, name: eid, data: '<a/>', edits: [], saved: '' });
  // Without this the second openDrafts below would answer null, since the lock would still be
  // held.
  drafts?.release();
  const folder = await (await draftFolders()).getDirectoryHandle(draftFolderOf(project));
  // Neither text can be parsed, and neither is empty, so both count as damaged. From the first
  // something is left for the drawer; the second is nothing once its zeros are taken out, so its
  // file goes without an offer.
  for (const [name, rest] of Object.entries({ torn: '{"eid":"torn","data":"<a words=\'Half a page', zeros: '\0\0\0' })) {
    const file = await (await folder.getFileHandle(name)).createWritable();
    await file.write(rest);
    await file.close();
  }
  vi.stubGlobal('qz_main', { editorController: { projectObj: { id: project } } });
  onTestFinished(() => void vi.unstubAllGlobals());
  const again = await openDrafts(project);
  expect([...(again?.left.keys() ?? [])]).toEqual(['sound']);
  await again?.forget('sound');
  again?.release();
  expect(await hasProjectDrafts(project)).toBe(false);
  const offered = await keptHere();
  expect(await Promise.all(offered.map(({ file }) => file?.text()))).toEqual([expect.stringContaining('Half a page')]);
  // The last test compares the whole content of the drawer, so nothing may stay in it.
  for (const { id } of offered) await letGo(id);
});

test('what was kept under the address of a user goes with their account, and whoever has the address later finds none of it', async () => {
  const signIn = (username: string, accountId: string, createDate = 0) =>
    QZ_UserSession.setUser({ username, accountId, createDate: new Date(createDate) });
  onTestFinished(() => QZ_UserSession.setUser({ username: '', accountId: '' }));
  const [board, draft] = [crypto.randomUUID(), { eid: 'a', name: 'Home', data: '<a/>', edits: [], saved: '' }];
  const found = async () => {
    const drafts = await openDrafts(board);
    drafts?.release();
    const texts = [draftKey('qzDraft', 'chat_1'), QZ_UserSession.ownKey('qzTalk', board), QZ_UserSession.ownKey('qzBegunPins', board)];
    // Pages come first and add nothing when there are none: five entries when all is found, four
    // times undefined when nothing is.
    return [...(drafts?.left.keys() ?? []), ...texts.map((key) => readStored(key)), allowedHere('qz_artifact_grants', 'clock')];
  };
  localStorage.clear();
  // A service that names no accounts.
  signIn('ida@example.com', '');
  const before = await openDrafts(board);
  await before?.keep(draft);
  before?.release();
  localStorage.setItem('qzDraft_ida@example.com_chat_1', '"Half a message"');
  localStorage.setItem(`qzTalk_ida@example.com_${board}`, '"A talk"');
  localStorage.setItem(`qzBegunPins ${board} ida@example.com`, '"Pins"');
  // Here the address stands in the place of the chat, not of the owner. The entry must stay with
  // its owner when the keys of that address move to an account.
  localStorage.setItem('qzDraft_bob@example.com_ida@example.com', '"Of somebody else"');
  allowHere('qz_artifact_grants', 'clock', 'Allowed', 9);
  const all = ['a', 'Half a message', 'A talk', 'Pins', 'Allowed'];
  signIn('ida@example.com', 'ida');
  expect(await found()).toEqual(all);
  signIn('ida@new.example', 'ida');
  expect(await found()).toEqual(all);
  // This account has the old address, but was created after everything above was kept.
  signIn('ida@example.com', 'stranger', Date.now() + 1000);
  expect(await found()).toEqual([undefined, undefined, undefined, undefined]);
  signIn('bob@example.com', 'bob');
  expect(readStored(draftKey('qzDraft', 'ida@example.com'))).toBe('Of somebody else');
  signIn('ida@new.example', 'ida');
  const after = await openDrafts(board);
  await after?.forget('a');
  after?.release();
});

test('what a window from before an update goes on writing under the address is found, and nothing is lost for it', async () => {
  const signIn = (accountId: string) => QZ_UserSession.setUser({ username: 'eve@example.com', accountId, createDate: new Date(0) });
  onTestFinished(() => QZ_UserSession.setUser({ username: '', accountId: '' }));
  localStorage.clear();
  const board = crypto.randomUUID();
  const write = async (accountId: string, { name, message, pins }: { name: string; message: string; pins: string[] }) => {
    signIn(accountId);
    const drafts = await openDrafts(board);
    // The number is 1 for all three, so the writer alone tells their edits apart.
    await drafts?.keep({ eid: 'a', name, data: `<${name}/>`, edits: [{ writer: name, number: 1 }], saved: '' } as never);
    drafts?.release();
    localStorage.setItem(draftKey('qzDraft', 'chat'), JSON.stringify(message));
    localStorage.setItem(QZ_UserSession.ownKey('qzBegunPins', board), JSON.stringify(pins.map((cid) => ({ cid }))));
  };
  await write('', { name: 'first', message: 'Shall', pins: ['one'] });
  await write('eve', { name: 'new', message: 'Shall we meet on Monday?', pins: ['one', 'two'] });
  await write('', { name: 'old', message: 'The figures are wrong.', pins: ['three'] });
  signIn('eve');
  const drafts = await openDrafts(board);
  // The page is the one written last, and the edits of both places are joined. The edit of "first"
  // is absent because "new" was kept for the same page under the account and replaced it.
  expect(drafts?.left.get('a')).toMatchObject({ data: '<old/>', edits: [{ writer: 'new' }, { writer: 'old' }] });
  await drafts?.forget('a');
  drafts?.release();
  expect(readStored(draftKey('qzDraft', 'chat'))).toBe('The figures are wrong.');
  expect(readStored(QZ_UserSession.ownKey('qzBegunPins', board))).toEqual([{ cid: 'one' }, { cid: 'two' }, { cid: 'three' }]);
  // The later message took the place of this one, which goes to the drawer instead of being lost.
  // It may arrive there after the drafts are open, hence the polling.
  await expect.poll(async () => (await keptHere()).map(({ words }) => words)).toEqual(['Shall we meet on Monday?']);
  for (const { id } of await keptHere()) await letGo(id);
});
