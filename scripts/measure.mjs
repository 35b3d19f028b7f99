import { fork, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { runnerImport } from 'vite';
import { buildPage, openBuilt } from './open-built.mjs';

/** @typedef {import('../bench/benchmark.ts').Benchmark} Benchmark */
/** @typedef {{ run<Result>(file: string, measure: (benchmark: Benchmark) => Promise<Result>): Promise<Result>, close(): Promise<void> }} Stage */

/** In which the benchmarks of pages run. */
const pageFile = 'bench/page.html';
const nameOf = (/** @type {string} */ file) => basename(file).split('.')[0] ?? '';
const isForPage = (/** @type {string} */ file) => file.endsWith('.page.ts');

/**
 * Prints `name ratio limit` for each benchmark file; answers whether all ratios are within their limits. Each has a process, a browser and a
 * service of its own: what others leave in their memory would count with it. One that fails says why, and the others go on.
 * @param {string[]} files
 */
export async function measureAll(files) {
  const pages = await mkdtemp(join(tmpdir(), 'quazel-page-'));
  let areGood = true;
  try {
    if (files.some(isForPage)) await buildPage(pageFile, pages);
    for (const file of files) {
      const [code] = await once(fork(join(import.meta.dirname, 'measure-one.mjs'), [file, pages]), 'exit');
      // It was killed, as where the memory is full, and has said nothing.
      if (code === null) console.log(`${nameOf(file)} failed`);
      areGood &&= code === 0;
    }
  } finally {
    await rm(pages, { recursive: true });
  }
  return areGood;
}

/**
 * Answers whether the ratio is within its limit.
 * @param {string} file
 * @param {string} pages the folder into which the pages of benchmarks are built
 */
export async function measureOne(file, pages) {
  /** @type {Stage | undefined} */
  let stage;
  try {
    stage = await openStage([file], pages);
    const { ratio, limit } = await stage.run(file, compare);
    console.log(`${nameOf(file)} ${ratio.toFixed(2)} ${limit}`);
    return ratio <= limit;
  } catch (error) {
    console.error(error);
    console.log(`${nameOf(file)} failed`);
    return false;
  } finally {
    await stage?.close();
  }
}

/**
 * Opens what these benchmarks run in: this process, or pages of the application's own Chromium, at the origin of our pages.
 * @param {string[]} files
 * @param {string} [built] the folder into which their pages are built already
 * @returns {Promise<Stage>}
 */
export async function openStage(files, built) {
  // Libraries then come as in the built application, without the checks that are meant for those who write with them.
  process.env.NODE_ENV = 'production';
  const pages = files.some(isForPage) ? await openPages(built) : undefined;
  return {
    run: (file, measure) => (pages && isForPage(file) ? pages.run(file, measure) : runHere(file, measure)),
    close: async () => pages?.close(),
  };
}

/** @type {Stage['run']} */
async function runHere(file, measure) {
  const { module } = /** @type {{ module: { default: Benchmark } }} */ (await runnerImport(file, { configFile: false, logLevel: 'error' }));
  const benchmark = module.default;
  try {
    return await measure(benchmark);
  } finally {
    await benchmark.tearDown?.();
  }
}

/** @param {string} [built] @returns {Promise<Stage>} */
async function openPages(built) {
  const { browser, close } = await openBuilt(pageFile, built);
  const service = await startService();
  const open = async () => {
    const page = await (await browser.newContext()).newPage();
    if (isTrial()) await page.addInitScript(() => Object.assign(globalThis, { isTrial: true }));
    await page.goto(`http://app.localhost/bench/page.html?service=${service.url}`);
    return page;
  };
  /** @type {import('playwright').Page | undefined} */
  let used;
  /** @type {Stage['run']} */
  const run = async (file, measure) => {
    const page = used ?? (await open());
    const isFresh = page !== used;
    used = undefined;
    try {
      const benchmark = await page.evaluateHandle((file) => globalThis.openBenchmark(file), basename(file));
      const result = await benchmark.evaluate(measure);
      if (isTrial()) {
        await benchmark.evaluate((benchmark) => benchmark.tearDown?.());
        await page.evaluate(() => document.body.replaceChildren());
        // The next is only seen to run, too. To load our modules anew takes longer than most of them.
        used = page;
      }
      return result;
    } catch (error) {
      // What others have left there may be in its way.
      if (isFresh) throw error;
      return run(file, measure);
    } finally {
      if (page !== used) await page.context().close();
    }
  };
  return {
    run,
    async close() {
      await service.end();
      await close();
    },
  };
}

const isTrial = () => 'isTrial' in globalThis;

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
 * asked for each run from here goes cold in between, which costs the larger side more, and each time differently. Where the pairs differ much, it
 * takes more of them, until the median is known to a tenth or 20 seconds are over.
 * @param {Benchmark} benchmark
 */
async function compare(benchmark) {
  const { limit, pairs = 9 } = benchmark;
  // The first runs fill caches and wait for the compiler, a short one many times: on few cores, it would be the compiler that is measured.
  const start = performance.now();
  do {
    await benchmark.ours();
    await benchmark.bare();
  } while (performance.now() - start < 1000);
  /** @type {number[]} */
  const ratios = [];
  const known = () => {
    ratios.sort((left, right) => left - right);
    // In nine of ten cases, the median of endless runs lies between these two.
    const [half, around] = [ratios.length / 2, 0.82 * Math.sqrt(ratios.length)];
    const [low = 0, ratio = 0, high = 0] = [half - around, half, half + around].map((at) => ratios[Math.floor(at)]);
    return { ratio, isSettled: high - low <= ratio / 10 };
  };
  const begun = performance.now();
  do ratios.push((await benchmark.ours()) / (await benchmark.bare()));
  while (ratios.length < pairs || (!known().isSettled && performance.now() - begun < 20_000));
  return { limit, ratio: known().ratio };
}
