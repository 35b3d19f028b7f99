/*
 * Runs `AppUpdater` against a local HTTP server, with mocks in place of the host, the system
 * installer and the macOS framework. `updaterOf` writes a feed, signs it unless told otherwise,
 * and builds an updater that reads it. Downloads land in a temporary folder that is made anew for
 * each test, so its listing shows whether an installer was left behind.
 */
import { createHash } from 'node:crypto';
import { EventEmitter } from 'node:events';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type FeedEntry, workIsOpen } from '#contract/main/updates.ts';
import { AppUpdater } from './AppUpdater.ts';
import { httpGet } from './http.ts';
import { Publisher } from './testing.ts';

/**
 * The checksum of what setup.exe contains; other.exe has different content and must fail against
 * it.
 */
const sha512 = createHash('sha512').update('installer').digest('base64');
let publisher: Publisher;
let temporary: string;

beforeEach(async () => {
  publisher = await Publisher.start();
  publisher.write('www', { 'setup.exe': 'installer', 'other.exe': 'something else', 'page.html': '<html>' });
  temporary = publisher.write('temporary', { other: '' });
  // `tmpdir()` reads this variable on POSIX systems, which leads the installers into the test's
  // folder.
  vi.stubEnv('TMPDIR', temporary);
});
afterEach(() => void vi.unstubAllEnvs().useRealTimers());

async function updaterOf(platform: string, entry: Partial<FeedEntry>, { isSigned = true } = {}) {
  // The entry is stored for x64 while the release below runs on arm64, so the lookup has to accept
  // it for the other processor too.
  const feed = join(publisher.write('www', { 'feed.json': JSON.stringify({ [`${platform}-x64-prod`]: entry }) }), 'feed.json');
  if (isSigned) await publisher.run('', 'sign-feed', feed);
  // The first address is missing and the second gives HTML, which is no JSON. The updater must
  // pass both over to reach the real feed.
  const feeds = ['gone.json', 'page.html', 'feed.json'].map((name) => `${publisher.url}/${name}`);
  const release = { version: '2.9', platform, arch: 'arm64', feeds, downloadHost: publisher.url };
  const framework = Object.assign(new EventEmitter(), { setFeedURL: vi.fn(), checkForUpdates: vi.fn(), quitAndInstall: vi.fn() });
  const system = { framework, startDetached: vi.fn() };
  const host = { share: vi.fn(), tell: vi.fn(), closeWork: vi.fn(async () => true), quit: vi.fn(), relaunch: vi.fn() };
  // No pack is ready, so `mergedState` answers with the state of the application.
  const packs = { isRestartReady: () => false, readyState: vi.fn(), relaunch: vi.fn() };
  const updater = new AppUpdater(packs, host, { release, mayUpdate: true, system, publicKey: publisher.publicKey });
  return { updater, host, system, framework };
}

test('Windows downloads the installer once, and runs it only when no work is open', async () => {
  // As text "2.10" sorts before "2.9"; the download happens only if versions are compared by their
  // numbers.
  const { updater, host, system } = await updaterOf('win32', { version: '2.10', update: `${publisher.url}/setup.exe`, sha512 });
  await updater.checkForUpdates();
  // The state is "downloaded" by now, so this call returns at once and adds nothing to the list
  // below.
  await updater.checkForUpdates();
  const told = host.tell.mock.calls.map(([, { status, progress }]) => `${status} ${progress}`);
  expect(told).toEqual(['checking 0', 'available 0', 'downloading 0', 'downloading 100', 'downloaded 100']);

  // A refusal leaves the state at "downloaded", which is why the same call succeeds right after
  // it.
  host.closeWork.mockResolvedValueOnce(false);
  expect(await updater.quitAndInstall()).toEqual({ started: false, error: workIsOpen });
  expect(await updater.quitAndInstall()).toEqual({ started: true });
  const installer = join(temporary, 'Quazel-Desktop-2.10.exe');
  expect(system.startDetached.mock.calls).toEqual([[installer, ['/S', '--force-run']]]);
  expect([readFileSync(installer, 'utf8'), host.quit.mock.calls.length]).toEqual(['installer', 1]);

  // The installer does not start, so the application must not quit: the count of quits stays at
  // the one from before.
  system.startDetached.mockRejectedValueOnce(new Error('blocked'));
  expect(await updater.quitAndInstall()).toEqual({ started: false, error: 'blocked' });
  expect(host.quit).toHaveBeenCalledOnce();
});

test('the installer of the running version is removed', async () => {
  publisher.write('temporary', { 'Quazel-Desktop-2.9.exe': 'installer' });
  // The feed names the running version, so the check that `start` begins downloads nothing new
  // into the folder.
  const { updater } = await updaterOf('win32', { version: '2.9' });
  updater.start();
  // `start` does not wait for the removal, hence the polling.
  await expect.poll(() => readdirSync(temporary)).toEqual(['other']);
});

test.each([
  { file: 'setup.exe', sha512, isSigned: false, error: 'feed entry rejected: missing signature' },
  { file: 'setup.exe', error: 'installer checksum mismatch' },
  { file: 'other.exe', sha512, error: 'installer checksum mismatch' },
  { file: 'gone.exe', sha512, error: 'HTTP 404' },
])('$file ends in "$error" and leaves no installer', async ({ file, sha512, isSigned, error }) => {
  // Rows without `isSigned` pass undefined, for which the default true applies. Where `sha512` is
  // missing, `JSON.stringify` leaves the key out of the feed.
  const { updater } = await updaterOf('win32', { version: '3', installer: `${publisher.url}/${file}`, sha512 }, { isSigned });
  expect(await updater.checkForUpdates()).toMatchObject({ status: 'error', error });
  expect(readdirSync(temporary)).toEqual(['other']);
});

test('macOS leaves the download to its framework, which may not take for ever', async () => {
  const { updater, framework } = await updaterOf('darwin', { version: '3', update: 'https://updates.example/mac' });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // The state is still "downloading" because `downloadMac` only starts the framework and does not
  // wait for it.
  expect(await updater.checkForUpdates()).toMatchObject({ status: 'downloading' });
  expect(framework.setFeedURL).toHaveBeenCalledWith('https://updates.example/mac');
  // 60 minutes, well past the 35 after which the watchdog gives up.
  vi.advanceTimersByTime(3_600_000);
  expect(updater.mergedState()).toMatchObject({ status: 'error', error: 'update download did not finish' });
  // A download that completes after the watchdog has given up still counts and can be installed.
  framework.emit('update-downloaded');
  expect(await updater.quitAndInstall()).toEqual({ started: true });
  expect(framework.quitAndInstall).toHaveBeenCalled();
});

// On Linux the check returns before it reads the feed, so the version stays null. On Windows the
// feed's version is noted, but an equal one is not newer.
test.each([
  ['linux', '3', { status: 'unsupported', supported: false, version: null }],
  ['win32', '2.9', { status: 'idle', version: '2.9' }],
])('on %s a feed with version %s changes nothing', async (platform, version, state) => {
  expect(await (await updaterOf(platform, { version })).updater.checkForUpdates()).toMatchObject(state);
});

test('an answer that stalls halfway times out', async () => {
  // The response is never ended. Its beginning does arrive, so the time limit has to cover the
  // body as well.
  publisher.routes['/slow'] = (response) => response.write('half');
  await expect(httpGet(`${publisher.url}/slow`, 200)).rejects.toThrow('timed out');
});
