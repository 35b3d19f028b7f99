import './node-version.mjs';
import { execFile } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, renameSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const root = join(import.meta.dirname, '..');
const out = join(root, 'out');
/** The folders of the sources, in groups that are looked through side by side; most files are pages. */
const sources = [
  ['pages'],
  [
    ...['app', 'bridge', 'contract', 'service'],
    ...['package.json', 'package-lock.json', 'node_modules/.package-lock.json'],
    ...[
      'vite.config.ts',
      'vite.node.config.ts',
      'scripts/start-chunks.mjs',
      'scripts/runs-ahead.mjs',
      'scripts/links-first.mjs',
      'scripts/first-frame.mjs',
    ],
  ],
];

/**
 * The build of the sources as they are now. Each state of them has a folder of its own: a running application keeps its files,
 * and programs that build at the same time do not disturb each other.
 */
export async function findBuild() {
  const folder = join(out, await fingerprint());
  const isFinished = existsSync(folder);
  if (isFinished) utimesSync(folder, new Date(), new Date());
  return { folder, isFinished, workFolder: `${folder}-${process.pid}` };
}

/** The one that ran last, nearly always the right one for the next start too; undefined before the first. */
export function findLastBuild() {
  const folders = existsSync(out) ? readdirSync(out).map((name) => join(out, name)) : [];
  return folders
    .map((folder) => ({ folder, time: statSync(folder, { throwIfNoEntry: false })?.mtimeMs ?? 0 }))
    .sort((one, other) => other.time - one.time)[0]?.folder;
}

/** @param {Awaited<ReturnType<typeof findBuild>>} build */
export function finishBuild({ folder, workFolder }) {
  // Somebody else may have finished the same build a moment ago.
  if (existsSync(folder)) rmSync(workFolder, { recursive: true });
  else renameSync(workFolder, folder);
  removeOldBuilds();
}

/** Keeps a build for as long as this process runs: its windows go on loading files of it. @param {string} folder */
export function holdBuild(folder) {
  const mark = join(folder, holders, String(process.pid));
  mkdirSync(join(folder, holders), { recursive: true });
  writeFileSync(mark, '');
  process.once('exit', () => rmSync(mark, { force: true }));
}

/** The folder of a build in which each process that runs it has a file with its id. */
const holders = 'held-by';

/** @param {string} folder */
function isHeld(folder) {
  const ids = existsSync(join(folder, holders)) ? readdirSync(join(folder, holders)) : [];
  return ids.some((id) => {
    try {
      return process.kill(Number(id), 0);
    } catch (error) {
      // It is there, and somebody else's.
      return /** @type {NodeJS.ErrnoException} */ (error).code === 'EPERM';
    }
  });
}

/** Names the sources' state by their sizes and times: reading them all would slow every start down. */
async function fingerprint() {
  const lists = Promise.all(sources.map(listFiles));
  // These settings are built in.
  const given = Object.entries(process.env).flatMap(([name, value]) => (name.startsWith('VITE_') ? `${name}=${value}` : []));
  // Loads meanwhile.
  const { createHash } = await import('node:crypto');
  const hash = createHash('sha256').update(given.sort().join('\n'));
  // A folder whose files stay the same names them in the same order.
  for (const list of await lists) hash.update(list);
  return hash.digest('hex').slice(0, 16);
}

/**
 * Lists the files by the system's own program, where it has one and no source is missing: that takes half the time, and runs beside our
 * other work.
 * @param {string[]} paths
 * @returns {Promise<Buffer | string>}
 */
function listFiles(paths) {
  const options = ['-type', 'f', '-not', '-name', '*.test.ts', '-not', '-name', 'README.md', '-printf', '%p %s %T@\\n'];
  // Windows has another program of this name.
  if (process.platform === 'win32') return Promise.resolve(paths.flatMap(list).join('\n'));
  return new Promise((resolve) => {
    execFile('find', [...paths, ...options], { cwd: root, encoding: 'buffer', maxBuffer: 2 ** 26 }, (error, files) =>
      resolve(error ? paths.flatMap(list).join('\n') : files),
    );
  });
}

/** @param {string} path @returns {string[]} */
function list(path) {
  const file = statSync(join(root, path), { throwIfNoEntry: false });
  if (file?.isDirectory())
    return readdirSync(join(root, path)).flatMap((name) => (/\.test\.ts$|^README\.md$/.test(name) ? [] : list(`${path}/${name}`)));
  return [`${path} ${file?.size} ${file?.mtimeMs}`];
}

/** Only the store build brings its icons, shapes and illustrations along. @param {string} folder */
export function lacksLibrary(folder) {
  return !!(process.env.QZ_ISMAS || process.env.VITE_ISMAS) && !existsSync(join(folder, 'images', 'library'));
}

function removeOldBuilds() {
  const anHourAgo = Date.now() - 3_600_000;
  for (const name of readdirSync(out)) {
    const folder = join(out, name);
    // Another build may have just put its folder in place.
    const built = statSync(folder, { throwIfNoEntry: false })?.mtimeMs ?? Date.now();
    if (built < anHourAgo && !isHeld(folder)) rmSync(folder, { recursive: true, force: true });
  }
}
