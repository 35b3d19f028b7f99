/*
 * Tries the folder listing, the completion of names and the choice of the first folder on real
 * files in a temporary folder. The entries made at the top are shared by the tests, which only
 * read them.
 */
import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { firstFolder, listFolder, readSavePath } from './save-path.ts';

const dialog = { filters: [{ name: 'Quazel', extensions: ['wire'] }] };
const folder = await mkdtemp(join(tmpdir(), 'quazel-save-'));
afterAll(() => rm(folder, { recursive: true }));
for (const name of ['work', '.hidden']) await mkdir(join(folder, name));
// Number order puts 2 before 10, where plain text order would not, and `.WIRE` must match `wire`.
for (const name of ['plan 10.wire', 'plan 2.WIRE', 'photo.png']) await writeFile(join(folder, name), '');
await symlink(join(folder, 'work'), join(folder, 'shortcut'));
// Its target does not exist, so the listing must leave it out.
await symlink(join(folder, 'gone'), join(folder, 'broken'));

test('a folder lists its folders, then the files of the kind', async () => {
  const { entries } = await listFolder(folder, dialog);
  expect(entries.map(({ name, isFolder }) => name + (isFolder ? '/' : ''))).toEqual(['shortcut/', 'work/', 'plan 2.WIRE', 'plan 10.wire']);
});

test('a name gets its extension before the user is asked about replacing', async () => {
  const refuse = async () => false;
  // `.2` does not count as the extension, and as `v1.2.wire` is not there yet, `refuse` does not
  // stand in the way.
  expect(await readSavePath({ folder, name: 'v1.2' }, dialog, refuse)).toBe(join(folder, 'v1.2.wire'));
  await expect(readSavePath({ folder, name: 'plan 10' }, dialog, refuse)).rejects.toThrow('Choose another name than plan 10.wire.');
});

test('the dialog begins where the user saved last, unless its path names a folder', async () => {
  const last = join(folder, 'work', 'a.wire');
  expect(await firstFolder({ defaultPath: 'b.wire' }, last)).toBe(join(folder, 'work'));
  expect(await firstFolder({ defaultPath: join(folder, 'b.wire') }, last)).toBe(folder);
});
