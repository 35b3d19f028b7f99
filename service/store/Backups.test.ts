/*
 * Copies the data of a running service, starts another service from the copy, and checks which
 * copies stay. Backups reads QZ_BACKUP once, as it is constructed, so the tests stub it before
 * they ask for one. The first test fills a service, copies it, deletes its files and looks for
 * everything in the service started from the copy. The other two make empty folders with dates for
 * names, since list() tells copies and their age by name alone. Cleanup hooks run in reverse
 * order, so a service closes before its folder goes.
 */
import { cpSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { gunzipSync, gzipSync } from 'node:zlib';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { QZ_RevisionManager } from '#contract/managers/QZ_RevisionManager.ts';
import { longestAbsence } from '#contract/rooms/room.ts';
import { publicAddress } from '../base/origins.ts';
import { startService } from '../server.ts';
import { startTestService } from '../startTestService.ts';
import { Backups, frameKeyFile } from './Backups.ts';

test('a service starts with a backup, at any address: with the boards and their pictures', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quazel-backup-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const backups = join(folder, 'backups');
  vi.stubEnv('QZ_BACKUP', backups);
  onTestFinished(() => void vi.unstubAllEnvs());
  const service = await startTestService();
  const backup = service.inside.use(Backups);
  expect(backup.list()).toEqual([]);
  const ada = await service.signUp('ada@example.com');
  service.inside.tidy();
  await expect.poll(() => backup.list()).toHaveLength(1);
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
  await projects.create(ada, { id: 'one', title: 'One', projectType: 'uidrawing', drawingType: 'mindcove', data: '' });
  await service.upload(ada, 'upload', { project: 'one', uid: 'shot' }, 'GIF89a picture');
  const path = `files/app/lattico/company/${ada.company}/projects/one/images/shot`;
  // As on the machine where it was drawn.
  const home = 'http://localhost:8700/';
  await projects.savePage(ada, { projectid: 'one', eid: 'page', name: 'Page', data: `<img src="${home}${path}">` });
  const packed = gzipSync(`<img src="${home}${path}">`).toString('base64');
  await projects.saveDocs(ada, 'one', { compressedData: packed });
  const one = service.inside.projects.find(ada as never, 'one') as never;
  const long = { projectid: 'one', eid: 'long', name: 'Long', data: '' };
  // The text is the address with 12 characters around it, 10 before and 2 after, so size is its
  // length when unpacked.
  service.inside.pages.save(one, long, null, { compressedData: packed, size: home.length + path.length + 12 });
  const revisions = service.manager<QZ_RevisionManager>('QZ_RevisionManager', ada);
  const revision = { id: 'first', pageid: 'page', projectid: 'one', note: '', auto: false };
  await revisions.addRevision(ada, revision, `<img src="${home}${path}">`);
  service.inside.database.run('UPDATE servedAt SET url = ?', home);

  // What the database alone does not tell: a key of the service's own, and an invitation that no mail server has taken.
  for (const name of ['tools.key', frameKeyFile]) writeFileSync(join(service.data, name), 'key');
  await projects.addCollaborator(ada, 'one', 'grace@elsewhere.example', 'Editor');
  service.inside.database.run('UPDATE users SET isVerified = 0');
  const [first = ''] = backup.list();
  // Copies are named to the second, and a rename cannot replace a folder that has something in it,
  // so the first makes room for one made in the same second. It also becomes the older day, second
  // in list().
  renameSync(first, join(backups, '2026-01-01'));
  // make() answers undefined while another copy is at work. A copy gets its listed name and ends
  // its work with no await in between, so the one polled for above is over by now.
  const today = (await backup.make()) ?? '';
  const [, yesterday = ''] = backup.list();
  expect(readdirSync(join(today, 'files', 'contents'))).toHaveLength(1);
  expect(readFileSync(join(today, 'tools.key'), 'utf8')).toBe('key');
  // A copy of the data does not hold the key to what the running service shows.
  expect(readdirSync(today)).not.toContain(frameKeyFile);
  expect(readdirSync(join(today, 'outbox'))).toHaveLength(1);
  const edit = { cmd: 'replaced', document: 'page', writer: 'ada@example.com/window' } as const;
  for (let number = 1; number < 4; number++) service.inside.edits.append('one', { ...edit, number });
  const shown = service.inside.edits.last('one');
  // Hard links join the copies with one another, not with the service's own files, so the picture
  // has to outlast this in the copy.
  await service.inside.files.deleteFolder('app');
  await service.close();

  // The same file in both days is one on the disk.
  rmSync(yesterday, { recursive: true });
  // Under today's name the copy would be less than 50 minutes old, an hour less ten minutes'
  // leeway, and the next service would not yet make another.
  renameSync(today, join(backups, '2026-01-02'));
  // The service starts in a copy of the copy, so what it changes leaves the backup as it was.
  cpSync(join(backups, '2026-01-02'), join(folder, 'data'), { recursive: true });
  writeFileSync(join(folder, 'data', 'port'), '8700');
  const again = await startService({ data: join(folder, 'data'), port: 0, report: () => {} });
  onTestFinished(() => again.close());
  const [next = ''] = again.service.use(Backups).list();
  const address = publicAddress ? `${publicAddress.href}${path}` : `${home}${path}`;
  const { database, files, accounts, edits } = again.service;
  // A window that still shows what came after the backup hears of it, however much others have done before it is back.
  for (let number = 1; number < 5; number++) edits.append('one', { ...edit, writer: 'grace@example.com/window', number });
  // Three edits came after the copy, and four are new. Numbers merely counted on from the copy
  // would pass shown by one, and the window would get that one edit and miss the loss.
  expect(edits.after('one', shown)).toBeUndefined();
  expect(edits.last('one') - shown).toBeGreaterThan(longestAbsence);
  // The only user of a service needs nobody's word at its new address.
  if (publicAddress) expect(accounts.find('ada@example.com')).toMatchObject({ firstName: 'Ada', isVerified: 1 });
  for (const table of ['pages', 'revisions']) expect(database.get<{ data: string }>(`SELECT data FROM ${table}`)?.data).toContain(address);
  const unpacked = (table: string) => {
    const sql = `SELECT compressedData FROM ${table} WHERE compressedData <> ''`;
    return String(gunzipSync(Buffer.from(database.get<{ compressedData: string }>(sql)?.compressedData ?? '', 'base64')));
  };
  for (const table of ['documents', 'pages']) expect(unpacked(table)).toBe(`<img src="${address}">`);
  expect(database.get('SELECT size FROM pages WHERE size')).toEqual({ size: address.length + 12 });
  const picture = files.find(path.replace('files/', ''));
  expect(picture && (await text(picture.read()))).toBe('GIF89a picture');
  await expect.poll(() => again.service.use(Backups).list()).toHaveLength(2);
  const [name = ''] = readdirSync(join(next, 'files', 'contents'));
  // Removing the older copy left this file with one name; the copy just made links to it instead
  // of copying it, which makes two.
  expect(statSync(join(next, 'files', 'contents', name)).nlink).toBe(2);
});

test('of former days the newest copy stays, of a week and no more; what cannot be removed holds up no other', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quazel-backup-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  vi.stubEnv('QZ_BACKUP', folder);
  onTestFinished(() => void vi.unstubAllEnvs());
  const service = await startTestService();
  onTestFinished(() => service.close());
  const days = Array.from({ length: 9 }, (_, day) => `2026-01-0${day + 1}`);
  for (const name of [...days, '2026-01-09-080000', '2026-01-09-090000', '.unfinished']) mkdirSync(join(folder, name));
  await service.inside.use(Backups).make();
  const left = readdirSync(folder).filter((name) => name.startsWith('2026-01'));
  // Seven days are kept: today and the 9th down to the 4th. Of the three copies of the 9th the one
  // with the latest time stays, and the 1st to the 3rd go.
  expect(left).toEqual([...days.slice(3, 8), '2026-01-09-090000']);
});

test('a copy from a day on which the clock was ahead neither holds up the next one nor takes the place of another', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quazel-backup-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  vi.stubEnv('QZ_BACKUP', folder);
  onTestFinished(() => void vi.unstubAllEnvs());
  const service = await startTestService();
  onTestFinished(() => service.close());
  await service.signUp('ada@example.com');
  const days = Array.from({ length: 6 }, (_, day) => `2026-01-0${day + 1}`);
  // Six past days and that of the new copy make seven, as many as are kept. Were 2101 counted
  // among them, the 1st would go, and seven folders would be left instead of eight.
  for (const name of ['2101-05-05-080000', ...days]) mkdirSync(join(folder, name));
  const backups = service.inside.use(Backups);
  await backups.makeDue();
  expect(backups.list()).toHaveLength(8);
  // The newest copy that is not ahead is now moments old, so nothing is due and the number stays.
  await backups.makeDue();
  expect(backups.list()).toHaveLength(8);
});
