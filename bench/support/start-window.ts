import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { chromium, type Page } from 'playwright';

/** A program that is measured has its own profile and no visible window, and asks no other host for anything. */
export const measuredSettings = (profile: string) => ({
  QZ_PROFILE: profile,
  QZ_HEADLESS: '1',
  QZ_LOCAL_ONLY: '1',
  QZ_DEBUGGING_PORT: '0',
  QZ_TRUSTED_MAIL_DOMAINS: 'example.com',
});

/** "npm start" with a profile of its own. */
export const startQuazel = (profile: string) => {
  const env = { ...process.env, ...measuredSettings(profile) };
  return startWindow(() => spawn(process.execPath, ['scripts/start.mjs'], { env, stdio: 'ignore' }), join(profile, 'browser'));
};

/** The same Chromium with an all but empty page. */
export const startChromium = (profile: string) => {
  const sandbox = process.getuid?.() === 0 ? ['--no-sandbox'] : [];
  const options = ['--headless=new', '--remote-debugging-port=0', `--user-data-dir=${profile}`, ...sandbox, 'data:text/html,.'];
  return startWindow(() => spawn(process.env.QZ_BROWSER as string, options, { stdio: 'ignore' }), profile);
};

/** Answers the time from the beginning of the program to the first painted frame of its window. */
export async function firstPaint({ page, began, end }: Awaited<ReturnType<typeof startWindow>>): Promise<number> {
  // The page knows when it painted, so that our way of asking does not count.
  const painted = await page.waitForFunction(() => {
    const [paint] = performance.getEntriesByName('first-paint');
    return paint && performance.timeOrigin + paint.startTime;
  });
  const time = Number(await painted.jsonValue()) - began;
  await end();
  return time;
}

/** Answers the first window as soon as there is one, and when the program began. */
async function startWindow(start: () => ChildProcess, browserFolder: string) {
  const portFile = join(browserFolder, 'DevToolsActivePort');
  await rm(portFile, { force: true });
  const began = Date.now();
  const program = start();
  const ended = once(program, 'exit');
  const port = await Promise.race([readPort(portFile), ended.then(() => Promise.reject(new Error('The program ended without a window')))]);
  const connection = await chromium.connectOverCDP(`http://127.0.0.1:${port}`, { noDefaults: true });
  const [page] = connection.contexts().flatMap((context) => context.pages()) as [Page];
  const end = async () => {
    await connection.close();
    program.kill();
    await ended;
  };
  return { page, began, end };
}

async function readPort(file: string): Promise<string> {
  for (;;) {
    const [port] = (await readFile(file, 'utf8').catch(() => '')).split('\n');
    if (port) return port;
    await wait(20);
  }
}
