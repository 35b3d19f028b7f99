// Runs before any package is installed: only Node's own modules here.
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { delimiter, dirname, join } from 'node:path';
import { browserAdvice, findBrowser } from './browser.mjs';
import { findBuild, finishBuild, lacksLibrary } from './builds.mjs';
import { adviseOn } from './install-advice.mjs';
import { run, step } from './progress.mjs';
import { installSystemPackages } from './system-packages.mjs';
import { tellProblem } from './tell-problem.mjs';

const root = join(import.meta.dirname, '..');
const packages = join(root, 'node_modules');
const installedList = join(packages, '.package-lock.json');
/** Lies there for as long as packages are installed. */
const unfinishedMark = join(packages, '.unfinished');

const endings = ['SIGINT', 'SIGTERM', 'SIGHUP'];

/** Does what is still missing before the application can run; answers the folder of the built pages and programs. */
export async function install() {
  let build = await findBuild();
  const missing = [
    // First what may be for the user to do.
    ...(findBrowser() ? [] : [{ what: 'Installing Chromium', work: installBrowser }]),
    // A finished build was made of the very packages that are here.
    ...(build.isFinished || hasPackages() ? [] : [{ what: 'Downloading packages', work: installPackages }]),
  ];
  if (missing.length > 0) console.log('Quazel is being set up, once. This usually takes one to three minutes.');
  try {
    for (const [index, { what, work }] of missing.entries()) await step(`${what} (${index + 1} of ${missing.length + 1})`, work);
    process.env.QZ_BROWSER = findBrowser();
    if (missing.length > 0) build = await findBuild();
    if (build.isFinished) return await withLibrary(build.folder);
    const count = missing.length > 0 ? ` (${missing.length + 1} of ${missing.length + 1})` : '';
    const warnings = await step(`Building the application${count}`, () =>
      Promise.all([
        bundle('vite.config.ts', join(build.workFolder, 'pages')),
        bundle('vite.node.config.ts', join(build.workFolder, 'node')),
      ]),
    );
    process.stderr.write(warnings.join(''));
    arrange(build.workFolder);
    finishBuild(build);
    return await withLibrary(build.folder);
  } catch (error) {
    await tellProblem(error instanceof Error ? error.message : String(error));
    process.exit(1);
  }
}

/** @param {string} folder */
async function withLibrary(folder) {
  if (lacksLibrary(folder)) {
    const library = join(folder, 'images', 'library');
    await step('Writing the libraries', () => run(process.execPath, [join(folder, 'node', 'write-library.js'), library]));
  }
  return folder;
}

/**
 * A build names its version, whose last number is the minute in which it was made: an older one hears of a newer one. It keeps its images
 * beside the pages, as they are updated apart from the code.
 * @param {string} folder
 */
function arrange(folder) {
  const { name, version, type } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'));
  const minute = new Date().toISOString().replaceAll(/\D/g, '').slice(0, 12);
  writeFileSync(join(folder, 'package.json'), JSON.stringify({ name, version: version.replace(/\d+$/, minute), type }));
  mkdirSync(join(folder, 'pages', 'images'), { recursive: true });
  renameSync(join(folder, 'pages', 'images'), join(folder, 'images'));
}

/** True when the installed packages are those of the lock file; ones for other systems may be missing. */
function hasPackages() {
  if (isHalfInstalled()) return false;
  const installed = readPackages(installedList);
  return wanted().every(([path, { version, optional }]) => (installed[path]?.version ?? (optional && version)) === version);
}

/** npm takes for whole what it has listed, and each package that has a folder: what an interruption has left would never work. */
function isHalfInstalled() {
  if (!existsSync(installedList) || existsSync(unfinishedMark)) return true;
  const installed = readPackages(installedList);
  const lacksFiles = (/** @type {string} */ path, programs = {}) =>
    ['package.json', ...Object.values(programs)].some((file) => !existsSync(join(root, path, file)));
  return wanted().some(([path, { version, bin }]) => installed[path]?.version === version && lacksFiles(path, bin));
}

const wanted = () => Object.entries(readPackages(join(root, 'package-lock.json'))).filter(([path]) => path);

/** @param {string} list @returns {Record<string, { version: string, optional?: boolean, bin?: Record<string, string> }>} */
const readPackages = (list) => JSON.parse(readFileSync(list, 'utf8')).packages;

async function installPackages() {
  if (isHalfInstalled()) rmSync(packages, { recursive: true, force: true });
  mkdirSync(packages, { recursive: true });
  writeFileSync(unfinishedMark, '');
  const interruption = new AbortController();
  const stop = () => {
    interruption.abort();
    process.exit(130);
  };
  // By itself npm would go on for a while, and take away what the next start installs.
  for (const signal of endings) process.on(signal, stop);
  const options = ['--no-audit', '--no-fund', '--loglevel=error', '--fetch-retry-mintimeout=2000', '--fetch-retry-maxtimeout=10000'];
  try {
    // A program that the desktop has started may not find npm, which lies beside Node.
    const env = { ...process.env, PATH: [process.env.PATH, dirname(process.execPath)].join(delimiter) };
    const command = ['npm', 'install', ...options];
    // On Windows npm is a script, which only a shell can start. It takes the command as one text.
    const isScript = process.platform === 'win32';
    const [program = '', ...given] = isScript ? [command.join(' ')] : command;
    await run(program, given, { cwd: root, env, shell: isScript, signal: interruption.signal, killSignal: 'SIGKILL' });
  } catch (error) {
    // After a failure npm has put back what was there; killed, it could not.
    if (!(/** @type {Error} */ (error).cause)) rmSync(unfinishedMark, { force: true });
    throw new Error(adviseOn(/** @type {Error} */ (error).message));
  } finally {
    for (const signal of endings) process.off(signal, stop);
  }
  rmSync(unfinishedMark);
}

async function installBrowser() {
  if (process.platform !== 'linux') throw new Error(browserAdvice);
  return installSystemPackages(
    ['chromium'],
    (command) => `There is no Chromium here. Install one, on Debian with "${command}", or name it in QZ_BROWSER.`,
  );
}

/** Answers its warnings. @param {string} config @param {string} folder */
function bundle(config, folder) {
  const vite = join(root, 'node_modules', 'vite', 'bin', 'vite.js');
  // Each build has a folder of its own, so that several may run at once.
  const options = ['build', '--config', config, '--outDir', folder, '--emptyOutDir', '--logLevel', 'warn', '--bypass-lock'];
  // A build that a test starts is the one that the user runs.
  return run(process.execPath, [vite, ...options], { cwd: root, env: { ...process.env, NODE_ENV: 'production' } });
}
