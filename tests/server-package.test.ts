/*
 * Builds the server package, unpacks it into a temporary folder and lets the Node.js inside it
 * look for the packages that the configuration and the service sources name.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import config from '../vite.node.config.ts';

const sources = import.meta.glob<string>('../service/**/*.ts', { query: '?raw', import: 'default', eager: true });

/** The packages that only the application needs, and those that are named so that nobody loads them. */
const needless = ['@fastify/ajv-compiler', '@fastify/fast-json-stringify-compiler', '@napi-rs/keyring'];

test('the package for a server has every package that the service loads, and no browser', () => {
  const folder = mkdtempSync(join(tmpdir(), 'quazel-package-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = join(folder, 'server.tar');
  execFileSync(process.execPath, [join(import.meta.dirname, '..', 'scripts', 'server.mjs'), file]);
  execFileSync('tar', ['-xf', file, '-C', folder]);
  rmSync(file);
  const loaded = [config.ssr?.external ?? []].flat().filter((name) => !needless.includes(String(name)));
  const named = Object.values(sources).flatMap((source) => [...source.matchAll(/packageFile\(['"`]((?:@[\w-]+\/)?[\w-]*)/g)]);
  // Any font or set of icons stands for all.
  const read = named.map(([, name = '']) => ({ '@fontsource/': '@fontsource/inter', '@iconify-json/': '@iconify-json/ph' })[name] ?? name);
  expect(read).toContain('pdfjs-dist');
  // Prints only what fails to load or is not there, so empty output means success.
  const script = `
    import { existsSync } from 'node:fs';
    for (const name of ${JSON.stringify(loaded)}) await import(name).catch(({ message }) => console.log(name, message));
    for (const name of ${JSON.stringify(read)}) if (!existsSync('node_modules/' + name)) console.log(name);`;
  const root = join(folder, 'quazel');
  // The working folder makes imports resolve from the unpacked `node_modules`, and the empty
  // `PATH` keeps programs of this machine from being found by name.
  const options = { cwd: root, env: { PATH: '' }, encoding: 'utf8' } as const;
  expect(execFileSync(join(root, 'bin', 'node'), ['--input-type=module', '-e', script], options)).toBe('');
});
