/*
 * Runs the real start script in throwaway clones, to see how the set-up behaves when packages
 * cannot be downloaded, when it is interrupted, and when it finds half-installed ones. Each clone
 * asks a registry on this computer, so that a test decides how far npm gets.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';

const root = join(import.meta.dirname, '..');

const read = (name: string) => JSON.parse(readFileSync(join(root, name), 'utf8'));
const { version, bin } = read('package-lock.json').packages['node_modules/vite'];

/** A fresh clone, whose packages are to come from this address. It needs a single one: npm reads a thousand for a minute on a busy machine. */
function clone(registry: string) {
  const folder = mkdtempSync(join(tmpdir(), 'quazel-clone-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
  cpSync(join(root, 'scripts'), join(folder, 'scripts'), { recursive: true });
  const write = (name: string, content: object) => writeFileSync(join(folder, name), JSON.stringify(content));
  const own = { ...read('package.json'), dependencies: { vite: version }, devDependencies: {}, overrides: {} };
  write('package.json', own);
  // Version and programs are the true ones of the lock file, as the set-up compares both with what
  // lies in the folder.
  write('package-lock.json', { ...read('package-lock.json'), packages: { '': own, 'node_modules/vite': { version, bin } } });
  // Without retries npm gives up at the first refused connection. The named browser merely has to
  // exist.
  const env = {
    ...process.env,
    QZ_BROWSER: process.execPath,
    npm_config_registry: registry,
    npm_config_cache: join(folder, 'cache'),
    npm_config_fetch_retries: '0',
  };
  const start = () => {
    const process = spawn('node', ['scripts/start.mjs'], { cwd: folder, env, stdio: ['ignore', 'pipe', 'pipe'] });
    // Unlike "exit", "close" waits for the output streams to end, so the text is complete once
    // this resolves.
    const ended = once(process, 'close').then(([code]) => code);
    let output = '';
    for (const stream of [process.stdout, process.stderr]) stream.on('data', (text) => (output += text));
    return { process, ended, output: () => output };
  };
  return { packages: join(folder, 'node_modules'), start };
}

test('where no packages can be had, one sentence says what helps', async () => {
  const { start } = clone('http://127.0.0.1:9/');
  const { ended, output } = start();
  expect(await ended).toBe(1);
  expect(output()).toContain('Is this computer online?');
  // The advice takes the place of npm's own output.
  expect(output()).not.toContain('npm error');
});

test('an interrupted installation takes npm along, and the next start begins anew', async () => {
  let asked = () => {};
  const isAsked = new Promise<void>((resolve) => (asked = resolve));
  // This registry never answers.
  const registry = createServer(() => asked());
  await new Promise<void>((resolve) => registry.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => registry.close() && registry.closeAllConnections());
  const { packages, start } = clone(`http://127.0.0.1:${(registry.address() as AddressInfo).port}/`);
  const first = start();
  // Once npm has asked, the set-up's signal handlers are in place. An earlier signal would end the
  // process without the code 130.
  await isAsked;
  const connections = () => new Promise((resolve) => registry.getConnections((_error, count) => resolve(count)));
  first.process.kill('SIGINT');
  expect(await first.ended).toBe(130);
  // An npm that lived on would keep its unanswered request open.
  await expect.poll(connections).toBe(0);

  // A package that has a folder is whole, as npm sees it.
  const half = join(packages, 'vite');
  mkdirSync(half, { recursive: true });
  writeFileSync(join(half, 'package.json'), '{"name":"vite","version":"8.4.6"}');
  const second = start();
  // The mark left by the interruption has the whole folder removed before npm runs again.
  await expect.poll(() => existsSync(half)).toBe(false);
  second.process.kill('SIGINT');
  // The exit code stays unchecked here, as the signal may come before the handlers.
  await second.ended;
});

test('packages that npm lists, and that lack files all the same, are installed anew', async () => {
  const { packages, start } = clone('http://127.0.0.1:9/');
  const half = join(packages, 'vite');
  mkdirSync(half, { recursive: true });
  writeFileSync(join(half, 'package.json'), JSON.stringify({ name: 'vite', version }));
  // List and version agree and no mark lies there, so just the missing program file of the package
  // gives it away.
  writeFileSync(join(packages, '.package-lock.json'), JSON.stringify({ packages: { 'node_modules/vite': { version } } }));
  const { process, ended } = start();
  await expect.poll(() => existsSync(half)).toBe(false);
  process.kill('SIGINT');
  await ended;
});
