// Runs before any package is installed: only Node's own modules here.
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { findBrowser } from './browser.mjs';
import { findBuild, finishBuild } from './builds.mjs';

const root = join(import.meta.dirname, '..');

/** Does what is still missing before the application can run; answers the folder of the built pages and programs. */
export async function setUp() {
  if (!hasPackages()) run('Installing packages', 'npm', ['install', '--no-audit', '--no-fund', '--loglevel=error']);
  process.env.QZ_BROWSER = findBrowser() ?? installBrowser();
  const build = findBuild();
  if (!build.isFinished) {
    console.log('Building the application');
    await Promise.all([
      bundle('vite.config.ts', join(build.workFolder, 'pages')),
      bundle('vite.node.config.ts', join(build.workFolder, 'node')),
    ]);
    arrange(build.workFolder);
    finishBuild(build);
  }
  return build.folder;
}

/** A build names its version, and keeps its images beside the pages: they are updated apart from the code. @param {string} folder */
function arrange(folder) {
  const { name, version, type } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'));
  writeFileSync(join(folder, 'package.json'), JSON.stringify({ name, version, type }));
  mkdirSync(join(folder, 'pages', 'images'), { recursive: true });
  renameSync(join(folder, 'pages', 'images'), join(folder, 'images'));
}

/** True when the installed packages are those of the lock file; ones for other systems may be missing. */
function hasPackages() {
  const installed = join(root, 'node_modules', '.package-lock.json');
  if (!existsSync(installed)) return false;
  const { packages } = JSON.parse(readFileSync(installed, 'utf8'));
  const wanted = Object.entries(JSON.parse(readFileSync(join(root, 'package-lock.json'), 'utf8')).packages);
  return wanted.every(([path, { version, optional }]) => !path || (packages[path]?.version ?? (optional && version)) === version);
}

function installBrowser() {
  const options = ['install', '--yes', '--no-install-recommends', 'chromium'];
  if (process.getuid?.() !== 0 || !existsSync('/usr/bin/apt-get')) {
    fail(`There is no Chromium here. Install one, on Debian with "sudo apt-get ${options.join(' ')}", or name it in QZ_BROWSER.`);
  }
  run('Installing Chromium', 'apt-get', ['update', '--quiet']);
  run('', 'apt-get', options);
  return findBrowser();
}

/** @param {string} config @param {string} folder */
async function bundle(config, folder) {
  const vite = join(root, 'node_modules', 'vite', 'bin', 'vite.js');
  // Each build has a folder of its own, so that several may run at once.
  const options = ['build', '--config', config, '--outDir', folder, '--emptyOutDir', '--logLevel', 'warn', '--bypass-lock'];
  // A build that a test starts is the one that the user runs.
  const env = { ...process.env, NODE_ENV: 'production' };
  const [code] = await once(spawn(process.execPath, [vite, ...options], { cwd: root, stdio: 'inherit', env }), 'exit');
  if (code) fail(`The application cannot be built with ${config}.`);
}

/** @param {string} what @param {string} program @param {string[]} options */
function run(what, program, options) {
  if (what) console.log(what);
  const { status } = spawnSync(program, options, { cwd: root, stdio: 'inherit' });
  if (status !== 0) fail(`"${program} ${options.join(' ')}" has failed.`);
}

/** @param {string} reason @returns {never} */
function fail(reason) {
  console.error(reason);
  process.exit(1);
}
