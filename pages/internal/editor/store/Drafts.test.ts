import { expect, onTestFinished, test, vi } from 'vitest';
import { draftFolders } from '#subjects/account/draft-folders.ts';
import { hasProjectDrafts, openDrafts } from './Drafts.ts';

test('the draft of a very large page is written in portions, and read as it was', async () => {
  const drafts = await openDrafts('ada@example.com', crypto.randomUUID());
  const write = vi.spyOn(FileSystemWritableFileStream.prototype, 'write');
  onTestFinished(() => write.mockRestore());
  // A portion ends within each sign of the one or the other.
  const text = '\u{1f600}'.repeat(2 ** 20);
  const draft = {
    eid: 'a',
    name: 'Large "one"',
    data: `<a b="c">${text}`,
    edits: [{ cmd: 'changesync', changeobj: { components: `x${text}` } }],
  };
  await drafts?.keep({ ...draft, saved: '' } as never);
  expect(await drafts?.list()).toEqual([{ ...draft, base: expect.any(String) }]);
  expect(Math.max(...write.mock.calls.map(([piece]) => String(piece).length))).toBeLessThan(2 ** 21);
  await drafts?.forget('a');
  drafts?.release();
});

test('a window that ended while it wrote a draft leaves the one from before, and nothing that keeps the project from opening', async () => {
  const [username, project] = ['ada@example.com', crypto.randomUUID()];
  const drafts = await openDrafts(username, project);
  const draft = { eid: 'a', name: 'Home', data: '<a/>', edits: [] };
  await drafts?.keep({ ...draft, saved: '' } as never);
  const folder = await (await draftFolders()).getDirectoryHandle(encodeURIComponent(`${username} ${project}`));
  const rest = await (await folder.getFileHandle('a.crswap', { create: true })).createWritable();
  await rest.write('{"eid":"a","data":"<a');
  await rest.close();
  expect(await drafts?.list()).toEqual([{ ...draft, base: expect.any(String) }]);
  await drafts?.forget('a');
  expect(await hasProjectDrafts(username, project)).toBe(false);
  drafts?.release();
});
