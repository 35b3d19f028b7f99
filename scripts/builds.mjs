import { createHash } from 'node:crypto';
import { existsSync, readdirSync, renameSync, rmSync, statSync, utimesSync } from 'node:fs';
import { join } from 'node:path';

const root = join(import.meta.dirname, '..');
const out = join(root, 'out');
const sources = [
  'app',
  'contract',
  'pages',
  'service',
  'package.json',
  'package-lock.json',
  'node_modules/.package-lock.json',
  'vite.config.ts',
  'vite.node.config.ts',
  'scripts/start-chunks.mjs',
];

/**
 * The build of the sources as they are now. Each state of them has a folder of its own: a running application keeps its files,
 * and programs that build at the same time do not disturb each other.
 */
export function findBuild() {
  const folder = join(out, fingerprint());
  const isFinished = existsSync(folder);
  if (isFinished) utimesSync(folder, new Date(), new Date());
  return { folder, isFinished, workFolder: `${folder}-${process.pid}` };
}

/** @param {ReturnType<typeof findBuild>} build */
export function finishBuild({ folder, workFolder }) {
  // Somebody else may have finished the same build a moment ago.
  if (existsSync(folder)) rmSync(workFolder, { recursive: true });
  else renameSync(workFolder, folder);
  removeOldBuilds();
}

/** Names the sources' state by their sizes and times: reading them all would slow every start down. */
function fingerprint() {
  const hash = createHash('sha256');
  // These settings are built in.
  for (const name of Object.keys(process.env).sort()) if (name.startsWith('VITE_')) hash.update(`${name}=${process.env[name]}\n`);
  /** @param {string} path */
  const add = (path) => {
    const file = statSync(path, { throwIfNoEntry: false });
    hash.update(`${path.slice(root.length)} ${file?.size} ${file?.mtimeMs}\n`);
    if (!file?.isDirectory()) return;
    for (const name of readdirSync(path).sort()) if (!name.endsWith('.test.ts')) add(`${path}/${name}`);
  };
  for (const source of sources) add(join(root, source));
  return hash.digest('hex').slice(0, 16);
}

function removeOldBuilds() {
  const anHourAgo = Date.now() - 3_600_000;
  for (const name of readdirSync(out)) {
    const folder = join(out, name);
    if (statSync(folder).mtimeMs < anHourAgo) rmSync(folder, { recursive: true, force: true });
  }
}
