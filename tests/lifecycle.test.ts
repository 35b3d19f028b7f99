/*
 * Starts real applications and ends, stops or damages their processes to check what remains, what
 * comes back and what the user is told. Processes are found by the profile folder, which sets one
 * application apart from others on the machine. Signals play a large part: SIGKILL ends a process
 * without a chance to tidy up, while SIGSTOP and SIGCONT hold one still to force an order of
 * events. Listeners for an exit are generally set up before the act that causes it, since an event
 * that has passed cannot be awaited.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, mkdtemp, open, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { openNewFile } from './harness/open-file.ts';
import { openProject } from './harness/open-project.ts';
import { processesOf } from './harness/processes.ts';
import { shareApplication } from './harness/share-application.ts';
import { type Application, startApplication } from './harness/start-application.ts';

/**
 * The code is what the main process is expected to exit with. Node reports null when a signal has
 * ended a process, hence null for SIGKILL.
 */
const endings: { what: string; end: (app: Application) => unknown; code: number | null }[] = [
  { what: 'the user closes the last window', code: 0, end: async (app) => (await app.page('signin')).close() },
  { what: 'the main process is killed', code: null, end: (app) => app.process.kill('SIGKILL') },
  {
    what: 'the browser crashes',
    code: 1,
    // Here the browser process is killed and the main process is not, so that one has to notice
    // the loss and end by itself, with an error code.
    end: async (app) => process.kill((await processesOf(app.profileFolder)).browser as number, 'SIGKILL'),
  },
];

test.each(endings)('nothing keeps running after $what', async ({ end, code }) => {
  const app = await startApplication();
  await app.page('signin');
  // Listening has to begin before the end is brought about, or a quick exit would be missed and
  // the wait would not finish.
  const exited = once(app.process, 'exit');
  await end(app);
  expect((await exited)[0]).toBe(code);
  await expect.poll(() => processesOf(app.profileFolder)).toEqual({});
});

test('a service that ends comes back at the same address, which nobody else can take meanwhile', async () => {
  const app = await shareApplication();
  const first = await app.page('signin');
  const address = await first.evaluate(() => Reflect.get(globalThis, 'shared').service.url);
  // Any response counts, whatever its status. While nothing answers, the call rejects, and the
  // poll at the end of the test tries again.
  const answers = () => fetch(address).then(() => true);
  expect(await answers()).toBe(true);
  const { service } = await processesOf(app.profileFolder);
  await new Promise((resolve) => setTimeout(resolve, 1000));
  process.kill(service as number, 'SIGKILL');
  // With the service just killed, its port must still be taken on both loopback addresses, IPv4
  // and IPv6. If listening succeeded, no error would come and the test would run out of time.
  for (const host of ['127.0.0.1', '::1']) {
    const stranger = createServer().listen({ host, port: Number(new URL(address).port) });
    expect((await once(stranger, 'error'))[0].code).toBe('EADDRINUSE');
  }
  // This already holds while no service runs at all, so the poll for an answer after it is what
  // proves the return.
  await expect.poll(async () => (await processesOf(app.profileFolder)).service).not.toBe(service);
  await expect.poll(answers).toBe(true);
});

test('a further start opens its files in the running application, each once', async () => {
  const app = await startApplication();
  await app.page('signin');
  const files = ['one.wire', 'two.wire'].map((name) => join(app.profileFolder, name));
  for (const file of files) await writeFile(file, '');
  // Each file is handed over twice, in four starts. Every one of these processes has to exit with
  // 0 and without a signal, and in the end two windows show the two files.
  for (const file of [...files, ...files]) {
    const second = app.startAgain([file]);
    expect(await once(second, 'exit')).toEqual([0, null]);
  }
  // Pages that have no file in their address, such as the sign-in page, give null here and are
  // filtered out.
  const openFiles = () => app.pages.map((page) => new URL(page.url()).searchParams.get('file')).filter(Boolean);
  await expect.poll(() => openFiles().sort()).toEqual(files);
});

test('a further start brings the dashboard back when only an editor is left', async () => {
  const app = await startApplication({ signedIn: true });
  const path = join(app.profileFolder, 'Plan.wire');
  const editor = await openNewFile(app, path);
  await (await app.page('dashboard')).close();
  await once(app.startAgain(), 'exit');
  const next = await app.page('dashboard');
  await next.close();
  await editor.waitForFunction(() => qz_main.editorController?.pageloaded);
  // The file is open already, so this start must bring the dashboard back without a second editor,
  // which the count at the end confirms.
  await once(app.startAgain([path]), 'exit');
  await app.page('dashboard');
  expect(app.pages.filter((page) => page.url().includes('editor.html'))).toHaveLength(1);
});

test('a further start brings the dashboard back also when the last one was closed before a busy application had heard that it stood', async () => {
  const app = await startApplication({ signedIn: true });
  const editor = await openNewFile(app, join(app.profileFolder, 'Plan.wire'));
  await (await app.page('dashboard')).close();
  // The application asks each page that stands, and reads the answer together with the end of the window.
  await editor.context().addInitScript(() => {
    const work = () => {
      console.log('busy');
      for (const end = Date.now() + 1500; Date.now() < end; );
    };
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = work;
    addEventListener('DOMContentLoaded', () => port2.postMessage(''));
  });
  const opened = editor.context().waitForEvent('page');
  const started = once(app.startAgain(), 'exit');
  const next = await opened;
  await next.waitForEvent('console', (message) => message.text() === 'busy');
  // By its answer it has asked the page.
  await app.ask(editor, 'signedInUser');
  const id = app.process.pid as number;
  // With the main process halted, the page can finish its work and be closed while nothing of that
  // is read. The evaluation returns when the page is free again, so it has had its turn before it
  // is closed. After SIGCONT the application finds the answer and the end of the window waiting
  // together.
  process.kill(id, 'SIGSTOP');
  await next.evaluate('0');
  await next.close();
  process.kill(id, 'SIGCONT');
  await started;
  await once(app.startAgain(), 'exit');
  await app.page('dashboard');
});

test('a start while the application ends waits for that, runs itself, and names a file that does not exist', async () => {
  const app = await startApplication();
  const ending = app.process;
  // The application ends once it has tried to take this picture.
  await app.ask(await app.page('signin'), 'requestPictures', { project: 'none', company: '', pages: ['none'] });
  ending.kill('SIGTERM');
  // The new process starts while the old one is still ending. It takes the old one's place in
  // `app`, so that the calls below reach the new application, and `ending` keeps the old one for
  // the wait.
  app.process = app.startAgain(['/no/such/plan.wire']);
  await once(ending, 'exit');
  await app.connect();
  await app.page('signin');
  await (await app.page('message-box')).getByText('/no/such/plan.wire').waitFor();
});

test('a damaged database and a service that cannot start are told of in a window, and nobody waits for an answer', async () => {
  const app = await startApplication();
  const folder = join(app.profileFolder, 'service');
  // The service has made its files by the time that it answers.
  await fetch(await app.serviceUrl());
  const { service } = await processesOf(app.profileFolder);
  await new Promise((resolve) => setTimeout(resolve, 1000));
  // The service is halted while its database is overwritten, so it can neither write in between
  // nor react. It is then killed without running again. Opening with `r+` keeps the rest of the
  // file: the first 4096 bytes become zeros and nothing else changes.
  process.kill(service as number, 'SIGSTOP');
  const file = await open(join(folder, 'service.db'), 'r+');
  await file.write(Buffer.alloc(4096));
  await file.close();
  process.kill(service as number, 'SIGKILL');
  const box = await app.page('message-box');
  await box.getByText('Your data was damaged').waitFor();
  await box.getByText(`is kept as ${folder}`).waitFor();

  // The service has made its files by the time that it answers.
  await fetch(await app.serviceUrl());
  // A folder in place of the lock file cannot be opened as a file, and it outlasts the restart, so
  // the service fails at each attempt to start.
  await rm(join(folder, 'lock.db'));
  await mkdir(join(folder, 'lock.db'));
  await app.restart();
  await (await app.page('message-box')).getByText('Local files can still be opened.').waitFor();
  const port = await readFile(join(folder, 'port'), 'utf8');
  // A refused connection gives "fetch failed", whereas the timeout would reject with another
  // message. The test thus tells an immediate refusal from a request that is left hanging.
  await expect(fetch(`http://localhost:${port}/`, { signal: AbortSignal.timeout(10_000) })).rejects.toThrow('fetch failed');
});

/**
 * Each case breaks one thing at the start through settings. The profile in the last one is this
 * test file itself: the path exists but is no folder, so making the folder fails with EEXIST.
 */
const faults: { what: string; settings: Record<string, string>; sentence: string }[] = [
  {
    what: 'no browser',
    settings: { QZ_BROWSER: '/no/such/browser' },
    sentence: 'The browser "/no/such/browser" cannot be started. QZ_BROWSER names another one.',
  },
  {
    what: 'no display',
    settings: { QZ_HEADLESS: '', DISPLAY: '', WAYLAND_DISPLAY: '' },
    sentence: 'There is no display to open a window on. Start the application in a desktop session, or with QZ_HEADLESS=1 without windows.',
  },
  {
    what: 'a profile that is no folder',
    settings: { QZ_PROFILE: import.meta.filename },
    sentence: `The profile folder ${import.meta.filename} cannot be made (EEXIST). QZ_PROFILE names another one.`,
  },
];

test.each(faults)('with $what the application ends with one sentence', async ({ settings, sentence }) => {
  // An Error object is compared by its whole message, where a string would accept any message that
  // contains it. A stack trace or a second sentence would therefore fail the test.
  await expect(startApplication({ settings })).rejects.toThrow(new Error(`The application has ended:\n${sentence}\n`));
});

test('a profile that another browser uses is left alone', async () => {
  const profile = await mkdtemp(join(tmpdir(), 'quazel-used-'));
  const browserFolder = join(profile, 'browser');
  // Stands in for a browser: an idle process that carries the profile folder among its arguments.
  // The `--` keeps Node from reading that argument as an option of its own.
  const other = spawn(process.execPath, ['-e', 'setTimeout(() => {}, 60_000)', '--', `--user-data-dir=${browserFolder}`]);
  onTestFinished(async () => {
    other.kill();
    await rm(profile, { recursive: true });
  });
  await mkdir(browserFolder);
  // The link points at no real file; what matters is its text, which ends in the number of the
  // process that is still alive.
  await symlink(`host-${other.pid}`, join(browserFolder, 'SingletonLock'));
  await expect(startApplication({ settings: { QZ_PROFILE: profile } })).rejects.toThrow('is in use by another browser');
});

test('without a network an editor asks the service itself, which may run on this very machine', async () => {
  const { editor } = await openProject(await shareApplication());
  const answered = editor.waitForResponse((response) => new URL(response.url()).pathname === '/');
  await editor.evaluate(() => {
    // The event alone would leave `navigator.onLine` as it was, so both are changed, as in a real
    // loss of the network.
    Object.defineProperty(navigator, 'onLine', { value: false });
    dispatchEvent(new Event('offline'));
  });
  await answered;
  // Gives the page until the next frame to act on the answer before its state is read.
  await editor.evaluate(() => new Promise(requestAnimationFrame));
  expect(await editor.evaluate(() => qz_main.OFFLINE)).toBe(false);
  await editor.getByRole('button', { name: 'Comment' }).first().waitFor();
});
