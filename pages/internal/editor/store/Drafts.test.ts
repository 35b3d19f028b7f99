import { expect, onTestFinished, test, vi } from 'vitest';
import { keptHere, letGo } from '#common/kept/drawer.ts';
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

test('a damaged draft keeps neither the project from opening nor the other drafts, and what is left of it is offered', async () => {
  const [username, project] = ['ada@example.com', crypto.randomUUID()];
  const drafts = await openDrafts(username, project);
  for (const eid of ['sound', 'torn', 'zeros']) await drafts?.keep({ eid, name: eid, data: '<a/>', edits: [], saved: '' });
  drafts?.release();
  const folder = await (await draftFolders()).getDirectoryHandle(encodeURIComponent(`${username} ${project}`));
  for (const [name, rest] of Object.entries({ torn: '{"eid":"torn","data":"<a words=\'Half a page', zeros: '\0\0\0' })) {
    const file = await (await folder.getFileHandle(name)).createWritable();
    await file.write(rest);
    await file.close();
  }
  vi.stubGlobal('qz_main', { editorController: { projectObj: { id: project } } });
  onTestFinished(() => void vi.unstubAllGlobals());
  const again = await openDrafts(username, project);
  expect([...(again?.left.keys() ?? [])]).toEqual(['sound']);
  await again?.forget('sound');
  again?.release();
  expect(await hasProjectDrafts(username, project)).toBe(false);
  const offered = await keptHere();
  expect(await Promise.all(offered.map(({ file }) => file?.text()))).toEqual([expect.stringContaining('Half a page')]);
  for (const { id } of offered) await letGo(id);
});
