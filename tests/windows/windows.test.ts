/*
 * Tries the application on a Windows made by Wine, from drawing and exporting to the start menu.
 * One such Windows is started before the tests and shared by them, so files on its drive C last
 * from one test to the next. Programs run there through windows.run(), which answers their exit
 * code, while the tests reach the drive itself as a folder of Linux. The tests of the start menu
 * take their way of installing from a table, whose functions answer the name of the script that
 * must then start.
 */
import { once } from 'node:events';
import { copyFile, cp, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:net';
import { tmpdir, userInfo } from 'node:os';
import { join, resolve, win32 } from 'node:path';
import type { Page } from 'playwright';
import sharp from 'sharp';
import { beforeAll, expect, onTestFinished, test } from 'vitest';
import { Publisher } from '#app/ota/testing.ts';
import { hasWindows, windowsNode } from '../../scripts/test-tools.mjs';
import { closeWindow } from '../harness/close-window.ts';
import { Hand } from '../harness/Hand.ts';
import { soon } from '../harness/patience.ts';
import { type Application, startApplication } from '../harness/start-application.ts';
import { startSystemBrowser } from '../harness/system-browser.ts';
import { startWindows } from './start-windows.ts';

/**
 * Serves twice: an empty string counts as false and lets the tests run, and any other both skips
 * them and ends their names with the reason.
 */
const why = hasWindows() ? '' : ' (not tried: there is no Wine, compiler or Node for it here)';

let windows: Awaited<ReturnType<typeof startWindows>>;

// Vitest calls the function that this hook returns once the tests are over, so end is returned
// uncalled; it stops Wine and removes the folder.
beforeAll(async () => {
  if (why) return;
  windows = await startWindows();
  return windows.end;
});

test.skipIf(why)(
  `on Windows a newcomer draws, comes back to it, opens a file and exports, while the service is killed, and ends with Ctrl+C${why}`,
  async () => {
    const app = await startApplication({ ...windows, isFirstStart: true });
    const first = await startWireframe(app);
    const hand = new Hand(first);
    await hand.draw('b', [60, 100], [200, 150]);
    await hand.press('Enter');
    await first.keyboard.type('Start');
    await hand.press('Escape');
    // Listens before the window closes, as an earlier exit would be missed. The pair holds exit
    // code and signal: 0 and null mean that the program ended by itself.
    const ended = once(app.process, 'exit');
    await closeWindow(first);
    expect(await ended).toEqual([0, null]);

    // Windows itself remembers who was signed in.
    const browser = await startSystemBrowser();
    await app.restart(browser);
    const editor = await app.page('editor');
    await editor.locator('.qzWFCompCls').getByText('Start').waitFor();

    const address = 'https://example.com/a?b=c&d=%20';
    await app.ask(editor, 'openInSystemBrowser', address);
    expect(await browser.next()).toBe(address);

    const url = await app.serviceUrl();
    expect(await windows.run('C:\\kill-service.exe')).toBe(0);
    // The service was just killed, yet its port must still be taken, so that nobody else can
    // listen there. Waiting with once() for 'error' itself yields the error instead of throwing
    // it. Afterwards the same url has to answer again.
    const stranger = createServer().listen(Number(new URL(url).port), '127.0.0.1');
    expect((await once(stranger, 'error'))[0].code).toBe('EADDRINUSE');
    await soon(() => fetch(url));

    const file = join(app.profileFolder, 'Plan.wire');
    await copyFile('app/files/samples/plain.wire', file);
    // The second start ends by itself with 0, and the file opens in a page of the application that
    // already runs. The page is known by its file parameter, which ends like a path of Windows.
    expect(await once(app.startAgain([file]), 'exit')).toEqual([0, null]);
    const opened = () => app.pages.find((page) => new URL(page.url()).searchParams.get('file')?.endsWith('\\Plan.wire'));
    await expect.poll(opened).toBeDefined();
    const local = opened() as Page;
    await local.waitForFunction(() => globalThis.qz_main?.editorController?.pageloaded);
    await new Hand(local).draw('b', [60, 100], [200, 150]);
    await local.keyboard.press('Control+s');
    await expect.poll(async () => (await readFile(file)).equals(await readFile('app/files/samples/plain.wire'))).toBe(false);

    await editor.keyboard.press('Control+e');
    await editor.getByRole('dialog').getByRole('button', { name: 'Download', exact: true }).click();
    const picture = join(app.profileFolder, 'downloads', 'Wireframe-New page.png');
    await soon(async () => expect(await sharp(picture).metadata()).toMatchObject({ format: 'png' }));

    const stopped = once(app.process, 'exit');
    await writeFile(join(windows.drive, 'ctrl-c'), '');
    expect(await stopped).toEqual([0, null]);
  },
);

test.skipIf(why)(`on Windows whoever starts Quazel from a menu reads there why it does not start${why}`, async () => {
  // Becomes a string literal within the script for -e, hence the JSON. The absolute path brings
  // its own slash, so it follows Z: directly.
  const box = JSON.stringify(`file:///Z:${encodeURI(resolve('scripts/tell-problem.mjs'))}`);
  const sentence = 'The folder "C:\\Łódź" is full.';
  const told = windows.run(windowsNode, '-e', `import(${box}).then((box) => box.tellProblem(${JSON.stringify(sentence)}))`);
  expect(await windows.run('C:\\read-box.exe')).toBe(0);
  expect(await readFile(join(windows.drive, 'told'), 'utf8')).toContain(`${sentence}\n`);
  expect(await told).toBe(0);
});

/** Each with the program that then starts. */
const ways = {
  async 'the installer'() {
    const publisher = await Publisher.start();
    const build = publisher.build('build');
    await publisher.run(build, 'stamp', '--out', join(build, 'ota.json'));
    const node = join(windows.drive, 'tell.exe');
    const { file } = JSON.parse(await publisher.run(build, 'installer', build, '--node', node, '--out', publisher.www));
    await windows.run(file, '/S');
    return 'boot.js';
  },
  async '"npm start"'() {
    const checkout = await mkdtemp(join(tmpdir(), 'quazel-checkout-'));
    onTestFinished(() => rm(checkout, { recursive: true }));
    await cp('scripts', join(checkout, 'scripts'), { recursive: true });
    // Stands in for the copied start.mjs and writes the script's path and then its arguments, one
    // per line, to the file that TOLD names.
    const tell = "import { writeFileSync } from 'node:fs';\nwriteFileSync(process.env.TOLD, process.argv.slice(1).join('\\n'));";
    await writeFile(join(checkout, 'scripts', 'start.mjs'), tell);
    const menu = JSON.stringify(`file:///Z:${encodeURI(checkout)}/scripts/start-menu.mjs`);
    const add = `import(${menu}).then((menu) => menu.addToStartMenu())`;
    await windows.run(windowsNode, '-e', add);
    return 'start.mjs';
  },
};

test.skipIf(why).each(Object.entries(ways))(
  `%s adds Quazel to the start menu, and has its files and links open there${why}`,
  async (_name, add) => {
    const program = await add();
    // Wine asks for the machine's file types only, and Windows for the user's too.
    await windows.run('reg', 'copy', 'HKCU\\Software\\Classes', 'HKLM\\Software\\Classes', '/s', '/f');
    const menu = `C:\\users\\${userInfo().username}\\AppData\\Roaming\\Microsoft\\Windows\\Start Menu\\Programs`;
    const file = 'C:\\My plan.wire';
    const link = 'quazel://board/a?b=c&d';
    await writeFile(join(windows.drive, 'My plan.wire'), '');
    // The first line is the path of the started script, the others are its arguments. As long as
    // the file is missing this answers [''], which no round expects, so polling goes on.
    const startedWith = async () => {
      const [started = '', ...given] = (await readFile(join(windows.drive, 'told'), 'utf8').catch(() => '')).trim().split('\n');
      return [win32.basename(started), ...given];
    };
    // The first word of a row is opened, the rest is what the program must receive: nothing for
    // the menu entry, the file or the link itself for the others. The file told stays between
    // rounds, but each round expects a different list, so an old answer cannot pass for a new one.
    for (const [opened, ...given] of [[`${menu}\\Quazel.lnk`], [file, file], [link, link]] as const) {
      await windows.run('start', opened);
      await expect.poll(startedWith).toEqual([program, ...given]);
    }
  },
);

/** Makes an account, and a screen for a phone on the first project. */
async function startWireframe(app: Application): Promise<Page> {
  const page = await app.page('signup');
  await page.getByLabel('First name').fill('Ada');
  await page.getByLabel('Email').fill('ada@example.com');
  await page.getByLabel('Password').fill('correct horse');
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'Continue' }).click();
  await page.getByRole('button', { name: 'Wireframe Screens that can be played' }).click();
  await page.getByRole('button', { name: 'Phone 390 × 844' }).click();
  await expect.poll(() => page.getByLabel('W', { exact: true }).inputValue()).toBe('390');
  return page;
}
