import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { chromium } from 'playwright';
import type { Benchmark } from './benchmark.ts';

const profile = await mkdtemp(join(tmpdir(), 'quazel-bench-'));
const browser = process.env.QZ_BROWSER as string;

/** From the command to the first painted window, against the same Chromium opening an all but empty page. */
export default {
  limit: 1.5,
  ours: () => {
    const settings = { QZ_PROFILE: join(profile, 'ours'), QZ_HEADLESS: '1', QZ_LOCAL_ONLY: '1', QZ_DEBUGGING_PORT: '0' };
    const start = () => spawn(process.execPath, ['scripts/start.mjs'], { env: { ...process.env, ...settings }, stdio: 'ignore' });
    return timeToFirstPaint(start, join(profile, 'ours', 'browser'));
  },
  bare: () => {
    const folder = join(profile, 'bare');
    const sandbox = process.getuid?.() === 0 ? ['--no-sandbox'] : [];
    const options = ['--headless=new', '--remote-debugging-port=0', `--user-data-dir=${folder}`, ...sandbox, 'data:text/html,.'];
    return timeToFirstPaint(() => spawn(browser, options, { stdio: 'ignore' }), folder);
  },
  tearDown: () => rm(profile, { recursive: true, maxRetries: 5 }),
} satisfies Benchmark;

async function timeToFirstPaint(start: () => ChildProcess, browserFolder: string): Promise<number> {
  const portFile = join(browserFolder, 'DevToolsActivePort');
  await rm(portFile, { force: true });
  const began = Date.now();
  const program = start();
  const ended = once(program, 'exit');
  const port = await Promise.race([readPort(portFile), ended.then(() => Promise.reject(new Error('The program ended without a window')))]);
  const connection = await chromium.connectOverCDP(`http://127.0.0.1:${port}`, { noDefaults: true });
  const [page] = connection.contexts().flatMap((context) => context.pages());
  // The page knows when it painted, so that our way of asking does not count.
  const painted = await page?.waitForFunction(() => {
    const [paint] = performance.getEntriesByName('first-paint');
    return paint && performance.timeOrigin + paint.startTime;
  });
  const time = Number(await painted?.jsonValue()) - began;
  await connection.close();
  program.kill();
  await ended;
  return time;
}

async function readPort(file: string): Promise<string> {
  for (;;) {
    const [port] = (await readFile(file, 'utf8').catch(() => '')).split('\n');
    if (port) return port;
    await wait(20);
  }
}
