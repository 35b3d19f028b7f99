/*
 * Starts the built application, or borrows the one that tests share, and answers the same four
 * things either way: a page, a client for the service, the profile folder and a way to end it. A
 * fresh start spawns the program with a temporary profile, then polls that profile for the port
 * through which Playwright reaches the window.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { chromium } from 'playwright';
import { connectTestClient } from '#service/connectTestClient.ts';
import { measuredSettings } from './start-window.ts';

/**
 * The built application with a fresh profile, before anybody has signed in, or with the service of another one. Figures that are only seen to run
 * go on with one of the tests.
 */
export const startProgram = (serviceUrl?: string) => ('isTrial' in globalThis ? shareProgram(serviceUrl) : startFresh(serviceUrl));

async function shareProgram(serviceUrl?: string) {
  const { shareApplication } = await import('../../tests/harness/share-application.ts');
  const app = await shareApplication(serviceUrl ? { serviceUrl } : {});
  // The shared application goes on after this caller, so ending it here does nothing.
  return { page: await app.page('signin'), service: await app.service(), profile: app.profileFolder, end: async () => {} };
}

async function startFresh(serviceUrl?: string) {
  const profile = await mkdtemp(join(tmpdir(), 'quazel-bench-'));
  const settings = { ...measuredSettings(profile), ...(serviceUrl && { QZ_SERVICE_URL: serviceUrl }) };
  const program = spawn(process.execPath, [join(process.env.QZ_BUILD as string, 'node', 'boot.js')], {
    env: { ...process.env, ...settings },
    stdio: 'ignore',
  });
  const kill = () => program.kill();
  process.once('exit', kill);
  const page = await findPage(program, profile);
  const service = connectTestClient(await page.evaluate(() => Reflect.get(globalThis, 'shared').service.url));
  const end = async () => {
    // Listening begins before the kill, so that the exit can't be missed; the profile is removed
    // only once the process is gone.
    const ended = once(program, 'exit');
    kill();
    await ended;
    process.off('exit', kill);
    await rm(profile, { recursive: true, maxRetries: 5 });
  };
  return { page, service, profile, end };
}

async function findPage(program: ChildProcess, profile: string) {
  while (program.exitCode === null) {
    // As long as there is no port file, the failed read counts as empty text, and another round
    // follows after 50 ms.
    const [port] = (await readFile(join(profile, 'browser', 'DevToolsActivePort'), 'utf8').catch(() => '')).split('\n');
    const connection = port ? await chromium.connectOverCDP(`http://127.0.0.1:${port}`, { noDefaults: true }) : undefined;
    const page = connection?.contexts().flatMap((context) => context.pages())[0];
    if (page) {
      await page.waitForURL(/\/sign(in|up)\.html/);
      return page;
    }
    await connection?.close();
    await wait(50);
  }
  throw new Error('The program ended without a window');
}
