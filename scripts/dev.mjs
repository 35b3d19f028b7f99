import { fork } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer as createPort } from 'node:net';
import { join, relative } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { endWithParent } from './launch.mjs';
import { setUp } from './setup.mjs';

const root = join(import.meta.dirname, '..');
const kept = join(root, '.cache');
const folder = join(kept, 'dev');
/** Written when the service's sources have been built anew. Beside it the service writes its process. */
const mark = join(folder, 'changed');

endWithParent();
await prepareFolder();
const pages = await servePages();
/** @type {import('node:child_process').ChildProcess | undefined} */
let application;
let isRestarting = false;
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => application?.kill('SIGTERM') ?? process.exit());
await buildPrograms();

/** The pages that visitors get, and the pictures, are those of the last whole build. */
async function prepareFolder() {
  const built = await setUp();
  rmSync(folder, { recursive: true, force: true });
  mkdirSync(folder, { recursive: true });
  for (const part of ['images', 'pages', 'package.json']) cpSync(join(built, part), join(folder, part), { recursive: true });
  writeFileSync(mark, '');
}

/** Serves each module of the pages as it is written; windows load anew when one changes. */
async function servePages() {
  const { createServer } = await import('vite');
  const port = await findPort();
  const server = await createServer({
    configFile: join(root, 'vite.config.ts'),
    root: join(root, 'pages'),
    cacheDir: join(kept, 'vite'),
    logLevel: 'warn',
    clearScreen: false,
    // Windows ask for modules at an address of their own, and hear here of changes.
    server: { host: '127.0.0.1', port, strictPort: true, hmr: { host: '127.0.0.1', clientPort: port } },
  });
  await server.listen();
  return { address: `http://127.0.0.1:${port}`, reload: () => server.ws.send({ type: 'full-reload' }) };
}

async function findPort() {
  const server = createPort().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = /** @type {import('node:net').AddressInfo} */ (server.address());
  server.close();
  return port;
}

/** Builds the main process and the service, again whenever one of their sources changes, and starts what has changed anew. */
async function buildPrograms() {
  const { build } = await import('vite');
  // A service that has just started still loads modules of the build before.
  const options = { outDir: join(folder, 'node'), emptyOutDir: false, sourcemap: true, watch: {} };
  const settings = { configFile: join(root, 'vite.node.config.ts'), root, logLevel: /** @type {const} */ ('warn'), clearScreen: false };
  const watcher = /** @type {import('vite').Rolldown.RolldownWatcher} */ (await build({ ...settings, build: options }));
  /** @type {Set<string>} */
  const changed = new Set();
  watcher.on('change', (file) => void changed.add(relative(root, file)));
  watcher.on('event', (event) => {
    if (event.code === 'ERROR') console.error(event.error.message);
    if (event.code !== 'END') return;
    const isOfService = [...changed].every((file) => /^(service|contract)[\\/](?!main[\\/])/.test(file));
    changed.clear();
    if (!application) return start();
    if (isOfService) return renewService();
    restart();
  });
}

/** Has the service start anew, and the windows ask it again. After a fault at its start it stays away until the application starts anew. */
async function renewService() {
  // With `QZ_SERVICE_URL` the application works with another one.
  if (!existsSync(`${mark}-service`)) return;
  const before = findService();
  writeFileSync(mark, '');
  // Between two of them there is none for a moment.
  for (let tries = 0, gone = 0; tries < 100 && gone < 20; tries++) {
    await wait(100);
    const now = findService();
    if (now && now !== before) return pages.reload();
    gone = now ? 0 : gone + 1;
  }
  restart();
}

/** The process of the service; nothing when it has ended. */
function findService() {
  try {
    const service = Number(readFileSync(`${mark}-service`, 'utf8'));
    process.kill(service, 0);
    return service;
  } catch {
    return undefined;
  }
}

function restart() {
  isRestarting = true;
  application?.kill('SIGTERM');
}

function start() {
  const { env } = process;
  const options = `${env.NODE_OPTIONS ?? ''} --enable-source-maps --import ${pathToFileURL(join(import.meta.dirname, 'ends-when-changed.mjs'))}`;
  application = fork(join(folder, 'node', 'boot.js'), process.argv.slice(2), {
    // Its profile lies beside the usual one: the developer's own boards stay as they are.
    env: {
      QZ_PROFILE: join(kept, 'profile'),
      NODE_DEBUG: 'quazel',
      ...env,
      QZ_PAGE_SOURCES: pages.address,
      QZ_CHANGED: mark,
      NODE_OPTIONS: options,
    },
  });
  application.once('exit', (code) => {
    if (!isRestarting) process.exit(code ?? 1);
    isRestarting = false;
    start();
  });
}
