// Runs before any package is installed: only Node's own modules here.
import { existsSync } from 'node:fs';
import { run } from './progress.mjs';

/** Installs Debian's `packages`; where that is not ours to do, the error says what the user must do.
 * @param {string[]} packages @param {(command: string) => string} advise */
export async function installSystemPackages(packages, advise) {
  const options = ['install', '--yes', '--no-install-recommends', ...packages];
  if (process.getuid?.() !== 0 || !existsSync('/usr/bin/apt-get')) throw new Error(advise(`sudo apt-get ${options.join(' ')}`));
  await run('apt-get', ['update', '--quiet']);
  await run('apt-get', ['-o', 'DPkg::Lock::Timeout=300', ...options], { env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } });
}
