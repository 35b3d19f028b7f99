import { spawnSync } from 'node:child_process';
import { cpSync, existsSync } from 'node:fs';
import { basename, join } from 'node:path';
import { isDir, readJSON, rmrf } from '../disk.ts';
import { stop } from './command-line.ts';

/**
 * The packages with compiled code, which is made for one system. They load only when first used: a release without them would start, and
 * fail later.
 */
const nativePackages = {
  '@photostructure/sqlite': "require('@photostructure/sqlite')",
  sharp: "require('sharp')",
  '@napi-rs/keyring': "require('@napi-rs/keyring')",
};

/** Makes a folder that runs by itself on this kind of system: the build, and the packages that are not only for development. */
export function bundleShell(appDir: string, checkout: string, out: string): void {
  if (existsSync(out)) stop(`refusing to overwrite ${out}`);
  try {
    // The ids of the processes that run this build here are none of the release.
    cpSync(appDir, out, { recursive: true, filter: (file) => basename(file) !== 'held-by' });
    for (const path of runtimePackages(checkout)) {
      const folder = join(checkout, path);
      // The packages inside a package have lines of their own.
      cpSync(folder, join(out, path), { recursive: true, filter: (file) => basename(file) !== 'node_modules' });
    }
    for (const [name, use] of Object.entries(nativePackages)) {
      // Node would also find one in a folder above.
      const loads = isDir(join(out, 'node_modules', name)) && runs(use, out);
      if (!loads) stop(`${name} does not load on ${process.platform}-${process.arch}`);
    }
  } catch (error) {
    rmrf(out);
    throw error;
  }
}

/** The lock file also lists the compiled parts for other systems, which are not installed. */
function runtimePackages(checkout: string): string[] {
  const lock = readJSON(join(checkout, 'package-lock.json')) ?? stop('expected file missing: package-lock.json');
  return Object.entries((lock as { packages: Record<string, { dev?: boolean }> }).packages)
    .filter(([path, { dev }]) => path && !dev && isDir(join(checkout, path)))
    .map(([path]) => path);
}

const runs = (script: string, cwd: string) => spawnSync(process.execPath, ['--input-type=commonjs', '-e', script], { cwd }).status === 0;
