import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build, preview } from 'vite';
import { drawingData } from './drawing-data.mjs';
import { launchBrowser, quietBrowser } from './launch-browser.mjs';
import { usedBy } from './start-chunks.mjs';

const root = join(import.meta.dirname, '..');
const isQuiet = { root, configFile: /** @type {const} */ (false), logLevel: /** @type {const} */ ('error') };

/**
 * Builds a page of tests or benchmarks as our pages are: from its sources each window would fetch thousands of files.
 * @param {string} page its file, from the folder of the project
 * @param {string} outDir
 * @param {RegExp} [together] the sources that come in one file with all that the page starts with, as each file takes milliseconds
 */
export async function buildPage(page, outDir, together) {
  await build({
    ...isQuiet,
    plugins: [drawingData()],
    // A test runner has libraries come as their developers want them, with checks and warnings.
    resolve: { conditions: ['module', 'browser', 'production'] },
    define: { 'process.env.NODE_ENV': '"production"' },
    build: {
      outDir,
      target: 'chrome140',
      minify: false,
      chunkSizeWarningLimit: Number.POSITIVE_INFINITY,
      rolldownOptions: {
        input: join(root, page),
        output: { keepNames: true, ...(together && { codeSplitting: { groups: [{ name: inOneFile(join(root, page), together) }] } }) },
        // What is loaded later would else import from the file of the page, which may wait for just that.
        experimental: { chunkOptimization: false },
      },
    },
  });
}

/**
 * The scripts of the page itself stay apart: they may wait for what comes later, and that imports from the common file.
 * @param {string} page
 * @param {RegExp} others
 * @returns {(id: string, graph: import('vite').Rolldown.ChunkingContext) => string | undefined}
 */
function inOneFile(page, others) {
  /** @type {Set<string> | undefined} */
  let first;
  return (id, graph) => {
    first ??= usedBy(page, graph, false);
    const isOfPage = id === page || graph.getModuleInfo(page)?.importedIds.includes(id);
    return !isOfPage && (first.has(id) || others.test(id)) ? 'together' : undefined;
  };
}

/** Between two programs of one machine, packing takes longer than the way. */
const unpacked = {
  name: 'unpacked',
  /** @param {import('vite').PreviewServer} server */
  configurePreviewServer({ middlewares }) {
    middlewares.use((request, _response, next) => {
      delete request.headers['accept-encoding'];
      next();
    });
  },
};

/** All files are named by their content, and the page itself stays while the browser runs. */
const headers = { 'Cache-Control': 'max-age=86400, immutable' };

/**
 * The application's own Chromium, where a page of tests or benchmarks is at `http://app.localhost/`.
 * @param {string} page its file, from the folder of the project
 * @param {string} [built] the folder that `buildPage` has put it into; without one it is built for this browser alone
 */
export async function openBuilt(page, built) {
  const outDir = built ?? (await mkdtemp(join(tmpdir(), 'quazel-page-')));
  if (!built) await buildPage(page, outDir);
  const server = await preview({ ...isQuiet, plugins: [unpacked], build: { outDir }, preview: { host: '127.0.0.1', port: 0, headers } });
  const names = `--host-resolver-rules=MAP app.localhost:80 ${new URL(server.resolvedUrls?.local[0] ?? '').host}`;
  const browser = await launchBrowser([names], quietBrowser);
  const close = async () => {
    await browser.close();
    await server.close();
    if (!built) await rm(outDir, { recursive: true });
  };
  return { browser, close };
}
