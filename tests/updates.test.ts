/*
 * Starts the real application against releases that a local publisher serves, and checks which
 * code it runs after a restart. The usual path is to publish a pack, have the application check
 * for it, restart it, and read its state from the first page. The shared publisher and the
 * installed build are prepared once before the tests; tests with releases or feeds of their own
 * start another publisher. The last two tests leave packs aside: one updates a checkout with
 * builds of its own, the other reads a plain version feed.
 */
import { once } from 'node:events';
import {
  appendFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  utimesSync,
  watch,
  writeFileSync,
} from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, inject, onTestFinished, test } from 'vitest';
import { readState } from '#app/ota/pack-store.ts';
import { Publisher } from '#app/ota/testing.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { pressToClose } from './harness/close-window.ts';
import { openNewFile } from './harness/open-file.ts';
import { openWorkspace, shows } from './harness/open-workspace.ts';
import { provokeErrors } from './harness/page-errors.ts';
import { processesOf } from './harness/processes.ts';
import { type Application, type ApplicationOptions, startApplication } from './harness/start-application.ts';

/** Whose version 99 is packed once for all tests. */
const publisher = new Publisher();
/** What people have installed. */
let build = '';

beforeAll(async () => {
  await publisher.begin();
  build = copyBuild(publisher, 'installed/shell');
  // Node looks for packages in the folders above a file, so a link beside `shell` serves the copy
  // inside it.
  symlinkSync(join(import.meta.dirname, '..', 'node_modules'), join(build, '..', 'node_modules'));
  await publisher.run(build, 'stamp', '--out', join(build, 'ota.json'));
  const next = copyBuild(publisher, 'next');
  // The first test looks for this line in the output, which shows that the main process came from
  // the pack, not just the pages.
  appendFileSync(join(next, 'node', 'main.js'), '\nconsole.log("the new main process");');
  await publish(publisher, next, '99');
});

afterAll(() => publisher.end());

/** Without the maps of the world: nobody here looks for a place, and packing them takes as long as much of the rest. */
function copyBuild({ home }: Publisher, name: string): string {
  // The dots stand for either path separator. For a path that fails the filter, cpSync skips the
  // folder with all that is in it.
  const filter = (path: string) => !/node.assets.(areas|places|world)\b/.test(path);
  cpSync(inject('build'), join(home, name), { recursive: true, filter });
  // The text tells the copies apart: a page that reads "next" here has the images of the release,
  // not those of `installed/shell`.
  writeFileSync(join(home, name, 'images', 'logo.txt'), name);
  return join(home, name);
}

async function publish(publisher: Publisher, build: string, version: string): Promise<void> {
  // The code pack names the images version it goes with, so the images are there first.
  await publisher.publish(build, 'images', version);
  await publisher.publish(build, 'code', version, '--images', version);
}

/**
 * Reads `build` when called, so it is of use only once beforeAll has run.
 */
const installedFrom = ({ url, publicKey }: Publisher): ApplicationOptions => ({
  build,
  settings: { QZ_OTA_HOSTS: url, QZ_OTA_PUBLIC_KEY: publicKey, QZ_OTA_CHECK_DELAY: '600000' },
});

/** The first page, once its script runs. */
async function shownPage(app: Application): Promise<Page> {
  const page = await app.page('signin');
  // Throws when the time is up, so a test that comes through here has also checked that the page
  // came up.
  await page.waitForFunction(() => 'shell' in globalThis);
  return page;
}

/** A start that the application has made itself is no child of the test. */
async function followRelaunch(app: Application): Promise<void> {
  // Call this before or together with the press that restarts, and first in a Promise.all: an exit
  // that came before the listener would be waited for in vain.
  await once(app.process, 'exit');
  // Registered before connecting, so that the new processes are closed even if the connection
  // fails.
  onTestFinished(async () => {
    for (const page of app.pages) await page.close();
    await expect.poll(() => processesOf(app.profileFolder)).toEqual({});
  });
  await app.connect({ isOwnStart: true });
}

test('a release is fetched, waits for unsaved work, and comes back as the new code with its images', async () => {
  const app = await startApplication({ ...installedFrom(publisher), signedIn: true });
  const dashboard = await app.page('dashboard');
  // Nobody but its user puts anything into a file: a project of the service would save itself, and close without a question.
  const editor = await openNewFile(app, join(app.profileFolder, 'plan.wire'));
  // The new rectangle is the unsaved work. `void` keeps the component in the page, as evaluate
  // would otherwise try to send it back.
  await editor.evaluate(async () => void (await qz_main.editorController?.createComponent('QZ_Rectangle2', 40, 40)));
  await app.ask(dashboard, 'qz-ota-check');

  await dashboard.getByText('Version 99 has been downloaded').waitFor();
  await dashboard.getByRole('button', { name: 'Restart now' }).click();
  // Cancelling has to call the whole restart off, so the dashboard must still be there to say why
  // and to offer it again.
  await editor.getByRole('button', { name: 'Cancel' }).click();
  await dashboard.getByText('unsaved changes is still open').waitFor();
  await dashboard.getByRole('button', { name: 'Restart now' }).click();
  await Promise.all([followRelaunch(app), pressToClose(editor.getByRole('button', { name: "Don't save" }))]);

  const page = await shownPage(app);
  expect(await app.ask(page, 'qz-ota-state')).toMatchObject({ source: 'ota', codeVersion: '99', imagesVersion: '99' });
  expect(await page.evaluate(async () => (await fetch('images/logo.txt')).text())).toBe('next');
  expect(app.output).toContain('the new main process');
  // Polled, because the page can show before this entry has been cleared.
  await expect.poll(() => readState(join(app.profileFolder, 'appcode'), '').boot).toBeNull();
});

test('the workspace window asks about a release, saves its board and restarts', async () => {
  const app = await startApplication({ ...installedFrom(publisher), signedIn: true });
  const { page } = await openWorkspace(app, ['Themes']);
  await app.ask(page, 'qz-ota-check');
  await page.getByText('Version 99 has been downloaded').waitFor();
  await page.evaluate(async () => void (await qz_main.editorController?.createComponent('QZ_Rectangle2', 40, 40)));
  // No question is answered here, unlike for the file above: the board has to be stored before the
  // process exits.
  await Promise.all([followRelaunch(app), page.getByRole('button', { name: 'Restart now' }).click()]);
  expect(await app.ask(await shownPage(app), 'qz-ota-state')).toMatchObject({ source: 'ota', codeVersion: '99' });
  const board = await app.signIn(app.user as UserRecord, 'mindcove-editorview');
  await shows(board, 'Themes');
  // The component was made just before the restart, so finding it after a new sign-in shows that
  // it reached the service.
  await expect.poll(() => board.evaluate(() => qz_main.editorController?.page?.childComponents.size())).toBe(1);
});

/** Gives the page another script, of a name that no other release has: the browser keeps the files that it knows. */
function replaceScript(build: string, name: string, script?: string): void {
  const page = join(build, 'pages', 'signin.html');
  // Replaces the first script address, also one from an earlier call: `./assets/throwing.js`
  // becomes `./assets/missing.js`. Without `script` no such file is written, and the page points
  // at nothing.
  writeFileSync(page, readFileSync(page, 'utf8').replace(/src="[^"]+\.js"/, `src="./assets/${name}.js"`));
  if (script) writeFileSync(join(build, 'pages', 'assets', `${name}.js`), script);
}

/**
 * All are applied to the same copy, one after the other. The removal has to be last, since
 * replaceScript reads the page.
 */
const spoilt: [string, (build: string) => void][] = [
  ['a page whose script throws', (build) => replaceScript(build, 'throwing', 'null.start()')],
  ['a page without its script', (build) => replaceScript(build, 'missing')],
  ['no sign-in page', (build) => rmSync(join(build, 'pages', 'signin.html'))],
];

/** Leaves only what the first page loads at once: such a release is packed in a moment. */
function leaveFirstPage(build: string): void {
  const [page, assets] = [readFileSync(join(build, 'pages', 'signin.html'), 'utf8'), join(build, 'pages', 'assets')];
  // Keeps what the page mentions by file name; scripts that would be loaded later go, too.
  for (const name of readdirSync(assets)) if (!page.includes(name)) rmSync(join(assets, name));
}

test('a pack whose first page fails or is missing gives way to the shell in the same start, for good', async () => {
  provokeErrors(/throwing\.js/);
  // Its own publisher, so that the broken releases do not reach the tests that share the other
  // one.
  const publisher = await Publisher.start();
  const next = copyBuild(publisher, 'next');
  leaveFirstPage(next);
  const options = installedFrom(publisher);
  const app = await startApplication(options);
  for (const [index, [fault, spoil]] of spoilt.entries()) {
    spoil(next);
    // The versions are 99, 100 and 101: a pack that has failed is not offered again, so the next
    // fault needs a new number.
    await publish(publisher, next, String(99 + index));
    expect(await app.ask(await shownPage(app), 'qz-ota-check'), fault).toMatchObject({ source: 'shell', restartReady: true });
    // Emptied so that the message below must come from this start and not from the round before.
    app.output = '';
    await app.restart(options);
    await expect.poll(() => app.output, { message: fault }).toContain('[ota] active pack failed');
    const page = await shownPage(app);
    // Asking again finds the same release still published, yet nothing is ready to restart into:
    // the failure is remembered.
    expect(await app.ask(page, 'qz-ota-check'), fault).toMatchObject({ source: 'shell', restartReady: false, error: null });
  }
});

test('killed while it downloads, unpacks or records a pack, the application starts, and gets the pack in the end', async () => {
  const options = installedFrom(publisher);
  const app = await startApplication(options);
  const store = join(app.profileFolder, 'appcode');
  // Paths in the store whose first change triggers the kill. Names are compared whole, so in the
  // last round `99.tmp` passes and `99` kills.
  for (const moment of ['downloads/code-99.zip', 'packs/code/99.tmp', 'packs/code/99']) {
    const page = await shownPage(app);
    const killed = once(app.process, 'exit');
    // Watching a folder that does not exist throws, and the application may not have made it yet.
    mkdirSync(dirname(join(store, moment)), { recursive: true });
    const watcher = watch(dirname(join(store, moment)), (_event, name) => name === basename(moment) && app.process.kill('SIGKILL'));
    // Not awaited, and its failure is ignored: the process dies before it can answer.
    app.ask(page, 'qz-ota-check').catch(() => {});
    await killed;
    // Closed before the restart, or a late event could kill the new process.
    watcher.close();
    await app.restart(options);
  }
  // The last kill may have left the pack incomplete, so it is asked for once more; a fetched pack
  // runs from the next start on.
  await app.ask(await shownPage(app), 'qz-ota-check');
  await app.restart(options);
  expect(await app.ask(await shownPage(app), 'qz-ota-state')).toMatchObject({ source: 'ota', codeVersion: '99' });
});

/** A checkout whose sources change, with a ready build of each state. */
class Checkout {
  readonly folder = join(publisher.home, 'checkout');
  readonly program = join(this.folder, 'scripts', 'start.mjs');

  constructor() {
    // Copied rather than linked: Node resolves links to the real path, and the scripts would run
    // as those of the repository.
    cpSync(join(import.meta.dirname, '..', 'scripts'), join(this.folder, 'scripts'), { recursive: true });
    symlinkSync(join(import.meta.dirname, '..', 'node_modules'), join(this.folder, 'node_modules'));
  }

  /** Changes the sources and builds them, as the next start does. Answers the folder of the build. */
  async change(version: string): Promise<string> {
    writeFileSync(join(this.folder, 'package.json'), JSON.stringify({ version, type: 'module' }));
    // A second call gets the same module from the cache, so it is the new call of findBuild that
    // has to notice the changed package.json.
    const { findBuild, finishBuild } = await import(/* @vite-ignore */ pathToFileURL(join(this.folder, 'scripts', 'builds.mjs')).href);
    const build = await findBuild();
    // The ready build stands in for a real one. Its package.json is then replaced, so that it
    // carries the version of the checkout, and finishBuild comes last, when all files are in
    // place.
    cpSync(inject('build'), build.workFolder, { recursive: true });
    cpSync(join(this.folder, 'package.json'), join(build.workFolder, 'package.json'));
    finishBuild(build);
    return build.folder;
  }
}

test('a checkout that was updated while it runs goes on with its own build, and offers to restart with the new one', async () => {
  const checkout = new Checkout();
  const { program } = checkout;
  const running = await checkout.change('1.0');
  const app = await startApplication({ program, signedIn: true });
  const unused = join(running, '..', 'unused');
  mkdirSync(unused);
  const longAgo = new Date(Date.now() - 2 * 3_600_000);
  // Both get the same age of two hours, so age alone cannot explain why one goes and the other
  // stays: the application still runs from the first.
  for (const build of [running, unused]) utimesSync(build, longAgo, longAgo);
  await checkout.change('1.1');
  expect([running, unused].map((build) => existsSync(build))).toEqual([true, false]);

  const dashboard = await app.page('dashboard');
  await dashboard.reload();
  await dashboard.getByRole('main').waitFor();
  // The second start ends by itself with code 0, while the first process goes on and makes the
  // offer.
  const [code] = await once(app.startAgain([], { program }), 'exit');
  expect(code).toBe(0);
  await dashboard.getByText('Version 1.1 has been downloaded (you have 1.0)').waitFor();
  await Promise.all([followRelaunch(app), dashboard.getByRole('button', { name: 'Restart now' }).click()]);
  expect(await app.ask(await shownPage(app), 'qz-ota-state')).toMatchObject({ shellVersion: '1.1', restartReady: false });
});

test('without an updater the dashboard warns only of a version for its own system', async () => {
  const publisher = await Publisher.start();
  // Nothing is written for `gone.json`, so the warning below also shows that a feed without an
  // answer does not stop the next one.
  const feeds = `${publisher.url}/gone.json ${publisher.url}/feed.json`;
  const app = await startApplication({ signedIn: true, settings: { QZ_AUTOUPDATE_FEED: feeds } });
  const page = await app.page('dashboard');
  const offer = (feed: object) => {
    publisher.write('www', { 'feed.json': JSON.stringify(feed) });
    // `call` keeps `qz_main` as `this`. A promise that the method returns is awaited by evaluate,
    // so the dialogs are counted after it has settled.
    return page.evaluate(() => Reflect.get(qz_main, 'checkVersion').call(qz_main));
  };
  await page.getByRole('main').waitFor();
  await offer({ 'win32-x64-prod': { version: '98' } });
  expect(await page.getByRole('dialog').count()).toBe(0);
  // The key is built from the machine of the test, as `linux-x64-prod` on x64, so the test expects
  // to run on Linux.
  await offer({ [`linux-${process.arch}-prod`]: { version: '99' } });
  await page.getByRole('dialog', { name: 'Version alert' }).getByText('new version 99').waitFor();
  expect(await app.ask(page, 'qz-ota-check')).toMatchObject({ enabled: false, reason: 'app is not packaged' });
});
