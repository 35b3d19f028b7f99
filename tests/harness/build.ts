import { mkdir, mkdtemp, readdir, readFile, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { TestProject } from 'vitest/node';
import { setUp } from '../../scripts/setup.mjs';

/** Builds the application once, before the first test that starts it. */
export async function setup(project: TestProject): Promise<() => Promise<void>> {
  project.provide('build', await setUp());
  const shared = await mkdtemp(join(tmpdir(), 'quazel-tests-'));
  project.provide('shared', shared);
  const applications = join(shared, 'applications');
  await mkdir(applications);
  project.provide('applications', applications);
  return async () => {
    await Promise.all((await readdir(applications)).map(async (name) => end(JSON.parse(await readFile(join(applications, name), 'utf8')))));
    await rm(shared, { recursive: true });
  };
}

/** Ends an application, unless its test has: with it goes its profile. */
async function end({ id, profileFolder }: { id: number; profileFolder: string }): Promise<void> {
  if (!(await stat(profileFolder).catch(() => undefined))) return;
  const isRunning = (signal: 0 | 'SIGTERM') => {
    try {
      return process.kill(id, signal);
    } catch {
      return false;
    }
  };
  isRunning('SIGTERM');
  for (let checks = 0; checks < 100 && isRunning(0); checks++) await wait(100);
  await rm(profileFolder, { recursive: true, force: true, maxRetries: 5 });
}

declare module 'vitest' {
  interface ProvidedContext {
    /** The folder of the built pages and programs. */
    build: string;
    /** A folder for what `madeOnce()` makes, which goes with the run. */
    shared: string;
    /** A folder that names the applications which test files leave to one another: each has a file with its process id and its profile. */
    applications: string;
  }
}
