import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readdirSync, renameSync, rmSync, statSync, utimesSync } from 'node:fs';
import { join } from 'node:path';

const root = join(import.meta.dirname, '..');
const out = join(root, 'out');
const sources = [
  'app',
  'bridge',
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
  // These settings are built in.
  const given = Object.entries(process.env).flatMap(([name, value]) => (name.startsWith('VITE_') ? `${name}=${value}` : []));
  const files = listByProgram() ?? sources.flatMap(list);
  return createHash('sha256')
    .update([...given, ...files].sort().join('\n'))
    .digest('hex')
    .slice(0, 16);
}

/** The same list in half the time, where the system has the program for it and no source is missing. */
function listByProgram() {
  const options = ['-type', 'f', '-not', '-name', '*.test.ts', '-printf', '%p %s %T@\\n'];
  const { status, stdout } = spawnSync('find', [...sources, ...options], { cwd: root, encoding: 'utf8', maxBuffer: 2 ** 26 });
  return status === 0 ? stdout.split('\n') : undefined;
}

/** @param {string} path @returns {string[]} */
function list(path) {
  const file = statSync(join(root, path), { throwIfNoEntry: false });
  if (file?.isDirectory())
    return readdirSync(join(root, path)).flatMap((name) => (name.endsWith('.test.ts') ? [] : list(`${path}/${name}`)));
  return [`${path} ${file?.size} ${file?.mtimeMs}`];
}

function removeOldBuilds() {
  const anHourAgo = Date.now() - 3_600_000;
  for (const name of readdirSync(out)) {
    const folder = join(out, name);
    if (statSync(folder).mtimeMs < anHourAgo) rmSync(folder, { recursive: true, force: true });
  }
}
