/*
 * These tests take packs all the way from publishing to the code that a later start loads, over a
 * real local host and real folders. `start` plays one run of the application, and `release`
 * publishes code and has a run fetch it. The runs share no objects: what one leaves to the next
 * lies on disk below `publisher.home`. The order of the starts therefore matters, as a fetched
 * pack takes effect only at the start after it.
 */
import { readdirSync, readFileSync, realpathSync, statSync, writeFileSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { workIsOpen } from '#contract/main/updates.ts';
import { zipContents } from '../files/zip-folder.ts';
import { CodeRoot } from './CodeRoot.ts';
import { isDir, linkDir, readJSON, sha256File, walk, writeJSON } from './disk.ts';
import { signManifest } from './ota-core.ts';
import { PackUpdater } from './PackUpdater.ts';
import { defaultState, normalizeState, readBuiltin, readState } from './pack-store.ts';
import { Publisher } from './testing.ts';

let publisher: Publisher;
let shell: string;

beforeEach(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  publisher = await Publisher.start();
  // An empty `ota.json` names no versions, so `readBuiltin` gives code and images the shell's own,
  // 1.0. The file in `images/library` is there to be left out of the image copy, which the first
  // test checks.
  shell = publisher.build('shell', { 'ota.json': '{}', 'images/library/large.svg': '' });
});

/** One run of the application, as far as packs go. */
async function start({ isStoreBuild = false, showsPage = true } = {}) {
  // The profile folder is the same for each call within a test, so a second `start` finds the
  // state and the packs of the first.
  const code = new CodeRoot(shell, { profileFolder: join(publisher.home, 'profile'), isStoreBuild });
  code.prepare();
  const { name } = await code.requireModule<{ name: string }>('main');
  // Without this call the run counts as one that never showed a page.
  if (showsPage) code.confirmStart();
  const host = { share: vi.fn(), tell: vi.fn(), closeWork: vi.fn(async () => true), quit: vi.fn(), relaunch: vi.fn() };
  // The first host answers 404, the second has the files, and the third shows whether the search
  // went on after an answer.
  const packHosts = [`${publisher.url}/gone`, publisher.url, `${publisher.url}/third`];
  const packs = new PackUpdater(code, host, { packHosts, publicKey: publisher.publicKey });
  return { code, packs, host, name, image: readFileSync(join(code.root, 'images', 'logo.svg'), 'utf8') };
}

/** Publishes code whose main module names its version, and has a run look for it. */
async function release(version: string, files?: Record<string, string>, ...options: string[]) {
  await publisher.publish(publisher.build(version, files), 'code', version, ...options);
  // The run that fetches the pack still runs the code from before, and it shows a page. So
  // `release('1.2')` after `release('1.1')` also confirms 1.1.
  return (await start()).packs.checkForUpdates();
}

/**
 * Signs the changed manifest with the right key, so that a test gets past the signature to the
 * check it is about. The old signature does no harm, since `signedBody` leaves it out.
 */
const resign = (manifest: string, change: object) =>
  writeJSON(manifest, signManifest({ ...(readJSON(manifest) as object), ...change }, publisher.key('private')));

test('a pack is announced, waits for unsaved work, and runs from the next start with the images of the shell', async () => {
  const { packs, host } = await start();
  expect(await packs.relaunch()).toEqual({ started: false, error: 'no update is ready' });
  await publisher.publish(publisher.build('new'), 'code', '1.1');
  // Two checks at once and a third afterwards must still lead to a single announcement.
  await Promise.all([packs.checkForUpdates(), packs.checkForUpdates()]);
  expect(await packs.checkForUpdates()).toMatchObject({ restartReady: true, pending: { code: '1.1' }, checking: false, error: null });
  const ready = { status: 'downloaded', supported: true, ota: true, progress: 100, error: null, reason: null };
  const announcements = host.tell.mock.calls.filter(([name]) => name === 'qz-autoupdate-status');
  expect(announcements).toEqual([['qz-autoupdate-status', { ...ready, version: '1.1', currentVersion: '1.0' }]]);

  // The refusal holds for one call; after that the mock agrees again, and the same pack can still
  // be started.
  host.closeWork.mockResolvedValueOnce(false);
  expect(await packs.relaunch()).toEqual({ started: false, error: workIsOpen });
  expect(host.relaunch).not.toHaveBeenCalled();
  expect(await packs.relaunch()).toEqual({ started: true });

  const next = await start();
  // The build "new" has a `logo.svg` of its own that says "new". The run must show the shell's
  // instead, because `resolveRoot` links the images folder of the pack to the images its manifest
  // asks for.
  expect(next).toMatchObject({ name: 'new', image: 'shell' });
  expect(walk(join(next.code.root, 'images'))).toEqual(['.complete', 'logo.svg']);
});

test('broken code gives way to the pack before it, with its images, and is never fetched again', async () => {
  await publisher.publish(publisher.build('first images'), 'images', '1.1');
  await release('1.1', {}, '--images', '1.1');
  await publisher.publish(publisher.build('second images'), 'images', '1.2');
  // The main module is a syntax error, so 1.2 installs without complaint and fails only when the
  // next start loads it.
  await release('1.2', { 'node/main.js': 'export {' }, '--images', '1.2');
  const run = await start();
  expect(run).toMatchObject({ name: '1.1', image: 'first images' });
  // Forgets the requests of the releases, so that the list below holds those of this one check. It
  // has the two manifests and no zip: 1.2 is still on offer, but is known as bad.
  publisher.requests.length = 0;
  expect(await run.packs.checkForUpdates()).toMatchObject({ restartReady: false, error: null });
  expect(publisher.requests).toEqual(['/gone/code/manifest.json', '/code/manifest.json']);
  expect(readdirSync(join(run.code.dataDir, 'packs', 'code'))).toEqual(['1.1']);
});

test('a new pack that never shows a page is given up; one that has shown a page is not', async () => {
  // The starts run one after the other, as each has to find the count that the one before it
  // wrote.
  const threeStarts = async () => [await start({ showsPage: false }), await start({ showsPage: false }), await start({ showsPage: false })];
  await release('1.1');
  await release('1.2');
  // Two starts of 1.2 without a page are let through, and the third goes back to 1.1. That one had
  // shown its page during `release('1.2')`, so three more starts without a page do not cost it its
  // place.
  expect((await threeStarts()).map(({ name }) => name)).toEqual(['1.2', '1.2', '1.1']);
  expect((await threeStarts()).map(({ name }) => name)).toEqual(['1.1', '1.1', '1.1']);
});

type Files = Awaited<ReturnType<Publisher['publish']>>;

// Each row spoils the published files in one way and names the error to expect. Null means that
// the pack is passed over without an error, as it is merely unsuitable. The changed zip differs in
// one byte and keeps its size, so the checksum has to catch it; the longer zip is already stopped
// while it downloads.
test.each<[string, (files: Files) => unknown, string | null]>([
  ['a changed zip', ({ zip }) => writeFileSync(zip, readFileSync(zip).fill(7, 50, 51)), 'code pack rejected: zip does not match manifest'],
  ['a longer zip', ({ zip }) => writeFileSync(zip, 'more', { flag: 'a' }), 'download is larger than announced'],
  [
    'a changed manifest',
    ({ manifest }) => writeJSON(manifest, { ...(readJSON(manifest) as object), version: '9' }),
    'code manifest rejected: signature does not match',
  ],
  ['another kind', ({ manifest }) => resign(manifest, { kind: 'images' }), 'code manifest rejected: kind is images'],
  [
    'other content',
    ({ manifest }) => resign(manifest, { hash: 'a'.repeat(64) }),
    'code pack rejected: content hash does not match manifest',
  ],
  ['images that are not published', ({ manifest }) => resign(manifest, { images: '2' }), 'images manifest unreachable'],
  ['the need of a newer shell', ({ manifest }) => resign(manifest, { minShell: '1.0.1' }), null],
  ['an older version', ({ manifest }) => resign(manifest, { version: '0.9' }), null],
  [
    'a name that leads outside',
    async ({ zip, manifest }) => {
      await writeFile(zip, zipContents([{ path: '../escaped', content: Buffer.from('x') }]));
      // Size and checksum are made to fit the new zip and the optional `hash` is dropped, or one
      // of those checks would refuse the pack before its paths are looked at. `canonicalJSON`
      // skips undefined members just as the written JSON does, so the signature still fits.
      resign(manifest, { size: statSync(zip).size, sha256: await sha256File(zip), hash: undefined });
    },
    'code pack rejected: zip is unsafe',
  ],
])('a pack with %s is not installed', async (_name, spoil, error) => {
  await spoil(await publisher.publish(publisher.build('new'), 'code', '1.1'));
  const { packs, code } = await start();
  expect(await packs.checkForUpdates()).toMatchObject({ error, restartReady: false, pending: { code: null } });
  // A host that answers with a manifest settles the matter: a refusal does not send the updater on
  // to the next host.
  expect(publisher.requests).not.toContain('/third/code/manifest.json');
  // Neither a pack nor a download may be left over. The start itself changes nothing in the
  // default state, so `changeState` writes no `state.json`; the file is expected only where the
  // code manifest was accepted.
  expect(walk(code.dataDir, ['images'])).toEqual(error?.startsWith('code manifest') ? [] : ['state.json']);
});

test('a newer shell overtakes the packs and the image copy of the one before', async () => {
  await release('1.1');
  // This start makes 1.1 the active pack, so that the newer shell has something to overtake.
  await start();
  publisher.write('shell', { 'package.json': '{"version":"1.2","type":"module"}' });
  const { name, packs, code } = await start();
  expect(name).toBe('shell');
  await packs.checkForUpdates();
  expect(walk(join(code.dataDir, 'packs'))).toEqual([]);
  // An overtaken pack is removed but not marked as bad, since it did not fail.
  expect(readState(code.dataDir, '').bad.code).toEqual([]);
});

test('packs are off in the store build and where their folder cannot be made', async () => {
  // A plain file now stands where the data folder would have to be made.
  publisher.write('profile', { appcode: 'a file' });
  const [store, failed] = [await start({ isStoreBuild: true }), await start()];
  expect(await store.packs.checkForUpdates()).toMatchObject({ enabled: false, reason: 'mac app store build' });
  expect(await failed.packs.checkForUpdates()).toMatchObject({ source: 'shell', reason: expect.stringMatching(/^prepare failed: /) });
  expect(publisher.requests).toEqual([]);
});

test('odd descriptions and states are read as far as they make sense', () => {
  const folder = publisher.write('odd', { 'ota.json': '{"minShell":1,"code":"2.1","images":{"version":"x","hash":"x"}}' });
  // A bare string is a version without a hash. The version "x" gives way to the shell's "2", the
  // malformed hash to null, and the numeric `minShell` to an empty string.
  expect(readBuiltin(folder, '2')).toEqual({ minShell: '', code: { version: '2.1', hash: null }, images: { version: '2', hash: null } });
  // The result has no shell version although "2" is passed in: `normalizeState` uses that argument
  // only when the state as a whole is not a record.
  expect(normalizeState({ active: 'x', pending: { code: '../x' }, boot: 1, lastCheck: 'now' }, '2')).toEqual(defaultState(''));
});

test('a link takes the place of a real folder without deleting it, and must lead somewhere', () => {
  const pack = publisher.write('pack', { 'images/own.svg': '' });
  linkDir(join(pack, 'images'), shell);
  expect(realpathSync(join(pack, 'images'))).toBe(realpathSync(shell));
  // The real folder was renamed, with digits at the end, and still has its file. What lies behind
  // the new link is not listed.
  expect(walk(pack)).toEqual([expect.stringMatching(/^images\.orig-\d+\/own\.svg$/)]);
  expect(() => linkDir(join(pack, 'images'), '/nowhere')).toThrow('link target is not a directory: /nowhere');
  // The folder that was linked to is still whole after both calls.
  expect(isDir(join(shell, 'node'))).toBe(true);
});
