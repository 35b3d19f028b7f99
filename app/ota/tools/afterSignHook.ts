import { execFile } from 'node:child_process';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { isDir } from '../disk.ts';
import { stop } from './command-line.ts';

/** What a packager knows once it has signed the macOS application. */
export interface SignedBuild {
  appOutDir: string;
  packager: { appInfo: { productFilename: string } };
}

/** Runs a program of macOS and answers its output. */
export type RunProgram = (program: string, options: string[]) => Promise<string>;

/** Lets Apple notarize the signed application. Any failure fails the build: macOS would refuse to open the result. @public */
export async function afterSignHook(build: SignedBuild, run: RunProgram = runProgram, env = process.env): Promise<void> {
  console.log('afterSign hook triggered', build);
  const appPath = join(build.appOutDir, `${build.packager.appInfo.productFilename}.app`);
  if (!isDir(appPath)) stop(`Cannot find application at: ${appPath}`);
  const setting = (name: string) => env[name] || stop(`${name} is not set`);
  const bundleId = setting('QZ_BUNDLE_ID');
  const account = ['--apple-id', setting('QZ_APPLE_ID'), '--team-id', setting('QZ_APPLE_TEAM_ID')];
  const password = ['--password', setting('QZ_APPLE_PASSWORD')];
  console.log(`Notarizing ${bundleId} found at ${appPath}`);
  const folder = await mkdtemp(join(tmpdir(), 'quazel-notary-'));
  try {
    const zip = join(folder, `${bundleId}.zip`);
    await run('ditto', ['-c', '-k', '--keepParent', appPath, zip]);
    const answer = await run('xcrun', ['notarytool', 'submit', zip, ...account, ...password, '--wait', '--output-format', 'json']);
    const { status, id } = JSON.parse(answer);
    if (status !== 'Accepted') stop(`Notarization ${id} ended as ${status}`);
    await run('xcrun', ['stapler', 'staple', appPath]);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
  console.log(`Done notarizing ${bundleId}`);
}

/** Node's own error would repeat the command, and the password with it. */
export const runProgram: RunProgram = (program, options) =>
  new Promise((resolve, reject) => {
    execFile(program, options, (error, output, complaints) => {
      if (error) reject(new Error(`${program} ${options[0]} failed (${error.code}): ${complaints}`));
      else resolve(output);
    });
  });
