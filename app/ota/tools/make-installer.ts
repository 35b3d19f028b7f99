/*
 * Checks that the bundle is stamped and that the Node exists, writes a changed copy of that Node
 * beside the installer to come, lets makensis build from both, and answers the version and digest
 * of the result.
 */
import { spawnSync } from 'node:child_process';
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import type { FeedEntry } from '#contract/main/updates.ts';
import { withoutConsole } from '#scripts/without-console.mjs';
import { readShellVersion } from '../CodeRoot.ts';
import { digestOfFile, isFile } from '../disk.ts';
import { PACK_META_FILE } from '../pack-store.ts';
import { stop } from './command-line.ts';

/** Makes an installer of a bundle and a Node for Windows with `makensis`, and answers what the feed must say of it. */
export async function makeInstaller(
  bundle: string,
  node: string,
  out: string,
): Promise<Pick<FeedEntry, 'version' | 'sha512'> & { file: string }> {
  if (!isFile(join(bundle, PACK_META_FILE))) stop(`${bundle} is no bundle`);
  if (!isFile(node)) stop(`expected file missing: ${node}`);
  const [version, file] = [readShellVersion(bundle), resolve(out, 'Quazel-Desktop.exe')];
  const program = `${file}.node`;
  // The paths are absolute, as makensis works from the folder of its script.
  const given = Object.entries({ BUNDLE: resolve(bundle), NODE: program, VERSION: version, OUT: file });
  mkdirSync(out, { recursive: true });
  writeFileSync(program, withoutConsole(readFileSync(node)));
  const options = ['-V2', '-WX', ...given.map(([name, value]) => `-D${name}=${value}`), join(import.meta.dirname, 'installer.nsi')];
  const { status, error, stderr } = spawnSync('makensis', options, { encoding: 'utf8' });
  // Removed before the status is looked at, so that a failed run of makensis leaves no copy
  // either.
  rmSync(program);
  // If makensis could not start, the status is null and the error tells why; if it ran and failed,
  // stderr does.
  if (status !== 0) stop(`makensis failed: ${error?.message ?? stderr}`);
  return { file, version, sha512: (await digestOfFile(file, 'sha512')).toString('base64') };
}
