import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { chromium } from 'playwright';
import { createServer, runnerImport } from 'vite';
import { drawingData } from './drawing-data.mjs';

const root = join(import.meta.dirname, '..');
// Libraries then come as in the built application, without the checks that are meant for those who write with them.
process.env.NODE_ENV = 'production';
const isQuiet = { configFile: /** @type {const} */ (false), logLevel: /** @type {const} */ ('error') };

/** @typedef {(benchmark: import('../bench/benchmark.ts').Benchmark) => Promise<{ ratio: number, limit: number }>} Measure */

/**
 * Prints `name ratio limit` for each benchmark file; answers whether all ratios are within their limits.
 * @param {string[]} files
 * @param {boolean} isTrial every side runs once, which says whether it runs at all
 */
export async function measureAll(files, isTrial) {
  const measure = isTrial ? tryOnce : compare;
  let areGood = true;
  for (const file of files) {
    const { ratio, limit } = await (file.endsWith('.page.ts') ? measureInPage(file, measure) : measureHere(file, measure));
    console.log(`${basename(file).split('.')[0]} ${ratio.toFixed(2)} ${limit}`);
    areGood &&= ratio <= limit;
  }
  return areGood;
}

/**
 * @param {string} file
 * @param {Measure} measure
 */
async function measureHere(file, measure) {
  const { module } = /** @type {{ module: { default: import('../bench/benchmark.ts').Benchmark } }} */ (await runnerImport(file, isQuiet));
  const benchmark = module.default;
  try {
    return await measure(benchmark);
  } finally {
    await benchmark.tearDown?.();
  }
}

/**
 * Runs a benchmark in a page of the application's own Chromium, at the origin of our pages and with a service of its own.
 * @param {string} file
 * @param {Measure} measure
 */
async function measureInPage(file, measure) {
  const cacheDir = join(root, '.cache', 'bench');
  const optimizeDeps = { entries: ['bench/*.page.ts'] };
  const listen = { host: '127.0.0.1', port: 0, hmr: /** @type {const} */ (false), watch: null };
  const server = await createServer({ ...isQuiet, root, cacheDir, plugins: [drawingData()], optimizeDeps, server: listen });
  await server.listen();
  const names = `--host-resolver-rules=MAP app.localhost:80 ${new URL(server.resolvedUrls?.local[0] ?? '').host}`;
  const browser = await chromium.launch({ executablePath: process.env.QZ_BROWSER, args: [names] });
  const service = await startService();
  try {
    const page = await browser.newPage();
    await page.goto(`http://app.localhost/bench/page.html?service=${service.url}`);
    const benchmark = await page.evaluateHandle((address) => import(address).then((module) => module.default), `/bench/${basename(file)}`);
    return await benchmark.evaluate(measure);
  } finally {
    await service.end();
    await browser.close();
    await server.close();
  }
}

async function startService() {
  const data = await mkdtemp(join(tmpdir(), 'quazel-bench-'));
  const env = { ...process.env, QZ_SERVICE_PORT: '0', QZ_DATA: data };
  const service = spawn(process.execPath, [join(process.env.QZ_BUILD ?? '', 'node', 'service.js'), '--child'], {
    env,
    stdio: ['pipe', 'pipe', 'inherit'],
  });
  const [line] = await once(service.stdout, 'data');
  const end = async () => {
    service.kill();
    await once(service, 'exit');
    await rm(data, { recursive: true });
  };
  return { url: JSON.parse(line).url, end };
}

/**
 * The median ratio of pairs that run one right after the other, so that a busy machine slows both. A page is given this function: one that is
 * asked for each run from here goes cold in between, which costs the larger side more, and each time differently.
 * @type {Measure}
 */
async function compare(benchmark) {
  const { limit, pairs = 9 } = benchmark;
  // The first run of each side fills caches.
  await benchmark.ours();
  await benchmark.bare();
  const ratios = [];
  for (let pair = 0; pair < pairs; pair++) ratios.push((await benchmark.ours()) / (await benchmark.bare()));
  return { limit, ratio: ratios.sort((left, right) => left - right)[pairs >> 1] ?? 0 };
}

/** @type {Measure} */
async function tryOnce(benchmark) {
  await benchmark.ours();
  await benchmark.bare();
  return { limit: benchmark.limit, ratio: 0 };
}
